// Which part of the map does the view show, and how does it lie on the screen?
#include <cmath>

#include "Engine/Graphics/Renderer.h"

void CRenderer::SetViewport(int32_t x, int32_t y, const z48Api::TScreenSize& surface, const z48Api::TScreenSize& view) {
    m_view.screen = {x, y, x + view.width, y + view.height};
    m_view.viewport = {x, y, view.width, view.height};
    m_view.surface = surface;
    BuildScreenProjection(view.width, view.height);
    m_scene.OnViewportChanged();
}

// From pixels to the device's square, whose corners are (-1, -1) and (1, 1) with y growing upward.
void CRenderer::BuildScreenProjection(int32_t width, int32_t height) {
    const float x = 2.0f / static_cast<float>(width ? width : 1), y = 2.0f / static_cast<float>(height ? height : 1);
    m_view.screenProjection = {x, 0, 0, 0, 0, -y, 0, 0, 0, 0, -1, 0, -1, 1, 0, 1};
    RotateForOrientation(m_view.screenProjection);
}

void CRenderer::RotateForOrientation(TDeviceMatrix& matrix) const {
    const int32_t orientation = m_scene.GetSurfaceOrientation();
    for (size_t column = 0; column < 16; column += 4) {
        const float x = matrix[column], y = matrix[column + 1];
        switch (orientation) {
            case 1:
                matrix[column] = y;
                matrix[column + 1] = -x;
                break;
            case 2:
                matrix[column] = -x;
                matrix[column + 1] = -y;
                break;
            case 3:
                matrix[column] = -y;
                matrix[column + 1] = x;
                break;
            default:
                return;
        }
    }
}

// The camera looks along +z and the device along -z, both with x to the right: the view turns half round about y, and
// the projection mirrors x back.
void CRenderer::SetMatrices(const z48PMatrix4<float>& projection, const z48PMatrix4<float>& view) {
    for (size_t column = 0; column < 4; ++column) {
        for (size_t row = 0; row < 4; ++row) {
            const bool turned = row == 0 || (row == 2 && column < 2);
            m_view.projection[4 * column + row] = turned ? -projection(row, column) : projection(row, column);
            m_view.modelView[4 * column + row] = row % 2 == 0 ? -view(row, column) : view(row, column);
        }
    }
    RotateForOrientation(m_view.projection);
    m_matricesChanged = true;
}

void CRenderer::InitViewState(TRenderViewState& state, int32_t x, int32_t y, const z48Api::TScreenSize& surface,
                              const z48Api::TScreenSize& view) const {
    state = {};
    state.screen = {x, y, x + view.width, y + view.height};
    state.viewport = {m_view.viewport.x, m_view.viewport.y, view.width, view.height};
    state.surface = surface;
    state.screenProjection = m_view.screenProjection;
    // A view that goes is saved first, and must not need memory for the name of its font then.
    constexpr int32_t kLongestFontName = 40;
    state.attributes.fontName.SetLength(kLongestFontName);
}

void CRenderer::LoadViewState(const TRenderViewState& state) {
    m_view = state;
    ApplyFont();
    m_matricesChanged = true;
}

recti CRenderer::GetViewportRect(bool surface) const {
    if (surface) return {0, 0, m_view.surface.width, m_view.surface.height};
    return {0, 0, m_view.viewport.width, m_view.viewport.height};
}

z48Api::TRect CRenderer::GetDeviceViewport() const {
    z48Api::TRect viewport = m_view.viewport;
    if (m_scene.GetSurfaceOrientation() % 2 == 1) std::swap(viewport.width, viewport.height);
    return viewport;
}

void CRenderer::ResetViewOffset() {
    m_scene.ResetViewOffset();
}

vec2i CRenderer::WorldToScreen(const vec2i& place, bool exact) const {
    vec2i pixel;
    m_scene.ProjectPoints(&place, &pixel, 1, exact);
    return pixel;
}

void CRenderer::ProjectPoints(const vec2i* places, vec2i* pixels, int32_t count, bool exact) const {
    m_scene.ProjectPoints(places, pixels, count, exact);
}

double CRenderer::DirectionAngle(double x, double y) {
    return std::atan2(-y, x == 0 ? 0.000001 : x);
}
