/*
 * Start sets a due time on the steady clock, and the first Tick that reaches it stops the timer
 * and tells the observers.
 */
#include "native/Timer.h"

#include "Platform/Time/Clock.h"
#include "native/JNIEngine.h"

Timer::~Timer() {
    m_engine.RemoveTimer(*this);
}

void Timer::Start(int64_t milliseconds) {
    m_due = z48PClock::Steady() + milliseconds * z48PTime::kPerMillisecond;
}

void Timer::Tick() {
    if (m_due == 0 || z48PClock::Steady() < m_due) return;
    // Comes first, so that a Start from inside Update stands.
    Stop();
    for (size_t i = 0; i < m_observers.size(); ++i) m_observers[i]->Update();  // they may add others
}
