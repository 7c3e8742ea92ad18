// Rectangles of pixels: copied, blended, filled and recoloured. One loop reads and writes pixels of any size; what
// happens to them is given to it.
#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Image/Offscreen.h"
#include "Platform/Image/OffscreenPixels.h"

using namespace z48PPixels;

namespace {

// Every pixel becomes change(pixel, x, y).
template <int Bytes, class Change>
bool ChangeRows(z48POffscreen& target, const recti& area, const Change& change) {
    // The row pointers below are taken under this lock, which is held until the last pixel is
    // stored.
    const z48POffscreenLock lock(target);
    // Nothing is clipped here, so the area must already lie inside the target. Callers pass it
    // through ClipRect first or give the whole picture.
    for (int32_t y = area.minY; y < area.maxY; ++y) {
        uint8_t* at = target.GetRow(y) + static_cast<ptrdiff_t>(area.minX) * Bytes;
        for (int32_t x = area.minX; x < area.maxX; ++x, at += Bytes) {
            Store<Bytes>(at, change(Load<Bytes>(at), x, y));
        }
    }
    return true;
}

// Turns the depth known at run time into a template argument, so that the loop needn't test it for
// each pixel. The change gets raw pixels: an index at 8 bits, a packed word at 16. Other depths
// are refused.
template <class Change>
bool ChangePixels(z48POffscreen& target, const recti& area, const Change& change) {
    switch (target.GetColorDepth()) {
        case z48POffscreen::clrDepth256:
            return ChangeRows<1>(target, area, change);
        case z48POffscreen::clrDepth64k:
            return ChangeRows<2>(target, area, change);
        case z48POffscreen::clrDepthRGB:
            return ChangeRows<3>(target, area, change);
        case z48POffscreen::clrDepthRGBA:
            return ChangeRows<4>(target, area, change);
        default:
            return Z48_REFUSE();
    }
}

// The same for what is done to colours: each is three bytes in the order of the offscreen, whatever its pixels are.
template <class Change>
bool ChangeColors(z48POffscreen& target, const recti& area, const Change& change) {
    // A packed word is spread to three bytes for the change and packed again afterwards.
    if (target.GetColorDepth() == z48POffscreen::clrDepth64k) {
        return ChangeRows<2>(target, area,
                             [&](uint32_t pixel, int32_t x, int32_t y) { return Narrow(change(Widen(pixel), x, y)); });
    }
    if (target.GetColorDepth() == z48POffscreen::clrDepth256) {
        // The table is read in the offscreen's own order, but FindColorIndex is given red and blue
        // exchanged for a BGR offscreen. The changed colour is therefore swapped back before its
        // index is looked up.
        const bool isSwapped = target.GetColorType() == z48POffscreen::clrTypeBGR;
        return ChangeRows<1>(target, area, [&](uint32_t pixel, int32_t x, int32_t y) {
            const uint32_t color = change(target.GetColorTable()[pixel], x, y);
            return static_cast<uint32_t>(target.FindColorIndex(isSwapped ? SwapRedBlue(color) : color, false));
        });
    }
    // At 24 and 32 bits the change may return anything above the three colour bytes: that part is
    // taken from the old pixel, so alpha survives.
    return ChangePixels(target, area, [&](uint32_t pixel, int32_t x, int32_t y) {
        return (pixel & ~kColorBytes) | (change(pixel, x, y) & kColorBytes);
    });
}

// A rectangle of the source and where it goes.
struct TBlit {
    const z48POffscreen& source;
    // Only the corner is given. The size is that of the target rectangle, so nothing is scaled,
    // and clipping has to move both together.
    vec2i from;
    z48POffscreen& target;
    recti to;
};

// Cuts one axis to what both sides have, in 64 bits so that extreme coordinates don't overflow.
// With from -3, source size 10, min 2, max 20 and target size 8, the cut is 3, which gives from 0,
// min 5 and max 8.
bool ClipAxis(int32_t& from, int32_t sourceSize, int32_t& min, int32_t& max, int32_t targetSize) {
    // The larger overhang at the low end counts for both sides, otherwise source and target pixels
    // would no longer be paired.
    const int64_t cut = std::max({int64_t{0}, -int64_t{min}, -int64_t{from}});
    const int64_t first = min + cut;
    // The last term is where the source runs out, counted in target coordinates.
    const int64_t end = std::min({int64_t{max}, int64_t{targetSize}, first + sourceSize - from - cut});
    if (first >= end) return false;
    from = static_cast<int32_t>(from + cut);
    min = static_cast<int32_t>(first);
    max = static_cast<int32_t>(end);
    return true;
}

// To what lies in both offscreens.
bool ClipBlitRect(TBlit& blit) {
    // If x fits and y doesn't, x has already been narrowed. Callers give up the blit on false, so
    // the half-clipped state isn't used.
    return ClipAxis(blit.from.x, blit.source.GetWidth(), blit.to.minX, blit.to.maxX, blit.target.GetWidth()) &&
           ClipAxis(blit.from.y, blit.source.GetHeight(), blit.to.minY, blit.to.maxY, blit.target.GetHeight());
}

// Every pixel of the target becomes combine(source pixel, pixel).
template <int SourceBytes, int TargetBytes, class Combine>
bool CombineRows(const TBlit& blit, const Combine& combine) {
    const z48POffscreenLock sourceLock(blit.source);
    const z48POffscreenLock targetLock(blit.target);
    for (int32_t row = 0; row < blit.to.GetHeight(); ++row) {
        const uint8_t* from = blit.source.GetRow(blit.from.y + row) + static_cast<ptrdiff_t>(blit.from.x) * SourceBytes;
        uint8_t* to = blit.target.GetRow(blit.to.minY + row) + static_cast<ptrdiff_t>(blit.to.minX) * TargetBytes;
        for (int32_t count = blit.to.GetWidth(); count > 0; --count, from += SourceBytes, to += TargetBytes) {
            Store<TargetBytes>(to, combine(Load<SourceBytes>(from), Load<TargetBytes>(to)));
        }
    }
    return true;
}

// Picks the loop for a pair of depths. Only 24 and 32 bits mix with each other; 8 and 16 bits need
// the same depth on both sides, and other pairs are refused.
template <class Combine>
bool CombinePixels(const TBlit& blit, const Combine& combine) {
    const int32_t from = blit.source.GetColorDepth();
    const int32_t to = blit.target.GetColorDepth();
    if (from == 8 && to == 8) return CombineRows<1, 1>(blit, combine);
    if (from == 16 && to == 16) return CombineRows<2, 2>(blit, combine);
    if (from == 24 && to == 24) return CombineRows<3, 3>(blit, combine);
    if (from == 24 && to == 32) return CombineRows<3, 4>(blit, combine);
    if (from == 32 && to == 24) return CombineRows<4, 3>(blit, combine);
    if (from == 32 && to == 32) return CombineRows<4, 4>(blit, combine);
    return Z48_REFUSE();
}

// Moves whole rows without looking at pixels. Both sides need the same depth of at least 8 bits
// and the same order of colours, which Blit checks before it comes here.
bool CopyRows(const TBlit& blit) {
    const z48POffscreenLock sourceLock(blit.source);
    const z48POffscreenLock targetLock(blit.target);
    const int32_t bytes = blit.source.GetColorDepth() / 8;
    for (int32_t row = 0; row < blit.to.GetHeight(); ++row) {
        // The two stretches may overlap if source and target are one offscreen, which memcpy
        // wouldn't allow.
        std::memmove(blit.target.GetRow(blit.to.minY + row) + static_cast<ptrdiff_t>(blit.to.minX) * bytes,
                     blit.source.GetRow(blit.from.y + row) + static_cast<ptrdiff_t>(blit.from.x) * bytes,
                     static_cast<size_t>(blit.to.GetWidth()) * bytes);
    }
    return true;
}

// A weight from 0 to 256, not 255, so that a shift by 8 divides it out exactly: 0.5 gives 128 and
// 1 gives 256. Values outside 0 to 1 are clamped.
uint32_t GetWeight(float alpha) {
    return z48Saturate<uint32_t>(std::clamp(alpha, 0.0f, 1.0f) * 256);
}

}  // namespace

