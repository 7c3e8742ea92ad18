// What happens to whole pictures: conversion from one format to another, moves, and the alpha channel on its own.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Image/Offscreen.h"
#include "Platform/Image/OffscreenPixels.h"

namespace {

using TImportContext = z48POffscreen::TImportContext;

// The colours are named by their place in memory, because which one is red depends on the type of
// the offscreen. A swap exchanges first and third.
struct TPixel {
    uint8_t first;
    uint8_t second;
    uint8_t third;
    uint8_t alpha;
};

// The lowest byte comes first. The top byte of an entry isn't used: colours from a table are
// opaque.
TPixel FromEntry(uint32_t entry) {
    return {static_cast<uint8_t>(entry), static_cast<uint8_t>(entry >> 8), static_cast<uint8_t>(entry >> 16), 255};
}

// One pixel of a source row, whatever its depth, as four bytes. The depth is a template argument,
// so each instance holds only its own branch.
template <int Depth>
TPixel ReadPixel(const TImportContext& context, int32_t column) {
    if constexpr (Depth < 8) {
        constexpr int kPerByte = 8 / Depth;
        // Only pixels smaller than a byte need the offset; for the others src already points at
        // the first one.
        const int32_t pixel = context.srcFirstPixel + column;
        // The leftmost pixel is in the highest bits. At 4 bits pixel 3 is in byte 1 with a shift
        // of 0; at 1 bit pixel 10 is in byte 1 with a shift of 5.
        const int shift = 8 - Depth - pixel % kPerByte * Depth;
        return FromEntry(context.srcPalette[context.src[pixel / kPerByte] >> shift & ((1 << Depth) - 1)]);
    } else {
        // Rounded up, so that 15 bits take two bytes.
        const uint8_t* at = context.src + static_cast<ptrdiff_t>(column) * ((Depth + 7) / 8);
        if constexpr (Depth == 8) return FromEntry(context.srcPalette[*at]);
        if constexpr (Depth == 15) {
            const uint32_t word = z48LoadUnaligned<uint16_t>(at);
            // Moves each group of five bits to the top of its byte: 0x7FFF becomes 0xF8F8F8.
            return FromEntry((word & 0x1F) << 3 | (word & 0x03E0) << 6 | (word & 0x7C00) << 9);
        }
        if constexpr (Depth == 16) {
            const uint32_t word = z48LoadUnaligned<uint16_t>(at);
            return FromEntry(z48PPixels::Widen(word));
        }
        // Without an alpha channel in the source, the pixel is opaque.
        return {at[0], at[1], at[2], Depth == 32 ? at[3] : uint8_t{255}};
    }
}

template <int Depth>
void WritePixel(uint8_t* at, const TPixel& pixel) {
    if constexpr (Depth == 16) {
        // The lower bits are cut off, not rounded: 255 becomes 31 in five bits, and 7 becomes 0.
        const uint16_t word = static_cast<uint16_t>(pixel.third >> 3 << 11 | pixel.second >> 2 << 5 | pixel.first >> 3);
        // Copied as bytes, so the target needs no alignment.
        std::memcpy(at, &word, sizeof word);
    } else {
        at[0] = pixel.first;
        at[1] = pixel.second;
        at[2] = pixel.third;
        if constexpr (Depth == 32) at[3] = pixel.alpha;
    }
}

template <int SrcDepth, int DstDepth>
void ImportRow(const TImportContext& shared) {
    const TImportContext context = shared;  // which the pixels written here can't change
    uint8_t* at = context.dst;
    for (int32_t column = 0; column < context.columns; ++column, at += DstDepth / 8) {
        TPixel pixel = ReadPixel<SrcDepth>(context, column);
        // Done between reading and writing, so it works the same for colours from a table and from
        // pixels.
        if (context.swapRB) std::swap(pixel.first, pixel.third);
        WritePixel<DstDepth>(at, pixel);
    }
}

// The index of an 8-bit pixel, the alpha of a 32-bit one.
void ImportLastBytes(const TImportContext& context) {
    // The last byte of the first pixel: offset 0 at 8 bits, 3 at 32.
    const uint8_t* from = context.src + context.srcDepth / 8 - 1;
    uint8_t* at = context.dst;
    for (int32_t column = 0; column < context.columns; ++column) {
        *at++ = *from;
        from += context.srcDepth / 8;
    }
}

void CopyRow(const TImportContext& context) {
    // Rounded up to whole bytes: 10 pixels of 1 bit take 2. The padding of the row isn't touched.
    std::memcpy(context.dst, context.src, (static_cast<size_t>(context.columns) * context.srcDepth + 7) / 8);
}

// Indices don't care for the order of the colours.
bool CanCopyRow(const TImportContext& context) {
    // Pixels smaller than a byte can be copied only from the start of a byte, colours only if
    // their order stays.
    return context.srcDepth > 8 ? !context.swapRB : context.srcDepth == 8 || context.srcFirstPixel == 0;
}

using TImportRow = void (*)(const TImportContext&);

// Binds the second depth as well, so that the choice is made once for a picture and not for each
// pixel.
template <int DstDepth>
TImportRow FindImport(int32_t srcDepth) {
    switch (srcDepth) {
        case 1:
            return ImportRow<1, DstDepth>;
        case 4:
            return ImportRow<4, DstDepth>;
        case 8:
            return ImportRow<8, DstDepth>;
        case 15:
            return ImportRow<15, DstDepth>;
        case 16:
            return ImportRow<16, DstDepth>;
        case 24:
            return ImportRow<24, DstDepth>;
        case 32:
            return ImportRow<32, DstDepth>;
        default:
            return nullptr;
    }
}

// Equal depths are copied where possible. Null means that there is no way from one depth to the
// other; for targets below 8 bits, copying is the only way.
TImportRow FindImport(const TImportContext& context) {
    if (context.srcDepth == context.dstDepth && CanCopyRow(context)) return CopyRow;
    switch (context.dstDepth) {
        case 8:
            // Colours aren't matched to a table here, so an 8-bit target can't be made from 16 or
            // 24 bits.
            return context.srcDepth == 8 || context.srcDepth == 32 ? ImportLastBytes : nullptr;
        case 16:
            return FindImport<16>(context.srcDepth);
        case 24:
            return FindImport<24>(context.srcDepth);
        case 32:
            return FindImport<32>(context.srcDepth);
        default:
            return nullptr;
    }
}

// From the whole of one offscreen into one of the same size.
TImportContext MakeContext(const z48POffscreen& source, z48POffscreen& target) {
    // The pointers are taken here, so both offscreens must be locked before the call and stay
    // locked while the context is in use. Rows and columns are the target's, as it may be a part
    // of the source.
    return {.src = source.GetBits(),
            .srcDepth = source.GetColorDepth(),
            .srcLineSize = source.GetLineSize(),
            .srcPalette = source.GetColorTable().data(),
            .dst = target.GetBits(),
            .dstDepth = target.GetColorDepth(),
            .dstLineSize = target.GetLineSize(),
            .rows = target.GetHeight(),
            .columns = target.GetWidth(),
            .swapRB = source.GetColorType() != target.GetColorType()};
}

}  // namespace

