// Offscreens scaled and turned. Along a row of the target the place in the source moves by the same step from pixel to
// pixel, so one loop for each filter and format serves all of them. It answers colours of four bytes, which then become
// pixels of the target.
#include <algorithm>
#include <cmath>

#include "Platform/Core/Exception.h"
#include "Platform/Geometry/Transform2D.h"
#include "Platform/Image/Offscreen.h"
#include "Platform/Image/OffscreenPixels.h"

using namespace z48PPixels;

namespace {

using EFilter = z48POffscreen::EFilter;

// Places in the source, with 32 fractional bits.
using TPlace = z48PVec2<int64_t>;
constexpr int32_t kFraction = 32;
constexpr int64_t kOne = int64_t{1} << kFraction;

// The first 16 fractional bits.
constexpr uint32_t GetFraction(int64_t place) {
    return place >> 16 & 0xFFFF;
}

// The source, whose border goes on for ever.
struct TSource {
    const uint8_t* bits;
    int64_t lineSize;
    vec2i last;
    const uint32_t* palette;

    const uint8_t* GetRow(int64_t y) const { return bits + std::clamp<int64_t>(y, 0, last.y) * lineSize; }
    int64_t GetColumn(int64_t x) const { return std::clamp<int64_t>(x, 0, last.x); }
};

// ---- The formats

// The index in the place of alpha, from where it comes into a target of 8 bits.
uint32_t GetIndex(const TSource&, const uint8_t* row, int64_t x) {
    return uint32_t{row[x]} << 24;
}
uint32_t GetIndexColor(const TSource& source, const uint8_t* row, int64_t x) {
    return source.palette[row[x]];
}
uint32_t GetWord(const TSource&, const uint8_t* row, int64_t x) {
    return Widen(Load<2>(row + 2 * x));
}
uint32_t GetOpaqueBytes(const TSource&, const uint8_t* row, int64_t x) {
    return Load<3>(row + 3 * x) | ~kColorBytes;
}
uint32_t GetBytes(const TSource&, const uint8_t* row, int64_t x) {
    return Load<4>(row + 4 * x);
}

// ---- The filters

template <auto Get>
uint32_t SampleNearest(const TSource& source, const TPlace& at) {
    return Get(source, source.GetRow(at.y >> kFraction), source.GetColumn(at.x >> kFraction));
}

// Two bytes of a colour, far enough apart to be mixed at once.
constexpr uint64_t Spread(uint32_t color) {
    return (color & 0xFF) | uint64_t{color & 0xFF0000} << 16;
}
constexpr uint64_t MixSpread(uint64_t a, uint64_t b, uint64_t weightB) {
    return (a * (0x10000 - weightB) + b * weightB) >> 16 & 0x000000FF000000FF;
}

template <auto Get>
uint32_t SampleBilinear(const TSource& source, const TPlace& at) {
    const uint8_t* upper = source.GetRow(at.y >> kFraction);
    const uint8_t* lower = source.GetRow((at.y >> kFraction) + 1);
    const int64_t left = source.GetColumn(at.x >> kFraction);
    const int64_t right = source.GetColumn((at.x >> kFraction) + 1);
    const uint32_t colors[] = {Get(source, upper, left), Get(source, lower, left), Get(source, upper, right),
                               Get(source, lower, right)};
    const auto mix = [&](int32_t shift) {
        const uint64_t a = MixSpread(Spread(colors[0] >> shift), Spread(colors[1] >> shift), GetFraction(at.y));
        const uint64_t b = MixSpread(Spread(colors[2] >> shift), Spread(colors[3] >> shift), GetFraction(at.y));
        const uint64_t mixed = MixSpread(a, b, GetFraction(at.x));
        return static_cast<uint32_t>(mixed | mixed >> 16) << shift;
    };
    return mix(0) | mix(8);
}

// How much the pixels from one before to two behind count at a place between the two in the middle: a uniform cubic
// B-spline.
struct TSplineWeights {
    explicit TSplineWeights(int64_t place) {
        const float t = static_cast<float>(GetFraction(place)) / 0x10000;
        const float t2 = t * t;
        const float t3 = t2 * t;
        weights[0] = 1 / 6.0f - t / 2 + t2 / 2 - t3 / 6;
        weights[1] = 2 / 3.0f - t2 + t3 / 2;
        weights[2] = 1 / 6.0f + t / 2 + t2 / 2 - t3 / 2;
        weights[3] = t3 / 6;
    }
    float weights[4];
};

// With alpha, a pixel's colour counts as much as it shows: the black of transparent ones would give icons a dark rim.
template <auto Get, bool kHasAlpha>
uint32_t SampleBicubic(const TSource& source, const TPlace& at) {
    constexpr float kLeastShare = 1e-5f;  // for pictures whose alpha is 0 throughout
    const TSplineWeights columns(at.x);
    const TSplineWeights rows(at.y);
    float sums[4] = {}, shares = 0;
    for (int32_t i = 0; i < 4; ++i) {
        const uint8_t* row = source.GetRow((at.y >> kFraction) + i - 1);
        for (int32_t j = 0; j < 4; ++j) {
            const uint32_t color = Get(source, row, source.GetColumn((at.x >> kFraction) + j - 1));
            const auto alpha = static_cast<float>(color >> 24);
            const float weight = rows.weights[i] * columns.weights[j];
            const float share = kHasAlpha ? weight * (alpha + kLeastShare) : weight;
            for (int32_t k = 0; k < 3; ++k) sums[k] += share * static_cast<float>(color >> (8 * k) & 0xFF);
            sums[3] += weight * alpha;
            shares += share;
        }
    }
    // A sum may be a little too small, which must not take a level off an even colour.
    uint32_t color = 0;
    for (int32_t k = 0; k < 4; ++k) {
        color |= static_cast<uint32_t>((k < 3 ? sums[k] / shares : sums[k]) + 0.01f) << (8 * k);
    }
    return color;
}

// ---- Rows

// The place comes back to the beginning when it reaches the end.
struct TPath {
    TPlace at;
    TPlace step;
    int64_t end = INT64_MAX;
};

using TSampleRow = void (*)(const TSource& source, TPath path, std::span<uint32_t> colors);

template <uint32_t (*Sample)(const TSource&, const TPlace&)>
void SampleRow(const TSource& source, TPath path, std::span<uint32_t> colors) {
    for (uint32_t& color : colors) {
        if (path.at.x >= path.end) path.at.x %= path.end;
        color = Sample(source, path.at);
        path.at += path.step;
    }
}

template <auto Get, bool kHasAlpha = false>
TSampleRow FindSampler(EFilter filter) {
    switch (filter) {
        case EFilter::Nearest:
            return SampleRow<SampleNearest<Get>>;
        case EFilter::Bilinear:
            return SampleRow<SampleBilinear<Get>>;
        case EFilter::Bicubic:
            return SampleRow<SampleBicubic<Get, kHasAlpha>>;
    }
    return nullptr;
}

TSampleRow FindSampler(int32_t from, int32_t to, EFilter filter) {
    const bool isAmongBytes = to == 24 || to == 32;
    if (from == 8 && to == 8 && filter == EFilter::Nearest) return SampleRow<SampleNearest<GetIndex>>;
    if (from == 8 && to == 8) return FindSampler<GetIndexColor>(filter);
    if (from == 16 && to == 16) return FindSampler<GetWord>(filter);
    if (from == 24 && isAmongBytes) return FindSampler<GetOpaqueBytes>(filter);
    if (from == 32 && isAmongBytes) return FindSampler<GetBytes, true>(filter);
    return nullptr;
}

// Brings the rows of one source into one target.
class CResampler {
public:
    CResampler(const z48POffscreen& source, z48POffscreen& target, EFilter filter)
        : m_sourceLock(source),
          m_targetLock(target),
          m_source{source.GetBits(),
                   source.GetLineSize(),
                   {source.GetWidth() - 1, source.GetHeight() - 1},
                   source.GetColorTable().data()},
          m_target(target),
          m_sample(source.GetColorType() == target.GetColorType() && source.GetWidth() > 0 && source.GetHeight() > 0
                       ? FindSampler(source.GetColorDepth(), target.GetColorDepth(), filter)
                       : nullptr),
          m_mixesIndices(target.GetColorDepth() == 8 && filter != EFilter::Nearest),
          m_colors(target.GetWidth()) {}

