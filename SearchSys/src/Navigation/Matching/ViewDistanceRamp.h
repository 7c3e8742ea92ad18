// How many metres of road the map shows glides from one value to another, a step for each fix.
#pragma once

#include <cstdint>
#include <optional>

class CViewDistanceRamp {
public:
    // With each fix: so many steps take two seconds.
    void UpdateFixRate();
    // Nothing happens while the map is on its way to another value, and for five seconds after it has begun to.
    void Start(float from, float to);
    float Step();
    bool IsRunning() const { return m_steps >= 1 && m_step <= m_steps; }

private:
    int32_t m_fixCount = 0;
    std::optional<int64_t> m_windowStart;
    double m_fixRate = 5;  // a second

    float m_from = 0;
    float m_to = 0;
    int32_t m_step = 0;
    int32_t m_steps = 0;
    std::optional<int64_t> m_start;
};
