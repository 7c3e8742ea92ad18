// What does a frame show of a drawn route, and in which order?
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"

// --- Culling

bool CRouteDrawingData::Culling() {
    // From higher up the links stay when the route leaves the view as a whole.
    constexpr float kHighestToDrop = 4000;
    if (!m_view || !m_route.GetMap()) return true;
    const CMapController& controller = GetController();
    // Hidden until proved otherwise: each early return below leaves the view without a route, and
    // Render then draws nothing.
    m_view->isVisible = false;
    m_waypoints.Culling(m_scene);
    IRouteGuidance* spline = nullptr;
    if (!m_isValid || !ChooseSource(spline)) return true;

    // Above 4000 this holds even when the box is out of sight, so the links culled earlier aren't
    // cleared and needn't be built again.
    m_view->isVisible = controller.IsRectVisible(m_route.GetBox()) || controller.GetCameraAltitude() > kHighestToDrop;
    if (!m_view->isVisible) {
        m_view->links.clear();
        return true;
    }
    // Links behind the vehicle vanish from the end of the array. If 12 were known and 10 are left,
    // those from index 10 on must go before anything is culled by index.
    const size_t count = m_route.GetPathLinks().size();
    Z48_ASSERT_AS(count <= m_uNumPathLinks, "pPathLink->size() <= m_uNumPathLinks");
    if (count < m_uNumPathLinks) DropLinksFrom(count);
    const bool isBuilt = m_view->CullLinks({m_route, controller, m_usedLine, spline, GetAnimationReach()});
    m_view->CullArrows(m_scene);
    return isBuilt;
}

// Through the windscreen the route is the spline of guidance, and without one there is none: false then.
bool CRouteDrawingData::ChooseSource(IRouteGuidance*& spline) {
    // The caller passes null, and it stays null unless all three conditions hold.
    IRouteGuidance* const guidance = GetGuidance();
    if (m_scene.IsFirstPerson() && guidance && guidance->HasSpline()) spline = guidance;
    // No spline counts as a state of its own. So a change between map and spline throws away the
    // links just as a new spline does, since they were built from the other source.
    const std::optional<uint32_t> state = spline ? std::optional(spline->GetSplineState()) : std::nullopt;
    if (std::exchange(m_view->splineState, state) != state) {
        m_view->links.clear();
        RebuildTurnArrow();
    }
    return spline || !m_scene.IsFirstPerson();
}

void CRouteDrawingData::RebuildTurnArrow() {
    // The arrow loses its segment before guidance is asked to place it again. Without guidance it
    // therefore stays unplaced, rather than pointing along the old line.
    const int32_t segment = std::exchange(m_view->GetArrow(ETurnArrow::Next).segment, CRouteView::TArrow::kNone);
    IRouteGuidance* const guidance = m_scene.GetGuidance();
    if (guidance && segment >= 0) guidance->UpdateTurnArrow(*this, ETurnArrow::Next, segment);
}

void CRouteDrawingData::HideAll() {
    // The markers don't belong to a view's state, so they are hidden even when none is selected.
    m_waypoints.HideAll();
    if (!m_view) return;
    m_view->links.clear();
    m_view->isVisible = false;
}

// --- The animation

void CRouteDrawingData::StartRouteAnimation(int32_t durationMs, z48Api::IProgressListener* listener) {
    const TViewKey view = m_scene.GetActiveView();
    CMapController* const controller = m_scene.GetController(view);
    if (!controller) return;
    // An animation in another view ends here, but its listener is told at the very end, when the
    // new state is complete.
    z48Api::IProgressListener* const elsewhere = m_animation.view != view ? HaltAnimation() : nullptr;
    SelectRoute(view);
    // Links that are already built may reach beyond the animated part; the next culling builds
    // them up to its reach.
    m_view->links.clear();
    controller->StartRouteAnimation(static_cast<int32_t>(m_routeId), durationMs, 0);
    m_animation = {view, listener};
    m_scene.RequestUpdate(view);
    Z48_LOG(Error, "CRouteDrawingData::StartRouteAnimation()");
    // From here on just local variables are used, because the first listener may already have
    // deleted the route.
    if (elsewhere) elsewhere->NotifyComplete(z48Api::KCancelled, nullptr);
    if (listener) listener->NotifyStart(true);
}

