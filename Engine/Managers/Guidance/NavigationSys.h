// Guidance: it leads along the route of the drive, hands each fix to the navigation core, and passes on what that finds
// out: to the host, to the alarms and to the map.
//
//     fix -> GpsDataUpdated -> core (finds the road and the next turn, speaks, asks for new routes)
//                           -> instruction, alarms, listeners
//
// The scene has one from the start of the API's server on. What the core knows of the vehicle is asked there. Whoever
// is told something may end guidance, and start it again. Engine thread only.
#pragma once

#include <memory>

#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Gps/PositionObserver.h"
#include "Engine/Gps/TripStatistics.h"
#include "Engine/Managers/Guidance/Drive.h"
#include "Engine/Managers/Guidance/RouteDescription.h"
#include "Engine/Managers/Guidance/RouteKeeper.h"
#include "Engine/Managers/Position/NavigationArrow.h"
#include "Engine/Navigation/Alarms.h"
#include "Engine/Navigation/Instruction/NavigationInstruction.h"
#include "Engine/Navigation/SunWatch.h"
#include "Engine/QTMap/HeldMap.h"
#include "Platform/Core/ScopeExit.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"
#include "SearchSys/src/Navigation/NavigationEng.h"

enum class TAffectResults : int32_t;

class CNavigationSys final : public z48PHeapObject,
                             public IRouteGuidance,
                             public IAlarmVehicle,
                             public IGpsGuidance,
                             private INavigationEng,
                             private IMapObserver {
public:
    // The prompt outlives it.
    CNavigationSys(CSceneMgr& scene, std::unique_ptr<IGpsAndNav> core, z48Api::Audio::IPrompt& prompt);
    ~CNavigationSys() override;
    bool Init();

    IGpsAndNav& GetCore() const { return *m_pGpsAndNav; }
    CRouteDescription& GetRouteDescription() { return m_description; }

    // Null for nobody.
    void SetRouteKeeper(IRouteKeeper* keeper) { m_keeper = keeper; }
    void SetPositionObserver(IPositionObserver* observer) { m_positionObserver = observer; }

    // --- The route (NavigationSys.cpp)

    // Binds a route of the keeper; without an engine there is none any more. The core goes over to its map.
    void SetRoutingObj(CRoutingEngine* engine, uint32_t routeId, uint32_t mapId);
    // The core lets go of what it followed. When active it begins anew: it asks for the calculation of its route.
    void ActivateNavigation(bool active);
    // The core has heard of all that was asked of it. Otherwise a route that was deleted has to stay: somebody is told
    // something from within the core's work, or memory was refused, and the next frame tries again.
    bool IsCoreUpToDate() const { return !m_isCoreAtWork && !m_wishes.IsAny(); }
    uint32_t GetMapId() const { return m_map.GetId(); }
    // Says the next manoeuvre again.
    void RefreshGuidance();
    // The core can't say so: the route goes with its failure.
    void TellNoRoute();
    // In every frame.
    void UpdateNavigation() {
        TakeUpWishes();
        if (m_keeper) m_keeper->UpdateNavigation();
    }

    // IRouteGuidance
    CRouteDrawingData* GetCurrentRouteDrawing() const override;
    bool IsFollowingRoute() const override { return m_drive.IsGuided(); }
    bool IsRouteReady() const override { return m_drive.IsRouteReady(); }
    bool HasUsableFix(bool strict) const override;
    std::optional<uint32_t> GetCurrentLinkIndex() const override;
    std::optional<TMatch> GetMatchedLinkVertex() const override;
    vec2i GetVehiclePosition() const override;
    int32_t GetAlarmLookAhead() const override;
    bool HasSpline() const override { return m_pGpsAndNav->HasRouteSpline(); }
    uint32_t GetSplineState() const override;
    bool IsPathLinkInSplineChain(uint32_t link) const override;
    std::optional<std::span<const vec2i>> GetSplinePts(uint32_t link) override;
    void UpdateTurnArrow(CRouteDrawingData& drawing, ETurnArrow arrow, int32_t segment) override;
    void OnSegmentsDropped(TViewKey view, std::optional<int32_t> count) override;

    // --- The traffic (NavigationTraffic.cpp)

    bool IsTmcUpdateInProgress() const;
    // Blocks so many metres of the route ahead, or the way from a manoeuvre to the next; -1 stands for none. Without an
    // engine it is the route that is followed.
    TAffectResults SetUserRoadBlocks(int32_t metres, int32_t segment, CRoutingEngine* engine);
    // Has the messages around a place downloaded; without one around the vehicle, or else where the user looks. A
    // listener, which may be null, hears of this download in place of the usual one.
    z48Api::EApiResult UpdateTmc(std::optional<vec2i> place, bool notifies,
                                 std::optional<z48Api::IProgressListener*> listener);

    // --- The vehicle (NavigationFix.cpp)

    // There is no position any more, or it has nothing to do with the last one.
    void ResetVehicle();
    // It stands where it is, and goes on from there.
    void HoldVehicle();

    // IAlarmVehicle
    std::optional<vec2i> GetPlace() const override;
    double GetHeading() const override { return m_pGpsAndNav->GetHeading(false).value_or(0); }
    const z48Api::IPosition& GetPosition() const override { return m_position; }

private:
    // NavigationSys.cpp
    bool InitGpsAndNav(uint32_t mapId);
    bool InitCore();
    void LeaveMap();
    void OnMapClosing(uint32_t mapId) override;
    bool IsRouteComplete() const { return IsFollowingRoute() && IsRouteReady(); }
    [[nodiscard]] auto MarkCoreAtWork() {
        m_isCoreAtWork = true;
        return z48PScopeExit([this] { m_isCoreAtWork = false; });
    }
    template <class Call>
    void LetCoreWork(Call call) {
        {
            const auto work = MarkCoreAtWork();
            call(*m_pGpsAndNav);
        }
        TakeUpWishes();
    }
    void TakeUpWishes();
    template <class Step>
    static void Fulfil(bool& wish, Step step);
    void BindCore();

    // NavigationTraffic.cpp
    bool InitTraffic(uint32_t mapId);
    bool InitTrafficAt(const vec2i& place);
    std::optional<vec2i> FindPlaceForTraffic() const;

    // INavigationEng
    void UpdateNavigationView() override;
    bool ComputeRoute(TRouteCalcMode mode, bool recalculates) override;
    void WaypointReached(int32_t remaining) override;
    void NotifyTunnelEntered() override;
    void NotifyTunnelLeft() override;
    bool IsNavigationViewActive() const override { return m_drive.IsNavigationViewActive(); }
    bool GetMapServiceOption() const override;
    bool Is3DView() const override;
    bool IsInHand() const override;
    std::optional<double> GetGpsValue() const override;
    std::optional<vec2i> GetLastValidPosition() const override;

    // IGpsGuidance
    const Z48::TAdvancedLocation* GetSimulatedLocation() const override;
    void GpsDataUpdated(const Z48::TAdvancedLocation& fix, bool isViewUpToDate) override;
    void ResetFromGps() override;
    void ClearVehiclePosition() override;
    void SetGpsSourceKind(int32_t lookAheadTime) override { m_pGpsAndNav->SetLookAheadTime(lookAheadTime); }

    // Steps of a fix
    void CheckMap(const Z48::TAdvancedLocation& fix);
    void UpdatePosition(Z48::TAdvancedLocation& fix);
    void ShowProgress(const Z48::TAdvancedLocation& fix);
    void UpdateInstruction(const Z48::TAdvancedLocation& fix);
    bool IsOutsideMap(const Z48::TAdvancedLocation& fix);
    void TellListeners(const Z48::TAdvancedLocation& fix);
    void UpdateMonitoring(const Z48::TAdvancedLocation& fix);
    float GetCompassAngle() const;
    void UpdateTurnArrows();
    IAlarmMonitors* GetAlarmMonitors() const;

    CSceneMgr& m_scene;
    CDrive& m_drive;
    // The core reads the map, and drives with an engine of its own while there is no route.
    CHeldMap m_map;
    CHeldMap m_trafficMap;
    z48ApiImpl::CRoutePreferencesImpl m_gpsRoutePreferences;
    std::unique_ptr<CRoutingEngine> m_gpsRoutingEngine;
    std::unique_ptr<IGpsAndNav> m_pGpsAndNav;
    z48Api::Audio::IPrompt& m_prompt;

    IRouteKeeper* m_keeper = nullptr;
    IPositionObserver* m_positionObserver = nullptr;

    // What the core still has to be told of the drive.
    struct TWishes {
        bool stop = false;
        bool bind = false;
        bool reset = false;
        bool hold = false;

        bool IsAny() const { return stop || bind || reset || hold; }
    };
    TWishes m_wishes;
    bool m_isCoreAtWork = false;

    CNavigationInstruction m_instruction;
    CRouteDescription m_description;
    z48ApiImpl::CPositionImpl m_position;
    CTripStatistics m_statistics;
    CSunWatch m_sun;
    std::optional<vec2i> m_checkedPlace;  // where the map was last looked for
    struct TCoverage {
        vec2i place;
        uint32_t mapId;
        bool isOutside;
    };
    std::optional<TCoverage> m_coverage;  // as it was last looked up
    std::optional<CNavigationArrow::TFix> m_shown;
    float m_shownDistance = 0;  // that the view was to show ahead of it
    int64_t m_trackTime = 0;    // of the steady clock, when the route's picture got its last point
};
