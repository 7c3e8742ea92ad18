// A place of one file that the storage can't read any more.
//
//     const LostSector lost(folder / "pins", 4096);  // the sector that begins there
//     const LostSector lost(folder / "pins", 0, 10);  // the first ten
#pragma once

#include <cstdint>
#include <string>

// One at a time.
class LostSector {
public:
    static constexpr int64_t kSize = 4096;

    explicit LostSector(const std::string& path, int64_t begin = 0, int64_t count = 1);
    ~LostSector();
    LostSector(const LostSector&) = delete;
    LostSector& operator=(const LostSector&) = delete;

private:
    const int m_file;  // is held open, or its number would go to the file that replaces it
};