bool CRouteDrawingData::IsRouteAnimationRunning() const {
    const CMapController* const controller = m_scene.GetController(m_animation.view);
    return controller && controller->IsRouteAnimationActive(static_cast<int32_t>(m_routeId));
}

// How many metres from the start are shown, or nothing when there is no limit. With a length of
// 20000 and a progress of 0.25 the reach is 5000.
std::optional<int32_t> CRouteDrawingData::GetAnimationReach() const {
    const CMapController& controller = GetController();
    const float progress = controller.GetAnimationProgress();
    if (!controller.IsRouteAnimationActive(static_cast<int32_t>(m_routeId)) || progress >= 1) return std::nullopt;
    return z48Saturate<int32_t>(m_route.GetLength() * double{progress});
}

// The controller may have been busy, or have been stopped by someone else: that is an end as well.
void CRouteDrawingData::ReportAnimation() {
    // View 0 means that no animation is recorded. One in another view waits until that view is
    // active again.
    const TViewKey view = m_animation.view;
    if (view == 0 || view != m_scene.GetActiveView()) return;
    m_scene.RequestUpdate(view);
    if (!IsRouteAnimationRunning()) {
        StopRouteAnimation();
    } else if (GetController().GetAnimationProgress() < 1) {
        if (m_animation.listener) m_animation.listener->NotifyProgress(GetController().GetAnimationPercent());
    } else {
        GetController().StopAnimation();
        // The record is emptied before the listener hears of the end, so it can start a new
        // animation from within the call without having it wiped afterwards.
        z48Api::IProgressListener* const listener = std::exchange(m_animation, {}).listener;
        if (!listener) return;
        Z48_LOG(Info, "Route animation completed succesfully");
        listener->NotifyComplete(z48Api::KNoError, nullptr);
    }
}

// Leaves the call to the listener to its callers, which can finish their own work first. The
// record is emptied even if the controller has stopped already.
z48Api::IProgressListener* CRouteDrawingData::HaltAnimation() {
    if (IsRouteAnimationRunning()) {
        m_scene.GetController(m_animation.view)->StopAnimation();
        Z48_LOG(Error, "CRouteDrawingData::StopRouteAnimation()");
    }
    return std::exchange(m_animation, {}).listener;
}

bool CRouteDrawingData::StopRouteAnimation() {
    // Must be asked before halting, which ends it. If the controller was stopped elsewhere, the
    // listener still hears of a cancellation, but the answer is false.
    const bool wasRunning = IsRouteAnimationRunning();
    if (z48Api::IProgressListener* const listener = HaltAnimation())
        listener->NotifyComplete(z48Api::KCancelled, nullptr);
    return wasRunning;
}

// --- Drawing

bool CRouteDrawingData::Render() {
    if (!m_isValid || !m_view || !m_view->isVisible || !m_route.GetMap()) return true;
    CRenderer& renderer = m_scene.GetMapView().GetRenderer();
    const float width = m_scene.GetLayers().GetScaledLineWidth(ELayerGroup::eRoutes, eRoute, CLayerMgr::ELine::Inner);
    // The drawing below changes blending, texture and stencil states; the matching pop gives the
    // renderer back as it was.
    renderer.PushStates();
    renderer.SetBlending(IsTranslucent());
    renderer.DisableState(RS_TEXTURE);
    DrawRoute(width);
    DrawDirections(width);
    const bool isDrawn = m_view->RenderArrows(m_scene);
    renderer.PopStates();
    return isDrawn;
}

bool CRouteDrawingData::IsTranslucent() const {
    return m_scene.IsFirstPerson() && m_scene.GetFadeLevel() != UINT8_MAX;
}

