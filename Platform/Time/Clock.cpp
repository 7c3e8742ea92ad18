/*
 * Wall and Steady ask the replacement clock if one is set and the system otherwise, through one
 * atomic pointer that Replace swaps.
 */
#include "Platform/Time/Clock.h"

#include <time.h>

#include <atomic>
#include <chrono>

namespace {

std::atomic<z48PClock*> g_clock = nullptr;

int64_t GetSystemWall() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(now).count();
}

// The usual steady clock stands still while the phone sleeps.
int64_t GetSystemSteady() {
    timespec now{};
    if (clock_gettime(CLOCK_BOOTTIME, &now) != 0) clock_gettime(CLOCK_MONOTONIC, &now);
    return int64_t{now.tv_sec} * 1'000'000 + now.tv_nsec / 1000;
}

}  // namespace

int64_t z48PClock::Wall() {
    // Loaded once, so that the clock tested is the clock called even if Replace runs in between.
    z48PClock* clock = g_clock.load(std::memory_order_acquire);
    return clock ? clock->GetWall() : GetSystemWall();
}

int64_t z48PClock::Steady() {
    z48PClock* clock = g_clock.load(std::memory_order_acquire);
    return clock ? clock->GetSteady() : GetSystemSteady();
}

void z48PClock::Replace(z48PClock* clock) {
    // Pairs with the acquire loads: a thread that sees the pointer also sees the object as it was
    // built before.
    g_clock.store(clock, std::memory_order_release);
}
