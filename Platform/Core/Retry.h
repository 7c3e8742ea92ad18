// When is something asked for again that could not be had?
//
// What is not there now will not be there in the next frame either, and its owner remembers that. But the storage card
// may have been away, loose or busy, or memory short. That passes, and says nothing about what was wanted.
//
//     if (m_isMissing || !m_loading.IsDue()) return;
//     const bool isLoaded = m_loading.Try([&] { return Load(); });
//     m_isMissing = !isLoaded && !m_loading.IsPending();
#pragma once

#include <cstdint>

#include "Platform/Time/Clock.h"

class z48PRetry {
public:
    static constexpr int64_t kSecond = 1'000'000;

    // To be called on the thread that wanted a file or memory when it is refused, and not for a file that is missing.
    static void NoteRefusal();
    // Of this thread so far.
    static uint32_t CountRefusals();

    // The last attempt has failed for a cause that may pass, or has not come to its end.
    bool IsPending() const { return m_next != kNone; }
    // After one that has kept a frame waiting, a while goes by.
    bool IsDue() const { return !IsPending() || z48PClock::Steady() >= m_next; }

    // Answers what the attempt does: whether it has got what was wanted. What frames want by the hundred should not be
    // tried, and logged, in each of them; the pause is in microseconds.
    template <class F>
    bool Try(F attempt, int64_t leastPause = 0) {
        const uint32_t refusals = CountRefusals();
        const int64_t start = m_next = z48PClock::Steady();
        const bool hasIt = attempt();
        m_next = hasIt || CountRefusals() == refusals ? kNone : GetNext(start, leastPause);
        return hasIt;
    }

private:
    static constexpr int64_t kNone = INT64_MIN;

    static int64_t GetNext(int64_t start, int64_t leastPause);

    int64_t m_next = kNone;  // on the steady clock
};
