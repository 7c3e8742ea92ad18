// Gives each thread that reads a map a state of its own: buffers, and whatever an operation hands out until the thread
// calls it again.
//
// States are made when a thread first asks. A worker gives its state back when it has done its work.
#pragma once

#include "Platform/Core/Platform.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"

template <class State>
class CThreadStates {
public:
    State& Get() {
        const z48PThreadData* thread = z48Platform::IsEngineThread() ? nullptr : z48Platform::GetThreadData();
        z48PMutexLock lock(m_lock);
        return m_states[thread];
    }
    // Of the calling thread.
    void Release() {
        const z48PThreadData* thread = z48Platform::IsEngineThread() ? nullptr : z48Platform::GetThreadData();
        z48PMutexLock lock(m_lock);
        m_states.erase(thread);
    }

private:
    z48PMutex m_lock;  // nothing else is locked while it is held
    z48std::map<const z48PThreadData*, State> m_states Z48_GUARDED_BY(m_lock);  // null: the engine thread's
};
