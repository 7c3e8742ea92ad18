/*
 * Decides whether matches are judged leniently, either because a search asked for it or because
 * the fixes are imprecise.
 */
#include "SearchSys/src/Navigation/Matching/MatchTolerance.h"

#include <numeric>

void CMatchTolerance::Update(float accuracy, bool isWalking, CGPSInfo::TMotion& motion) {
    constexpr double kPoorAccuracy = 20;
    constexpr int32_t kOffRoad = 50, kOffRoadWhenPoor = 75;
    if (m_isForced) {
        // A single remembered score under the strict limit, 10 when driving, ends the widening.
        // Until then the accuracies are left alone.
        m_isForced = motion.scores.AreAll([&](double score) { return score >= GetStrictLimit(isWalking); });
        if (m_isForced) return;
    }
    if (accuracy < -0.5f) {
        m_isPoor = false;
        motion.accuracies.Clear();
        return;
    }
    motion.accuracies.Push(accuracy);
    std::span<const double> newest = motion.accuracies.Get();
    // The first of several is left out: with 30, 18 and 24 the mean is 21, which is poor.
    if (newest.size() > 1) newest = newest.subspan(1);
    const double mean = std::accumulate(newest.begin(), newest.end(), 0.0) / static_cast<double>(newest.size());
    m_isPoor = motion.accuracies.Get().size() > 1 && mean >= kPoorAccuracy;
    motion.offRoadThreshold = m_isPoor ? kOffRoadWhenPoor : kOffRoad;
}