// Refuses an impossible pair of depths before a pixel is written. On return src and dst have moved
// past the last row, on which ImportRows relies to go through a picture row by row.
bool z48POffscreen::ImportPixels(TImportContext& context) {
    const TImportRow import = FindImport(context);
    if (!import) return Z48_REFUSE();
    for (int32_t row = 0; row < context.rows; ++row) {
        import(context);
        // Either line size may be negative, which walks the picture upwards.
        context.src += context.srcLineSize;
        context.dst += context.dstLineSize;
    }
    return true;
}

// Makes this offscreen anew from a part of the source, in another depth, order or alignment if
// wanted.
bool z48POffscreen::Convert(const z48POffscreen& source, PTypes kind, PColorDepth depth, bool flipVertical,
                            const recti* rect, PColorTypes type, int32_t alignment) {
    const recti whole(0, 0, source.GetWidth(), source.GetHeight());
    const recti& area = rect ? *rect : whole;
    // The rectangle isn't clipped: one that sticks out or is inverted fails. An empty one passes
    // this test.
    if (area.minX < 0 || area.minX > area.maxX || area.maxX > whole.maxX || area.minY < 0 || area.minY > area.maxY ||
        area.maxY > whole.maxY) {
        return false;
    }
    // Create below replaces the pixels of this offscreen, which would be the source itself. Going
    // through a second one also leaves this one as it was if the conversion fails.
    if (&source == this) {
        z48POffscreen converted;
        if (!converted.Convert(source, kind, depth, flipVertical, rect, type, alignment)) return false;
        Swap(converted);
        return true;
    }
    if (!Create(kind, {area.maxX - area.minX, area.maxY - area.minY, depth, type, alignment})) return false;

    const z48POffscreenLock sourceLock(source);
    const z48POffscreenLock targetLock(*this);
    TImportContext context = MakeContext(source, *this);
    // Below 8 bits the division gives 0, so src stays at the start of the row and srcFirstPixel
    // does the rest: at 4 bits, pixel 10 is then found in byte 5.
    context.src = source.GetRow(area.minY) + static_cast<ptrdiff_t>(area.minX) * (context.srcDepth / 8);
    context.srcFirstPixel = area.minX;
    // Fills from the last row upwards. An empty picture has no last row to start from.
    if (flipVertical && GetHeight() > 0) {
        context.dst = GetRow(GetHeight() - 1);
        context.dstLineSize = -context.dstLineSize;
    }
    // Indices mean something only together with their table, so it goes along when the depth stays
    // the same.
    return ImportPixels(context) && (depth != source.GetColorDepth() || CopyColorTable(source));
}

