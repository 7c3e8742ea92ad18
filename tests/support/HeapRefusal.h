// Lets the process heap refuse what the engine asks of it on this thread. Whatever the tests themselves or the
// libraries allocate still works.
#pragma once

#include <cstdint>

class HeapRefusal {
public:
    // The first requests are still granted.
    explicit HeapRefusal(int64_t granted = 0);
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
