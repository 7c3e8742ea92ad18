// Turns the links of a route into the list of its manoeuvres, and completes the links on the way.
//
// The work is shared out: CRouteWalk reads the map, CComplexJunction decides what the shape of the roads calls for,
// CSignposts collects signs and lanes. Here roundabouts, ferries, exits and waypoints have their say, and the segments
// are written. One object builds once, on the thread of the calculation.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Turns/ComplexJunction.h"
#include "SearchSys/src/Routing/Turns/RouteWalk.h"
#include "SearchSys/src/Routing/Turns/Signposts.h"

class CSegmentBuilder {
public:
    // The engine has a map.
    CSegmentBuilder(CRoutingEngine& engine, CPathLinkArray& links, CPathSegmentArray& segments);

    [[nodiscard]] bool Build();

private:
    // From the start of the route.
    struct TMilestone {
        uint32_t metres = 0;
        uint32_t seconds = 0;
    };
    struct TPlace {
        int32_t link = -1;
        TMilestone milestone;
        uint8_t roadClassBefore = TPathSegment::kNoClass;
    };
    struct TRoadName {
        z48PWString text;
        z48PWString voice;
        z48std::vector<CHelperFunctions::TRoadNumber> numbers;
    };

    void ProcessStep(TRouteStep& step);
    void CompleteLink(const TRouteStep& step);
    void ReadName(TRouteStep& step);
    void BeginLeg(const TRouteStep& step);
    void PassJunction(const TRouteStep& step);
    void Travel(const TRouteStep& step);
    void Arrive(const TRouteStep& step);
    void Finish();

    EManoeuvre ChooseKind(const TDecision& decision, const TJunction& junction);
    EManoeuvre PassRoundabout(const TDecision& decision, const TJunction& junction);
    std::optional<EManoeuvre> FindCombination(EManoeuvre kind, const TDecision& decision,
                                              const TJunction& junction) const;
    void Combine(EManoeuvre kind, int32_t link);

    TPathSegment& Append(EManoeuvre kind, const TPlace& place, const TRouteStep& step);
    void AppendManoeuvre(EManoeuvre kind, const TDecision& decision, const TJunction& junction);
    void AppendWaypoint(EManoeuvre kind, const TWayPoint& waypoint, const TRouteStep& step);
    void NameRoad(TPathSegment& segment);
    uint8_t GetSegmentFlags(const TDecision& decision, const TJunction& junction) const;
    void MarkLinks(EManoeuvre kind, const TDecision& decision, const TJunction& junction);
    void MarkNearManoeuvre(int32_t link);
    void AttachTraffic(const TRouteStep& step);

    CRoutingEngine& m_engine;
    C3DFile& m_map;
    CPathLinkArray& m_links;
    CPathSegmentArray& m_segments;
    const TTurnRules m_rules;
    CRouteWalk m_walk;
    CComplexJunction m_junctions;
    CSignposts m_signs;

    TMilestone m_milestone;  // where the link is entered
    TPlace m_entry;          // of the junction that is being decided
    TRoadName m_name;        // of the link
    z48PWString m_announcedName;
    EManoeuvre m_previousKind = EManoeuvre::None;  // of the junction before
    std::optional<EManoeuvre> m_forkOfLastSegment;
    bool m_boardsFerry = false;

    std::optional<int32_t> m_exitsPassed;  // while the route is in a roundabout
    std::optional<size_t> m_roundaboutEntry;

    // What the last segment was told of.
    struct TTrafficMark {
        size_t segmentCount;
        bool isOfUser;
        int32_t message;

        bool operator==(const TTrafficMark&) const = default;
    };
    std::optional<TTrafficMark> m_lastTraffic;

    recti m_box;
    uint32_t m_pointCount = 0;
};
