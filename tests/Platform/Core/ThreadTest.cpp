/*
 * Drives z48PThread through starting, suspending, stopping, priorities and exceptions, and
 * z48PMutex through nested and competing locks. TWorker runs a function given by the test and
 * counts in atomics how often its thread has entered Run and OnExit, so the test can watch from
 * outside. Where a test needs the worker at a certain point, it polls these counters or repeats a
 * call until it succeeds.
 */
#include "Platform/Core/Thread.h"

#include <functional>
#include <thread>

#include "tests/support/TestPlatform.h"

namespace {

class TWorker : public z48PThread {
public:
    explicit TWorker(std::function<void(TWorker&)> run) : m_run(std::move(run)) {}
    // Joining has to happen here: once this destructor has ended, m_run and the counters are gone,
    // and a thread still in Run would use them.
    ~TWorker() override { Join(); }

    using z48PThread::ShouldRun;

    std::atomic<int> runs = 0;
    std::atomic<int> exits = 0;
    std::atomic<bool> refuse = false;

protected:
    bool PreStart(bool, size_t) override { return !refuse; }
    void Run() override {
        // Counted before the function is called, so a test sees that Run was entered even if the
        // function suspends itself at once.
        ++runs;
        m_run(*this);
    }
    void OnExit() override { ++exits; }

private:
    std::function<void(TWorker&)> m_run;
};

void RunUntilStopped(TWorker& worker) {
    while (worker.ShouldRun()) z48PThread::Sleep(1);
}

using ThreadConcurrent = PlatformTest;

}  // namespace

TEST_F(ThreadConcurrent, RunsAgainOnceItHasEnded) {
    TWorker worker(RunUntilStopped);
    worker.refuse = true;
    EXPECT_FALSE(worker.Start());
    worker.refuse = false;
    for (int round = 1; round <= 3; ++round) {
        EXPECT_TRUE(worker.Start());
        EXPECT_FALSE(worker.Start());
        // A timeout of 0 just asks. The loop after it waits until Run has been entered, as Stop
        // could otherwise come first and the round would prove less.
        EXPECT_FALSE(worker.WaitForEnd(0));
        while (worker.runs < round) z48PThread::Sleep(1);
        worker.Stop();
        EXPECT_FALSE(worker.IsStarted());
        // Stop returns after the thread has passed OnExit, so the count can be compared without
        // waiting.
        EXPECT_EQ(worker.exits, round);
    }
    EXPECT_TRUE(worker.WaitForEnd(0));
}

TEST_F(ThreadConcurrent, SleepsUntilItIsResumed) {
    std::atomic<bool> woken = false;
    TWorker worker([&](TWorker& self) {
        self.Suspend();
        woken = true;
    });
    // Started asleep: the thread exists, but Run is not entered before Resume.
    EXPECT_TRUE(worker.Start(true));
    EXPECT_FALSE(worker.WaitForEnd(20));
    EXPECT_EQ(worker.runs, 0);

    EXPECT_TRUE(worker.Resume());
    while (worker.runs == 0) z48PThread::Sleep(1);
    // The counter rises before the function calls Suspend, so the worker may be just short of its
    // sleep. Resume returns false until there is a sleeper, hence the loop below.
    EXPECT_FALSE(worker.WaitForEnd(20));
    EXPECT_FALSE(woken);

    while (!worker.Resume()) z48PThread::Sleep(1);  // not asleep yet
    EXPECT_TRUE(worker.WaitForEnd(5000));
    EXPECT_TRUE(woken);
}

TEST_F(ThreadConcurrent, StopWakesASleeper) {
    TWorker worker([](TWorker& self) {
        while (self.ShouldRun()) self.Suspend();
    });
    // Stopping right after the start catches the worker at varying moments, also between asking
    // ShouldRun and falling asleep. A wake-up lost there would leave it sleeping.
    for (int round = 0; round < 100; ++round) {
        EXPECT_TRUE(worker.Start());
        worker.Stop();
        ASSERT_FALSE(worker.IsStarted());
    }
    EXPECT_TRUE(worker.Start(true));
    worker.Stop();
    EXPECT_FALSE(worker.IsStarted());
}

TEST_F(ThreadConcurrent, KnowsItsPriority) {
    TWorker worker(RunUntilStopped);
    EXPECT_FALSE(worker.SetPriority(1)) << "not started";
    EXPECT_TRUE(worker.Start());
    // Level 5 is refused even while the thread runs. For the levels below a refusal passes, but
    // one that is accepted must be read back unchanged.
    EXPECT_FALSE(worker.SetPriority(5));
    // The system may keep the higher ones for its administrator.
    for (const int32_t level : {1, 3, 4}) EXPECT_TRUE(!worker.SetPriority(level) || worker.GetPriority() == level);
    worker.Stop();
}

TEST_F(ThreadConcurrent, SurvivesRunningOutOfMemory) {
    // An exception that leaves a thread's function would end the process, so the thread has to
    // catch it, and still call OnExit.
    TWorker worker([](TWorker&) { throw std::bad_alloc(); });
    EXPECT_TRUE(worker.Start());
    EXPECT_TRUE(worker.WaitForEnd(5000));
    EXPECT_EQ(worker.exits, 1);
}

TEST_F(ThreadConcurrent, LocksExcludeOtherThreads) {
    z48PMutex mutex;
    int counter = 0;
    const auto count = [&](TWorker&) {
        for (int i = 0; i < 1000; ++i) {
            z48PMutexLock lock(mutex);
            // The same thread locks twice, which would block forever if the mutex were not
            // recursive.
            z48PMutexLock again(mutex);
            ++counter;
        }
    };
    // Declared after the mutex and the counter, so the workers are joined before these go, even if
    // a wait below times out.
    TWorker first(count);
    TWorker second(count);
    EXPECT_TRUE(first.Start() && second.Start());
    EXPECT_TRUE(first.WaitForEnd(10000) && second.WaitForEnd(10000));
    EXPECT_EQ(counter, 2000);

    mutex.Lock();
    EXPECT_FALSE(mutex.IsLocked());  // by another thread
    std::thread([&] { EXPECT_TRUE(mutex.IsLocked()); }).join();
    mutex.Unlock();
}
