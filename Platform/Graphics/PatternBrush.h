// Fills polygons with the pixels of another offscreen, which lives longer and has the format of the one that is drawn
// in.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "Platform/Graphics/PixelWriter.h"

class z48PPatternBrush {
public:
    enum class EKind : int32_t {
        Tiled,       // repeats itself from the corner of the surface on
        Projective,  // lies on the first four points of the polygon, in perspective; for 8 and 16 bits
    };
    // For indices none of these counts, and for more than 16 bits only the first.
    struct TOptions {
        uint8_t alpha = 0;         // as opaque as 255
        uint16_t intensity = 256;  // leaves the pixels as bright as they are
        bool isKeyed = false;      // they have 5, 5, 5 bits and a lowest one, without which they are left out
        bool isFiltered = false;   // between the pixels of a projective pattern that is not keyed
    };

    explicit z48PPatternBrush(EKind kind) : m_kind(kind) {}

    static bool Fits(const z48POffscreen& pattern, const z48POffscreen& surface);
    void Init(const z48POffscreen& pattern, const TOptions& options);
    const z48POffscreen& GetPattern() const { return *m_pattern; }

    // Before each polygon, with the pattern locked until it is filled. False when nothing can be drawn.
    bool Begin(std::span<const vec2i> points);
    // Both ends are written.
    void FillSpan(const z48PPixelWriter& writer, int32_t x1, int32_t x2, int32_t y) const;

private:
    bool IsProjective() const;
    bool MapOntoQuad(std::span<const vec2i, 4> corners);
    uint32_t GetTexel(int32_t x, int32_t y) const;
    uint32_t FetchTiled(const vec2i& pixel) const;
    std::optional<uint32_t> FetchProjective(const vec2i& pixel) const;
    uint32_t SampleBilinear(const vec2i& place) const;
    std::optional<uint32_t> Shade(uint32_t texel) const;

    EKind m_kind;
    const z48POffscreen* m_pattern = nullptr;
    TOptions m_options;
    // With (x, y, 1) of a pixel these give u, v and what both are divided by, for a pattern of the size 1.
    std::array<std::array<double, 3>, 3> m_mapping{};
};
