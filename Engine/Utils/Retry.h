// When to ask again for what the card has refused: it may be back a moment later, or be damaged for good.
//
//     if (m_retry.IsDue()) m_retry.Try([&] { return Load(); });
#pragma once

#include <algorithm>

#include "Platform/Time/Clock.h"

class CRetry {
public:
    // Answers what the attempt does: whether all is there. A card can take seconds to tell that it is damaged, and
    // whoever asks must not spend his time with that.
    template <class F>
    bool Try(F attempt) {
        constexpr int64_t kPauses = 20, kLongest = 60 * kPause;
        const int64_t start = z48PClock::Steady();
        const bool hasAll = attempt();
        const int64_t end = z48PClock::Steady();
        m_next = hasAll ? kNever : end + std::clamp(kPauses * (end - start), kPause, kLongest);
        return hasAll;
    }
    // The same, after an attempt that can't have taken long.
    void Set(bool hasFailed) { m_next = hasFailed ? z48PClock::Steady() + kPause : kNever; }
    bool IsPending() const { return m_next != kNever; }
    bool IsDue() const { return IsPending() && z48PClock::Steady() >= m_next; }

private:
    static constexpr int64_t kNever = INT64_MAX;
    static constexpr int64_t kPause = 1000000;  // microseconds

    int64_t m_next = kNever;
};
