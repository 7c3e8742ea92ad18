// What becomes of a drawn route when the route, its waypoints or its views change?
#include "Engine/MapRes/Route/RouteDrawingData.h"

#include "Engine/Api/Navigation.h"
#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Route/RoutePicture.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Common/RouteRecord.h"

CRouteDrawingData::CRouteDrawingData(IRouteScene& scene, CRoutingEngine& engine, uint32_t routeId, uint32_t mapId)
    : m_scene(scene), m_routeId(routeId), m_path(engine), m_route(scene, m_path, mapId) {
    // Comes last, when the members are complete; the destructor takes it back.
    m_scene.AddDrawing(*this);
}

CRouteDrawingData::~CRouteDrawingData() {
    // The listener is taken out first but told last, when the scene no longer knows this drawing
    // and a reply cannot reach it that way.
    z48Api::IProgressListener* const listener = HaltAnimation();
    m_scene.RemoveDrawing(*this);
    m_scene.RemoveWaypointLabels();
    if (listener) listener->NotifyComplete(z48Api::KCancelled, nullptr);
}

// --- The route

void CRouteDrawingData::Create(IRouteSimulation* simulation) {
    m_simulation = simulation;
    Clear();
    m_route.Create();
    // Kept beside the path, so that OnLinkDropped can check that exactly one link has gone.
    m_uNumPathLinks = m_route.GetPathLinks().size();
    m_picture.reset(new CRoutePicture(m_route, m_waypoints));
    // Clear has taken this back, and it is set again only when route and picture are both there.
    m_isValid = true;
}

void CRouteDrawingData::Clear() {
    m_isValid = false;
    m_uNumPathLinks = 0;
    m_route.Clear();
    // The views are emptied but stay in the map, so m_view still points to one of them.
    for (auto& [key, view] : m_views) view.Release();
    m_pieces.Clear();
    m_picture.reset();
    m_scene.RequestUpdateOfAllViews();
}

void CRouteDrawingData::UpdateRouteDrawing(TPathDraw change, z48Api::INavigationListener* listener) {
    // No listener is told of a passed link.
    if (change == TPathDraw::LinkDropped) return OnLinkDropped();
    if (change != TPathDraw::Cleared && change != TPathDraw::SegmentsDropped) return;
    const bool isCleared = change == TPathDraw::Cleared;
    isCleared ? Clear() : SetTurnArrowIndex(CRouteView::TArrow::kNone, ETurnArrow::Next);
    UpdateDescriptionIndices(isCleared);
    z48Api::IProgressListener* const animationListener = HaltAnimation();
    // Both listeners are called when all else is done, since they may call back into this drawing.
    if (listener) listener->RouteUpdated();
    if (animationListener) animationListener->NotifyComplete(z48Api::KMapClosed, nullptr);
}

// The vehicle has passed the first link.
void CRouteDrawingData::OnLinkDropped() {
    if (!m_isValid) return;
    const size_t count = m_route.GetPathLinks().size();
    Z48_ASSERT_AS(m_uNumPathLinks - 1 == count, "m_uNumPathLinks - 1 == pPathLink->size()");
    // The passed link has the highest number, as links are counted from the far end: of 12 links,
    // 11 goes and 0 to 10 keep their numbers.
    DropLinksFrom(count);
    for (const auto& [key, view] : m_views) {
        if (view.links.empty() && count > 0) m_scene.RequestUpdate(key);
    }
}

void CRouteDrawingData::DropLinksFrom(size_t count) {
    m_uNumPathLinks = count;
    for (auto& [key, view] : m_views) {
        const auto first = view.links.lower_bound(static_cast<uint32_t>(count));
        if (first == view.links.end()) continue;
        view.links.erase(first, view.links.end());
    }
}

// While segments remain, a description arrow that was set becomes stale instead of none, and
// guidance learns how many have gone: 9 before and 7 now make 2. It gets no number when none are
// left.
void CRouteDrawingData::UpdateDescriptionIndices(bool reset) {
    using TArrow = CRouteView::TArrow;
    IRouteGuidance* const guidance = m_scene.GetGuidance();
    const int32_t count = reset ? 0 : GetSegmentCount();
    for (auto& [key, view] : m_views) {
        m_scene.RequestUpdate(key);
        // Without an earlier count there is nothing to subtract from. Past this line, before has a
        // value whenever count is above 0.
        if (!reset && !view.segmentCount) continue;
        int32_t& segment = view.GetArrow(ETurnArrow::Description).segment;
        segment = count > 0 && segment != TArrow::kNone ? TArrow::kStale : TArrow::kNone;
        const std::optional<int32_t> before = std::exchange(view.segmentCount, count);
        if (reset) view.segmentCount.reset();
        if (guidance) guidance->OnSegmentsDropped(key, count > 0 ? std::optional(*before - count) : std::nullopt);
    }
}

int32_t CRouteDrawingData::GetSegmentCount() const {
    // A path that is still being computed counts as having no segments.
    return m_path.IsComputing() ? 0 : static_cast<int32_t>(m_path.GetPathSegments().size());
}

// True also when there is nothing to do. Otherwise the old waypoints and their labels go together,
// before new ones are built.
bool CRouteDrawingData::UpdateWaypoints(TWpDraw change) {
    if (change == TWpDraw::GpsWaypointSet) return true;
    const IWaypointsEng& waypoints = IsSimulated() ? m_simulation->GetWaypoints() : m_path.GetWaypoints();
    if (change == TWpDraw::IfChanged && m_waypoints.LookLike(waypoints, m_path)) return true;
    m_waypoints.Clear();
    m_scene.RemoveWaypointLabels();
    return change == TWpDraw::Emptied || m_waypoints.Build(waypoints, m_path, m_scene);
}

