/*
 * Checks how z48PClearLostSectors fills the unreadable parts of a file with zeros while keeping
 * its size and the rest. A sector is given up only after failing at two starts in a row, so the
 * tests imitate starts with Init() and bad sectors with LostSector.
 */
#include "Platform/IO/LostSectors.h"

#include <algorithm>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TestVolume.h"

namespace {

constexpr int64_t kSector = LostSector::kSize;

class LostSectors : public PlatformTest {
protected:
    LostSectors() { WriteFile(m_file, m_whole); }
    // At another start of the engine.
    bool ClearNext() const { return z48Platform::GetSystem()->Init() && z48PClearLostSectors(Wide(m_file)); }

    // Three full sectors and 100 bytes more, so that the last sector is a partial one.
    const std::string m_whole = std::string(3 * kSector + 100, 'x');
    TempFolder m_folder;
    // Must stay below m_folder, from which it is initialized.
    std::string m_file = m_folder / "pins";
};

}  // namespace

TEST_F(LostSectors, AreThoseThatFailAtTwoStarts) {
    for (const int64_t begin : {int64_t{0}, 3 * kSector}) {
        WriteFile(m_file, m_whole);
        const LostSector lost(m_file, begin);
        EXPECT_FALSE(ClearNext());
        EXPECT_FALSE(z48PClearLostSectors(Wide(m_file))) << "it is the same start";
        EXPECT_TRUE(ClearNext());
        // At 3 * kSector only 100 bytes are left, and no more may be cleared, or the file would
        // grow.
        const size_t size = std::min<size_t>(kSector, m_whole.size() - static_cast<size_t>(begin));
        EXPECT_TRUE(ReadFile(m_file) == std::string(m_whole).replace(static_cast<size_t>(begin), size, size, '\0'));
        EXPECT_FALSE(std::filesystem::exists(m_file + ".unread"));
    }
}

// As cards lose them. The end is not far behind that of what is lost.
TEST_F(LostSectors, OfManyInARowNotAllAreTried) {
    constexpr size_t kLost = 100 * kSector, kAll = 400 * kSector;
    WriteFile(m_file, std::string(kAll, 'x'));
    const LostSector lost(m_file, kSector, 100);
    EXPECT_FALSE(ClearNext());
    EXPECT_TRUE(ClearNext());
    const std::string rest = ReadFile(m_file);
    EXPECT_EQ(rest.size(), kAll);
    const auto zeros = static_cast<size_t>(std::ranges::count(rest, '\0'));
    EXPECT_GE(zeros, kLost);
    EXPECT_LT(zeros, 2 * kLost);
}

TEST_F(LostSectors, AreNotThoseThatAreOutOfReachNowAndThen) {
    // Sector 0 fails again at the fourth start, but not at the one just before it, so it does not
    // count as lost.
    for (const int64_t begin : {0, 1, 2, 0}) {
        const LostSector lost(m_file, begin * kSector);
        EXPECT_FALSE(ClearNext()) << begin;
    }
    EXPECT_FALSE(ClearNext()) << "all can be read";
    {
        const LostSector lost(m_file);
        EXPECT_FALSE(ClearNext()) << "that was long ago";
    }
    EXPECT_TRUE(ReadFile(m_file) == m_whole);
}

TEST_F(LostSectors, StayWhileTheCardCantBeWritten) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    m_file = volume / "pins";
    WriteFile(m_file, m_whole);
    const LostSector lost(m_file);
    volume.Fill();
    // Two starts would be enough to clear the sector if the volume had room.
    for (int start = 0; start < 3; ++start) EXPECT_FALSE(ClearNext());
    EXPECT_EQ(std::filesystem::file_size(m_file), m_whole.size());
}

TEST_F(LostSectors, AreClearedOrStayWithoutMemory) {
    const std::string cleared = std::string(m_whole).replace(0, kSector, kSector, '\0');
    const z48PWString path = Wide(m_file);
    bool isRefused = true;
    // Each round lets one more allocation through before refusing one, until the call gets by with
    // what is granted. With five requests, rounds 0 to 4 meet the refusal and round 5 ends the
    // loop.
    for (int64_t granted = 0; isRefused; ++granted) {
        WriteFile(m_file, m_whole);
        const LostSector lost(m_file);
        ASSERT_FALSE(ClearNext()) << granted;
        // The second start happens before memory is refused, so the refusal strikes the clearing
        // alone.
        ASSERT_TRUE(z48Platform::GetSystem()->Init());
        const HeapRequests requests;
        bool isCleared;
        {
            const HeapRefusal refusal(granted, 1);
            isCleared = z48PClearLostSectors(path);
        }
        isRefused = requests.GetCount() > granted;
        std::filesystem::remove(m_file + ".unread");
        // Whichever allocation fails, the file is either cleared as reported or untouched.
        EXPECT_TRUE(ReadFile(m_file) == (isCleared ? cleared : m_whole)) << granted;
    }
}
