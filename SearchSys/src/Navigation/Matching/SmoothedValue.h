// A value that follows another one, a second late.
#pragma once

#include <algorithm>

#include "Platform/Time/Time.h"

class TSmoothedValue {
public:
    // At the first call it takes the value as it is.
    float Update(float value) {
        constexpr float kTimeConstant = 1000;  // milliseconds
        const z48PTime now = z48PTime::GetCurrentTime();
        const int64_t elapsed = (now.GetMicroseconds() - m_time.GetMicroseconds()) / z48PTime::kPerMillisecond;
        m_value += (value - m_value) * std::clamp(static_cast<float>(elapsed), 0.0f, kTimeConstant) / kTimeConstant;
        m_time = now;
        return m_value;
    }
    void Reset() { *this = {}; }

private:
    z48PTime m_time;
    float m_value = 0;
};
