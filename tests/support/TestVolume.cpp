/*
 * Mounts a tmpfs of the given size on a temporary folder, after the calling thread has entered
 * mounts of its own. A refusal is kept as text, which also tells the destructor that there is
 * nothing to unmount. Fill and MakeReadOnly need a mount that succeeded.
 */
#include "tests/support/TestVolume.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <vector>

namespace {

// Gives this thread, and those that it starts, mounts of its own. Answers what went wrong, or nothing.
std::string EnterOwnMounts() {
    if (unshare(CLONE_NEWNS) != 0) return std::string("no mounts of our own: ") + std::strerror(errno);
    // The new namespace starts with copies of the mounts, and shared ones would still pass changes
    // on. Private from the root down, they do not.
    if (mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0) {
        return std::string("mounts cannot be kept private: ") + std::strerror(errno);
    }
    return {};
}

}  // namespace

TestVolume::TestVolume(size_t bytes) {
    // Done once per thread, since unshare acts on the calling one; later volumes reuse the answer.
    static thread_local const std::string refused = EnterOwnMounts();
    m_reason = refused;
    if (!m_reason.empty()) return;
    const std::string size = "size=" + std::to_string(bytes);
    if (mount("velmor-test", m_folder.Path().c_str(), "tmpfs", 0, size.c_str()) != 0) {
        m_reason = std::string("the kernel refuses to mount: ") + std::strerror(errno);
    }
}

TestVolume::~TestVolume() {
    if (*this) umount2(m_folder.Path().c_str(), MNT_DETACH);
}

void TestVolume::Fill(size_t bytesLeft) {
    struct statvfs volume;
    ASSERT_EQ(statvfs(m_folder.Path().c_str(), &volume), 0);
    // With 65536 bytes free and 1000 to be left, 64536 are written. They take up 16 whole pages of
    // 4096, so nothing is left.
    const size_t free = volume.f_bfree * volume.f_bsize;
    if (free <= bytesLeft) return;
    const int file = open((*this / "filling").c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    const std::vector<char> bytes(free - bytesLeft, 'x');
    EXPECT_EQ(write(file, bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
    close(file);
}

void TestVolume::MakeReadOnly() {
    EXPECT_EQ(mount(nullptr, m_folder.Path().c_str(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0)
        << std::strerror(errno);
}
