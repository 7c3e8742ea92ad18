/*
 * Draws the panels of a picture one after another into a single surface, each as a whole frame of
 * the renderer. The constructor sets up fonts and camera and takes the scale of the flat view.
 * ToMap keeps to that scale in tilted panels too, so a pixel names the same place on the map in
 * both. Draw picks the panel's part of the surface, sets the camera through Look, runs the
 * caller's function and adds title and border. Failures are printed and remembered but do not stop
 * the work; Save reports them, so it belongs after the last Draw.
 */
#include "tests/gallery/Sheet.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "Engine/Graphics/Font.h"
#include "Platform/Core/System.h"
#include "sample/card/SampleCard.h"

namespace {

constexpr vec2i kMiddle(720000, 4686000);
constexpr double kAltitude = 2000;

}  // namespace

Sheet::Sheet(int32_t rows) : m_rows(rows), m_surface(2 * kPanel.x, rows * kPanel.y) {
    const z48PWString folder{z48PATextRef(m_card.Path())};
    z48Platform::GetSystem()->SetAppResBasePaths(folder, folder);
    UseFont(kSampleFont);
    m_camera.SetRenderer(&m_renderer);
    Look(EView::Flat);
    m_unitsPerPixel = static_cast<float>(m_camera.GetUnitsPerPixel(false));
}

void Sheet::UseFont(const char* file) {
    // This compares pointers, not text. Callers should pass the shared constants: an equal name at
    // another address loads the font again.
    if (file == m_font) return;
    m_font = file;
    m_renderer.ReleaseFonts();
    if (!WriteFont(m_card.Path(), file) || !m_renderer.InitRenderingAPI()) Fail(std::string("no font ") + file);
}

void Sheet::Fail(const std::string& what) {
    std::fprintf(stderr, "make_gallery: %s\n", what.c_str());
    m_hasFailed = true;
}

void Sheet::Look(EView view) {
    constexpr double kDegree = std::numbers::pi / 180;
    m_camera.SetOverview();
    m_camera.SetViewport(kPanel.x, kPanel.y);
    constexpr float kUp = 30;
    // The side angle follows from the shape of the panel, so that a pixel covers the same distance
    // both ways: 30 degrees upwards and 520 by 380 pixels give about 38.3 degrees.
    const auto side = static_cast<float>(std::atan(std::tan(kUp * kDegree) * kPanel.x / kPanel.y) / kDegree);
    m_camera.SetProjectionAngles(kUp, kUp, side, side, 1, 10 * kAltitude);
    if (view == EView::Tilted) {
        m_camera.ClearTopDown();
        m_camera.Rotate(-50 * kDegree, C3DCamera::TAxe::X);
        m_camera.Rotate(20 * kDegree, C3DCamera::TAxe::Y);
    }
    // It keeps its distance from the middle.
    m_camera.SetPosition({kMiddle.x, kAltitude, kMiddle.y});
    // The first Update brings axes and longitude scale up to date for this place. The steps below
    // read both, then move the camera back along its own axis until the middle is kAltitude away.
    m_camera.Update();
    vec3d back = m_camera.GetAxis(C3DCamera::TAxe::Z) * -kAltitude;
    // Map units along x are scaled by the longitude scale on the ground, so a ground distance is
    // divided by it, as in ToMap.
    back.x /= m_camera.GetLongitudeScale();
    m_camera.SetPosition(vec3d(kMiddle.x, 0, kMiddle.y) + back);
    m_camera.Update();
    m_camera.UploadMatrices();
    m_scene.camera = m_camera.GetOrigin();
}

vec2i Sheet::ToMap(const vec2i& pixel) const {
    const vec2d way = vec2d(pixel - kPanel / 2) * double{m_unitsPerPixel};
    // The middle of the panel, pixel (260, 190), gives kMiddle. The sign of y turns because pixel
    // rows grow downwards and the map's y upwards.
    return kMiddle + vec2i(z48Round<int32_t>(way.x / m_camera.GetLongitudeScale()), -z48Round<int32_t>(way.y));
}

std::vector<vec2i> Sheet::ToMap(const std::vector<vec2i>& pixels) const {
    std::vector<vec2i> places(pixels.size());
    std::transform(pixels.begin(), pixels.end(), places.begin(), [this](const vec2i& pixel) { return ToMap(pixel); });
    return places;
}

void Sheet::Draw(const TPanel& panel, const std::function<void()>& draw) {
    // The device counts rows from below.
    const z48Api::TScreenSize size = {kPanel.x, kPanel.y};
    // Panels fill the rows from left to right. With two rows, panel 0 lies at (0, 380) and panel 3
    // at (520, 0). More than two panels for each row would get a negative y.
    m_renderer.SetViewport(m_panels % 2 * kPanel.x, (m_rows - 1 - m_panels / 2) * kPanel.y, size, size);
    ++m_panels;
    m_scene.background = panel.background;
    Look(panel.view);

    m_renderer.BeginFrame();
    m_renderer.DisableState(RS_CULL_FACE);  // as the map does
    if (panel.view == EView::Screen) m_renderer.Set2DProjection(true);
    draw();
    // This must come before the title, whose own draw calls would hide an empty panel.
    if (m_renderer.GetFrameCounts().drawCalls == 0) Fail(std::string("nothing is drawn in ") + panel.title);
    if (panel.view == EView::Screen) m_renderer.Set2DProjection(false);
    // Another font sets the renderer up anew, which empties its stacks.
    UseFont(kSampleFont);
    m_renderer.DisableState(RS_CULL_FACE);
    m_renderer.Set2DProjection(true);
    DrawTitle(panel);
    m_renderer.Set2DProjection(false);
    m_renderer.EndFrame();
}

void Sheet::DrawTitle(const TPanel& panel) {
    // A single colour byte, bits 8 to 15, decides between white and black for the title.
    const bool isDark = (panel.background >> 8 & 0xFF) < 128;
    m_renderer.SetFont({.size = 14, .alignV = TRenderAttributes::Top, .color = isDark ? kWhite : kBlack});
    m_renderer.SetDrawOffset(8, 8);
    m_renderer.DrawText(panel.title, {1, 0}, {1, panel.background});
    m_renderer.SetPenWidth(1);
    m_renderer.DrawRect({{0, 0}, kPanel});
}

bool Sheet::Save(const std::string& path) const {
    m_surface.SavePng(path);
    return !m_hasFailed;
}
