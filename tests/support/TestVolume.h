// A small storage volume of its own, in memory, which can really be full or read-only: the tests run as root, whom
// permissions do not stop. Only this process sees it.
//
//     TestVolume volume(64 * 1024);
//     if (!volume) GTEST_SKIP() << volume.Reason();
#pragma once

#include <cstddef>
#include <string>

#include "tests/support/TempFolder.h"

class TestVolume {
public:
    explicit TestVolume(size_t bytes);
    ~TestVolume();
    TestVolume(const TestVolume&) = delete;
    TestVolume& operator=(const TestVolume&) = delete;

    // False where the kernel refuses to mount.
    explicit operator bool() const { return m_reason.empty(); }
    const std::string& Reason() const { return m_reason; }

    std::string operator/(const std::string& name) const { return m_folder / name; }

    // Leaves that many bytes free, at most.
    void Fill(size_t bytesLeft = 0);
    void MakeReadOnly();

private:
    TempFolder m_folder;
    std::string m_reason;
};
