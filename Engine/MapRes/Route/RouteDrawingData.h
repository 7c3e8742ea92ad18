// A calculated route as the map shows it: its line, the arrows at its manoeuvres and the markers of its waypoints.
//
// Whoever keeps the route owns its drawing, calls Create when a calculation has ended, and passes on what the routing
// engine tells of changes. The scene culls and draws it. Each view of the map has a state of its own here; operations
// on "the view" concern the one that was selected last.
//
// The links are read in the routing engine's own array. Before the engine calculates again the drawing is cleared, or
// takes a copy of them. Listeners are called last: they may delete the route. Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/Forward.h"
#include "Engine/MapRes/Route/RouteLine.h"
#include "Engine/MapRes/Route/RoutePieces.h"
#include "Engine/MapRes/Route/RouteSymbols.h"
#include "Engine/MapRes/Route/RouteView.h"
#include "Engine/MapRes/Route/RouteWaypoints.h"
#include "SearchSys/src/Routing/RouteObservers.h"

class CRoutePicture;
enum class EMoveMode : int32_t;

class CRouteDrawingData final : public z48PHeapObject {
public:
    // What has happened to the waypoints: the changes that their list tells, or perhaps nothing.
    enum class TWpDraw : int32_t { Removed = 1, Emptied, Inserted, GpsWaypointSet, Moved, IfChanged };
    using TPathDraw = IUpdateRouteDrawing::EPathChange;

    // The scene and the engine live longer.
    CRouteDrawingData(IRouteScene& scene, CRoutingEngine& engine, uint32_t routeId, uint32_t mapId);
    ~CRouteDrawingData();
    CRouteDrawingData(const CRouteDrawingData&) = delete;
    CRouteDrawingData& operator=(const CRouteDrawingData&) = delete;

    uint32_t GetRouteId() const { return m_routeId; }
    uint32_t GetMapId() const { return m_route.GetMapId(); }
    const CRoutePathAdapter& GetRoutePathAdapter() const { return m_path; }

    // --- The route (RouteDrawingData.cpp)

    // Of the path that the engine has now. The simulation may be null.
    void Create(IRouteSimulation* simulation);
    // The markers stay.
    void Clear();
    bool IsValid() const { return m_isValid; }
    // The route stays as it is drawn now, until the next Clear or Create.
    void CopyPathLinks() { m_route.CopyPathLinks(); }
    // The listener may be null.
    void UpdateRouteDrawing(TPathDraw change, z48Api::INavigationListener* listener);
    bool UpdateWaypoints(TWpDraw change);

    // Its box, its links and their points.
    CRouteGeometry& GetGeometry() { return m_route; }
    const CRouteGeometry& GetGeometry() const { return m_route; }
    CRouteWaypoints& GetWaypoints() { return m_waypoints; }
    const CRouteWaypoints& GetWaypoints() const { return m_waypoints; }
    // What lies ahead of the vehicle, while guidance follows the route: as of the last fix.
    void UpdatePieces();
    CRoutePieces& GetPieces() { return m_pieces; }
    // Null unless it is valid.
    CRoutePicture* GetPicture() const { return m_picture.get(); }
    // Guidance has this route, and is under way on it.
    bool IsFollowed() const;
    // The simulation has it.
    bool IsSimulated() const { return m_simulation && m_simulation->GetRouteDrawing() == this; }
    bool PreloadRouteTiles() const { return m_route.PreloadRouteTiles(); }
    // The next link toward the destination that can be driven on, whose index it becomes. Null behind the last one.
    const CRouteLink* GetForwardSimulationLink(uint32_t& index);

    // --- Views

    // Makes a state for it if it has none. View 0 changes nothing.
    void SelectRoute(TViewKey view);
    void RemoveRoute(TViewKey view);
    bool HasSelectedRoute() const { return m_view != nullptr; }

    // Null without a view.
    CRouteTurnArrow* GetTurnArrow(ETurnArrow which) { return m_view ? &m_view->GetArrow(which).shape : nullptr; }
    // The path segment at which it stands; see CRouteView::TArrow.
    int32_t GetTurnArrowIndex(ETurnArrow which) const;
    void SetTurnArrowIndex(int32_t segment, ETurnArrow which);

    // These know only the links that the view shows.
    // The road is one that the map draws in that tile.
    bool IsRoadLinkOnRoute(TTileId tile, const CLink& road) const;
    std::optional<uint32_t> GetNumLinkPoints(uint32_t link) const;
    struct TNearest {
        int32_t distance = 0;  // map units
        int32_t segment = -1;  // of the path
    };
    std::optional<TNearest> FindNearest(const vec2i& place, int32_t mostDistance) const;
    // Of the links that the view shows.
    bool IsNearRoute(const vec2i& place, int32_t distance) const { return FindNearest(place, distance).has_value(); }

    // The active view shows all of it.
    bool ZoomToRoute(EMoveMode mode);

    // --- The frame of the active view, which must be the selected one (RouteDrawingFrame.cpp)

    void SetColors(const TRouteColors& colors) { m_colors = colors; }
    // With 1 and 2 the waypoints have their own icons.
    void SetWaypointMarkerMode(int32_t mode) { m_markerMode = mode; }
    int32_t GetWaypointMarkerMode() const { return m_markerMode; }
    bool Culling();
    // The view shows another map.
    void HideAll();
    bool Render();

    // In the active view the route grows from its start; if it does so already, it goes on. The listener may be null.
    void StartRouteAnimation(int32_t durationMs, z48Api::IProgressListener* listener);
    // False when none runs.
    bool StopRouteAnimation();
    bool IsRouteAnimationRunning() const;
    // After each update of a view: tells the listener how far it is, and ends it when it is over.
    void ReportAnimation();

private:
    struct TAnimation {
        TViewKey view = 0;
        z48Api::IProgressListener* listener = nullptr;
    };

    // Null unless it has this route.
    IRouteGuidance* GetGuidance() const;
    bool IsSimulating() const { return IsSimulated() && m_simulation->IsSimulating(); }
    void OnLinkDropped();
    void DropLinksFrom(size_t count);
    int32_t GetSegmentCount() const;
    void UpdateDescriptionIndices(bool reset);

    CMapController& GetController() const { return *m_scene.GetController(m_scene.GetActiveView()); }
    bool ChooseSource(IRouteGuidance*& spline);
    void RebuildTurnArrow();
    std::optional<int32_t> GetAnimationReach() const;
    // Answers whom to tell.
    z48Api::IProgressListener* HaltAnimation();

    bool IsTranslucent() const;
    TRouteColors ChooseColors() const;
    std::optional<TRouteVehicle> FindVehicle() const;
    void DrawRoute(float width);
    void DrawDirections(float width);

    IRouteScene& m_scene;
    const uint32_t m_routeId;
    CRoutePathAdapter m_path;
    CRouteGeometry m_route;
    bool m_isValid = false;
    size_t m_uNumPathLinks = 0;  // as of the last change that it was told
    CRouteWaypoints m_waypoints;
    CRoutePieces m_pieces{m_route};
    std::unique_ptr<CRoutePicture> m_picture;

    IRouteSimulation* m_simulation = nullptr;
    CRouteLink m_simulationLink;

    z48std::map<TViewKey, CRouteView> m_views;
    CRouteView* m_view = nullptr;
    TAnimation m_animation;

    TRouteColors m_colors;
    int32_t m_markerMode = 0;
    TUsedLine m_usedLine;
    CRouteLine m_line;
    CRouteSymbols m_symbols{m_scene};
};
