// The last headings of a vehicle that moves, and the places of one that hardly does.
#pragma once

#include <optional>

#include "SearchSys/src/Navigation/GpsInfo.h"

class TSlowMotionHistory {
public:
    void Clear() { *this = {}; }
    // The place is in map units, and counts for so many seconds.
    void Add(double speedKmh, double heading, const vec2i& place, int32_t seconds);
    void ClearPlaces() { m_places.Clear(); }

    // Of the last four; none as long as there are fewer.
    std::optional<double> GetMeanHeading() const;
    // The last four fixes lie so close together that the vehicle stands.
    bool IsStandingStill() const;

private:
    static constexpr size_t kSize = 4;

    THistory<kSize> m_headings;
    THistory<kSize, vec2i> m_places;
};
