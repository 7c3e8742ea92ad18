// One pass of the search for the cheapest way from a waypoint to the next.
//
// Two sides take turns. The cost of a state is that of the way from its side's waypoint to the far end of its link.
// Whenever a side steps on to a link that the other one has reached in the same direction of travel, there is a whole
// way; none that is still to be found can cost less than the cheapest waiting states of both sides together, and that
// ends the search.
#pragma once

#include <array>
#include <optional>

#include "SearchSys/src/Routing/Search/ComposedLinks.h"
#include "SearchSys/src/Routing/Search/RoadHierarchy.h"
#include "SearchSys/src/Routing/Search/SearchTree.h"
#include "SearchSys/src/Routing/Search/TurnRestrictions.h"

class CLinkSearch {
public:
    enum class EOutcome : uint8_t {
        Found,
        NoWay,
        NoRoom,  // for more links
        Ended,   // for a reason that the routing info tells, or because the map can't be read
    };

    // The context's memory is in use for as long as the search lives.
    CLinkSearch(const TSearchContext& context, const TLeg& leg, CRoadNetwork& network, CRoadHierarchy& hierarchy);

    // The progress that it reports begins at that percentage.
    EOutcome Run(int32_t firstPercent);
    // Of one that has been found; with composed links.
    TWay GetWay() const;
    size_t GetWaitingCount(ESearchSide side) const { return m_sides[side].tree.GetWaitingCount(); }
    // Where there is no way.
    std::optional<TPocket> FindPocket() const;

private:
    using TState = CSearchTree::TState;
    using EDirection = TRoutingInfo::EDirection;

    struct TSide {
        const ESearchSide id;
        const TWaypointMatchData& waypoint;
        CSearchTree tree;
        const TRoadLink* road = nullptr;            // of the waypoint; only until the search is under way
        EDirection direction = EDirection::Either;  // of travel there, where it is prescribed
        CRestrictedZone zone{};
        bool isOnComposed = false;
        bool hasPassedOver = false;  // links that are not there, or that it was not to look at
    };
    // A settled state that the search goes on from.
    struct TOrigin {
        // The first step is chosen with more care, as long as that leaves one.
        enum class EKind : uint8_t { Link, Waypoint, LastResort };

        TSide& side;
        TState state;
        const TRoadLink& road;
        EKind kind = EKind::Link;
        bool against = side.tree.GetStep(state).against;
        int32_t cost = side.tree.GetCost(state);

        bool LeavesAtEnd() const { return (side.id == FromStart) != against; }
    };
    // A step from there.
    struct TMove {
        const TRoadLink& road;
        bool against;
        int32_t turnCost = 0;
    };
    // The two settled states that a link joins; there is none on the side whose waypoint lies on it.
    struct TMeeting {
        std::array<TState, 2> states;
        TWayStep step;
        int64_t cost;
    };

    TSide& GetOther(const TSide& side) { return m_sides[GetOtherSide(side.id)]; }

    bool ReadWaypointLinks();
    bool Allows(const TSide& side, bool against) const;
    bool IsAtJunction(const TSide& side, bool against) const;
    bool FindWayOnOneLink();
    double GetPartialLength(const TSide& side, bool against) const;
    void AddRoots(TSide& side);
    bool Seed(TSide& side, TOrigin::EKind kind);
    void SeedSomehow(TSide& side);
    bool IsFarFromCandidates(bool against, const TLinkRef& next) const;

    bool HasToGoOn(const TSide& side) const;
    void SettleNext(TSide& side);
    void ReportProgress(int32_t cost);
    bool Expand(const TOrigin& from);
    void TurnRound(const TOrigin& from);
    bool Enter(const TOrigin& from, TMove move, bool isWanted);
    bool MayEnter(const TOrigin& from, const TRoadLink& road);
    bool EnterComposed(const TOrigin& from, const TMove& move);
    void Reach(const TOrigin& from, const TMove& move);

    void Meet(const TOrigin& from, const TMove& move);
    bool IsForbidden(const TOrigin& from, const TRoadLink& next);
    bool IsForbidden(const TMeeting& meeting, const TRoadLink& joint);
    void AppendTrail(const TSide& side, TState state);

    const TSearchContext& m_context;
    const TLeg& m_leg;
    CRoadNetwork& m_network;
    CRoadHierarchy& m_hierarchy;
    const CTurnRestrictions m_rules;
    CComposedLinks m_composed;
    std::array<TSide, 2> m_sides;

    std::optional<TMeeting> m_best;
    std::optional<TWayStep> m_onlyLink;  // both waypoints lie on it, one behind the other
    bool m_isFull = false;
    z48std::vector<const TRoadLink*> m_trail;
    double m_firstLengths[2] = {};  // metres from the start to where its link is left: along it, and against it

    int32_t m_firstPercent = 0;
    int32_t m_percent = 0;
    int32_t m_popsUntilReport = 0;
};
