// A value that follows another one, a second late.
#pragma once

#include <algorithm>

#include "SearchSys/src/Navigation/Matching/FixMotion.h"

class TSmoothedValue {
public:
    // At the first call it takes the value as it is.
    float Update(float value) {
        constexpr float kTimeConstant = 1000;  // milliseconds
        const int64_t now = z48PClock::Steady();
        const auto elapsed = static_cast<float>(GetMsSince(m_time, now));
        m_value += (value - m_value) * std::clamp(elapsed, 0.0f, kTimeConstant) / kTimeConstant;
        m_time = now;
        return m_value;
    }
    void Reset() { *this = {}; }

private:
    int64_t m_time = 0;
    float m_value = 0;
};
