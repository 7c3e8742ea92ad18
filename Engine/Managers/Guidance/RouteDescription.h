// Shows one instruction of a route on the map: its turn, with an arrow, as near as suits it and turned as the driver
// will see it. Where the last one was shown, too, the camera flies there along the route.
//
// Each view shows an instruction of its own, until the user moves the map. Engine thread only.
#pragma once

#include <optional>
#include <span>

#include "Engine/MapRes/Route/RouteScene.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

class CSceneMgr;
enum class EMoveMode : int32_t;
struct TCameraAngles;
struct TLinkPathData;

class CRouteDescription {
public:
    struct TRequest {
        uint32_t routeId = 0;
        int32_t segment = 0;
        int32_t level = -1;  // as the controller counts them; -1 for the one that suits the turn
        vec2i pixel;         // where the turn is to lie
        EMoveMode mode{};
    };

    explicit CRouteDescription(CSceneMgr& scene) : m_scene(scene) {}

    // Whether there is such an instruction, and it can be shown now.
    z48Api::EApiResult Check(const TRequest& request) const;
    // In the active view. Only after a successful check.
    void ShowRouteDescOnMap(const TRequest& request);
    // In each update of the active view.
    void Update();
    // The segments have other indices now; without a number the route has gone.
    void OnSegmentsDropped(TViewKey view, std::optional<int32_t> count);

private:
    struct TShown {
        TRequest request;
        vec2i turn;
        std::optional<vec2i> centre;    // of the view at rest
        bool isPending = false;         // the map has not arrived there yet
        std::optional<TTurnInfo> last;  // an earlier turn of the route, which was shown before
    };

    std::optional<TTurnInfo> FindTurn(const TRequest& request) const;
    float ChooseAltitude(const TRequest& request, CRouteDrawingData& drawing, bool isWaypoint, double heading) const;
    void MoveTo(const TShown& shown, const TTurnInfo& turn, float altitude, const TCameraAngles& angles) const;
    bool FlyAlongRoute(const TShown& shown, const TTurnInfo& turn, float altitude, const TCameraAngles& angles) const;
    bool IsMapThere(const TShown& shown) const;
    bool HasMoved(TShown& shown) const;

    CSceneMgr& m_scene;
    z48std::map<TViewKey, TShown> m_shown;
};
