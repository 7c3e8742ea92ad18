// Some receivers tell where they are, but not how fast, or in which direction. Guidance takes such a vehicle for one
// that stands: its driver would hear nothing, and never arrive.
//
// One that has told its speed before is left alone. It leaves that out where it has lost the satellites, as in a tunnel,
// and an estimate is better than its guesses.
//
// Engine thread only.
#pragma once

#include <array>
#include <cstddef>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"

class CMissingMotion {
public:
    // Speed and course, from where the vehicle was before. A frame may bring the last fix again.
    void AddTo(Z48::TAdvancedLocation& fix);

private:
    struct TPlace {
        z48PTime time;
        double latitude = 0;
        double longitude = 0;
    };

    void Measure(const TPlace& now, double accuracy);

    bool m_tellsSpeed = false;
    std::array<TPlace, 8> m_places;  // the latest first
    size_t m_count = 0;
    float m_speed = 0;
    float m_course = 0;
};
