#include "SearchSys/src/Navigation/Matching/SlowMotion.h"

#include "SearchSys/src/Navigation/Matching/VehicleMotion.h"

void TSlowMotionHistory::Add(double speedKmh, double heading, const vec2i& place) {
    constexpr double kMoving = 2, kSlow = 5;
    if (speedKmh > kMoving) {
        m_headings.Push(heading);
    } else if (m_headings.GetCount() < kSize) {
        m_headings.Clear();
    }
    if (speedKmh >= kSlow) return;
    if (m_placeCount == kSize) {
        std::ranges::copy(m_places.begin() + 1, m_places.end(), m_places.begin());
        --m_placeCount;
    }
    m_places[m_placeCount++] = place;
}

std::optional<double> TSlowMotionHistory::GetMeanHeading() const {
    if (m_headings.GetCount() < kSize) return std::nullopt;
    const std::span<const double> headings = m_headings.Get();
    double unfolded = headings[0], sum = unfolded;
    for (size_t i = 1; i < kSize; ++i) {
        unfolded += FoldHeading(headings[i] - headings[i - 1]);
        sum += unfolded;
    }
    const double mean = sum / kSize;
    return mean - 360 * std::floor(mean / 360);
}

bool TSlowMotionHistory::IsStandingStill() const {
    constexpr int32_t kMostWidth = 19;  // map units
    if (m_placeCount < kSize) return false;
    recti box;
    box.SetFromPoints(m_places);
    return box.FitsIn(kMostWidth, kMostWidth);
}
