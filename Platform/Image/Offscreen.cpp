/*
 * Manages the pixel storage, the colour table and the colour lookup of an offscreen. Both kinds
 * are created through Attach, which drops the old state, takes format and pixel pointer and builds
 * the default colour table; only then is the owner of the pixels, m_memory or m_bitmap, put in
 * place. Colours from callers pass through ToPixelOrder on their way into the table or a pixel.
 * The search for a near palette entry uses m_inverseColorMap, which is built on demand and emptied
 * when the table changes.
 */
#include "Platform/Image/Offscreen.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Graphics/SimpleDC.h"
#include "Platform/Image/OffscreenPixels.h"

using namespace z48PPixels;

namespace {

constexpr uint32_t GetByte(uint32_t entry, int32_t index) {
    return entry >> (8 * index) & 0xFF;
}

// How much the eye makes of each channel: blue, green, red.
using TWeights = std::array<int32_t, 3>;
// Indexed by byte position, so the order depends on the colour type. Each set sums to 1000, which
// keeps the largest distance at 1000 * 255 * 255 = 65,025,000, well within 32 bits.
constexpr TWeights kBgrWeights = {114, 587, 299};
constexpr TWeights kRgbWeights = {299, 587, 114};

uint32_t GetDistance(uint32_t a, uint32_t b, const TWeights& weights) {
    uint32_t distance = 0;
    for (int32_t i = 0; i < 3; ++i) {
        const int32_t difference = static_cast<int32_t>(GetByte(a, i)) - static_cast<int32_t>(GetByte(b, i));
        distance += weights[i] * difference * difference;
    }
    return distance;
}

uint32_t GetDefaultGrey(z48POffscreen::PColorDepth depth, uint32_t index) {
    switch (depth) {
        case z48POffscreen::clrDepth2:
            return index * 255;
        case z48POffscreen::clrDepth16:
            return index < 3 ? index * 64 : 255;
        default:
            return index;
    }
}

TSimpleBitmap::EFormat GetFormat(z48POffscreen::PColorDepth depth) {
    switch (depth) {
        case z48POffscreen::clrDepth256:
            return TSimpleBitmap::Index8;
        case z48POffscreen::clrDepth64k:
            return TSimpleBitmap::Rgb565;
        case z48POffscreen::clrDepthRGB:
            return TSimpleBitmap::Rgb24;
        default:
            return TSimpleBitmap::Rgb32;
    }
}

}  // namespace

int32_t z48POffscreen::TInfo::GetByteWidth() const {
    return static_cast<int32_t>((static_cast<int64_t>(width) * depth + 7) / 8);
}

int32_t z48POffscreen::TInfo::GetLineSize() const {
    const int32_t bytes = GetByteWidth();
    // Five pixels of 24 bits take 15 bytes, and with an alignment of 4 the row takes 16.
    // Alignments 0 and 1 add nothing.
    return alignment > 1 ? (bytes + alignment - 1) / alignment * alignment : bytes;
}

bool z48POffscreen::TInfo::IsValid() const {
    constexpr PColorDepth kDepths[] = {clrDepth2, clrDepth16, clrDepth256, clrDepth64k, clrDepthRGB, clrDepthRGBA};
    if (std::find(std::begin(kDepths), std::end(kDepths), depth) == std::end(kDepths)) return false;
    if (width < 0 || height < 0 || alignment < 0 || alignment > USHRT_MAX) return false;
    // An upper bound for the line size: the 1 covers rounding up to whole bytes, alignment the
    // padding. Dividing the limit by the height avoids a product that could overflow, and the sums
    // in GetLineSize fit 32 bits once this holds.
    const int64_t line = static_cast<int64_t>(width) * depth / 8 + 1 + alignment;
    return line <= INT32_MAX / std::max(height, 1);
}

z48POffscreen::z48POffscreen(int32_t width, int32_t height, PColorDepth depth, PTypes kind, PColorTypes type,
                             int32_t alignment) {
    Create(kind, {width, height, depth, type, alignment});
}

z48POffscreen::z48POffscreen(const z48POffscreen& source) : z48PHeapObject() {
    if (source.IsEmpty()) return;
    Convert(source, source.GetKind(), source.GetColorDepth(), false, nullptr, source.GetColorType(),
            source.m_info.alignment);
}

// Moving, assignment and Destroy all work through this swap, so a field that is missing here would
// be left behind by all three.
void z48POffscreen::Swap(z48POffscreen& other) noexcept {
    std::swap(m_info, other.m_info);
    std::swap(m_bits, other.m_bits);
    m_memory.Swap(other.m_memory);
    m_bitmap.swap(other.m_bitmap);
    std::swap(m_lockCount, other.m_lockCount);
    std::swap(m_transparentColor, other.m_transparentColor);
    m_colorTable.swap(other.m_colorTable);
    m_inverseColorMap.swap(other.m_inverseColorMap);
}

bool z48POffscreen::Create(int32_t width, int32_t height, PColorDepth depth, PColorTypes type, int32_t alignment) {
    return Create(typeMemory, {width, height, depth, type, alignment});
}

