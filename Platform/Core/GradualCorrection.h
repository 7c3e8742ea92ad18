// Hands out a correction little by little, as time passes.
#pragma once

#include <cmath>
#include <cstdint>

#include "Platform/Time/Clock.h"

class TGradualCorrection {
public:
    void Set(double amount, double durationMs) {
        m_previous = z48PClock::Steady();
        m_rate = amount / (durationMs == 0.0 ? 1.0 : durationMs);
        m_remaining = std::abs(amount);
    }

    // The portion for the whole milliseconds since the step before, 0 when all is given out. The last portion may be
    // larger than what remained.
    double Step() {
        if (m_remaining <= 0.0) return 0.0;
        const int64_t now = z48PClock::Steady();
        const double portion = m_rate * static_cast<double>((now - m_previous) / 1000);
        m_previous = now;
        m_remaining -= std::abs(portion);
        return portion;
    }

private:
    double m_remaining = 0.0;
    double m_rate = 0.0;  // per millisecond
    int64_t m_previous = 0;
};
