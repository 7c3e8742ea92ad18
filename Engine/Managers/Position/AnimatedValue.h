// A number that moves steadily to each new value. Its first one is there at once.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "Platform/Time/Clock.h"

class TAnimatedValue {
public:
    explicit TAnimatedValue(int32_t durationMs) : m_duration(durationMs * 1000.0) {}

    double Get() const { return m_target ? std::lerp(m_start, *m_target, GetProgress()) : 0; }
    double GetTarget() const { return m_target.value_or(0); }
    bool IsMoving() const { return m_target && GetProgress() < 1; }

    void Set(double target) {
        if (m_target == target) return;
        const double now = m_target ? Get() : target;
        // One that lies on the way is reached when the last one would have been.
        const bool isOnTheWay =
            IsMoving() && std::clamp(target, std::min(now, *m_target), std::max(now, *m_target)) == target;
        m_remaining = isOnTheWay ? (1 - GetProgress()) * m_remaining : m_duration;
        m_start = now;
        m_target = target;
        m_begin = z48PClock::Steady();
    }

private:
    double GetProgress() const {
        return std::min(static_cast<double>(z48PClock::Steady() - m_begin) / m_remaining, 1.0);
    }

    double m_duration;  // microseconds
    double m_remaining = 1;
    double m_start = 0;
    std::optional<double> m_target;
    int64_t m_begin = 0;
};