bool z48POffscreen::CreateSys(int32_t width, int32_t height, PColorDepth depth) {
    return Create(typeSystem, {width, height, depth});
}

bool z48POffscreen::Create(PTypes kind, TInfo info) {
    // Resets type and alignment to their defaults, so that the comparison below can match an
    // existing system offscreen.
    if (kind == typeSystem) info = {info.width, info.height, info.depth};
    // Pixels attached from a caller count as typeMemory too, so with a matching format they stay
    // in use.
    if (kind == GetKind() && info == m_info && !IsEmpty()) return true;
    Destroy();
    if (!info.IsValid() || (kind == typeSystem && info.depth < clrDepth256)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    if (kind == typeSystem) return AttachSys(CreateSimpleBitmap(GetFormat(info.depth), info.width, info.height));
    CMemBuffer memory;
    // At least one byte, so that a picture without area still has a pixel pointer and is not taken
    // for empty. Attach destroys what is there, so m_memory can take the block only afterwards;
    // the swap must keep its address, as m_bits already points into it.
    if (!memory.Resize(std::max<size_t>(info.GetSize(), 1)) || !Attach(memory.GetData(), info)) return false;
    m_memory.Swap(memory);
    return true;
}

bool z48POffscreen::Resize(int32_t width, int32_t height) {
    if (IsEmpty()) return false;
    TInfo info = m_info;
    info.width = width;
    info.height = height;
    return Create(GetKind(), info);
}

bool z48POffscreen::Attach(uint8_t* pixels, const TInfo& info) {
    // info must not refer to this offscreen's own m_info, which is reset here before info is read.
    Destroy();
    m_info = info;
    m_bits = pixels;
    if (MakeColorTable()) return true;
    Destroy();
    return false;
}

bool z48POffscreen::AttachSys(std::shared_ptr<TSimpleBitmap> bitmap) {
    Destroy();
    if (!bitmap) return false;
    const TInfo info{bitmap->GetWidth(), bitmap->GetHeight(), static_cast<PColorDepth>(bitmap->GetBitsPerPixel())};
    if (!Attach(bitmap->GetPixels(), info)) return false;
    // Attach clears m_bitmap, so it is set last; until then the parameter keeps the pixels alive.
    m_bitmap = std::move(bitmap);
    return true;
}

const uint8_t* z48POffscreen::GetBits() const {
    Z48_ASSERT_AS(!IsSysOffscreen() || IsLocked(), "!IsSysOffscreen() || IsLocked()");
    return m_bits;
}

// Greys for indices, the masks of the channels for 16 bits.
bool z48POffscreen::MakeColorTable() {
    if (m_info.depth == clrDepth64k) {
        if (!z48std::TryResize(m_colorTable, 3)) return false;
        m_colorTable = {0xF800, 0x07E0, 0x001F};
        return true;
    }
    if (m_info.depth > clrDepth256) return true;
    if (!z48std::TryResize(m_colorTable, size_t{1} << m_info.depth)) return false;
    for (uint32_t i = 0; i < m_colorTable.size(); ++i) m_colorTable[i] = GetDefaultGrey(m_info.depth, i) * 0x010101;
    return true;
}

// Swapping twice restores a colour, so the same call leads from red first to the order of the
// pixels and back.
uint32_t z48POffscreen::ToPixelOrder(uint32_t color) const {
    return m_info.type == clrTypeRGB ? color : SwapRedBlue(color);
}

uint32_t z48POffscreen::GetColorTableEntry(int32_t index) const {
    return index >= 0 && index < GetColorTableSize() ? ToPixelOrder(m_colorTable[index]) : 0;
}

void z48POffscreen::SetColorTableEntry(int32_t index, uint32_t color) {
    if (index < 0 || index >= GetColorTableSize()) return;
    m_colorTable[index] = ToPixelOrder(color);
    m_inverseColorMap.clear();
}

bool z48POffscreen::CopyColorTable(const z48POffscreen& source) {
    if (source.m_colorTable.empty()) return true;
    if (!z48std::TryResize(m_colorTable, source.m_colorTable.size())) return false;
    const bool isPalette = m_info.depth <= clrDepth256;
    for (size_t i = 0; i < m_colorTable.size(); ++i) {
        const uint32_t entry = source.m_colorTable[i];
        // The inner call brings the entry to red first, the outer one to the order used here. The
        // masks of 16 bits are not colours and stay as they are.
        m_colorTable[i] = isPalette ? ToPixelOrder(source.ToPixelOrder(entry)) : entry;
    }
    m_inverseColorMap.clear();
    return true;
}

bool z48POffscreen::BuildInverseColorMap() const {
    Z48_ASSERT_AS(m_colorTable.size() == 256, "m_Info.nColorTableSize == 256");
    if (!z48std::TryResize(m_inverseColorMap, 1 << 15)) return false;
    const TWeights& weights = m_info.type == clrTypeBGR ? kBgrWeights : kRgbWeights;
    // Repeats the top bits at the bottom, so that 31 becomes 255 and not 248, while 0 stays 0.
    const auto widen = [](size_t channel) { return static_cast<uint32_t>(channel << 3 | channel >> 2); };
    for (size_t i = 0; i < m_inverseColorMap.size(); ++i) {
        // i holds red in its lowest 5 bits whatever the colour type, which lets InverseLookup form
        // the index from a caller's colour without swapping.
        const uint32_t entry = ToPixelOrder(widen(i & 31) | widen(i >> 5 & 31) << 8 | widen(i >> 10) << 16);
        const auto isNearer = [&](uint32_t a, uint32_t b) {
            return GetDistance(a, entry, weights) < GetDistance(b, entry, weights);
        };
        const auto nearest = std::min_element(m_colorTable.begin(), m_colorTable.end(), isNearer);
        m_inverseColorMap[i] = static_cast<uint8_t>(nearest - m_colorTable.begin());
    }
    return true;
}

int32_t z48POffscreen::InverseLookup(uint32_t color) const {
    if (m_inverseColorMap.empty() && !BuildInverseColorMap()) return -1;
    // 0xFF8040 gives 8 + (16 << 5) + (31 << 10) = 32264. Colours that agree in the upper 5 bits of
    // each channel share an entry.
    return m_inverseColorMap[GetByte(color, 0) >> 3 | GetByte(color, 1) >> 3 << 5 | GetByte(color, 2) >> 3 << 10];
}

int32_t z48POffscreen::FindColorIndex(uint32_t color, bool exact) const {
    if (exact) {
        const auto isColor = [=, entry = ToPixelOrder(color)](uint32_t other) {
            return !((entry ^ other) & kColorBytes);
        };
        // Black and white usually stand at the ends.
        if (!m_colorTable.empty() && !isColor(m_colorTable.front()) && isColor(m_colorTable.back())) {
            return GetColorTableSize() - 1;
        }
        const auto found = std::find_if(m_colorTable.begin(), m_colorTable.end(), isColor);
        if (found != m_colorTable.end()) return static_cast<int32_t>(found - m_colorTable.begin());
    }
    return InverseLookup(color);
}

uint32_t z48POffscreen::GetNearestColor(uint32_t color) const {
    return GetColorTableEntry(std::max(InverseLookup(color), 0));
}

uint32_t z48POffscreen::ToPixel(uint32_t color, bool exact) const {
    switch (m_info.depth) {
        case clrDepthRGBA:
            return ToPixelOrder(color);
        case clrDepthRGB:
            return ToPixelOrder(color) & kColorBytes;
        case clrDepth64k:
            return Narrow(ToPixelOrder(color));
        default:
            return static_cast<uint32_t>(FindColorIndex(color, exact));
    }
}

void z48POffscreen::SetTransparentColor(uint32_t value, bool isColor) {
    // Above 16 bits a pixel is itself a colour, so value is converted there even without isColor.
    m_transparentColor = isColor || m_info.depth > clrDepth64k ? ToPixel(value, true) : value;
    ClearAlphaOfColor(value);
}

bool z48POffscreen::CreateTransparentCopy(const z48POffscreen& source, uint32_t color, PTypes kind) {
    const TInfo& info = source.m_info;
    if (!Convert(source, kind, clrDepthRGBA, false, nullptr, info.type, info.alignment)) return false;
    SetTransparentColor(color, true);
    return true;
}

bool z48POffscreen::GetBitmapInfo(z48std::vector<uint8_t>& info) const {
    constexpr int32_t kHeaderSize = 40;
    constexpr int32_t kBitFields = 3;
    const int32_t colors = GetColorTableSize();
    // Ten 32-bit fields, copied as they stand in memory. The fourth packs two 16-bit ones, the
    // plane count 1 below and the depth above, which relies on little-endian order.
    const int32_t header[kHeaderSize / 4] = {kHeaderSize,
                                             m_info.width,
                                             -m_info.height,  // rows from the top
                                             1 | m_info.depth << 16,
                                             m_info.depth == clrDepth64k ? kBitFields : 0,
                                             0,
                                             0,
                                             0,
                                             colors,
                                             colors};
    // A palette of 256 entries makes 40 + 1024 = 1064 bytes, the three masks of 16 bits make 52.
    if (!z48std::TryResize(info, sizeof header + colors * sizeof(uint32_t))) return false;
    std::memcpy(info.data(), header, sizeof header);
    for (int32_t i = 0; i < colors; ++i) {
        // BMP palettes keep blue in the lowest byte. Masks say which bits belong to a channel and
        // must not be swapped.
        const bool isSwapped = m_info.type == clrTypeRGB && m_info.depth != clrDepth64k;
        const uint32_t entry = isSwapped ? SwapRedBlue(m_colorTable[i]) : m_colorTable[i];
        std::memcpy(info.data() + sizeof header + i * sizeof entry, &entry, sizeof entry);
    }
    return true;
}
