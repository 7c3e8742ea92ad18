#include "native/Timer.h"

#include "native/JNIEngine.h"
#include "native/Util.h"

Timer::~Timer() {
    m_engine.RemoveTimer(*this);
}

void Timer::Start(int64_t milliseconds) {
    m_due = Util::GetLocalTime() + milliseconds;
}

void Timer::Tick() {
    if (m_due == 0 || Util::GetLocalTime() < m_due) return;
    Stop();
    for (size_t i = 0; i < m_observers.size(); ++i) m_observers[i]->Update();  // they may add others
}
