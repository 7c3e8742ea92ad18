// Light across the screen: areas, roads and buildings may be drawn lighter or darker from one side of the screen to the
// other, each kind in a direction of its own. How the map fades toward the horizon is kept here, too.
//
// Points are pixels of the view, y growing downward. Engine thread only.
#pragma once

#include <array>
#include <optional>

#include "Engine/Api/Types.h"
#include "Platform/Geometry/Vector2.h"

class C3DCamera;

class CScreenShading {
public:
    using TRgba = z48Api::TRgba;
    enum class EFeature : uint8_t { Areas, Roads, Buildings };
    struct TLine {
        vec2i from;
        vec2i to;

        bool operator==(const TLine&) const = default;
    };

    void SetScreenSize(const vec2i& size) { m_screen = size; }

    // --- Shades

    void SetScreenShading(bool on) { m_isOn = on; }
    bool IsScreenShadingOn() const { return m_isOn; }
    // Only its direction counts. An upright one always leads downward, a level one to the right.
    void SetScreenGradient(EFeature feature, const TLine& line) { m_gradients[static_cast<size_t>(feature)] = line; }
    const TLine& GetScreenGradient(EFeature feature) const { return m_gradients[static_cast<size_t>(feature)]; }

    // For what is drawn next.
    void PrepareAreaShading() { PrepareShadingBand(GetScreenGradient(EFeature::Areas)); }
    void PrepareRoadShading() { PrepareShadingBand(GetScreenGradient(EFeature::Roads)); }
    void PrepareBuildingShading() { PrepareShadingBand(GetScreenGradient(EFeature::Buildings)); }

    // Along the gradient a bright colour gets darker and any other one lighter, by 64 steps in all.
    TRgba GetShadedColor(TRgba color, const vec2i& pixel) const;
    // See IRenderScene.
    void ShadeVertices(const C3DCamera& camera, TRgba color, bool onGround, const float* vertices, int32_t count,
                       TRgba* colors) const;

    // --- The fade

    void SetFadeEnabled(bool on) { m_isFadeEnabled = on; }
    // Until one is set it is the lowest third of the screen, as it is for a line without length.
    void SetFadeLine(const TLine& line) { m_fadeLine = line.from == line.to ? GetDefaultFadeLine() : line; }
    TLine GetFadeLine() const { return m_fadeLine.value_or(GetDefaultFadeLine()); }

    // At the two ends of the line, in percent.
    struct TTransparency {
        uint8_t near = 85;
        uint8_t far = 25;
    };
    void SetTransparency(const TTransparency& transparency) { m_transparency = transparency; }
    const TTransparency& GetTransparency() const { return m_transparency; }

private:
    static constexpr TLine kDownward = {{0, 0}, {0, 5}};

    // The smallest rectangle around the screen that lies along a gradient.
    struct TBand {
        TLine start;
        TLine end;
        int32_t length = 0;  // from the one edge to the other
    };

    void PrepareShadingBand(const TLine& gradient);
    float GetShade(const vec2i& pixel) const;
    TLine GetDefaultFadeLine() const { return {{0, m_screen.y}, {0, 2 * m_screen.y / 3}}; }

    vec2i m_screen;
    bool m_isOn = false;
    std::array<TLine, 3> m_gradients = {kDownward, kDownward, kDownward};
    TBand m_band;

    bool m_isFadeEnabled = true;
    std::optional<TLine> m_fadeLine;
    TTransparency m_transparency;
};
