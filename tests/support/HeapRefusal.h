// Lets the process heap refuse what the engine asks of it on this thread. Whatever the tests themselves or the
// libraries allocate still works.
#pragma once

#include <atomic>
#include <cstdint>
#include <new>

class HeapRefusal {
public:
    // The first requests are still granted, and so are those after a number of refusals.
    explicit HeapRefusal(int64_t granted = 0, int64_t refused = INT64_MAX);
    ~HeapRefusal();
    HeapRefusal(const HeapRefusal&) = delete;
    HeapRefusal& operator=(const HeapRefusal&) = delete;
};

// Counts the same requests, from its making on.
class HeapRequests {
public:
    HeapRequests();
    int64_t GetCount() const;

private:
    int64_t m_before;
};

// Takes a step with one of its requests refused, after so many that are granted. False when it makes no more than those.
template <class Step>
bool RefuseOne(int64_t granted, Step step) {
    const HeapRequests requests;
    try {
        const HeapRefusal refusal(granted, 1);
        step();
    } catch (const std::bad_alloc&) {
        // What holds afterwards is for the test to say.
    }
    return requests.GetCount() > granted;
}

// Takes a step again and again, each time with another of its requests refused. True when that has always ended it in
// std::bad_alloc, and nothing else has: what it asked for is not left out.
template <class Step>
bool TellsOfEachRefusal(Step step) {
    for (int64_t granted = 0;; ++granted) {
        bool isTold = true;
        const bool isRefused = RefuseOne(granted, [&] {
            step();
            isTold = false;
        });
        if (isTold != isRefused) return false;
        if (!isRefused) return granted > 0;
    }
}

// Raises a flag after so many of them: a moment in the middle of some work that comes again in each run.
class HeapAlarm {
public:
    HeapAlarm(int64_t requests, std::atomic<bool>& flag);
    ~HeapAlarm();
    HeapAlarm(const HeapAlarm&) = delete;
    HeapAlarm& operator=(const HeapAlarm&) = delete;
};
