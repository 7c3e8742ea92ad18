// Tests that go on and on run briefly by default. By hand they run as long as an environment variable says:
//
//     VELMOR_SOAK_SECONDS=60 build/tsan/tests/engine_tests --gtest_filter='InstalledMaps.Concurrent*'
#pragma once

#include <cstdint>
#include <cstdlib>

inline int64_t GetSoakSeconds(int64_t byDefault) {
    const char* const seconds = std::getenv("VELMOR_SOAK_SECONDS");
    return seconds ? std::atoll(seconds) : byDefault;
}
