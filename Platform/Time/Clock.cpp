#include "Platform/Time/Clock.h"

#include <atomic>
#include <chrono>

namespace {

std::atomic<z48PClock*> g_clock = nullptr;

template <class Clock>
int64_t Now() {
    return std::chrono::duration_cast<std::chrono::microseconds>(Clock::now().time_since_epoch()).count();
}

}  // namespace

int64_t z48PClock::Wall() {
    z48PClock* clock = g_clock.load(std::memory_order_acquire);
    return clock ? clock->GetWall() : Now<std::chrono::system_clock>();
}

int64_t z48PClock::Steady() {
    z48PClock* clock = g_clock.load(std::memory_order_acquire);
    return clock ? clock->GetSteady() : Now<std::chrono::steady_clock>();
}

void z48PClock::Replace(z48PClock* clock) {
    g_clock.store(clock, std::memory_order_release);
}
