/*
 * Compares a compass heading with the last accepted one and, if it is far enough off, lets a timer
 * move the shown heading toward it. SetHeading works out the first step and the slowdown;
 * TimerEvent applies them, tells the observer and stops the timer on arrival.
 */
#include "Engine/Gps/HeadingSmoother.h"

#include <cmath>
#include <cstdlib>

#include "Platform/Time/Clock.h"

namespace {

constexpr int32_t kThreshold = 10;
constexpr uint32_t kTimerMs = 20;
constexpr int64_t kStepTime = 101'000;  // microseconds
constexpr int32_t kShortestStep = 2;

// The shorter way from one heading to the other, to the right positive.
int32_t TurnBetween(int32_t from, int32_t to) {
    // From 350 to 10 the difference is -340, which becomes 20 to the right.
    const int32_t turn = to - from;
    return turn > 180 ? turn - 360 : turn < -180 ? turn + 360 : turn;
}

int32_t WholeSize(float step) {
    return std::abs(static_cast<int32_t>(step));
}

}  // namespace

bool CHeadingSmoother::SetHeading(int32_t heading) {
    if (!m_target) m_target = m_shown = heading;
    if (std::abs(TurnBetween(*m_target, heading)) <= kThreshold) return false;
    m_target = heading;

    const int32_t turn = TurnBetween(m_shown, heading);
    if (turn == 0) {
        m_timer.Stop();
        return false;
    }
    const auto direction = static_cast<float>(turn < 0 ? -1 : 1);
    m_step = static_cast<float>(turn) * 0.22222222f;
    m_slowdown = 0;
    if (const int32_t size = WholeSize(m_step); size < kShortestStep) {
        m_step = kShortestStep * direction;
    } else {
        // The division is in whole numbers. From 0 to 90 the step starts at 20 and shrinks by 2,
        // which shows 20, 38, 54, 68, 80 and 90.
        m_slowdown = static_cast<float>((size * 10 - 20) / std::abs(turn)) * direction;
    }
    // Zero lets the first tick take a step at once; later ones wait for kStepTime.
    m_nextStep = 0;
    return m_timer.StartRepeating(kTimerMs);
}

void CHeadingSmoother::Reset() {
    m_target.reset();
    m_timer.Stop();
}

void CHeadingSmoother::TimerEvent() {
    const int64_t now = z48PClock::Steady();
    if (now < m_nextStep) return;
    m_nextStep = now + kStepTime;

    m_shown = static_cast<int32_t>(static_cast<float>(m_shown) + m_step);
    if (m_shown < 0) m_shown += 360;
    if (m_shown > 360) m_shown -= 360;

    const float next = m_step - m_slowdown;
    if (WholeSize(next) > kShortestStep) m_step = next;
    // What is nearer than a step is reached.
    if (std::abs(TurnBetween(m_shown, *m_target)) < WholeSize(m_step)) {
        m_shown = *m_target;
        m_timer.Stop();
    }
    m_observer.OnHeading(m_shown);
}
