/*
 * Collects headings above 2 km/h and places below 5 km/h, and draws conclusions only from a full
 * history.
 */
#include "SearchSys/src/Navigation/Matching/SlowMotion.h"

#include "SearchSys/src/Navigation/Matching/FixMotion.h"

void TSlowMotionHistory::Add(double speedKmh, double heading, const vec2i& place, int32_t seconds) {
    constexpr double kMoving = 2, kSlow = 5;
    if (speedKmh > kMoving) {
        m_headings.Push(heading, seconds);
    } else if (!m_headings.IsFull()) {
        // A stop before the history is full discards the headings, but a full one outlasts the
        // stop.
        m_headings.Clear();
    }
    if (speedKmh < kSlow) m_places.Push(place, seconds);
}

std::optional<double> TSlowMotionHistory::GetMeanHeading() const {
    if (!m_headings.IsFull()) return std::nullopt;
    const std::span<const double> headings = m_headings.Get();
    double unfolded = headings[0], sum = unfolded;
    for (size_t i = 1; i < kSize; ++i) {
        // Adding up the turns avoids the break at north: 350, 0, 10 and 20 become 350, 360, 370
        // and 380, whose mean 365 is 5.
        unfolded += FoldHeading(headings[i] - headings[i - 1]);
        sum += unfolded;
    }
    return ToCircle(sum / kSize);
}

bool TSlowMotionHistory::IsStandingStill() const {
    constexpr int32_t kMostWidth = 19;  // map units
    if (!m_places.IsFull()) return false;
    recti box;
    box.SetFromPoints(m_places.Get());
    return box.FitsIn(kMostWidth, kMostWidth);
}
