#include "Platform/Geometry/RecordedFix.h"

#include <algorithm>

#include "Platform/Geometry/LocalProjection.h"

// Nobody drives for minutes and gets nowhere. Whoever has rested there was slow before and after.
bool WasClockSet(const TRecordedFix& from, const TRecordedFix& to) {
    constexpr int64_t kLongMs = 60'000;
    constexpr double kDriving = 5, kFewSeconds = 5;
    if (to.ms < from.ms) return true;
    const double speed = std::min(from.speed, to.speed);
    return to.ms - from.ms > kLongMs && speed > kDriving &&
           GetApproxDistanceM(from.place, to.place) < speed * kFewSeconds;
}
