// Measures up to 16 intervals, one after the other.
#pragma once

#include <array>
#include <cstdint>

class z48PChronometer {
public:
    enum EUnit : int32_t { Microseconds = 0, Milliseconds = 1, Seconds = 2 };

    // Begins an interval, or the running one anew. Nothing happens when all 16 are taken.
    void Start();
    void Stop();
    void Reset() { *this = {}; }
    bool IsRunning() const { return m_running; }

    // The length of a finished interval; 0 for any other.
    double GetInterval(uint32_t nInterval, int32_t unit) const;
    // Since the start of the running interval, 0 without one.
    double GetElapsed(int32_t unit) const;
    double GetTotal(int32_t unit) const;
    // Not a number without an interval.
    double GetAverage(int32_t unit) const;

private:
    std::array<int64_t, 16> m_intervals{};  // microseconds
    uint32_t m_nCurrPos = 0;                // the number of finished intervals
    int64_t m_start = 0;
    bool m_running = false;
};
