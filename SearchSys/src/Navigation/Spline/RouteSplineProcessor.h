// Follows the vehicle along the part of the route that lies near it.
//
//     if (processor.FindNearestRoutesSegments(place, pathLink, matches)) ...  // every hundred metres
//     processor.UpdateSpline(best) && processor.MatchOnSpline(best, place);   // for each fix
//     processor.GetEstimatedGPSPointOnSpline(metres, true, false);            // for each picture
//
// Places are map-relative unless something else is said. The route may be read while its engine does not compute.
// Engine thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Navigation/Matching/SmootherVisualInfo.h"
#include "SearchSys/src/Navigation/Spline/RoutePoints.h"
#include "SearchSys/src/Navigation/Spline/SmoothSpline.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

class C3DFile;
class CRoutingEngine;

class CRouteSplineProcessor {
public:
    // Both may be null and belong to the caller.
    void Init(CRoutingEngine* engine, C3DFile* map);

    // The route near the vehicle is to be collected anew. In full, where it was on the route is forgotten as well, and
    // where the waypoints of the route are.
    void Reset(bool full);
    void ResetPositions();

    // --- The links near the vehicle

    // Collects them, up to the next waypoint, and adds their segments to the matches. The path link is that of the last
    // match.
    bool FindNearestRoutesSegments(const vec2i& place, uint32_t currentPathLink,
                                   z48std::vector<TLinkMapMatchInfo>& matches);
    // By the last collection.
    bool HasRefreshedWaypoints() const { return m_hasRefreshedWaypoints; }

    // --- The matches

    // Computes the spline anew when the links or the chain of the match are others.
    bool UpdateSpline(const TLinkMapMatchInfo& match);
    bool MatchOnSpline(const TLinkMapMatchInfo& match, const vec2d& fix);

    enum EContext : uint32_t { Current, Previous, Estimated };
    // Whether it was on the route.
    bool IsContextValid(EContext context) const { return m_contexts[context].isOnRoute; }
    // In metres from the position on the spline; 0 when there is no way to tell.
    double GetDistanceOnSpline(EContext context) const;
    // Makes that position the estimated match.
    bool StoreSplinePositionContext();

    // --- The spline

    bool HasSpline() const { return m_isSplineValid; }
    bool TakeSplineUpdated() { return std::exchange(m_isSplineUpdated, false); }
    // Another number for each one.
    uint32_t GetSplineState() const { return m_splineState; }

    struct TEstimate {
        vec2d position;      // degrees
        double heading = 0;  // degrees clockwise from north
    };
    // So many metres from the position, which may move there. Beyond the ends the spline goes on as it ended, if that
    // is allowed; otherwise the position stays. None when there is no position.
    std::optional<TEstimate> GetEstimatedGPSPointOnSpline(double metres, bool update, bool allowOutside);
    bool IsRouteStraightAhead(uint32_t metres) const;

    // --- Drawing; see ISmootherVisualInfo

    using TChainType = ISmootherVisualInfo::TChainType;
    using TBuffPoints = ISmootherVisualInfo::TBuffPoints;
    uint32_t GetChainCount(TChainType type) const;
    std::optional<TBuffPoints> GetChainPts(TChainType type, uint32_t chain);
    std::optional<TBuffPoints> GetSplinePts(uint32_t pathLink, const ISmootherVisualInfo::TReach& reach);
    bool IsPathLinkInSplineChain(uint32_t pathLink) const;

private:
    struct TMatchContext {
        bool isOnRoute = false;
        CSmoothSpline::TSegmentPlace place;  // within the chain
        vec2i projection;
    };
    // Where the waypoints cut a link of the path.
    struct TWaypointRouteLink {
        uint32_t pathLink = 0;
        TLinkWaypoints cuts;
    };

    void NoteWaypoints();
    void CollectCandidates(const recti& box, uint32_t currentPathLink);
    bool ReadCandidate(uint32_t pathLink, const vec2i& place, const recti& box,
                       z48std::vector<TLinkMapMatchInfo>& matches);
    std::optional<int32_t> CutLinkAtWaypoints(uint32_t pathLink, z48std::vector<vec2i>& points) const;
    void FillSegments(uint32_t pathLink, int32_t firstSegment, const vec2i& place, const recti& box,
                      z48std::vector<TLinkMapMatchInfo>& matches) const;

    TBuffPoints ToDrawing();

    CRoutingEngine* m_engine = nullptr;
    C3DFile* m_map = nullptr;

    CRoutePoints m_points;
    z48std::vector<TWaypointRouteLink> m_waypoints;
    bool m_knowsWaypoints = false;
    bool m_hasRefreshedWaypoints = false;

    CSmoothSpline m_spline;
    std::optional<uint32_t> m_chain;  // for which the spline was computed
    bool m_isSplineStale = true;
    bool m_isSplineValid = false;
    bool m_isSplineUpdated = false;
    uint32_t m_splineState = 0;
    std::array<TMatchContext, 3> m_contexts;

    // Keep their memory.
    z48std::vector<uint32_t> m_candidates;
    TLinkAllData m_link;
    z48std::vector<vec2d> m_exported;
    z48std::vector<vec2i> m_drawn;
};
