/*
 * Works out the size of a pulsing symbol from the time since Start alone, so it does not depend on
 * how often frames come.
 */
#include "Engine/Managers/InfoTool/SelectionPulse.h"

#include <cmath>

#include "Platform/Core/Numbers.h"

void CSelectionPulse::Start(uint32_t durationMs) {
    m_durationMs = durationMs;
    m_watch.Reset();
    m_watch.Start();
}

// Both flanks are halves of a bell, lowered and stretched so that they run from 0 to 1.
int32_t CSelectionPulse::GetScale() {
    constexpr int32_t kUsual = 100, kDepth = 40;
    constexpr float kFallEnd = 0.22f, kRiseBegin = 0.78f;
    constexpr double kSteepness = 4;
    const double elapsed = m_watch.GetElapsed(z48PChronometer::Milliseconds), duration = m_durationMs;
    // This also ends a pulse of duration 0 before anything is divided by it.
    if (elapsed >= duration) Stop();
    if (!IsRunning()) return kUsual;

    const double low = std::trunc(static_cast<float>(m_durationMs) * kFallEnd);
    const double high = std::trunc(static_cast<float>(m_durationMs) * kRiseBegin);
    if (elapsed >= low && elapsed <= high) return kUsual - kDepth;
    // Runs from 0 at the small size to 1 at the usual one. With 1000 ms the scale is 100 at 0, 86
    // at 110, and 60 from 220 to 780.
    const double away = elapsed < low ? (low - elapsed) / low : (elapsed - high) / (duration - high);
    const double foot = std::exp(-kSteepness);
    return kUsual + z48Round<int32_t>(-kDepth * (std::exp(-kSteepness * away * away) - foot) / (1 - foot));
}