TRouteColors CRouteDrawingData::ChooseColors() const {
    constexpr uint32_t kRestrictedRoute = 2;
    // A colour of 0 means that none was set, and the map's layer supplies it. Set colours are
    // kept, each independently of the others.
    const auto choose = [&](TRgba color, uint32_t layer, ELayerProperty property) {
        if (color == 0) m_scene.GetLayers().GetLayerColor(ELayerGroup::eRoutes, layer, property, color);
        return color;
    };
    return {choose(m_colors.outline, eRoute, eColor0), choose(m_colors.ahead, eRoute, eColor1),
            choose(m_colors.passed, eRoute, eColor3), choose(m_colors.other, kRestrictedRoute, eColor1)};
}

std::optional<TRouteVehicle> CRouteDrawingData::FindVehicle() const {
    const IRouteGuidance* const guidance = GetGuidance();
    const std::optional<IRouteGuidance::TMatch> match = guidance ? guidance->GetMatchedLinkVertex() : std::nullopt;
    if (!match) return std::nullopt;
    return TRouteVehicle{*match, guidance->GetVehiclePosition()};
}

void CRouteDrawingData::DrawRoute(float width) {
    constexpr float kSymbolsPerLine = 2.5f, kChevronsPerLine = 0.82f;
    constexpr uint8_t kTranslucent = 0x96;
    const float border =
        m_scene.GetLayers().GetScaledLineWidth(ELayerGroup::eRoutes, eRoute, CLayerMgr::ELine::Outline);
    if (width == 0 && border == 0) return;
    const bool isFirstPerson = m_scene.IsFirstPerson();
    // Through the windscreen a thin route is widened to at least 1: a width of 0.4 with a border
    // of 0.2 gives 1 instead of 0.6.
    const float total = isFirstPerson ? std::max(width + border, 1.0f) : width + border;
    const TRouteColors colors = ChooseColors();
    const z48Platform::TEdition& edition = z48Platform::GetEdition();
    // Outside navigation the textured line replaces outline and inner line together, unless the
    // edition wants the guided look everywhere.
    if (!m_scene.IsNavigationViewActive() && !edition.showsRouteAsGuided) {
        return m_symbols.DrawTextured(m_view->links, total * kSymbolsPerLine, colors, FindVehicle());
    }

    IMapView& view = m_scene.GetMapView();
    // The outline goes first and the inner line over it: with a width of 8 and a border of 4, a
    // line of 12 lies below one of 8. All its parts have one colour, so it needs no vehicle.
    if (border > 0) {
        const TRgba outline = IsTranslucent() ? WithAlpha(colors.outline, kTranslucent) : colors.outline;
        if (IsTranslucent()) CoverOnlyOnce(view.GetRenderer());
        m_line.Draw(m_view->links, {total, outline, outline, outline}, view, GetController());
        // The stencil must not mask the chevrons or the inner line that follow.
        view.GetRenderer().DisableState(RS_STENCIL_TEST);
    }
    if (isFirstPerson) {
        return m_symbols.DrawChevrons(m_view->links, total * kChevronsPerLine, GetController().GetMetresPerMapUnit());
    }
    // On a real journey the links behind the vehicle are dropped.
    const bool showsPassed = IsSimulating() && edition.showsPassedRoute;
    // Without a vehicle the line isn't told where the passed part ends, so finding one is limited
    // to simulations in editions that show that part.
    const std::optional<TRouteVehicle> vehicle = showsPassed ? FindVehicle() : std::nullopt;
    m_line.Draw(m_view->links, {width, colors.ahead, colors.other, colors.passed, vehicle}, view, GetController());
}

void CRouteDrawingData::DrawDirections(float width) {
    constexpr uint32_t kRouteDirections = 1;
    const CLayerMgr& layers = m_scene.GetLayers();
    if (!m_scene.IsNavigationViewActive() || !layers.GetLayerVisibility(ELayerGroup::eSymbols, kRouteDirections))
        return;
    TRgba color = 0;
    layers.GetLayerColor(ELayerGroup::eSymbols, eOneWay, eColor1, color);
    m_scene.GetMapView().GetRenderer().SetColor(color);
    const IRouteGuidance* const guidance = GetGuidance();
    const std::optional<uint32_t> current = guidance ? guidance->GetCurrentLinkIndex() : std::nullopt;
    // UINT32_MAX stands for no current link; no index of a link gets that high.
    m_symbols.DrawDirections(m_view->links, width, current.value_or(UINT32_MAX));
}
