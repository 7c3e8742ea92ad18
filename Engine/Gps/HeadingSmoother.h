// Makes a calm heading of what the phone's compass tells: small changes are ignored, and toward a large one the heading
// turns in steps that grow shorter.
//
// Headings are whole degrees from 0 to 360.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Time/Timers.h"

class IHeadingObserver {
public:
    virtual ~IHeadingObserver() = default;
    // A step of a turn.
    virtual void OnHeading(int32_t heading) = 0;
};

// Engine thread only.
class CHeadingSmoother : private z48PTimerObserver {
public:
    explicit CHeadingSmoother(IHeadingObserver& observer) : m_observer(observer) { m_timer.AddObserver(this); }
    CHeadingSmoother(const CHeadingSmoother&) = delete;
    CHeadingSmoother& operator=(const CHeadingSmoother&) = delete;

    // True when a turn begins, whose steps the observer hears of. Otherwise the heading is shown as it stands.
    bool SetHeading(int32_t heading);
    int32_t GetHeading() const { return m_shown; }
    // The next heading is shown at once.
    void Reset();

private:
    void TimerEvent() override;

    IHeadingObserver& m_observer;
    z48PTimer m_timer;
    std::optional<int32_t> m_target;  // the last heading that was not ignored
    int32_t m_shown = 0;
    // Degrees, to the right positive.
    float m_step = 0;
    float m_slowdown = 0;    // from one step to the next
    int64_t m_nextStep = 0;  // microseconds of the steady clock
};