// --- Guidance and simulation

IRouteGuidance* CRouteDrawingData::GetGuidance() const {
    IRouteGuidance* const guidance = m_scene.GetGuidance();
    // Guidance may be busy with another drawing, whose vehicle position and link must not be
    // applied to this one.
    return guidance && guidance->GetCurrentRouteDrawing() == this ? guidance : nullptr;
}

bool CRouteDrawingData::IsFollowed() const {
    const IRouteGuidance* const guidance = GetGuidance();
    return guidance && guidance->IsFollowingRoute();
}

void CRouteDrawingData::UpdatePieces() {
    const IRouteGuidance* const guidance = GetGuidance();
    // Without a usable fix the pieces stay as they were.
    if (!guidance || !guidance->IsFollowingRoute() || !guidance->HasUsableFix(true)) return;
    if (const std::optional<uint32_t> link = guidance->GetCurrentLinkIndex()) {
        m_pieces.Update(*link, guidance->GetVehiclePosition(), guidance->GetAlarmLookAhead());
    }
}

// Goes on towards the far end of the route, where the numbers fall to 0, and leaves in index the
// link it has chosen, for the next call. Links without length or with an invalid cut are passed
// over. The link returned is a member that the next call builds anew.
const CRouteLink* CRouteDrawingData::GetForwardSimulationLink(uint32_t& index) {
    if (index == 0) return nullptr;
    --index;
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    if (!Z48_LOG_UNLESS(!links.empty(), "Invalid pointer to the path link object!")) return nullptr;
    const auto isSkipped = [&] {
        return index < links.size() && (links[index].linkLength <= 0 || !m_route.IsLinkCutValid(index));
    };
    if (index == 0 && isSkipped()) return nullptr;
    while (index > 0 && isSkipped()) --index;
    const bool isBuilt = m_simulationLink.Create(m_route, index, m_usedLine);
    return Z48_LOG_UNLESS(isBuilt, "Creation of the route link %d failed!", index) ? &m_simulationLink : nullptr;
}

// --- Views

void CRouteDrawingData::SelectRoute(TViewKey view) {
    // The key 0 leaves the selection as it is; any other gets an entry here if it has none.
    if (view != 0) m_view = &m_views[view];
}

void CRouteDrawingData::RemoveRoute(TViewKey view) {
    const auto at = m_views.find(view);
    if (at == m_views.end()) return;
    // Done before the erasing, which would leave m_view pointing to a view that is gone.
    if (m_view == &at->second) m_view = nullptr;
    m_views.erase(at);
    if (m_animation.view == view) StopRouteAnimation();
}

int32_t CRouteDrawingData::GetTurnArrowIndex(ETurnArrow which) const {
    return m_view ? m_view->GetArrow(which).segment : CRouteView::TArrow::kNone;
}

void CRouteDrawingData::SetTurnArrowIndex(int32_t segment, ETurnArrow which) {
    if (!m_view) return;
    m_view->GetArrow(which).segment = segment;
    // UpdateDescriptionIndices later subtracts the new count from this one to tell how many
    // segments have gone.
    if (which == ETurnArrow::Description) m_view->segmentCount = GetSegmentCount();
}

bool CRouteDrawingData::IsRoadLinkOnRoute(TTileId tile, const CLink& road) const {
    CQTMapMgr* const map = m_route.GetMap();
    if (!m_isValid || !m_view || !map) return false;
    const TTileHeader header = map->GetTile(tile).header;
    // Turns the record's position into its place behind the first record of the tile: 5300, with
    // the section at 5000 and the first record at 40, gives 260.
    const TLinkRef wanted{road.record - header.roads.position - TRouteLayout(header.roadInfo).firstRecord, tile};
    return std::ranges::any_of(m_view->links, [&](const auto& entry) { return entry.second.GetRoad() == wanted; });
}

std::optional<uint32_t> CRouteDrawingData::GetNumLinkPoints(uint32_t link) const {
    // A link outside the selected view gives no number; at() below needs the entry to exist.
    const bool isVisible = Z48_ASSERT_AS(m_view && m_view->links.contains(link), "iter != m_pVisRouteLinkMap->end()");
    if (!Z48_LOG_UNLESS(isVisible, "Route link %d is not visible", link)) return std::nullopt;
    return m_view->links.at(link).GetLink().GetNumPoints();
}

std::optional<CRouteDrawingData::TNearest> CRouteDrawingData::FindNearest(const vec2i& place,
                                                                          int32_t mostDistance) const {
    const CMapController* const controller = m_scene.GetController(m_scene.GetActiveView());
    if (!m_view || !controller) return std::nullopt;
    const std::span<const TLinkPathData> path = m_route.GetPathLinks();
    std::optional<TNearest> nearest;
    double limit = mostDistance;
    for (const auto& [index, link] : m_view->links) {
        const std::optional<double> distance =
            link.GetDistance(place, limit, controller->GetCamera().GetLongitudeScale());
        // A link beyond the end of the path has no turn to report, so it must not narrow the limit
        // either.
        if (!distance || index >= path.size()) continue;
        // Each hit narrows the search for the links after it, so the last one kept is the nearest.
        limit = *distance;
        nearest = {z48Saturate<int32_t>(limit), path[index].nextTurn};
    }
    return nearest;
}

bool CRouteDrawingData::ZoomToRoute(EMoveMode mode) {
    if (!Z48_LOG_UNLESS(m_isValid, "Route is not valid!")) return false;
    CMapController* const controller = m_scene.GetController(m_scene.GetActiveView());
    if (!controller) return false;
    // It is the active view that moves, which need not be the selected one.
    controller->ZoomToRect(m_route.GetBox(), mode);
    controller->ResetInteractionTime();
    return true;
}
