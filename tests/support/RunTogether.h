// Does the same work on several threads at once, one of which is the caller's, and waits for all of them.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <vector>

#include "Platform/Core/Thread.h"

inline void RunTogether(size_t threads, const std::function<void()>& work) {
    class CWorker : public z48PThread {
    public:
        explicit CWorker(const std::function<void()>& newWork) : m_work(newWork) {}
        ~CWorker() override { Join(); }

    private:
        void Run() override { m_work(); }
        const std::function<void()>& m_work;
    };
    std::vector<std::unique_ptr<CWorker>> workers;
    for (size_t i = 1; i < threads; ++i) {
        workers.push_back(std::make_unique<CWorker>(work));
        ASSERT_TRUE(workers.back()->Start());
    }
    work();
    // One that is asked to end before it has begun would do nothing.
    constexpr uint32_t kLongest = 60000;
    for (const std::unique_ptr<CWorker>& worker : workers) EXPECT_TRUE(worker->WaitForEnd(kLongest));
}
