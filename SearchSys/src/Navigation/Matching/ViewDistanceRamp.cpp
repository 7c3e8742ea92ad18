/*
 * Interpolates linearly between two distances in about as many steps as two seconds have fixes:
 * UpdateFixRate measures their rate, Start turns it into a step count, and Step uses the steps up.
 */
#include "SearchSys/src/Navigation/Matching/ViewDistanceRamp.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Navigation/Matching/FixMotion.h"

void CViewDistanceRamp::UpdateFixRate() {
    constexpr int64_t kWindowMs = 3000;
    if (m_windowStart && GetMsSince(*m_windowStart) < kWindowMs) {
        ++m_fixCount;
        return;
    }
    m_fixRate = std::clamp(m_fixCount / 3.0, 1.0, 30.0);
    m_fixCount = 0;
    m_windowStart = z48PClock::Steady();
}

void CViewDistanceRamp::Start(float from, float to) {
    constexpr int64_t kLeastMs = 5000;
    if (from == to && to == m_to) return;
    if ((m_to != 0 && m_step < m_steps) || (m_start && GetMsSince(*m_start) < kLeastMs)) return;
    m_from = from;
    m_to = to;
    m_step = 0;
    m_steps = std::max(z48Round<int32_t>(2 * m_fixRate), 1);
    m_start = z48PClock::Steady();
}

float CViewDistanceRamp::Step() {
    if (m_step >= m_steps) {
        // One past the end, which turns IsRunning false: with 10 steps, ten calls give 0 to 90 %
        // of the way, the eleventh the target.
        m_step = m_steps + 1;
        return m_to;
    }
    return m_from + (m_to - m_from) * static_cast<float>(m_step++) / static_cast<float>(m_steps);
}
