/*
 * Drives the engine's timers from a single periodic tick. Starting a timer puts it in the
 * manager's run list with a fresh time stamp; OnTimer then walks that list and has each due timer
 * tell its observers. The list and the timing fields change under one lock, which is released
 * before observers run. The tick comes from the host's timer or from an external timer that the
 * manager observes.
 */
#include "Platform/Time/Timers.h"

#include <new>
#include <utility>

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/MainThreadDispatcher.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Time/Clock.h"
#include "Platform/Time/Timer/ExternalTimer.h"

void z48PTimerBase::NotifyTimerEvent() {
    z48PWalkList<z48PTimerObserver>::CCursor cursor(m_observers);
    while (z48PTimerObserver* observer = cursor.Next()) observer->TimerEvent();
}

void z48PTimerBase::NotifyTimerEnded() {
    z48PWalkList<z48PTimerObserver>::CCursor cursor(m_observers);
    while (z48PTimerObserver* observer = cursor.Next()) observer->TimerEnded();
}

void z48PTimerBase::Fire() {
    try {
        // An observer that throws here ends the walk, so those behind it in this timer's list miss
        // this firing.
        NotifyTimerEvent();
    } catch (const std::bad_alloc&) {
        Z48_RAISE(excMemory, 0);
    }
}

bool z48PTimerBase::AddObserver(z48PTimerObserver* observer, bool atFront) {
    if (!Z48_ASSERT_AS(observer != nullptr, "pObserver != NULL")) return false;
    // Whoever is made with a timer that never tells it anything would wait for good.
    if (!m_observers.Add(observer, atFront)) throw std::bad_alloc();
    return true;
}

bool z48PTimerBase::IsDue(int64_t now, int64_t last, uint32_t periodMs) {
    // With a period of 20, 19.9 ms is not yet due and 20 ms is; a period of 0 is due at the next
    // tick.
    return (now - last) / z48PTime::kPerMillisecond >= periodMs;
}

bool z48PTimer::Start(uint32_t periodMs, bool runLast, bool oneShot) {
    z48PTimerManager* manager = z48Platform::GetTimerManager();
    return manager && manager->AddTimer(*this, periodMs, !runLast, oneShot);
}

void z48PTimer::Stop() {
    // A one-shot that has fired is already out of the list.
    if (!m_running) return;
    if (z48PTimerManager* manager = z48Platform::GetTimerManager()) manager->RemoveTimer(*this);
    m_running = false;
}

z48PTimerManager::z48PTimerManager() : m_cursor(m_timers) {}

z48PTimerManager::~z48PTimerManager() {
    Stop();
}

bool z48PTimerManager::Start(uint32_t periodMs, bool useHost) {
    // Must come before m_hostMode changes, since Stop uses it to pick the source that is running
    // now.
    Stop();
    m_hostMode = useHost;
    if (useHost) {
        m_external.reset();
        z48Api::CPlatformCallbacks* host = z48Platform::GetHostServices();
        m_running = host && host->StartTimer(periodMs, this);
        // A host that refuses may have kept the listener, and would then refuse every later one.
        if (host && !m_running) host->StopTimer(this);
        return m_running;
    }
    if (!m_external) {
        // m_external is set last: if AddObserver throws, it stays empty and the next Start builds
        // the timer anew.
        const bool isMade = z48PTryStep([this] {
            auto external = std::make_unique<z48PExternalTimer>();
            external->AddObserver(this);
            m_external = std::move(external);
        });
        if (!isMade) return false;
    }
    m_running = m_external->StartRepeating(periodMs);
    return m_running;
}

void z48PTimerManager::Stop() {
    if (m_hostMode) {
        if (z48Api::CPlatformCallbacks* host = z48Platform::GetHostServices()) host->StopTimer(this);
    } else if (m_external) {
        m_external->Stop();
    }
    m_running = false;
}

void z48PTimerManager::SetPeriod(uint32_t periodMs) {
    if (m_hostMode) {
        Start(periodMs, true);
    } else if (m_external) {
        // Before the first Start there is no external timer, and the call does nothing.
        m_running = m_external->Reset(periodMs, true, false);
    }
}

void z48PTimerManager::EnsureRunning() {
    if (m_running || !z48Platform::IsEngineThread()) return;
    z48Api::CPlatformCallbacks* host = z48Platform::GetHostServices();
    Start(kPeriodMs, host && host->CanStartTimer());
}

bool z48PTimerManager::AddTimer(z48PTimer& timer, uint32_t periodMs, bool atFront, bool oneShot) {
    z48PMutexLock lock(m_lock);
    if (!m_timers.Contains(&timer) && !m_timers.Add(&timer, atFront)) return false;
    // m_tick is left alone: a timer restarted by its own observer still bears the current tick's
    // number, so TakeDueTimer passes over it until the next tick.
    timer.m_oneShot = oneShot;
    timer.m_period = periodMs;
    timer.m_last = z48PClock::Steady();
    timer.m_running = true;
    return true;
}

void z48PTimerManager::RemoveTimer(z48PTimer& timer) {
    z48PMutexLock lock(m_lock);
    m_timers.Remove(&timer);
}

void z48PTimerManager::OnTimer() {
    if (m_inTick) return;  // an observer has ticked the manager again
    m_inTick = true;
    if (z48PMainThreadDispatcher* dispatcher = z48Platform::GetMainThreadDispatcher()) dispatcher->Run();
    {
        z48PMutexLock lock(m_lock);
        // Counted up before the walk, so the first tick is 1 and a new timer, whose m_tick is 0,
        // does not pass for one already fired.
        ++m_tick;
        m_cursor.Rewind();
    }
    while (z48PTimer* timer = TakeDueTimer()) timer->Fire();
    m_inTick = false;
}

// The next timer that is due, ready for its next period. One that its observers start anew waits for the next tick,
// however short its period: a tick must end.
z48PTimer* z48PTimerManager::TakeDueTimer() {
    z48PMutexLock lock(m_lock);
    while (z48PTimer* timer = m_cursor.Next()) {
        // Read anew for each timer, so time spent in earlier observers counts for the later ones.
        const int64_t now = z48PClock::Steady();
        if (timer->m_tick == m_tick || !z48PTimer::IsDue(now, timer->m_last, timer->m_period)) continue;
        timer->m_tick = m_tick;
        // A 20 ms timer started at 0 and reached only at 50 is next due at 70, not at 60.
        timer->m_last = now;
        if (timer->m_oneShot) {
            // Done before Fire, so that a Start from an observer lists the timer again and nothing
            // afterwards undoes it.
            m_timers.Remove(timer);
            timer->m_running = false;
        }
        return timer;
    }
    return nullptr;
}