// The area is overwritten even when nothing is left of it, so it's of no use after false.
bool z48POffscreen::ClipRect(recti& area) const {
    area = {std::max(area.minX, 0), std::max(area.minY, 0), std::min(area.maxX, GetWidth()),
            std::min(area.maxY, GetHeight())};
    return area.minX < area.maxX && area.minY < area.maxY;
}

// After clipping, rows are moved whole if no pixel has to change; otherwise each pixel goes
// through a function. A rectangle with nothing visible gives false.
bool z48POffscreen::Blit(const recti& to, const z48POffscreen& source, const vec2i& from, EBlit mode) {
    TBlit blit{source, from, *this, to};
    if (!ClipBlitRect(blit)) return false;
    const PColorDepth depth = source.GetColorDepth();
    // Indices have no order of colours, so at 8 bits there is nothing to swap.
    const bool isSwapped = GetColorType() != source.GetColorType() && depth > clrDepth256;
    if (mode == EBlit::Copy && depth == m_info.depth && depth >= clrDepth256 && !isSwapped) return CopyRows(blit);

    if (depth == clrDepth64k) {
        // No 16-bit pixel equals ~0u, so without a key every pixel is taken over.
        const uint32_t key = mode == EBlit::Keyed ? source.m_transparentColor & 0xFFFF : ~0u;
        return CombinePixels(blit, [=](uint32_t pixel, uint32_t old) {
            // The key is compared before the swap, as it's in the order of the source.
            return pixel == key ? old : isSwapped ? Narrow(SwapRedBlue(Widen(pixel))) : pixel;
        });
    }
    // Only between two offscreens with alpha it goes along.
    const uint32_t mask = depth == m_info.depth ? ~0u : kColorBytes;
    // At 8 bits the key is an index. From 32 to 32 bits the mask lets alpha through, so all four
    // bytes must match the key.
    const uint32_t key = depth == clrDepth256 ? source.m_transparentColor & 0xFF : source.m_transparentColor;
    return CombinePixels(blit, [=](uint32_t pixel, uint32_t old) {
        pixel &= mask;
        if (mode == EBlit::Keyed && pixel == key) return old;
        // Where only colours go along, the target keeps its alpha: 0x112233 onto 0x80445566 gives
        // 0x80112233.
        return (old & ~mask) | (isSwapped ? SwapRedBlue(pixel) : pixel);
    });
}

