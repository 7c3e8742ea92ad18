/*
 * Start notes a moment on the steady clock, Stop stores the microseconds since then in the next
 * free slot, and the getters convert stored or running time to the unit asked for.
 */
#include "Platform/Time/Chronometer.h"

#include "Platform/Core/Assert.h"
#include "Platform/Time/Clock.h"

namespace {

double Convert(int64_t microseconds, int32_t unit) {
    const auto value = static_cast<double>(microseconds);
    if (unit == z48PChronometer::Microseconds) return value;
    // A unit other than the first two counts as seconds: 1500000 becomes 1.5.
    return unit == z48PChronometer::Milliseconds ? value / 1e3 : value / 1e6;
}

}  // namespace

void z48PChronometer::Start() {
    if (m_nCurrPos == m_intervals.size()) return;
    m_start = z48PClock::Steady();
    m_running = true;
}

void z48PChronometer::Stop() {
    if (!m_running) return;
    // The slot exists, because Start does not set m_running once all are taken.
    m_intervals[m_nCurrPos++] = z48PClock::Steady() - m_start;
    m_running = false;
}

double z48PChronometer::GetInterval(uint32_t nInterval, int32_t unit) const {
    return Z48_ASSERT(nInterval < m_nCurrPos) ? Convert(m_intervals[nInterval], unit) : 0.0;
}

double z48PChronometer::GetElapsed(int32_t unit) const {
    return m_running ? Convert(z48PClock::Steady() - m_start, unit) : 0.0;
}

double z48PChronometer::GetTotal(int32_t unit) const {
    int64_t total = 0;
    for (uint32_t i = 0; i < m_nCurrPos; ++i) total += m_intervals[i];
    return Convert(total, unit);
}

double z48PChronometer::GetAverage(int32_t unit) const {
    return GetTotal(unit) / m_nCurrPos;
}
