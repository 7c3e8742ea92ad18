// A clock that a test sets. It stands in for the system's clocks as long as it lives.
#pragma once

#include <atomic>

#include "Platform/Time/Clock.h"

class TestClock : public z48PClock {
public:
    // 2024-03-05 07:08:09.042 UTC
    static constexpr int64_t kStart = 1'709'622'489'042'000;

    explicit TestClock(int64_t wall = kStart) : m_wall(wall) { Replace(this); }
    ~TestClock() override { Replace(nullptr); }

    int64_t GetWall() override { return m_wall; }
    int64_t GetSteady() override { return m_steady; }

    void Advance(int64_t microseconds) {
        m_wall += microseconds;
        m_steady += microseconds;
    }
    void AdvanceMs(int64_t milliseconds) { Advance(milliseconds * 1000); }
    void SetWall(int64_t wall) { m_wall = wall; }

private:
    std::atomic<int64_t> m_wall;
    std::atomic<int64_t> m_steady = 1'000'000;
};

// Each question takes a while, as the reads in between do on a slow card.
class SlowClock : public TestClock {
public:
    int64_t GetSteady() override {
        AdvanceMs(stepMs);
        return TestClock::GetSteady();
    }
    int64_t stepMs = 0;
};
