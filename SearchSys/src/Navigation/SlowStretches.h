// Where the route leads through slow traffic or over closed roads, for the panel: a stretch for each message.
#pragma once

#include "SearchSys/src/Navigation/NavPartners.h"
#include "SearchSys/src/Navigation/RoutePosition.h"

class CSlowStretches {
public:
    explicit CSlowStretches(const TNavPartners& partners) : m_partners(partners) {}

    // The route or the traffic is another one.
    void Reset() { m_isListed = false; }

    // What the driver is shown of the next one, or of that which he is in.
    void Fill(const TRoutePosition& place, TNavInfo::TTraffic& shown);

private:
    // Distances are metres up to the end of the route.
    struct TStretch {
        TRoadBlock block;
        vec2i position;
        int64_t begin = 0;
        int64_t end = 0;
        double delay = 0;  // seconds
    };

    void List();
    // The one that goes on there, or begins.
    TStretch& FindStretch(const TRoadBlock& block, int64_t begin, const vec2i& position);
    const TStretch* FindNext(int64_t left) const;
    int64_t GetLeft(const TRoutePosition& place) const;
    void Describe(const TStretch& stretch, TNavInfo::TTraffic& shown) const;

    const TNavPartners& m_partners;
    bool m_isListed = false;
    z48std::vector<TStretch> m_stretches;  // in the order of travel
    const TStretch* m_shown = nullptr;
};
