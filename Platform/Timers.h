// Everything periodic in the engine: the frame, the queue of API commands, time-outs, animations.
//
// A started z48PTimer stands in the run list of the one z48PTimerManager, which the host's timer ticks. On each tick
// the timers that are due tell their observers, in the order of the list. A repeating timer is measured from its last
// firing: a late tick fires it once and nothing is made up.
//
// Observers run without any lock held and may do everything during a tick: start, stop and delete timers, add and
// remove observers, their own included.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "Platform/Api/TimerService.h"
#include "Platform/ThreadSync.h"
#include "Platform/Time.h"
#include "Platform/Z48Std.h"

class z48PTimerObserver {
public:
    virtual ~z48PTimerObserver() = default;
    virtual void TimerEvent() = 0;
    // After the single firing of an external timer.
    virtual void TimerEnded() {}
};

class z48PTimerBase : public z48PHeapObject {
public:
    virtual ~z48PTimerBase() = default;

    // With runLast the timer fires after those already started, otherwise before them.
    virtual bool Start(uint32_t periodMs, bool runLast, bool oneShot) = 0;
    virtual bool Reset(uint32_t periodMs, bool runLast, bool oneShot) = 0;
    virtual void Stop() = 0;
    virtual bool IsRunning() const = 0;
    virtual void NotifyTimerEvent();
    virtual void NotifyTimerEnded();

    // An observer may stand in the list more than once and is then told more than once.
    bool AddObserver(z48PTimerObserver* observer, bool atFront = false);
    void RemoveObserver(z48PTimerObserver* observer);

private:
    z48std::deque<z48PTimerObserver*> m_observers;
};

class z48PTimer : public z48PTimerBase {
public:
    ~z48PTimer() override;

    bool Start(uint32_t periodMs, bool runLast, bool oneShot) override;
    bool Reset(uint32_t periodMs, bool runLast, bool oneShot) override;
    void Stop() override;
    bool IsRunning() const override { return m_running; }

private:
    friend class z48PTimerManager;

    bool m_oneShot = false;
    std::atomic<bool> m_running = false;
    uint32_t m_period = 0;
    z48PTime m_last;  // the last firing, or the start
};
