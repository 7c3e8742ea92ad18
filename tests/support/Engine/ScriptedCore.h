// A navigation core without any sense for roads: the vehicle is where the phone says, asks for its route once, and
// arrives where it comes near a waypoint. What else guidance is to hear of it, a test tells.
#pragma once

#include <functional>
#include <new>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Engine/QTMap/Data/Reader.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"
#include "SearchSys/src/Navigation/NavInfo.h"
#include "SearchSys/src/Navigation/NavigationEng.h"
#include "SearchSys/src/Routing/PRRouting.h"

// Plays the part of the navigation core with fixed or preset answers and a minimum of behaviour.
// Init takes the partners, and each valid fix then sets position and speed, runs the action of the
// test, follows the route if that is switched on, and has guidance update its view. Following
// needs both a guidance and a routing engine, since FollowRoute uses them unchecked. The public
// fields are for a test to set between fixes, though FollowRoute overwrites parts of info.
class ScriptedCore final : public IGpsAndNav {
public:
    TNavInfo info;
    int32_t nextTurn = 1;
    bool isUnknown = false;
    bool hasNoMemory = false;  // to take up or let go of a map or a route
    float viewDistance = 600;
    std::function<void(INavigationEng&)> onFix;  // done once, in the middle of the work

    bool Init(const TPartners& partners) override {
        // At this point only a call that brings a map fails; one without a reader gets past it.
        if (hasNoMemory && partners.reader) throw std::bad_alloc();
        m_guidance = partners.guidance;
        m_mapId = partners.reader ? partners.reader->GetMapId() : CRoutingEngine::kNoMap;
        // Without an engine among the partners, the earlier one stays in use.
        if (partners.engine) SetRoutingEngine(partners.engine);
        return true;
    }
    bool InitTraffic(IReader*, IUIString*) override { return true; }
    uint32_t GetMapId() const override { return m_mapId; }
    void SetRoutingEngine(CRoutingEngine* engine) override {
        if (hasNoMemory) throw std::bad_alloc();
        m_engine = engine;
        // A new engine has not been asked for a route yet, so the next fix may ask.
        m_hasAsked = false;
    }
    CRoutingEngine* GetRoutingEngine() const override { return m_engine; }
    void AttachRoutingEngine(CRoutingEngine&) override {}
    void SetNavOperationMode(TOperationMode) override {}
    TOperationMode GetNavOperationMode() const override { return {}; }

    bool OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) override {
        // An invalid fix changes nothing: position and speed stay, and the action waits for the
        // next valid one.
        if (!fix.isValid) return false;
        m_position = vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree;
        m_speed = fix.speed;
        // The action is taken out before it runs, so it may set another one for the next fix. It
        // already sees the new position, and if it ends the following, this fix no longer follows
        // the route.
        if (const auto action = std::exchange(onFix, nullptr)) action(*m_guidance);
        if (m_isFollowing) FollowRoute(fix.kind == Z48::TAdvancedLocation::EKind::Emulator);
        m_guidance->UpdateNavigationView();
        changed = true;
        return true;
    }
    vec2d GetCorridorPosition() const override { return m_position; }
    double GetAccuracy() const override { return 5; }
    double GetCompassValue() const override { return 0; }
    std::optional<double> GetHeading(bool) const override { return 1; }
    bool HasCompass() const override { return false; }
    // From metres per second to kilometres per hour: 10 becomes 36.
    float GetSpeed() const override { return m_speed * 3.6f; }
    std::optional<int32_t> GetSpeedLimit() const override { return 50; }
    float GetViewDistance() override { return viewDistance; }
    bool IsInMotion() const override { return m_speed > 0; }
    bool IsNoRoad() const override { return false; }
    bool IsExtrapolating() const override { return false; }
    bool IsPositionLost() const override { return false; }
    bool IsPositionUnknown() const override { return isUnknown; }

    CMatchLinkView GetMatchLinkView() const override { return {}; }
    const TLinkMapMatchInfo* GetMatchedLink() const override { return nullptr; }
    int32_t GetPathLink() const override { return INT32_MAX; }
    bool IsFollowingRoute() const override { return m_isFollowing; }
    void SetFollowingRoute(bool follows) override {
        // Thrown before anything is changed, so the core goes on following, or not, as before.
        if (hasNoMemory) throw std::bad_alloc();
        m_isFollowing = follows;
        // Switching in either direction allows one new request for a route.
        m_hasAsked = false;
        if (!follows && m_engine) m_engine->ClearPath(true, true);
    }
    bool HasRoute(bool complete) const override { return m_engine->HasRoute(complete); }
    bool IsOnRoute() const override { return m_isFollowing && m_engine->HasRoute(true); }
    const TNavInfo& GetNavInfo() const override { return info; }
    int32_t GetNextTurnSegment() const override { return nextTurn; }
    void AnnounceGuidance() override {}
    void ResetAnnouncement() override {}

    void Reset(bool) override {}
    void ResetGpsInfo() override {}
    void ClearMatchLinks() override {}
    void ResetSmoothing(bool, bool) override {}
    void SetLookAheadTime(int32_t) override {}
    bool HasDisplayedHeadingChanged() override { return false; }
    bool IsRouteStraightAhead(uint32_t) override { return false; }
    bool HasRouteSpline() const override { return false; }
    bool TakeSplineUpdated() override { return false; }
    ISmootherVisualInfo* GetSmootherVisualInfo() override { return nullptr; }
    CTmc* GetTraffic() const override { return nullptr; }
    void ResetTraffic() override {}

private:
    void FollowRoute(bool isSimulated) {
        // While a route is being computed, info keeps what the last fix left in it.
        if (m_engine->IsComputing()) return;
        info.hasNoRoute = !m_engine->HasRoute(true);
        info.isOfRoute = !info.hasNoRoute;
        if (info.hasNoRoute) {
            // Only the first fix without a route asks for one. Later ones return here until
            // SetFollowingRoute or SetRoutingEngine clears the flag, so a failed request is not
            // repeated with every fix.
            if (std::exchange(m_hasAsked, true)) return;
            // The engine gets the vehicle's present position before guidance is told to compute.
            m_engine->PrepareRecalculation(vec2i(m_position), {});
            m_guidance->ComputeRoute(isSimulated ? TRouteCalcMode::Simulation : TRouteCalcMode::Navigation, false);
            return;
        }
        // The limit itself counts as arrival: at 20 the waypoint is reached, at 21 not yet.
        constexpr int32_t kArrived = 20;
        const CSSWaypoints& waypoints = m_engine->GetWaypoints();
        if (waypoints.GetCount() == 0) return;
        const int32_t left = GetApproxDistanceM(vec2i(m_position), waypoints.GetWaypoint(0)->position);
        // Both distances are measured directly to the next waypoint, even if others follow it.
        info.toWaypoint.distance = info.toDestination.distance = left;
        if (left > kArrived) return;
        // Counted before guidance and engine hear of the arrival, so it does not depend on what
        // they do to the waypoints. Of 2 waypoints 1 remains and the following goes on; after the
        // last one it ends.
        const int32_t remaining = waypoints.GetCount() - 1;
        m_guidance->WaypointReached(remaining);
        m_engine->PassWaypoint();
        // Sets the field directly, because SetFollowingRoute would also clear the path of the
        // engine.
        if (remaining == 0) m_isFollowing = false;
    }

    INavigationEng* m_guidance = nullptr;
    CRoutingEngine* m_engine = nullptr;
    uint32_t m_mapId = CRoutingEngine::kNoMap;
    vec2d m_position;
    float m_speed = 0;
    bool m_isFollowing = false;
    bool m_hasAsked = false;
};
