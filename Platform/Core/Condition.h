// Lets threads wait for a change of what a mutex guards.
#pragma once

#include <condition_variable>

#include "Platform/Core/ThreadSync.h"

class z48PCondition {
public:
    // The mutex is free meanwhile. It must be held once only. A wait may end without any change.
    void Wait(z48PMutex& mutex) Z48_REQUIRES(mutex) {
        TLock lock{mutex};
        m_condition.wait(lock);
    }
    void NotifyAll() { m_condition.notify_all(); }

private:
    struct TLock {
        z48PMutex& mutex;
        void lock() Z48_NO_THREAD_SAFETY_ANALYSIS { mutex.Lock(); }
        void unlock() Z48_NO_THREAD_SAFETY_ANALYSIS { mutex.Unlock(); }
    };

    std::condition_variable_any m_condition;
};