bool z48POffscreen::CopyScreen(const z48POffscreen& source) {
    if (IsEmpty() || source.IsEmpty()) return Z48_REFUSE();
    // The copy is one block including the padding, so everything in the descriptions must agree,
    // not only width and height.
    if (!Z48_ASSERT(m_info == source.m_info)) return false;
    const z48POffscreenLock sourceLock(source);
    const z48POffscreenLock targetLock(*this);
    std::memcpy(GetBits(), source.GetBits(), m_info.GetSize());
    return true;
}

// Swaps rows from the outside inwards. Of 5 rows, 0 goes with 4 and 1 with 3, while 2 stays. Whole
// lines are exchanged, so the depth doesn't matter.
bool z48POffscreen::FlipVertical() {
    if (IsEmpty()) return Z48_REFUSE();
    const z48POffscreenLock lock(*this);
    for (int32_t top = 0, bottom = GetHeight() - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(GetRow(top), GetRow(top) + GetLineSize(), GetRow(bottom));
    }
    return true;
}

// Shifts the picture in place; negative values go left and up. The strip that is uncovered keeps
// its old pixels, and the caller has to paint it.
bool z48POffscreen::MovePixels(int32_t right, int32_t down) {
    if (IsEmpty() || m_info.depth < clrDepth256) return Z48_REFUSE();
    // Everything would be moved out, so there is nothing to copy.
    if (std::abs(right) >= GetWidth() || std::abs(down) >= GetHeight()) return true;
    const z48POffscreenLock lock(*this);
    if (down) {
        // With 10 rows and down 2, rows 0 to 7 go to row 2; with -2, rows 2 to 9 go to row 0. The
        // blocks overlap, hence memmove.
        const size_t size = static_cast<size_t>(GetHeight() - std::abs(down)) * GetLineSize();
        std::memmove(GetRow(std::max(down, 0)), GetRow(std::max(-down, 0)), size);
    }
    if (right) {
        const int32_t bytes = m_info.depth / 8;
        const size_t size = static_cast<size_t>(GetWidth() - std::abs(right)) * bytes;
        for (int32_t y = 0; y < GetHeight(); ++y) {
            std::memmove(GetRow(y) + std::max(right, 0) * bytes, GetRow(y) + std::max(-right, 0) * bytes, size);
        }
    }
    return true;
}

