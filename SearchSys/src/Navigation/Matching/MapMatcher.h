// Chooses the piece of road that the vehicle is on.
//
// Every hundred metres the roads around are searched: those of the route when it passes there, and otherwise all. For
// each fix the one is chosen that fits best. A route that does not fit for several fixes is doubted: if a search among
// all roads finds another one, the vehicle has left the route.
//
// What is found stands in CGPSInfo::match. Engine thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "SearchSys/src/Navigation/Matching/FixMotion.h"
#include "SearchSys/src/Navigation/Matching/MatchScore.h"
#include "SearchSys/src/Navigation/Matching/MatchTolerance.h"
#include "SearchSys/src/Navigation/NavigationState.h"
#include "SearchSys/src/Navigation/Spline/RouteSplineProcessor.h"

class CMapMatcher {
public:
    void Init(CGPSInfo& info, C3DFile& map, CRoutingEngine* engine);
    void Reset();
    // The roads are searched anew at the next fix.
    void Restart();

    enum class EMode {
        Full,
        RoadsOnly,  // whether they belong to the route or not
        WithoutSpline,
    };
    // What is known of the vehicle, whose position is that of the current fix.
    struct TVehicle {
        const TFixMotion& motion;
        const TGuidanceNow& guidance;
        double heading = 0;  // degrees
        bool isExtrapolated = false;
        bool isMotionReliable = false;
    };
    // False when the map or the route can't be read. The last match stays then.
    bool Match(const TVehicle& vehicle, EMode mode);

    // The best road is near enough to be the right one.
    bool IsMatched() const { return m_isMatched; }
    bool IsDoubtful(bool isWalking) const;
    bool TakeJumpFlag() { return std::exchange(m_hasJumped, false); }
    void NoteOffset(const vec2i& offset) { m_offsets.Add(offset); }

    CMatchTolerance& GetTolerance() { return m_tolerance; }
    CRouteSplineProcessor& GetSpline() { return m_spline; }
    const CRouteSplineProcessor& GetSpline() const { return m_spline; }

private:
    bool FindCandidates(const TVehicle& vehicle, EMode mode, const vec2i& place);
    // The links behind it are not among the candidates.
    bool HasPassedWaypoint() const;
    void ForgetCandidates();
    void MeasureCandidates(const vec2d& place);
    int32_t ChooseBest(const TVehicle& vehicle, const vec2i& place);
    bool ProcessSplinedRoute(const TVehicle& vehicle, int32_t score);
    bool HasMissedRamp(const TVehicle& vehicle);
    // Whether the vehicle is on the route after all.
    bool ReconsiderRoute(const TVehicle& vehicle);
    void DeleteBehindStreets(const TVehicle& vehicle);

    CGPSInfo* m_info = nullptr;
    C3DFile* m_map = nullptr;
    CRoutingEngine* m_engine = nullptr;

    CRouteSplineProcessor m_spline;
    CMatchOffsets m_offsets;
    CMatchTolerance m_tolerance;
    std::optional<vec2i> m_searchedPlace;  // around which the candidates lie
    bool m_isFromRoute = false;            // they belong to the route,
    int32_t m_waypointCount = 0;           // which had so many waypoints left
    THistory<3, bool> m_besideRamp;        // on which it should be, in the last seconds
    bool m_isMatched = false;
    bool m_hasJumped = false;
};