bool z48POffscreen::AlphaBlit(const recti& to, const z48POffscreen& source, const vec2i& from, float alpha) {
    if (source.GetColorDepth() != clrDepthRGBA) return Z48_REFUSE();
    TBlit blit{source, from, *this, to};
    if (!ClipBlitRect(blit)) return false;
    // The share holds for the whole blit and is multiplied with the alpha of each source pixel
    // below.
    const uint32_t share = GetWeight(alpha);
    // CombinePixels doesn't know the pair of 32 and 16 bits, so the loop is named directly.
    if (m_info.depth == clrDepth64k) {
        return CombineRows<4, 2>(blit, [=](uint32_t pixel, uint32_t old) {
            // The source colour is first reduced to the steps of 16 bits, so that both sides are
            // mixed at the same precision.
            return Narrow(Mix(Widen(Narrow(pixel)), Widen(old), share * (pixel >> 24) >> 8));
        });
    }
    return CombinePixels(blit, [=](uint32_t pixel, uint32_t old) {
        // A share of 128 and an alpha of 200 give 100. With the full share of 256 the alpha stays
        // as it is, up to 255.
        const uint32_t weight = share * (pixel >> 24) >> 8;
        const uint32_t mixed = Mix(pixel, old, weight);
        // A target pixel with alpha 0 takes the weight as its new alpha; otherwise the result of
        // Mix stands.
        return old >> 24 ? mixed : (mixed & kColorBytes) | weight << 24;
    });
}

bool z48POffscreen::ReplaceColor(recti area, uint32_t from, uint32_t to, bool ignoreAlpha) {
    if (!ClipRect(area)) return false;
    // When alpha is ignored it's left out of the comparison and of the replacement, so a matching
    // pixel keeps its own.
    const uint32_t mask = m_info.depth == clrDepthRGBA && ignoreAlpha ? kColorBytes : ~0u;
    return ChangePixels(*this, area,
                        [=, old = ToPixel(from, true), wanted = ToPixel(to, true)](uint32_t pixel, int32_t, int32_t) {
                            // Any bit that differs under the mask leaves the pixel alone.
                            return (pixel ^ old) & mask ? pixel : (pixel & ~mask) | (wanted & mask);
                        });
}

bool z48POffscreen::GradientFill(recti area, uint32_t top, uint32_t bottom) {
    if (!ClipRect(area)) return false;
    if (m_info.depth == clrDepth256) {
        // Both ends become colours of the table first, so the steps run between colours the
        // offscreen has.
        top = GetColorTableEntry(FindColorIndex(top, true));
        bottom = GetColorTableEntry(FindColorIndex(bottom, true));
    }
    const uint32_t mask = m_info.depth == clrDepthRGBA ? kColorBytes : ~0u;
    const int64_t height = area.GetHeight();
    for (int64_t i = 0; i < height; ++i) {
        uint32_t color = 0;
        for (int32_t shift = 0; shift < 24; shift += 8) {
            // A weighted mean of both ends. From 0 to 200 over 4 rows it gives 0, 50, 100 and 150:
            // the bottom colour itself isn't reached. ClipRect has made sure that the height isn't
            // 0.
            const int64_t channel = (height - i) * (top >> shift & 0xFF) + i * (bottom >> shift & 0xFF);
            color |= static_cast<uint32_t>(channel / height) << shift;
        }
        const int32_t y = area.minY + static_cast<int32_t>(i);
        const uint32_t wanted = ToPixel(color, top == bottom) & mask;
        const auto fill = [=](uint32_t pixel, int32_t, int32_t) { return (pixel & ~mask) | wanted; };
        // Each row is a call of its own, so a depth that can't be filled already fails at the
        // first one.
        if (!ChangePixels(*this, {area.minX, y, area.maxX, y + 1}, fill)) return false;
    }
    return true;
}

