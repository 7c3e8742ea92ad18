/*
 * Decides when traffic messages are due. OnEvent and OnRequested set a kind of wait and the moment
 * it began, and IsDue compares that with the clock without changing anything, so the caller has to
 * report a request through OnRequested.
 */
#include "Engine/Managers/Scene/TrafficRefresh.h"

#include "Platform/Time/Clock.h"
#include "Platform/Time/Time.h"

namespace {

constexpr int64_t kAfterStartUp = 2 * z48PTime::kPerSecond;
constexpr int64_t kRetry = 30 * z48PTime::kPerSecond;
constexpr int32_t kMostRetries = 3;

}  // namespace

void CTrafficRefresh::OnEvent(EEvent event) {
    switch (event) {
        case EEvent::Wanted:
            return Wait(EWait::NotAtAll);
        case EEvent::Failed:
            ++m_failures;
            return Wait(EWait::ForEver);
        case EEvent::Interrupted:
            // A failure alone waits for ever; the interruption after it allows a retry. Failures 1
            // to 3 lead to the brief wait, the fourth resets the count and returns to the usual
            // interval.
            if (m_failures <= kMostRetries) return Wait(EWait::Briefly);
            [[fallthrough]];
        case EEvent::Received:
        case EEvent::Unchanged:
            m_failures = 0;
            return Wait(EWait::Interval);
    }
}

void CTrafficRefresh::OnStartUpEnded() {
    m_startUpEnd = z48PClock::Steady();
}

void CTrafficRefresh::OnRequested() {
    Wait(EWait::Interval);
}

void CTrafficRefresh::Wait(EWait wait) {
    m_wait = wait;
    m_since = z48PClock::Steady();
}

bool CTrafficRefresh::IsDue(int32_t intervalSeconds) const {
    const int64_t now = z48PClock::Steady();
    if (m_wait == EWait::ForEver || intervalSeconds <= 0) return false;
    if (!m_startUpEnd || now - *m_startUpEnd < kAfterStartUp) return false;
    if (m_wait == EWait::NotAtAll) return true;
    return now - m_since > (m_wait == EWait::Briefly ? kRetry : intervalSeconds * z48PTime::kPerSecond);
}
