#include "Platform/Core/Retry.h"

#include <algorithm>

namespace {

constinit thread_local uint32_t t_refusals = 0;

}  // namespace

void z48PRetry::NoteRefusal() {
    ++t_refusals;
}

uint32_t z48PRetry::CountRefusals() {
    return t_refusals;
}

int64_t z48PRetry::GetNext(int64_t start, int64_t leastPause) {
    constexpr int64_t kUnnoticed = 50'000, kLongest = 60'000'000;  // microseconds
    constexpr int64_t kPauses = 20;                                // these are as long as the attempt
    const int64_t end = z48PClock::Steady(), duration = end - start;
    // The phone may have slept in the middle of it.
    const int64_t pause = duration <= kUnnoticed ? 0 : std::min(kPauses * duration, kLongest);
    return end + std::max(pause, leastPause);
}
