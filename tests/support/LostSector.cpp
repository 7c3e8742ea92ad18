/*
 * Makes reads from a range of one file fail by standing in front of fread. The object puts the
 * file's inode number and the byte range into globals, which the wrapper compares with the stream
 * and position of each call. Reads that touch the range are counted, may advance the test's clock,
 * and end with EIO.
 */
#include "tests/support/LostSector.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>

namespace {

std::atomic<ino_t> g_file = 0;  // 0 stands for none
std::atomic<int64_t> g_begin = 0, g_end = 0;
std::atomic<int32_t> g_attempts = 0;
std::atomic<TestClock*> g_clock = nullptr;
std::atomic<int64_t> g_duration = 0;  // milliseconds

ino_t GetNumber(std::FILE* file) {
    struct stat status;
    return fstat(fileno(file), &status) == 0 ? status.st_ino : 0;
}

}  // namespace

LostSector::LostSector(const std::string& path, int64_t begin, int64_t count)
    : m_file(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
    struct stat status = {};
    EXPECT_EQ(fstat(m_file, &status), 0) << path;
    g_begin = begin;
    g_end = begin + count * kSize;
    g_attempts = 0;
    // Set last, since this switches the wrapper on and the range has to be in place by then.
    g_file = status.st_ino;
}

LostSector::~LostSector() {
    g_file = 0;
    g_clock = nullptr;
    close(m_file);
}

void LostSector::MakeSlow(TestClock& clock, int64_t milliseconds) {
    // The duration goes first, because a set clock makes the wrapper use it.
    g_duration = milliseconds;
    g_clock = &clock;
}

int32_t LostSector::CountAttempts() const {
    return g_attempts;
}

// The linker leads the engine's calls here, see the link options of the tests.
extern "C" {
size_t __real_fread(void* buffer, size_t size, size_t count, std::FILE* file);

size_t __wrap_fread(void* buffer, size_t size, size_t count, std::FILE* file) {
    if (g_file == 0 || GetNumber(file) != g_file) return __real_fread(buffer, size, count, file);
    const int64_t position = ftello(file), wanted = static_cast<int64_t>(size * count);
    // The range excludes its end. With a range from 4096 to 8192, 4096 bytes read at 0 still pass,
    // but 4097 don't.
    if (position + wanted <= g_begin || position >= g_end) {
        return __real_fread(buffer, size, count, file);
    }
    ++g_attempts;
    if (TestClock* const clock = g_clock) clock->AdvanceMs(g_duration);
    // What stands before it arrives.
    const int64_t before = std::max<int64_t>(g_begin - position, 0);
    // Reads single bytes up to the range and returns whole items: from 4000 to 4096 with items of
    // 10 bytes, 96 bytes arrive and 9 items are reported.
    const size_t read = __real_fread(buffer, 1, static_cast<size_t>(before), file) / size;
    file->_flags |= _IO_ERR_SEEN;
    errno = EIO;
    return read;
}
}
