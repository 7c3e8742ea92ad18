// What map matching shows of its work: the route near the vehicle, plain and smoothed, and where the vehicle is.
//
// Points are absolute and in the order of travel. Those of eChainRoute are map units; all others are 1/32 of them. They
// are good until the next call. Engine thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "Platform/Geometry/Vector2.h"

class ISmootherVisualInfo {
public:
    enum class TChainType : int32_t {
        eChainRoute = 0,   // links of the route that follow one another without a gap
        eChainSpline = 1,  // the smoothed route
        // Markers: an arrow, or a square as long as the course is unknown.
        eChainLastInput = 2,
        eChainCurrent = 3,
        eChainDisplay = 4,
    };
    using TBuffPoints = std::span<const vec2i>;

    virtual uint32_t GetChainCount(TChainType type) const = 0;
    virtual std::optional<TBuffPoints> GetChainPts(TChainType type, uint32_t chain) = 0;

    // The part of the smoothed route that belongs to one link of the path.
    struct TReach {
        double metres = std::numeric_limits<double>::max();
        bool fromEnd = false;  // the last metres, in place of the first
    };
    virtual std::optional<TBuffPoints> GetSplinePts(uint32_t pathLink, const TReach& reach) = 0;
    virtual bool IsPathLinkInSplineChain(uint32_t pathLink) const = 0;
    // Another number each time that the smoothed route has been computed anew.
    virtual uint32_t GetSplineState() const = 0;

protected:
    ~ISmootherVisualInfo() = default;
};
