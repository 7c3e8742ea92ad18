// The route near the vehicle, as points in the order of travel.
//
// Each link of the path has a street: its run of the points. A street that begins where the one before it ends shares
// that point with it; such streets make up a chain. A place where the route can't be followed begins a new one.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Navigation/Spline/SmoothSpline.h"

// Numbers are indices: of points, of the path's links and of the chains.
struct TGeometryStreet {
    uint32_t start = 0;
    uint32_t end = 0;  // behind the last point
    uint32_t pathLink = 0;
    uint32_t chain = 0;
    TLinkRef road;
    bool isReversed = false;  // travelled against the points of the road
};

class CRoutePoints {
public:
    // A link of the path, with the part of its shape that the route uses.
    struct TLink {
        uint32_t pathLink = 0;
        TLinkRef road;
        bool isReversed = false;
        std::span<const vec2i> points{};
    };

    void Clear();
    // Links come as they are travelled, so with falling numbers. False for one that only repeats the last one and
    // shares its street.
    bool PopulateBuffer(const TLink& link);
    // Notes that a link that is left out lies on the road of the last one, and shares its street as well.
    void SkipLink(const TLink& link);

    bool IsEmpty() const { return m_streets.empty(); }
    uint32_t GetChainCount() const { return static_cast<uint32_t>(m_chainStarts.size()); }
    // Good until the points change. None when there is no such chain.
    std::span<const TRSPPoint> GetChainPts(uint32_t chain) const;

    // A segment by its first point, counted within the chain.
    struct TPlace {
        uint32_t chain = 0;
        uint32_t segment = 0;
    };
    std::optional<TPlace> GetChainSegment(const TLinkMapMatchInfo& match) const;
    // The first and the last point of a link, counted within the chain.
    struct TRun {
        uint32_t first = 0;
        uint32_t last = 0;
    };
    std::optional<TRun> GetRun(uint32_t pathLink, uint32_t chain) const;

private:
    struct TShape {
        size_t count = 0;
        vec2i first, last;

        explicit TShape(std::span<const vec2i> points = {}) : count(points.size()) {
            if (count > 0) first = points.front(), last = points.back();
        }
        bool operator==(const TShape&) const = default;
    };

    bool CheckDuplicateLink(const TLink& link);
    const TGeometryStreet* FindStreet(uint32_t pathLink) const;
    uint32_t GetChainStart(uint32_t chain) const { return m_streets[m_chainStarts[chain]].start; }

    z48std::vector<TRSPPoint> m_points;
    z48std::vector<TGeometryStreet> m_streets;
    z48std::vector<uint32_t> m_chainStarts;  // the first street of each
    TShape m_lastShape;                      // of the link that came before
};
