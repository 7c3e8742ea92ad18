/*
 * Stands in front of malloc and realloc and decides for each request whether it goes through or
 * gets null. The counters are per thread, so other threads are neither refused nor counted.
 */
#include "tests/support/HeapRefusal.h"

#include <cstddef>

namespace {

thread_local int64_t g_granted = 0;
thread_local int64_t g_refused = 0;  // after those
thread_local int64_t g_requests = 0;
thread_local int64_t g_alarmAt = 0;
thread_local std::atomic<bool>* g_alarm = nullptr;

// With 2 granted and 1 refused, the third request fails and the fourth passes again. The alarm is
// checked before counting, so 0 means the next request.
bool IsGranted() {
    if (g_alarm && g_requests == g_alarmAt) *g_alarm = true;
    ++g_requests;
    if (g_refused == 0) return true;
    if (g_granted > 0) {
        --g_granted;
        return true;
    }
    --g_refused;
    return false;
}

}  // namespace

HeapRefusal::HeapRefusal(int64_t granted, int64_t refused) {
    g_granted = granted;
    g_refused = refused;
}

HeapRefusal::~HeapRefusal() {
    // Enough to end refusing, since the granted count is only read while refusals remain.
    g_refused = 0;
}

HeapRequests::HeapRequests() : m_before(g_requests) {}

int64_t HeapRequests::GetCount() const {
    return g_requests - m_before;
}

HeapAlarm::HeapAlarm(int64_t requests, std::atomic<bool>& flag) {
    g_alarmAt = g_requests + requests;
    g_alarm = &flag;
}

HeapAlarm::~HeapAlarm() {
    g_alarm = nullptr;
}

// The linker leads the engine's calls here, see the link options of the tests.
extern "C" {
void* __real_malloc(size_t size);
void* __real_realloc(void* block, size_t size);

void* __wrap_malloc(size_t size) {
    return IsGranted() ? __real_malloc(size) : nullptr;
}

void* __wrap_realloc(void* block, size_t size) {
    return IsGranted() ? __real_realloc(block, size) : nullptr;
}
}
