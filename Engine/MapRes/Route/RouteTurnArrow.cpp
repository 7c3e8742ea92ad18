#include "Engine/MapRes/Route/RouteTurnArrow.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/MapRes/Link.h"
#include "Engine/MapRes/Route/RouteLook.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"

namespace {

vec2i ToWholeUnits(const vec2i& finePoint) {
    constexpr int32_t kFineBits = 5;
    return {finePoint.x >> kFineBits, finePoint.y >> kFineBits};
}

}  // namespace

void CRouteTurnArrow::Create(const vec2i& manoeuvre, std::span<const vec2i> points) {
    Release();
    m_manoeuvre = manoeuvre;
    m_beyond = points.empty() ? kNoPoint : points.back();
    if (points.size() > 2) m_body.assign(points.begin() + 1, points.end() - 1);
    for (const vec2i& point : m_body) m_box.ExtendByPoint(ToWholeUnits(point));
}

void CRouteTurnArrow::Release() {
    m_body.clear();
    m_box.Reset();
    m_isVisible = false;
}

bool CRouteTurnArrow::SharesPointWith(const CRouteTurnArrow& other) const {
    return m_box.Intersects(other.m_box) && std::ranges::find_first_of(m_body, other.m_body) != m_body.end();
}

float CRouteTurnArrow::GetWidth(const IRouteScene& scene) {
    const float width = scene.GetLayers().GetScaledLineWidth(ELayerGroup::eRoutes, eRoute, CLayerMgr::ELine::Inner);
    return scene.IsFirstPerson() ? std::max(width, 1.0f) * 0.6f : width;
}

void CRouteTurnArrow::Culling(const IRouteScene& scene) {
    constexpr float kHighestAltitude = 1960;
    const CMapController& controller = *scene.GetController(scene.GetActiveView());
    m_isVisible =
        m_body.size() > 1 && controller.IsRectVisible(m_box) && controller.GetCameraAltitude() <= kHighestAltitude;
    if (m_isVisible) ComputeHead(scene, controller.GetCamera().GetLongitudeScale());
}

void CRouteTurnArrow::ComputeHead(const IRouteScene& scene, double longitudeScale) {
    constexpr double kHeadPerWidth = 60;
    float widthFactor = 0, lengthFactor = 0;
    scene.GetLayers().GetLayerFloatProperty(ELayerGroup::eRoutes, eTurnArrow, eFloat0, widthFactor);
    scene.GetLayers().GetLayerFloatProperty(ELayerGroup::eRoutes, eTurnArrow, eFloat1, lengthFactor);
    const double halfWidth = GetWidth(scene) * kHeadPerWidth * widthFactor, length = 2 * halfWidth * lengthFactor;

    // The last segment may be too short to tell a direction.
    const vec2i &end = m_body.back(), &before = m_body[m_body.size() - 2];
    const bool looksBeyond = m_beyond != kNoPoint && m_beyond.GetDistance(end) < m_beyond.GetDistance(before);
    const vec2i ahead = (looksBeyond ? m_beyond : end) - before;
    vec2d way(ahead.x * longitudeScale, ahead.y);
    if (const double size = way.GetLength(); size > 0) way = way * (1 / size);

    const auto at = [&](double x, double y) { return vec2i(vec2d(end.x + x / longitudeScale, end.y + y)); };
    const vec2i corner = at(halfWidth * way.y, -halfWidth * way.x);
    m_head = {corner, at(length * way.x, length * way.y), at(-halfWidth * way.y, halfWidth * way.x), corner};
}

bool CRouteTurnArrow::Render(const IRouteScene& scene) const {
    if (!m_isVisible) return true;
    CRenderer& renderer = scene.GetMapView().GetRenderer();
    renderer.PushStates();
    if (scene.IsFirstPerson()) CoverOnlyOnce(renderer);
    const bool isDrawn = RenderSurface(scene);
    if (scene.IsFirstPerson()) renderer.ClearStencil();
    renderer.PopStates();
    return Z48_LOG_UNLESS(isDrawn, "Drawing of the turn arrow surface failed!");
}

bool CRouteTurnArrow::RenderSurface(const IRouteScene& scene) const {
    constexpr uint8_t kTranslucent = 0x64;
    IMapView& view = scene.GetMapView();
    CRenderer& renderer = view.GetRenderer();
    const CLayerMgr& layers = scene.GetLayers();
    const bool isTranslucent = !z48Platform::GetEdition().showsRouteAsGuided && !scene.IsNavigationViewActive();
    if (isTranslucent) renderer.SetBlending(true);
    const auto begin = [&](ELayerProperty property) {
        TRgba color = 0;
        layers.GetLayerColor(ELayerGroup::eRoutes, eTurnArrow, property, color);
        renderer.SetColor(isTranslucent || scene.IsFirstPerson() ? WithAlpha(color, kTranslucent) : color);
        renderer.GetBuffer().Begin(EBatch::Triangles, false);
    };

    const float width = GetWidth(scene);
    const float border = layers.GetScaledLineWidth(ELayerGroup::eRoutes, eTurnArrow, CLayerMgr::ELine::Outline);
    bool isDrawn = true;
    if (!scene.IsFirstPerson() && border > 0) {
        begin(eColor0);
        isDrawn = RenderSegments(view, width + border) && CLink::RenderMarginLine(view, m_head, {.exactWidth = border});
    }
    begin(eColor1);
    isDrawn &= scene.IsFirstPerson() ? CLink::RenderMarginLine(view, m_body, {.exactWidth = width})
                                     : RenderSegments(view, width);
    isDrawn &= renderer.DrawAreaOGL(std::span(m_head).first(3), TDrawAraType::Triangles, true, true);
    renderer.GetBuffer().End();
    return isDrawn;
}

// One by one, so that their round ends make the corners.
bool CRouteTurnArrow::RenderSegments(IMapView& view, float width) const {
    for (size_t i = 0; i + 1 < m_body.size(); ++i) {
        if (!CLink::RenderMarginLine(view, GetPoints().subspan(i, 2), {.exactWidth = width})) return false;
    }
    return true;
}
