/*
 * Paints spans with the texels of a pattern, either tiled from the origin of the surface or
 * stretched in perspective over a quadrilateral. Init names the pattern and Begin checks it and,
 * for the projective kind, works out the mapping from pixel to pattern; FillSpan may follow only
 * when Begin has returned true. Each pixel is then fetched, shaded and written on its own, and one
 * for which either step yields no value stays as it was.
 */
#include "Platform/Graphics/PatternBrush.h"

#include <cmath>

#include "Platform/Core/Numbers.h"
#include "Platform/Image/OffscreenPixels.h"

namespace {

// Places in a pattern have so many parts of a texel.
constexpr int32_t kTexelBits = 4;
constexpr int32_t kTexel = 1 << kTexelBits;

int32_t WrapInto(int32_t value, int32_t size) {
    // The remainder takes the sign of the value: -1 in a size of 8 gives -1 and becomes 7. The
    // size must not be zero, which Begin sees to.
    const int32_t rest = value % size;
    return rest < 0 ? rest + size : rest;
}

}  // namespace

bool z48PPatternBrush::Fits(const z48POffscreen& pattern, const z48POffscreen& surface) {
    const auto getColorBits = [](const z48POffscreen& bitmap) {
        // Depths above clrDepthRGB count as equal to it.
        return std::min(bitmap.GetColorDepth(), z48POffscreen::clrDepthRGB);
    };
    return pattern.GetColorType() == surface.GetColorType() && getColorBits(pattern) == getColorBits(surface);
}

void z48PPatternBrush::Init(const z48POffscreen& pattern, const TOptions& options) {
    // Only the address is kept, so the pattern must live as long as the brush is used.
    m_pattern = &pattern;
    m_options = options;
}

bool z48PPatternBrush::IsProjective() const {
    // Deeper patterns are tiled even when the kind is projective.
    return m_kind == EKind::Projective && m_pattern->GetColorDepth() <= z48POffscreen::clrDepth64k;
}

bool z48PPatternBrush::Begin(std::span<const vec2i> points) {
    if (m_pattern->IsEmpty() || m_pattern->GetWidth() <= 0 || m_pattern->GetHeight() <= 0) return false;
    return !IsProjective() || (points.size() >= 4 && MapOntoQuad(points.first<4>()));
}

// The projection of the unit square onto the corners, and from it the way back: its adjugate, which is its inverse but
// for a factor that the division takes out again.
bool z48PPatternBrush::MapOntoQuad(std::span<const vec2i, 4> corners) {
    // The corners stand for (0, 0), (1, 0), (1, 1) and (0, 1) of the unit square, in this order.
    // For a parallelogram the sum is zero, so g and h vanish and the mapping has no perspective.
    const vec2d p0(corners[0]), p1(corners[1]), p2(corners[2]), p3(corners[3]);
    const vec2d sum = p0 - p1 + p2 - p3, first = p1 - p2, second = p3 - p2;
    const double spread = first.Cross(second);
    // Zero when the last three corners lie on one line.
    if (spread == 0) return false;
    const double g = sum.Cross(second) / spread, h = first.Cross(sum) / spread;
    const vec2d u = p1 - p0 + p1 * g, v = p3 - p0 + p3 * h;
    m_mapping = {{{v.y - p0.y * h, p0.x * h - v.x, v.Cross(p0)},
                  {p0.y * g - u.y, u.x - p0.x * g, p0.Cross(u)},
                  {u.y * h - v.y * g, v.x * g - u.x * h, u.Cross(v)}}};
    // The determinant of the forward projection; at zero there is no way back.
    return u.x * m_mapping[0][0] + v.x * m_mapping[1][0] + p0.x * m_mapping[2][0] != 0;
}

uint32_t z48PPatternBrush::GetTexel(int32_t x, int32_t y) const {
    const auto bytes = static_cast<size_t>(m_pattern->GetColorDepth() / 8);
    // Bytes that a narrower texel does not fill stay zero. The place is not checked here: callers
    // wrap or limit it first.
    uint32_t texel = 0;
    std::memcpy(&texel, m_pattern->GetRow(y) + static_cast<size_t>(x) * bytes, bytes);
    return texel;
}

uint32_t z48PPatternBrush::FetchTiled(const vec2i& pixel) const {
    return GetTexel(WrapInto(pixel.x, m_pattern->GetWidth()), WrapInto(pixel.y, m_pattern->GetHeight()));
}

