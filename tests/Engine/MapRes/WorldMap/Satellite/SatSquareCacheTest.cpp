/*
 * Checks the cache that keeps satellite squares in .sat files: how squares and zones are numbered,
 * which bytes a file holds, and what can still be read after broken transfers, damage, lack of
 * memory or a full card. The fixture is itself the online mode of the tiles folder, so a test sets
 * the limit through m_limit and finds the reports in m_told. Squares go in through Add, whole or
 * in pieces, and come back through Read into m_image. ChangeFile closes the cache, edits the file
 * and opens it again, so the cache meets the changed bytes afresh.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"

#include <filesystem>

#include "Platform/Core/System.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/Offscreen.h"
#include "sample/map/SampleSatellite.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace {

// Both lie in the file of the eastern half.
constexpr TSatSquareId kOne(5, 3, 2), kOther(3, 1, 1);

class SatSquareCache : public PlatformTest, public IOnlineMode {
protected:
    SatSquareCache() { Open(m_files / ""); }

    // The folder needs its path before the cache is opened on it.
    void Open(const std::string& path) {
        m_folder.SetPath(z48PWString(z48PATextRef(path)));
        EXPECT_TRUE(m_cache.Open(m_folder));
    }
    // Of several sectors.
    static std::string Pack(TSatSquareId square) {
        // The colour changes from place to place, which compresses worse than a plain area and
        // makes the record long enough to be cut in pieces.
        return PackSatelliteSquare(square,
                                   [](const vec2d& at) { return static_cast<uint32_t>(std::abs(at.x * 3 + at.y)); });
    }
    // By default the bytes are a whole record; the flags mark the first and the last piece of one
    // that comes in parts.
    bool Add(TSatSquareId square, const std::string& bytes, bool isFirst = true, bool isLast = true) {
        return m_cache.AddSquareData(
            {square, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, isFirst, isLast});
    }
    ESatRead Read(TSatSquareId square) {
        // Emptied first, so that a picture from an earlier read cannot pass for the result of this
        // one.
        m_image.Destroy();
        return m_cache.ReadSquare(square, m_image);
    }
    template <class F>
    void ChangeFile(F change) {
        m_cache.Close();
        std::string bytes = ReadFile(m_path);
        change(bytes);
        WriteFile(m_path, bytes);
        Open(m_files / "");
    }

    bool IsConnectionAllowed() const override { return true; }
    int64_t GetTilesMaxBytes() const override { return m_limit; }
    bool GetTilesAutoCleanup() const override { return true; }
    void EndOnlineMode() override { m_told += "offline "; }
    void NotifyOnlineModeFailed(TFailure) override {
        m_told += "full";
        // Runs in the midst of AddSquareData, which must cope with a cache that is closed under
        // it.
        if (m_closesWhenFull) m_cache.Close();
    }

    TempFolder m_files;
    // The name consists of the high and the low word of the zone, here x = 1 on level 0, followed
    // by 128.
    const std::string m_path = m_files / "0_1_128.sat";
    // Declared before m_cache and thus destroyed after it, since the cache is opened on this
    // folder.
    CTempTilesFolder m_folder{*this};
    CSatSquareCache m_cache;
    z48POffscreen m_image;
    int64_t m_limit = 0;
    std::string m_told;
    bool m_closesWhenFull = false;
};

}  // namespace

TEST(SatSquareId, TellsPlaceAndZone) {
    // x starts at bit 0, y at bit 29 and the level at bit 58, which is bit 26 of the high word.
    EXPECT_EQ(kOne.GetLow(), (3u << 29) + 5);
    EXPECT_EQ(kOne.GetHigh(), 2u << 26);
    EXPECT_EQ(TSatSquareId(1, 0, 0).GetSquareRect(), recti(0, -9000000, 18000000, 9000000));
    // The argument moves the rectangle, here by one whole turn to the west.
    EXPECT_EQ(TSatSquareId(0, 0, 0).GetSquareRect(-36000000), recti(-54000000, -9000000, -36000000, 9000000));
    // A square on level 13 is 18000000 / 8192 = 2197.27 units wide, and the edges are rounded one
    // by one: 2197 and 4395. The fine rectangle has 32 times the resolution.
    EXPECT_EQ(TSatSquareId(8193, 4096, 13).GetSquareRect(), recti(2197, 0, 4395, 2197));
    EXPECT_EQ(TSatSquareId(8193, 4096, 13).GetFineRect(), recti(70312, 0, 140625, 70312));
    // In a zone the deepest level comes first, row by row, and the top last. kOne is column 1, row
    // 3 of the 4 by 4 squares on level 2, so 3 * 4 + 1 = 13. kOther follows these 16 and has 16 +
    // 1 * 2 + 1 = 19; the top has 16 + 4 = 20.
    const struct {
        TSatSquareId square;
        TSatZoneLayout::TPlace place;
    } cases[] = {{kOne, {{1, 0, 0}, 13}},      {kOther, {{1, 0, 0}, 19}},       {{1, 0, 0}, {{1, 0, 0}, 20}},
                 {{9, 2, 3}, {{9, 2, 3}, 84}}, {{33, 65, 12}, {{1, 2, 7}, 33}}, {{16, 0, 17}, {{1, 0, 13}, 1024}}};
    for (const auto& [square, place] : cases) EXPECT_EQ(TSatZoneLayout::GetZone(square), place) << square.GetWord();
}

TEST_F(SatSquareCache, RefusesSquaresThatTheEarthDoesNotHave) {
    // Level 2 has eight columns and four rows, so x = 8 and y = 4 are the first numbers outside.
    for (const TSatSquareId id : {kOne, TSatSquareId(8, 0, 2), TSatSquareId(0, 4, 2), TSatSquareId(0, 0, 63)}) {
        const std::string record = PackSatelliteSquare(id, {});
        z48PBinMem stream(record.data(), static_cast<uint32_t>(record.size()));
        TSatSquareId square;
        TSatZoneLayout::TPlace place;
        EXPECT_EQ(TSatZoneLayout::ReadSquareKey(stream, square, place), id == kOne);
        EXPECT_EQ(Add(id, record), id == kOne);
    }
}

TEST_F(SatSquareCache, WritesTheFormat) {
    // Twelve bytes head a record, lowest byte first: the low word of the square, the high word and
    // the size of the image, here 0. The file starts with a sector for the table of offsets.
    std::string record("\x05\0\0\x60\0\0\0\x08\0\0\0\0", 12), file(512, '\0');
    record.resize(512, 'x');
    // Entry 13 belongs to kOne. Its four bytes hold 0x200 = 512, where the record begins right
    // behind the table.
    file[13 * 4 + 1] = 2;
    EXPECT_EQ(Read(kOne), ESatRead::Absent);
    ASSERT_TRUE(Add(kOne, record));
    EXPECT_EQ(ReadFile(m_path), file + record);
    EXPECT_EQ(m_folder.GetUsedBytes(), 1024);
    // A record without an image is a valid answer: it counts as loaded and leaves the picture
    // empty.
    EXPECT_TRUE(Read(kOne) == ESatRead::Loaded && m_image.IsEmpty());

    ASSERT_TRUE(Add({0, 0, 13}, PackSatelliteSquare({0, 0, 13}, {})));
    // This zone covers six levels, 1024 + 256 + 64 + 16 + 4 + 1 = 1365 squares. Their offsets take
    // 5460 bytes, rounded up to 11 sectors or 5632 bytes.
    EXPECT_EQ(ReadFile(m_files / "872415232_0_128.sat").size(), 5632u + 512);
}

TEST_F(SatSquareCache, ASquareThatWasBrokenOffIsAbsentAndDoesNotSpoilTheNext) {
    const std::string one = Pack(kOne), other = Pack(kOther);
    ASSERT_TRUE(Add(kOne, one.substr(0, 512), true, false));
    EXPECT_EQ(Read(kOne), ESatRead::Absent);
    ASSERT_TRUE(Add(kOther, other.substr(0, 512), true, false));
    // The first piece of another square has ended this transfer, so its late remainder must not be
    // mixed into the new record.
    EXPECT_FALSE(Add(kOne, one.substr(512), false, true));
    ASSERT_TRUE(Add(kOther, other.substr(512), false, true));
    EXPECT_TRUE(Read(kOther) == ESatRead::Loaded && m_image.GetWidth() == 128);
    // The finished record lies directly behind the table, in the place of the one that was broken
    // off.
    EXPECT_EQ(ReadFile(m_path).substr(512), other);

    EXPECT_FALSE(Add(kOne, one.substr(0, 1024))) << "its end is missing";
    EXPECT_FALSE(m_cache.HasSquare(kOne));
}

TEST_F(SatSquareCache, ARecordThatHasLostItsEndIsNotCompletedByTheNext) {
    ASSERT_TRUE(Add(kOne, Pack(kOne)));
    // Cuts into the last record. The next one makes the file longer again, and its bytes must not
    // be taken for the missing end.
    ChangeFile([](std::string& bytes) { bytes.resize(bytes.size() - 700); });
    ASSERT_TRUE(Add(kOther, Pack(kOther)));
    EXPECT_FALSE(m_cache.HasSquare(kOne));
    EXPECT_EQ(Read(kOther), ESatRead::Loaded);
}

TEST_F(SatSquareCache, ADamagedSquareLeavesItsFileAndTheOthersStay) {
    ASSERT_TRUE(Add(kOther, Pack(kOther)) && Add(kOne, Pack(kOne)));
    const std::string whole = ReadFile(m_path);
    // kOther was added first, so the record of kOne, which the damages aim at, begins behind it.
    const size_t record = 512 + Pack(kOther).size();
    const std::function<void(std::string&)> damages[] = {
        [&](std::string& bytes) { bytes[13 * 4 + 3] = 0x7F; },                        // where it is
        [&](std::string& bytes) { bytes[record] = 4; },                               // which it is
        [&](std::string& bytes) { bytes[record + 11] = '\xFF'; },                     // its size
        [&](std::string& bytes) { bytes[record + 12] = 'x'; },                        // its image
        [&](std::string& bytes) { bytes.resize(record + 1000); },                     // its end
        [&](std::string& bytes) { bytes.append(1 << 21, 'x')[record + 10] = 0x10; },  // more than the work buffer takes
    };
    for (const auto& damage : damages) {
        SCOPED_TRACE(&damage - damages);
        // Each damage starts from the whole file, not from what the one before has left.
        ChangeFile([&](std::string& bytes) { damage(bytes = whole); });
        EXPECT_EQ(Read(kOne), ESatRead::Damaged);
        EXPECT_EQ(Read(kOther), ESatRead::Loaded);
        // Opening the file again without a change shows that the removal was written to it and not
        // just remembered.
        ChangeFile([](std::string&) {});
        EXPECT_FALSE(m_cache.HasSquare(kOne));
    }
    // The numbers are the high and the low word of kOne. One line for each damage means that the
    // later opening reports nothing more.
    EXPECT_EQ(m_log.Count("Error loading satellite data square 134217728_1610612741 ( Err "), std::size(damages));
}

TEST_F(SatSquareCache, LackOfMemoryIsNoDamage) {
    ASSERT_TRUE(Add(kOne, Pack(kOne)));
    for (int64_t granted = 0;; ++granted) {
        const HeapRefusal refusal(granted);
        const ESatRead read = Read(kOne);
        if (read == ESatRead::Loaded) break;
        // Failed must differ from Damaged, because a damaged square is dropped from its file,
        // while this one has to be there for the next round with more memory.
        ASSERT_EQ(read, ESatRead::Failed);
    }
}

TEST_F(SatSquareCache, OldZonesMakeRoomButNotTheCoarsestNorOpenOnes) {
    // With a limit of one byte any file is too much, so what remains does so for another reason
    // than its size.
    m_limit = 1;
    ASSERT_TRUE(Add(kOne, PackSatelliteSquare(kOne, {})));
    for (int32_t x = 0; x < 15; ++x) ASSERT_TRUE(Add({x, 0, 3}, PackSatelliteSquare({x, 0, 3}, {})));
    // Each file has a sector for the table and one for the record. Of the sixteen, that of the
    // coarsest zone and the ten latest remain, those with x from 5 to 14.
    EXPECT_EQ(m_folder.GetUsedBytes(), 11 * 1024);
    EXPECT_TRUE(m_cache.HasSquare({5, 0, 3}) && m_cache.HasSquare(kOne));
    EXPECT_FALSE(m_cache.HasSquare({4, 0, 3}));
}

TEST_F(SatSquareCache, AFullCardEndsOnlineMode) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    // The reported space stays large, so the cache learns of the full card only when writing
    // fails.
    z48PSystem::OverrideFreeSpace(1 << 30);  // it fills up all the same
    Open(volume / "");
    ASSERT_TRUE(Add(kOther, Pack(kOther)));
    volume.Fill();
    EXPECT_FALSE(Add(kOne, Pack(kOne) + std::string(8192, 'x')));
    // Online mode must be ended before the failure is reported.
    EXPECT_EQ(m_told, "offline full");
    EXPECT_FALSE(m_cache.HasSquare(kOne));
    EXPECT_EQ(Read(kOther), ESatRead::Loaded);

    m_closesWhenFull = true;  // the host switches the pictures off
    EXPECT_FALSE(Add(kOne, Pack(kOne) + std::string(8192, 'x')));
    EXPECT_FALSE(m_cache.IsOpen());
    // Closing once more what the host has already closed must do no harm.
    m_cache.Close();
    // The override holds for the whole process, so it is taken back for the tests that follow.
    z48PSystem::OverrideFreeSpace(-1);
}

TEST_F(SatSquareCache, KnowsItsFilesByTheirNames) {
    // The last number may be any, the case of the ending does not matter, and words in place of
    // numbers read as 0. A missing number or folder, or another ending, makes the name invalid,
    // shown here by an empty optional.
    const std::pair<const char16_t*, std::optional<uint64_t>> cases[] = {{u"x/12_34_999.SAT", (12ull << 32) + 34},
                                                                         {u"x/ab_cd_128.sat", 0},
                                                                         {u"x/12__5.sat", {}},
                                                                         {u"x/12_34.sat", {}},
                                                                         {u"12_34_128.sat", {}},
                                                                         {u"x/12_34_1.dat1", {}}};
    for (const auto& [path, word] : cases) {
        TSatSquareId zone;
        EXPECT_EQ(CSatSquareCache::ParseFileName(path, zone) ? std::optional(zone.GetWord()) : std::nullopt, word);
    }
}