    void FillRow(int32_t y, int32_t begin, int32_t end, const TPath& path, bool keepAlpha = false) {
        const std::span<uint32_t> colors(m_colors.data(), end - begin);
        m_sample(m_source, path, colors);
        uint8_t* at = m_target.GetRow(y) + static_cast<ptrdiff_t>(begin) * (m_target.GetColorDepth() / 8);
        if (m_mixesIndices) {
            for (uint32_t& color : colors) color = FindIndex(color) << 24;
        }
        if (keepAlpha) {
            for (size_t i = 0; i < colors.size(); ++i) colors[i] = (colors[i] & kColorBytes) | at[4 * i + 3] << 24;
        }
        z48POffscreen::TImportContext row = {.src = reinterpret_cast<const uint8_t*>(colors.data()),
                                             .srcDepth = 32,
                                             .dst = at,
                                             .dstDepth = m_target.GetColorDepth(),
                                             .rows = 1,
                                             .columns = end - begin};
        z48POffscreen::ImportPixels(row);
    }
    explicit operator bool() const { return m_sample != nullptr; }

private:
    uint32_t FindIndex(uint32_t color) const {
        const bool isSwapped = m_target.GetColorType() == z48POffscreen::clrTypeBGR;
        return static_cast<uint32_t>(m_target.FindColorIndex(isSwapped ? SwapRedBlue(color) : color, false));
    }

