// A place of one file that the storage can't read any more.
//
//     const LostSector lost(folder / "pins", 4096);  // the sector that begins there
//     const LostSector lost(folder / "pins", 0, 10);  // the first ten
#pragma once

#include <cstdint>
#include <string>

#include "tests/support/TestClock.h"

// One at a time.
class LostSector {
public:
    static constexpr int64_t kSize = 4096;

    explicit LostSector(const std::string& path, int64_t begin = 0, int64_t count = 1);
    ~LostSector();
    LostSector(const LostSector&) = delete;
    LostSector& operator=(const LostSector&) = delete;

    // Each attempt to read it takes that long.
    void MakeSlow(TestClock& clock, int64_t milliseconds);
    // How many there were.
    int32_t CountAttempts() const;

private:
    const int m_file;  // is held open, or its number would go to the file that replaces it
};
