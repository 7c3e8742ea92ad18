// How the vehicle moves, by the last two fixes that were taken.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "Platform/Time/Clock.h"
#include "SearchSys/inc/Common/Preferences.h"
#include "SearchSys/src/Navigation/Matching/GpsPositionEx.h"

// How long ago by the steady clock, in whole milliseconds.
inline int64_t GetMsSince(int64_t time, int64_t now = z48PClock::Steady()) {
    return (now - time) / z48PTime::kPerMillisecond;
}

// Receivers repeat such a fix for as long as they like, so the vehicle is not carried on with it.
inline bool IsStandstill(const TGpsPositionEx& fix) {
    return fix.speed <= 1;
}

struct TFixMotion {
    TGpsPositionEx previous;
    TGpsPositionEx current;
    bool isWalking = false;
    int64_t lastWeakFix = 0;  // from three satellites, the fewest that make a position

    bool IsKnown() const { return current.isValid && previous.isValid; }
    bool IsFasterThan(double kmh) const {
        return IsKnown() && std::min(current.speed, previous.speed) * kKmhPerMs > kmh;
    }
    // Pedestrians always count as moving.
    bool IsMoving(double kmh = 2) const { return IsKnown() && (isWalking || IsFasterThan(kmh)); }
    // Heading and speed of the receiver deserve trust only after a while of more satellites.
    bool HasGoodSignal() const { return GetMsSince(lastWeakFix) > 10000; }

    // Phones tell when the fix was made by the wall clock, which may have been set since.
    void Take(const TGpsPositionEx& fix) {
        constexpr int64_t kOldest = 2 * z48PTime::kPerSecond;
        const int64_t age = z48PTime::GetCurrentTime().GetMicroseconds() - fix.fixTime.GetMicroseconds();
        previous = current;
        current = fix;
        current.steadyTime = z48PClock::Steady() - (age >= 0 && age <= kOldest ? age : 0);
    }
};

// The difference between two headings in degrees, from -180 to 180.
inline double FoldHeading(double difference) {
    return std::remainder(difference, 360);
}
// The same heading, from 0 up to 360.
inline double ToCircle(double heading) {
    return heading - 360 * std::floor(heading / 360);
}
