// A worker thread whose work a derived class supplies.
//
// The object may be started again after its run has ended. Run() polls ShouldRun() and returns soon after it has
// turned false. The most derived class calls Join() in its destructor: from then on its members go away, and the
// thread must be over.
#pragma once

#include <pthread.h>

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>

#include "Platform/Core/SemaphoreP.h"
#include "Platform/Core/Z48MemMgr.h"

class z48PThread : public z48PHeapObject {
public:
    static constexpr size_t kWorkerStack = 1 << 20;

    z48PThread() = default;
    virtual ~z48PThread();
    z48PThread(const z48PThread&) = delete;
    z48PThread& operator=(const z48PThread&) = delete;

    // False when a thread already runs, PreStart refuses or the system gives none. A stack size of 0 is the usual one.
    bool Start(bool suspended = false, size_t stackSize = kWorkerStack);
    bool Resume();
    // Called by the worker itself: sleeps until Resume.
    bool Suspend();
    // Asks the run to end and waits at most 5 seconds for it.
    void Stop();
    void RequestStop() { m_running = false; }
    // True when there is no run, or none any more. Never waits on the worker itself.
    bool WaitForEnd(uint32_t milliseconds);
    // Asks the run to end and waits for it, however long that takes.
    void Join();

    // From Start until the run has ended.
    bool IsStarted() const { return m_started; }

    // 1 and 2: lowest and highest of the normal policy; 3 and 4: of the round-robin policy.
    bool SetPriority(int32_t level);
    // 0 when the priority is none of these.
    int32_t GetPriority();

    static void Sleep(uint32_t milliseconds);

protected:
    virtual bool PreStart(bool suspended, size_t stackSize);
    virtual void Run() = 0;
    // On the worker, when Run has returned.
    virtual void OnExit() {}

    bool ShouldRun() const { return m_running; }

private:
    static void* Entry(void* thread);
    bool Create(size_t stackSize);
    void Work();
    void AskToEnd();
    // Waits until the thread itself is gone, which comes right after the end of its run.
    void Reap();

    std::atomic<bool> m_started = false;
    std::atomic<bool> m_running = false;
    std::atomic<bool> m_suspended = false;
    z48PSemaphore m_startSemaphore;

    std::mutex m_lock;
    std::condition_variable m_ended;
    std::atomic<pthread_t> m_thread{};  // 0 while none is to be reaped
};
