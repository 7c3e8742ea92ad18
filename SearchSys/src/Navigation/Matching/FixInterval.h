// How often the receiver has a fix: every second, or more seldom to save power. It may change that on the way.
//
// Learnt from the last few. One that is missing, or a sleep of the phone, says nothing about the others, and several
// that come at once count as one.
#pragma once

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Navigation/GpsInfo.h"
#include "SearchSys/src/Navigation/Matching/FixMotion.h"

class CFixInterval {
public:
    // With each picture, which mostly has the last fix again. Who walks doesn't get far within a minute. Where a
    // vehicle is has to be estimated much sooner.
    void Note(const TGpsPositionEx& fix, bool isWalking) {
        constexpr int64_t kAtOnceMs = 500;
        m_longestMs = isWalking ? kLongestOnFootMs : kLongestMs;
        if (!fix.isValid || fix.satelliteTime == m_lastFix) return;
        m_lastFix = fix.satelliteTime;
        const int64_t now = z48PClock::Steady();
        const int64_t interval = m_lastTime ? GetMsSince(*m_lastTime, now) : INT64_MAX;
        if (interval < kAtOnceMs) return;
        m_lastTime = now;
        if (interval <= m_longestMs) m_intervals.Push(interval);
    }

    // Whole ones, at least one. As long as too little is known, it is a usual receiver.
    int32_t GetSeconds() const {
        constexpr double kSecondMs = 1000;
        return m_intervals.IsFull() ? std::max(z48Round<int32_t>(static_cast<double>(GetMs()) / kSecondMs), 1) : 1;
    }
    // One fix may be missing, and where they are seldom, the next one is often late. Without a new one for longer, the
    // receiver has lost the satellites.
    int64_t GetPatienceMs() const {
        constexpr int64_t kLeastMs = 2000, kLateMs = 1000;
        if (!m_intervals.IsFull()) return m_longestMs;
        return std::max(2 * GetMs() + (GetSeconds() > 1 ? kLateMs : 0), kLeastMs);
    }

private:
    static constexpr int64_t kLongestMs = 10'000, kLongestOnFootMs = 60'000;
    static constexpr size_t kCount = 3;

    // That of the middle.
    int64_t GetMs() const {
        std::array<int64_t, kCount> sorted{};
        std::ranges::copy(m_intervals.Get(), sorted.begin());
        std::ranges::sort(sorted);
        return sorted[kCount / 2];
    }

    int64_t m_longestMs = kLongestMs;  // between two fixes of a receiver that has not lost the satellites
    THistory<kCount, int64_t> m_intervals;
    z48PTime m_lastFix;
    std::optional<int64_t> m_lastTime;  // of the steady clock
};
