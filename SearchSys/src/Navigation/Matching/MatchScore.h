// How well a piece of road fits what is known of the vehicle. The less the better.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "SearchSys/src/Navigation/GpsInfo.h"
#include "SearchSys/src/Routing/PathLink.h"

class CWGS84Utils;

// How far the last fixes lay beside their roads. A new one is expected to lie there as well.
class CMatchOffsets {
public:
    void Add(const vec2i& offset);
    void Clear() { m_offsets.Clear(); }
    bool IsExpected(const vec2i& offset) const;

private:
    static constexpr size_t kSize = 5;

    THistory<kSize, vec2d> m_offsets;
    // Of both axes; computed with each new one.
    vec2d m_mean, m_deviation;
};

struct TMatchSituation {
    vec2i place;                 // of the fix
    double heading = 0;          // degrees
    bool isMoving = false;       // so that nobody drives backwards
    bool judgesHeading = false;  // it is known well enough to tell roads apart
    bool isFast = false;
    bool isWalking = false;
    bool isBoundToRoute = false;          // other roads are out of the question
    int32_t fixSeconds = 1;               // since the last fix
    TLinkMapMatchInfo previous;           // the last match
    std::span<const TLinkPathData> path;  // of the route, while it may be read

    // Metres that a vehicle gets from one fix to the next.
    int32_t GetReach() const;
    double GetTurn(const TLinkMapMatchInfo& match) const;  // from its heading, 0 to 180 degrees
};

// None for a piece of road that the vehicle can't be on. Its distance and its projection are known.
std::optional<int32_t> GetMatchScore(const TLinkMapMatchInfo& match, const TMatchSituation& now,
                                     const CMatchOffsets& offsets, const CWGS84Utils& distances);
