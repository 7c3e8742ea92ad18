// A picture of several panels, each a frame of the engine's renderer seen by its camera.
#pragma once

#include <functional>
#include <string>

#include "Engine/Camera/3DCamera.h"
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "tests/support/Engine/TestScene.h"
#include "tests/support/TempFolder.h"

inline constexpr TRgba kBlack = z48MakeRgba(0, 0, 0);
inline constexpr TRgba kWhite = z48MakeRgba(255, 255, 255);
inline constexpr TRgba kPaper = z48MakeRgba(244, 241, 232);

class Sheet {
public:
    static constexpr vec2i kPanel{520, 380};

    enum class EView { Screen, Flat, Tilted };
    struct TPanel {
        const char* title;
        EView view = EView::Screen;
        TRgba background = kPaper;
    };

    // Two panels stand side by side.
    explicit Sheet(int32_t rows);

    // The next panel.
    void Draw(const TPanel& panel, const std::function<void()>& draw);
    // False when that fails, or when something else has.
    bool Save(const std::string& path) const;
    void Fail(const std::string& what);

    // The engine has one font at a time.
    void UseFont(const char* file);
    CRenderer& GetRenderer() { return m_renderer; }
    const C3DCamera& GetCamera() const { return m_camera; }
    // The place on the map that the flat view shows at a pixel of its panel.
    vec2i ToMap(const vec2i& pixel) const;
    std::vector<vec2i> ToMap(const std::vector<vec2i>& pixels) const;
    float GetUnitsPerPixel() const { return m_unitsPerPixel; }

private:
    void Look(EView view);
    void DrawTitle(const TPanel& panel);

    const int32_t m_rows;
    TempFolder m_card;
    GlSurface m_surface;
    TestScene m_scene{m_surface};
    COpenGLRenderer m_renderer{m_scene};
    C3DCamera m_camera;
    const char* m_font = nullptr;
    float m_unitsPerPixel = 1;
    int32_t m_panels = 0;
    bool m_hasFailed = false;
};

// The families. The icons are those of a storage card.
void DrawLines(Sheet& sheet);
void DrawAreas(Sheet& sheet);
void DrawDayAndNight(Sheet& sheet);
void DrawScripts(Sheet& sheet);
void DrawTurnedTexts(Sheet& sheet);
void DrawIcons(Sheet& sheet, const std::string& card);
void DrawShields(Sheet& sheet, const std::string& card);