    const z48POffscreenLock m_sourceLock;
    const z48POffscreenLock m_targetLock;
    TSource m_source;
    z48POffscreen& m_target;
    TSampleRow m_sample;  // null when the two don't go together
    bool m_mixesIndices;
    z48std::vector<uint32_t> m_colors;
};

// How far the source goes on for one pixel of the target. Rounded up, so that a place that should be whole is never
// just below it.
TPlace GetStep(const recti& from, const recti& to) {
    const auto divide = [](int64_t a, int64_t b) { return (a * kOne + b - 1) / b; };
    return {divide(from.GetWidth(), to.GetWidth()), divide(from.GetHeight(), to.GetHeight())};
}

}  // namespace

bool z48POffscreen::Stretch(const recti& to, const z48POffscreen& source, const recti& from, EFilter filter) {
    CResampler resampler(source, *this, filter);
    if (!resampler) return Z48_REFUSE();
    recti area = to;
    if (!ClipRect(area)) return false;
    const TPlace step = GetStep(from, to);
    const int64_t x = from.minX * kOne + (area.minX - to.minX) * step.x;
    for (int32_t row = area.minY; row < area.maxY; ++row) {
        const int64_t y = from.minY * kOne + (row - to.minY) * step.y;
        resampler.FillRow(row, area.minX, area.maxX, {{x, y}, {step.x, 0}});
    }
    return true;
}

bool z48POffscreen::StretchTiled(const recti& to, const z48POffscreen& source, const recti& from,
                                 const z48PVec2<float>& phase, EFilter filter) {
    CResampler resampler(source, *this, EFilter::Bilinear);
    if (!resampler || m_info.depth != clrDepth64k || filter == EFilter::Bicubic) return Z48_REFUSE();
    recti area = to;
    if (!ClipRect(area)) return false;
    const TPlace size(source.GetWidth() * kOne, source.GetHeight() * kOne);
    const TPlace step = GetStep(from, to);
    const TPlace start(from.minX * kOne + z48Saturate<int64_t>(phase.x * static_cast<float>(from.GetWidth() * kOne)),
                       from.minY * kOne + z48Saturate<int64_t>(phase.y * static_cast<float>(from.GetHeight() * kOne)));
    const int64_t x = (start.x + (area.minX - to.minX) * step.x) % size.x;
    for (int32_t row = area.minY; row < area.maxY; ++row) {
        const int64_t y = (start.y + (row - to.minY) * step.y) % size.y;
        resampler.FillRow(row, area.minX, area.maxX, {{x, y}, {step.x, 0}, size.x});
    }
    return true;
}

bool z48POffscreen::Rotate(const vec2i& center, double radians, const z48POffscreen& source, EFilter filter) {
    CResampler resampler(source, *this, filter);
    if (!resampler) return Z48_REFUSE();
    const vec2i middle(source.GetWidth() / 2, source.GetHeight() / 2);
    recti area = z48PGeometry2D::GetRotatedBounds(recti(center, middle.x, middle.y), radians);
    ++area.maxX;  // the pixels on the far edges belong to it
    ++area.maxY;
    if (!ClipRect(area)) return true;

    // Every pixel is turned back into the source.
    const auto toPlace = [](double x, double y) {
        return TPlace(z48Round<int64_t>(x * kOne), z48Round<int64_t>(y * kOne));
    };
    const double cosine = std::cos(radians);
    const double sine = std::sin(radians);
    const TPlace step = toPlace(cosine, -sine);
    const TPlace half(kOne / 2, kOne / 2);
    const z48PEnvelope<int64_t> inside(0, 0, source.GetWidth() * kOne, source.GetHeight() * kOne);
    const bool keepAlpha =
        m_info.depth == clrDepthRGBA && (filter == EFilter::Nearest || source.m_info.depth == clrDepthRGB);
    for (int32_t row = area.minY; row < area.maxY; ++row) {
        const vec2d offset(area.minX - center.x, row - center.y);
        TPlace at =
            toPlace(middle.x + offset.x * cosine + offset.y * sine, middle.y - offset.x * sine + offset.y * cosine);
        // What lies in the source is one piece of the row.
        int32_t begin = area.minX;
        for (; begin < area.maxX && !inside.Contains(at + half); ++begin) at += step;
        const TPlace first = filter == EFilter::Nearest ? at + half : at;
        int32_t end = begin;
        for (; end < area.maxX && inside.Contains(at + half); ++end) at += step;
        resampler.FillRow(row, begin, end, {first, step}, keepAlpha);
    }
    return true;
}