// Beyond its edges a pattern of 16 bits repeats itself, and one of indices ends.
std::optional<uint32_t> z48PPatternBrush::FetchProjective(const vec2i& pixel) const {
    constexpr double kRoundingError = 1e-6;
    const auto apply = [&](size_t row) {
        return m_mapping[row][0] * pixel.x + m_mapping[row][1] * pixel.y + m_mapping[row][2];
    };
    const vec2i size = vec2i(m_pattern->GetWidth(), m_pattern->GetHeight()) * kTexel;
    const auto getPlace = [&](size_t row, int32_t length) {
        // The small addition keeps a quotient just below a whole number, such as 31.9999999, from
        // being floored to 31. On a square from (0, 0) to (10, 10), pixel (5, 0) is halfway: in a
        // pattern 8 wide that is part 64 of 128, texel 4.
        return z48Saturate<int32_t>(std::floor(apply(row) / apply(2) * length + kRoundingError));
    };
    if (apply(2) == 0) return std::nullopt;
    const vec2i place(getPlace(0, size.x), getPlace(1, size.y));
    const vec2i inside(WrapInto(place.x, size.x), WrapInto(place.y, size.y));
    const bool hasIndices = m_pattern->GetColorDepth() == z48POffscreen::clrDepth256;
    if (hasIndices && inside != place) return std::nullopt;
    // Keyed texels are not mixed, since their lowest bit is a flag and not colour.
    if (!hasIndices && m_options.isFiltered && !m_options.isKeyed) return SampleBilinear(inside);
    return GetTexel(inside.x >> kTexelBits, inside.y >> kTexelBits);
}

uint32_t z48PPatternBrush::SampleBilinear(const vec2i& place) const {
    // At the last column or row the neighbour is the edge texel itself, not the one on the
    // opposite side.
    const int32_t left = place.x >> kTexelBits, right = std::min(left + 1, m_pattern->GetWidth() - 1);
    const int32_t top = place.y >> kTexelBits, bottom = std::min(top + 1, m_pattern->GetHeight() - 1);
    const auto x = static_cast<uint32_t>(place.x % kTexel), y = static_cast<uint32_t>(place.y % kTexel);
    // The weights add up to 256, which the shift by 8 below divides out. With x = 4 and y = 0 they
    // are 192 and 64, so channels of 100 and 200 give 32000 >> 8 = 125.
    const std::pair<uint32_t, uint32_t> samples[] = {{GetTexel(left, top), (kTexel - x) * (kTexel - y)},
                                                     {GetTexel(right, top), x * (kTexel - y)},
                                                     {GetTexel(left, bottom), (kTexel - x) * y},
                                                     {GetTexel(right, bottom), x * y}};
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16}) {
        uint32_t sum = 0;
        for (const auto& [texel, weight] : samples) sum += (z48PPixels::Widen(texel) >> shift & 0xFF) * weight;
        mixed |= sum >> 2 * kTexelBits << shift;
    }
    return z48PPixels::Narrow(mixed);
}

std::optional<uint32_t> z48PPatternBrush::Shade(uint32_t texel) const {
    if (m_pattern->GetColorDepth() != z48POffscreen::clrDepth64k) return texel;
    if (m_options.isKeyed) {
        if (!(texel & 1)) return std::nullopt;
        // Moves the lowest five colour bits down over the flag and leaves bit 5 clear, so 0xFFFF
        // becomes 0xFFDF.
        texel = (texel >> 1 & 0x1F) | (texel & 0xFFC0);
    }
    uint32_t shaded = 0;
    for (const int shift : {0, 8, 16}) {
        // An intensity of 256 changes nothing; 384 takes a channel of 200 to 300, which is capped
        // at 255.
        shaded |= std::min(m_options.intensity * (z48PPixels::Widen(texel) >> shift & 0xFF) >> 8, 0xFFu) << shift;
    }
    return z48PPixels::Narrow(shaded);
}

void z48PPatternBrush::FillSpan(const z48PPixelWriter& writer, int32_t x1, int32_t x2, int32_t y) const {
    for (int32_t x = x1; x <= x2; ++x) {
        std::optional<uint32_t> texel = IsProjective() ? FetchProjective({x, y}) : FetchTiled({x, y});
        if (texel) texel = Shade(*texel);
        if (texel) writer.FillSpan(x, x, y, z48PPixelWriter::WithOpacity(*texel, m_options.alpha));
    }
}