bool z48POffscreen::AlphaGradient(recti area, float startAlpha, float endAlpha, uint32_t color) {
    // Values slightly above 1 are let through because GetWeight clamps them.
    Z48_ASSERT_AS(startAlpha >= 0 && startAlpha <= 1.1 && endAlpha >= 0 && endAlpha <= 1.1,
                  "startAlpha >= 0 && startAlpha <= 1.1 && endAlpha >= 0 && endAlpha <= 1.1");
    if (!ClipRect(area)) return false;
    if (m_info.depth == clrDepth256) color = GetColorTableEntry(FindColorIndex(color, true));
    // From 0 to 1 over 4 rows the weights are 0, 64, 128 and 192.
    const float step = (endAlpha - startAlpha) / static_cast<float>(area.GetHeight());
    return ChangeColors(*this, area, [=, pixel = ToPixelOrder(color)](uint32_t old, int32_t, int32_t y) {
        return Mix(pixel, old, GetWeight(startAlpha + static_cast<float>(y - area.minY) * step));
    });
}

// Works in two passes: the first finds the brightest channel value of the picture, the second uses
// that one channel as the brightness by which the wanted colour is scaled.
bool z48POffscreen::Colorize(uint32_t color) {
    if (m_info.depth < clrDepth64k) return false;
    const recti whole(0, 0, GetWidth(), GetHeight());
    uint32_t brightest = 0;
    int32_t shift = 0;  // of the channel that it is in
    // This pass only looks, and hands each colour back as it came.
    ChangeColors(*this, whole, [&](uint32_t pixel, int32_t, int32_t) {
        for (const int32_t channel : {0, 8, 16}) {
            if ((pixel >> channel & 0xFF) <= brightest) continue;
            brightest = pixel >> channel & 0xFF;
            shift = channel;
        }
        return pixel;
    });
    // An all-black picture stays as it is; the division below would have 0 as its divisor.
    if (brightest == 0) return true;
    return ChangeColors(*this, whole, [=, wanted = ToPixelOrder(color)](uint32_t pixel, int32_t, int32_t) {
        // In 1024ths: 100 of a brightest 200 gives 512, which makes 64 of a wanted 128. The share
        // can't exceed 1024, so no channel spills into the next.
        const uint32_t share = (pixel >> shift & 0xFF) * 1024 / brightest;
        uint32_t changed = 0;
        for (const int32_t channel : {0, 8, 16}) changed |= ((wanted >> channel & 0xFF) * share >> 10) << channel;
        return changed;
    });
}

bool z48POffscreen::ClearAlphaOfColor(uint32_t color) {
    if (m_info.depth != clrDepthRGBA) return false;
    // ChangeColors would put the old alpha back, so the rows are changed directly.
    return ChangeRows<4>(*this, {0, 0, GetWidth(), GetHeight()},
                         [=, wanted = ToPixelOrder(color)](uint32_t pixel, int32_t, int32_t) {
                             return (pixel ^ wanted) & kColorBytes ? pixel : pixel & kColorBytes;
                         });
}

bool z48POffscreen::Checkerboard(recti area, bool blend, const vec2i& pattern, z48std::vector<bool>* visited) {
    constexpr int32_t kCell = 5;
    constexpr uint32_t kGrey = 0xD8D8D8;
    constexpr uint32_t kWhite = 0xFFFFFF;
    if (!Z48_ASSERT_AS(m_info.depth == clrDepth64k, "m_Info.ColorDepth==clrDepth64k")) return false;
    if (!ClipRect(area)) return false;
    // The remainder of a negative number is negative, so a period is added: -3 becomes 7, in the
    // second half. Otherwise the cells left of zero would all count as first.
    const auto isFirstHalf = [](int64_t at) { return (at % (2 * kCell) + 2 * kCell) % (2 * kCell) < kCell; };
    return ChangeColors(*this, area, [&](uint32_t pixel, int32_t x, int32_t y) {
        if (visited) {
            // Counted over the whole offscreen, not the area, so one vector can serve several
            // overlapping areas and each pixel is painted once.
            const size_t index = static_cast<size_t>(y) * GetWidth() + x;
            if (index >= visited->size() || (*visited)[index]) return pixel;
            (*visited)[index] = true;
        }
        // Cells are dark where the halves differ: (0, 0) is light, (5, 0) dark and (5, 5) light
        // again.
        const bool isDark = isFirstHalf(int64_t{pattern.x} + x) != isFirstHalf(int64_t{pattern.y} + y);
        if (blend) return isDark ? Mix(pixel, 127, kGrey, 128) : pixel;
        // All three channels are equal in both, so the order of the colours doesn't matter.
        return isDark ? kGrey : kWhite;
    });
}