// Splits 32-bit pixels into a 16-bit picture and an 8-bit one that holds the alpha as its indices.
// Both are created before a pixel is read, so neither may be this offscreen.
bool z48POffscreen::SplitAlpha(z48POffscreen& colors, z48POffscreen& alpha, PTypes kind, bool invertAlpha) const {
    if (m_info.depth != clrDepthRGBA) return false;
    if (!colors.Create(kind, {GetWidth(), GetHeight(), clrDepth64k})) return false;
    if (!alpha.Create(kind, {GetWidth(), GetHeight(), clrDepth256})) return false;

    const z48POffscreenLock sourceLock(*this);
    const z48POffscreenLock colorLock(colors);
    const z48POffscreenLock alphaLock(alpha);
    // The depth of the target decides what is taken: at 16 bits the colours, at 8 the last byte of
    // each pixel.
    for (z48POffscreen* target : {&colors, &alpha}) {
        TImportContext context = MakeContext(*this, *target);
        context.swapRB = false;  // the pixel's bytes keep their places
        if (!ImportPixels(context)) return false;
    }
    if (invertAlpha) {
        uint8_t* bits = alpha.GetBits();
        // The same as 255 minus the value: 40 becomes 215. Padding bytes are turned as well, which
        // does no harm.
        std::transform(bits, bits + alpha.m_info.GetSize(), bits, [](uint8_t value) { return ~value; });
    }
    return true;
}

// Takes the colours from one offscreen and the alpha from the indices of an 8-bit mask of the same
// size, averaged over the neighbours if smooth.
bool z48POffscreen::ApplyAlphaMask(const z48POffscreen& colors, const z48POffscreen& mask, PTypes kind, bool smooth) {
    const bool fits = mask.GetWidth() == colors.GetWidth() && mask.GetHeight() == colors.GetHeight();
    if (mask.m_info.depth != clrDepth256 || !fits) return Z48_REFUSE();
    if (!Convert(colors, kind, clrDepthRGBA, false, nullptr, colors.GetColorType(), colors.m_info.alignment))
        return false;

    const auto isBlack = [](uint32_t entry) { return (entry & 0xFFFFFF) == 0; };
    const auto transparent = std::find_if(mask.m_colorTable.begin(), mask.m_colorTable.end(), isBlack);
    std::array<uint8_t, 256> alphas;
    // An index is its own alpha, apart from the two exceptions below.
    for (size_t value = 0; value < alphas.size(); ++value) alphas[value] = static_cast<uint8_t>(value);
    // The first black entry of the mask's table stands for transparent.
    if (transparent != mask.m_colorTable.end()) alphas[transparent - mask.m_colorTable.begin()] = 0;
    // Must come after the black entry, so that index 0 is opaque even if it's the black one.
    alphas[0] = 255;

    const z48POffscreenLock maskLock(mask);
    const z48POffscreenLock targetLock(*this);
    const int32_t reach = smooth ? 1 : 0;
    for (int32_t y = 0; y < GetHeight(); ++y) {
        // Alpha is the fourth byte of a pixel.
        uint8_t* at = GetRow(y) + 3;
        for (int32_t x = 0; x < GetWidth(); ++x, at += 4) {
            int32_t sum = 0;
            int32_t count = 0;
            // Neighbours outside the picture are left out, not counted as 0: a corner averages 4
            // values, an edge 6 and the inside 9. Three neighbours of 255 among nine with 0
            // otherwise give 85. The pixel itself is in the range, so count is at least 1.
            for (int32_t v = std::max(y - reach, 0); v <= std::min(y + reach, GetHeight() - 1); ++v) {
                for (int32_t u = std::max(x - reach, 0); u <= std::min(x + reach, GetWidth() - 1); ++u, ++count) {
                    sum += alphas[mask.GetRow(v)[u]];
                }
            }
            *at = static_cast<uint8_t>(sum / count);
        }
    }
    return true;
}
