// The drawn routes, as the scene has them: all that exist, those that the active view shows, and what they ask of the
// engine around them. They belong to whoever keeps the routes. Engine thread only.
#pragma once

#include <span>

#include "Engine/Managers/Scene/ViewOwner.h"
#include "Engine/MapRes/Route/RouteScene.h"
#include "Platform/Core/Z48Std.h"

class CSceneMgr;
class CSceneView;

class CSceneRoutes final : public z48PHeapObject, public IRouteScene {
public:
    explicit CSceneRoutes(CSceneMgr& scene) : m_scene(scene) {}

    static TViewKey GetViewKey(const IViewOwner& owner) { return reinterpret_cast<TViewKey>(&owner); }

    // Null for none.
    void SetGuidance(IRouteGuidance* guidance) { m_guidance = guidance; }
    IRouteGuidance* GetGuidance() const override { return m_guidance; }

    // In the order of their ids.
    std::span<CRouteDrawingData* const> GetRouteDrawings() const { return m_drawings; }
    // Null for a route that has none.
    CRouteDrawingData* GetRouteDrawing(uint32_t routeId) const;
    // That of the route which guidance has; null without one.
    CRouteDrawingData* GetCurrentRouteDrawing() const;
    // The same once guidance can follow it.
    CRouteDrawingData* GetReadyRouteDrawing() const;
    // Whether the active view has it among its routes.
    bool IsShown(const CRouteDrawingData& drawing) const;
    static bool IsShownIn(const IViewOwner& owner, uint32_t routeId);
    // Only the links that the view shows count. True everywhere unless guidance has a route that is ready.
    bool IsNearCurrentRoute(const vec2i& place) const;

    // The view has become the active one, or is about to go.
    void SelectRoutes(const IViewOwner& owner);
    void LeaveRoutes(const IViewOwner& owner);

    // Steps of a frame.
    void CullRoutes();
    void RenderRoutes();
    // When the view has been brought up to date.
    void ReportAnimation();

    // Of one route at a time, in the active view. Nothing happens for an id that no route has.
    void StartRouteAnimation(uint32_t routeId, int32_t durationMs, z48Api::IProgressListener* listener);
    void StopRouteAnimation();
    bool IsRouteAnimationRunning() const;

private:
    void AddDrawing(CRouteDrawingData& drawing) override;
    void RemoveDrawing(CRouteDrawingData& drawing) override;
    CQTMapMgr* GetMap(uint32_t mapId) const override;
    bool IsOnline() const override;
    void GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) const override;

    CMapController* GetController(TViewKey view) const override;
    void RequestUpdate(TViewKey view) override;
    void RequestUpdateOfAllViews() override;
    void RemoveWaypointLabels() override;

    TViewKey GetActiveView() const override;
    IMapView& GetMapView() const override;
    const CLayerMgr& GetLayers() const override;
    bool IsFirstPerson() const override;
    bool IsNavigationViewActive() const override;
    uint8_t GetFadeLevel() const override;
    bool IsNearScreen(const vec2i& place) const override;
    uint32_t GetSymbolTexture(int32_t icon, const vec2i& size) override;

    CSceneView* FindView(TViewKey key) const;
    bool IsOnCurrentMap(const CRouteDrawingData& drawing) const;
    // Calls visit(drawing, TShownRoute) for the routes of a view, the lowest first.
    template <class F>
    void VisitShown(const IViewOwner& owner, F visit) const;

    CSceneMgr& m_scene;
    IRouteGuidance* m_guidance = nullptr;
    z48std::vector<CRouteDrawingData*> m_drawings;
    CRouteDrawingData* m_animated = nullptr;
};
