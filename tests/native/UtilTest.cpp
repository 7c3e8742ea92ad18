/*
 * Checks the paths that Util builds below a storage root, how it cuts a root that is too long, and
 * the times it tells. The root stays set between calls, so the first two tests each set their own
 * before they read it. The last test puts a zone and a clock in place instead.
 */
#include "native/Util.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "tests/support/TestClock.h"
#include "tests/support/ZoneScope.h"

using Util::TStoragePathType;

TEST(Util, BuildsPathsBelowTheRoot) {
    ASSERT_TRUE(Util::SetStorageRoot(u"/mnt/é"));
    const std::pair<int32_t, const char*> kCases[] = {
        {0, "/"},          {1, "/Data/"}, {2, "/Data/ColorSchemes/"}, {3, "/Data/kvo/"}, {4, "/Data/Mapss/"},
        {5, "/Data/Res/"}, {9, "/Data/"},
    };
    const std::string root = "/mnt/é/.data/navigator";
    for (const auto& [type, folder] : kCases) {
        EXPECT_EQ(Util::GetStoragePath(TStoragePathType{type}, "a.db"), root + folder + "a.db");
        // Without a file name only type 0 gives a path, the bare root.
        EXPECT_EQ(Util::GetStoragePath(TStoragePathType{type}), type == 0 ? root : "");
    }
    EXPECT_TRUE(Util::GetFileNameFromPath(u"/a/b.txt") == std::u16string_view(u"/b.txt"));
    EXPECT_TRUE(Util::GetFileNameFromPath(u"b.txt") == std::u16string_view(u"b.txt"));
}

TEST(Util, CutsALongRootBetweenCharacters) {
    EXPECT_TRUE(Util::SetStorageRoot(std::u16string(127, u'a').c_str()));
    // In UTF-8 the € takes three bytes, so this root needs 128, one more than the root that fitted
    // above. The character goes as a whole, which leaves 125 bytes.
    EXPECT_FALSE(Util::SetStorageRoot((std::u16string(125, u'a') + u"€").c_str()));
    EXPECT_EQ(Util::GetStorageRoot(), std::string(125, 'a'));
}

TEST(Util, TheUniversalTimeReadsAsUtcInAnyZone) {
    const ZoneScope zone("NPT-5:45");
    // In microseconds. 16 years of 365.25 days are 5844 whole days, so both times share one time
    // of day.
    constexpr int64_t kIn2040 = TestClock::kStart + int64_t{16} * 365'250'000 * 86'400;  // beyond 32 bits of seconds
    for (const int64_t now : {TestClock::kStart, kIn2040}) {
        const TestClock clock(now);
        z48ApiImpl::CTimeImpl time;
        SetITimeFromMs(time, Util::GetUniversalTime());
        EXPECT_EQ(time.GetTimeMs(), now / 1000);
        SetITimeFromMs(time, Util::GetLocalTime());
        EXPECT_EQ(time.GetHour() * 100 + time.GetMinute(), 1253);
    }
}
