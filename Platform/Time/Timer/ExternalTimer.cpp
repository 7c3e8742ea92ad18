/*
 * Start enters a timer in the shared registry, Tick walks that list and fires what is due, and the
 * destructor takes the timer out; a stopped timer stays listed and is passed over.
 */
#include "Platform/Time/Timer/ExternalTimer.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Platform.h"
#include "Platform/Time/Clock.h"

// The timers that have ever been started and still live.
z48PWalkList<z48PExternalTimer>& z48PExternalTimer::Registry() {
    static z48PWalkList<z48PExternalTimer> registry;
    return registry;
}

z48PExternalTimer::~z48PExternalTimer() {
    Registry().Remove(this);
}

bool z48PExternalTimer::Start(uint32_t periodMs, bool, bool oneShot) {
    Z48_ASSERT_AS(periodMs != 0, "nPeriod");
    if (!Registry().Contains(this) && !Registry().Add(this)) return false;
    // The last firing is kept, so a timer started again waits until the new period has passed
    // since then.
    m_period = periodMs;
    m_oneShot = oneShot;
    m_running = true;
    return true;
}

bool z48PExternalTimer::Reset(uint32_t periodMs, bool runLast, bool oneShot) {
    return z48Platform::IsEngineThread() && Start(periodMs, runLast, oneShot);
}

void z48PExternalTimer::Tick() {
    z48Platform::SetEngineThread();
    const int64_t now = z48PClock::Steady();
    z48PWalkList<z48PExternalTimer>::CCursor cursor(Registry());
    while (z48PExternalTimer* timer = cursor.Next()) {
        if (!timer->m_running || (timer->m_last && !IsDue(now, *timer->m_last, timer->m_period))) continue;
        timer->m_last = now;
        // Copied, because the timer may be gone once Fire returns.
        const bool oneShot = timer->m_oneShot;
        // Cleared before Fire, so that a Start made during the call stays in force.
        if (oneShot) timer->m_running = false;
        timer->Fire();
        if (oneShot && Registry().Contains(timer)) timer->NotifyTimerEnded();  // unless an observer has deleted it
    }
}
