// Everything periodic in the engine: the frame, the queue of API commands, time-outs, animations.
//
// A started z48PTimer stands in the run list of the one z48PTimerManager, which the host's timer ticks. On each tick
// the timers that are due tell their observers, in the order of the list. A repeating timer is measured from its last
// firing: a late tick fires it once and nothing is made up.
//
// Observers run on the engine thread without any lock held and may do everything during a tick: start, stop and delete
// timers, add and remove observers, their own included. Timers may be started on any thread, as a start-up in the
// background does; they are stopped and deleted on the engine thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "Platform/Api/TimerService.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/WalkList.h"
#include "Platform/Time/Time.h"

class z48PExternalTimer;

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

    // With runLast the timer fires after those already started, otherwise before them. A running timer keeps its place
    // and begins a new period. False when memory runs out.
    virtual bool Start(uint32_t periodMs, bool runLast, bool oneShot) = 0;
    bool StartRepeating(uint32_t periodMs) { return Start(periodMs, true, false); }
    bool StartOnce(uint32_t delayMs) { return Start(delayMs, true, true); }
    virtual bool Reset(uint32_t periodMs, bool runLast, bool oneShot) = 0;
    virtual void Stop() = 0;
    virtual bool IsRunning() const = 0;
    virtual void NotifyTimerEvent();
    virtual void NotifyTimerEnded();

    // An observer may stand in the list more than once and is then told more than once.
    bool AddObserver(z48PTimerObserver* observer, bool atFront = false);
    void RemoveObserver(z48PTimerObserver* observer) { m_observers.Remove(observer); }

    // Tells the observers. When one runs out of memory that is its failure alone: the tick goes on.
    void Fire();

protected:
    // Whether a period has passed between two moments of the steady clock.
    static bool IsDue(int64_t now, int64_t last, uint32_t periodMs);

private:
    z48PWalkList<z48PTimerObserver> m_observers;
};

class z48PTimer : public z48PTimerBase {
public:
    ~z48PTimer() override { Stop(); }

    bool Start(uint32_t periodMs, bool runLast, bool oneShot) override;
    bool Reset(uint32_t periodMs, bool runLast, bool oneShot) override { return Start(periodMs, runLast, oneShot); }
    void Stop() override;
    // A one-shot timer has stopped when its observers run, so they may start it again.
    bool IsRunning() const override { return m_running; }

private:
    friend class z48PTimerManager;

    std::atomic<bool> m_running = false;  // stands in the run list

    // Under the lock of the run list.
    bool m_oneShot = false;
    uint32_t m_period = 0;
    int64_t m_last = 0;   // the last firing, or the start
    uint64_t m_tick = 0;  // the tick that fired it last
};

// The clockwork: one in the process, reached through z48Platform::GetTimerManager. What ticks it is started, changed
// and stopped on the engine thread, because the host may answer only there.
class z48PTimerManager : public z48PHeapObject, public z48Api::ITimerListener, public z48PTimerObserver {
public:
    static constexpr uint32_t kPeriodMs = 20;

    z48PTimerManager();
    ~z48PTimerManager() override;

    // Ticked by the host's timer, or by whoever calls z48PExternalTimer::Tick.
    bool Start(uint32_t periodMs, bool useHost);
    void Stop();
    void SetPeriod(uint32_t periodMs);
    bool IsRunning() const { return m_running; }
    // Starts it unless it runs: with the host's timer when that is free. A start that was refused is tried again here.
    // Nothing happens on other threads than the engine's.
    void EnsureRunning();

    void OnTimer() override;
    void TimerEvent() override { OnTimer(); }

    // For z48PTimer.
    bool AddTimer(z48PTimer& timer, uint32_t periodMs, bool atFront, bool oneShot) Z48_EXCLUDES(m_lock);
    void RemoveTimer(z48PTimer& timer) Z48_EXCLUDES(m_lock);

private:
    z48PTimer* TakeDueTimer() Z48_EXCLUDES(m_lock);

    bool m_hostMode = false;
    std::unique_ptr<z48PExternalTimer> m_external;
    std::atomic<bool> m_running = false;
    bool m_inTick = false;

    // Nothing is called and no other lock taken while it is held.
    z48PMutex m_lock;
    z48PWalkList<z48PTimer> m_timers Z48_GUARDED_BY(m_lock);
    z48PWalkList<z48PTimer>::CCursor m_cursor Z48_GUARDED_BY(m_lock);
    uint64_t m_tick Z48_GUARDED_BY(m_lock) = 0;
};
