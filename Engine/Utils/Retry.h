// When to ask again for what the card has refused: it may be back a moment later, or be damaged for good.
//
//     if (m_retry.IsDue()) m_retry.Set(!Load());
#pragma once

#include "Platform/Time/Clock.h"

class CRetry {
public:
    // After each attempt.
    void Set(bool hasFailed) { m_next = hasFailed ? z48PClock::Steady() + kPause : kNever; }
    bool IsPending() const { return m_next != kNever; }
    bool IsDue() const { return IsPending() && z48PClock::Steady() >= m_next; }

private:
    static constexpr int64_t kNever = INT64_MAX;
    static constexpr int64_t kPause = 1000000;  // microseconds

    int64_t m_next = kNever;
};
