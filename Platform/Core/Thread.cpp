/*
 * Runs the Run of a derived class on a pthread of its own and lets other threads start, pause and
 * end it. Start creates the pthread, whose Work makes the thread data and then sleeps on
 * m_startSemaphore, the semaphore that later pauses use too. When the run is over, Work clears the
 * three flags under m_lock and signals m_ended, on which WaitForEnd and Join wait. The pthread
 * itself is joined separately in Reap, by a waiter or by the next Start.
 */
#include "Platform/Core/Thread.h"

#include <sched.h>

#include <chrono>
#include <csignal>
#include <new>
#include <thread>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Platform.h"

namespace {

constexpr uint32_t kStopTimeout = 5000;

bool Check(int32_t error, uint32_t line) {
    if (error) z48PRaise(z48PException::excThread, error, line, Z48_SOURCE);
    return error == 0;
}

struct TPriority {
    int policy;
    int value;

    bool operator==(const TPriority&) const = default;
};

// On Linux round-robin priorities go from 1 to 99, so level 3 becomes 1 + 98 / 4 = 25 and level 4
// becomes 100 / 2 = 50. The normal policy has 0 as its one priority there, so levels 1 and 2 are
// the same pair and GetPriority answers 1 for both.
TPriority GetLevel(int32_t level) {
    const int policy = level <= 2 ? SCHED_OTHER : SCHED_RR;
    const int lowest = sched_get_priority_min(policy);
    const int highest = sched_get_priority_max(policy);
    switch (level) {
        case 1:
            return {policy, lowest};
        case 2:
            return {policy, highest};
        case 3:
            return {policy, lowest + (highest - lowest) / 4};
        default:
            return {policy, (lowest + highest) / 2};
    }
}

}  // namespace

z48PThread::~z48PThread() {
    Z48_ASSERT(!m_started);
    Join();
}

bool z48PThread::PreStart(bool /*suspended*/, size_t /*stackSize*/) {
    return true;
}

bool z48PThread::Start(bool suspended, size_t stackSize) {
    if (m_started.exchange(true)) return false;
    // Must come before the flags are set: the old worker clears m_started first and the other two
    // after it, all under m_lock. Without this wait it could still clear the m_running of the new
    // run.
    Reap();
    m_running = true;
    m_suspended = suspended;
    if (!PreStart(suspended, stackSize) || !Create(stackSize)) {
        m_running = m_suspended = m_started = false;
        return false;
    }
    // Posted after Create has stored m_thread, so Run finds it set. After a suspended start the
    // post comes from Resume instead.
    if (!suspended) m_startSemaphore.Post();
    return true;
}

bool z48PThread::Create(size_t stackSize) {
    pthread_attr_t attributes;
    if (!Check(pthread_attr_init(&attributes), __LINE__)) return false;
    bool created = Check(pthread_attr_setstacksize(&attributes, stackSize ? stackSize : kWorkerStack), __LINE__);
    if (created) {
        // The worker inherits the mask: alarms are for the thread that set them.
        sigset_t alarm;
        sigset_t previous;
        sigemptyset(&alarm);
        sigaddset(&alarm, SIGALRM);
        pthread_sigmask(SIG_BLOCK, &alarm, &previous);
        pthread_t thread;
        created = Check(pthread_create(&thread, &attributes, Entry, this), __LINE__);
        pthread_sigmask(SIG_SETMASK, &previous, nullptr);
        if (created) m_thread = thread;
    }
    pthread_attr_destroy(&attributes);
    return created;
}

void* z48PThread::Entry(void* thread) {
    static_cast<z48PThread*>(thread)->Work();
    return nullptr;
}

void z48PThread::Work() {
    const bool ready = z48Platform::CreateThreadData();
    // Waits even when the thread data could not be made, so that the post of Start is used up and
    // none is left over for the next run.
    m_startSemaphore.Wait();
    if (ready && m_running) {
        try {
            Run();
        } catch (const std::bad_alloc&) {
            Z48_RAISE(excMemory, 0);
        }
    }
    OnExit();
    z48Platform::DeleteThreadData();

    // Whoever waits may delete the object as soon as the lock is free.
    std::lock_guard lock(m_lock);
    // Changed under the lock, or a waiter could test m_started, miss the signal and then sleep on.
    m_running = m_suspended = m_started = false;
    m_ended.notify_all();
}

// Needs a run that has ended: the join happens with m_lock held, and a worker still at work needs
// that lock to finish. The exchange lets one caller join and the others find 0.
void z48PThread::Reap() {
    std::lock_guard lock(m_lock);
    if (const pthread_t thread = m_thread.exchange(0)) pthread_join(thread, nullptr);
}

bool z48PThread::Resume() {
    if (!Z48_ASSERT_AS(m_started, "m_Thread != 0") || !m_suspended.exchange(false)) return false;
    return m_startSemaphore.Post();
}

bool z48PThread::Suspend() {
    if (!Z48_ASSERT_AS(m_started, "m_Thread != 0") || m_suspended.exchange(true)) return false;
    // Asked to end in the meantime: nobody may be left to resume this thread.
    if (!m_running && m_suspended.exchange(false)) return false;
    // When AskToEnd comes at the same moment, the exchange of m_suspended decides. If Resume got
    // it, its post is on the way and this wait takes it; if the line above got it, there is no
    // post and no wait.
    return m_startSemaphore.Wait();
}

void z48PThread::AskToEnd() {
    // Comes before the look at m_suspended. Suspend sets its flag and then reads m_running, so at
    // least one side sees the other.
    RequestStop();
    if (m_suspended) Resume();
}

void z48PThread::Stop() {
    AskToEnd();
    WaitForEnd(kStopTimeout);
}

bool z48PThread::WaitForEnd(uint32_t milliseconds) {
    if (m_started) {
        // The worker would wait for its own end and then join itself.
        if (pthread_equal(m_thread, pthread_self())) return false;
        std::unique_lock lock(m_lock);
        if (!m_ended.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return !m_started; }))
            return false;
    }
    Reap();
    return true;
}

// Not for the worker itself, as nothing here turns it away. With no run the wait ends at once.
void z48PThread::Join() {
    AskToEnd();
    {
        std::unique_lock lock(m_lock);
        m_ended.wait(lock, [this] { return !m_started; });
    }
    Reap();
}

bool z48PThread::SetPriority(int32_t level) {
    if (!Z48_ASSERT_AS(m_started, "m_Thread != 0") || !Z48_ASSERT_AS(level >= 1 && level <= 4, "false")) return false;
    const TPriority priority = GetLevel(level);
    const sched_param parameters{.sched_priority = priority.value};
    return pthread_setschedparam(m_thread, priority.policy, &parameters) == 0;
}

int32_t z48PThread::GetPriority() {
    if (!Z48_ASSERT_AS(m_started, "m_Thread != 0")) return 0;
    TPriority priority;
    sched_param parameters;
    if (pthread_getschedparam(m_thread, &priority.policy, &parameters) != 0) return 0;
    priority.value = parameters.sched_priority;
    for (int32_t level = 1; level <= 4; ++level) {
        if (priority == GetLevel(level)) return level;
    }
    return 0;
}

void z48PThread::Sleep(uint32_t milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}
