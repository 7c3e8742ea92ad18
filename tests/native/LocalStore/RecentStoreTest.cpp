/*
 * Tests the list of recent places, mostly through its free functions and once through
 * CSearchRecent itself. Files are built byte by byte to pin down the format, and cards are filled,
 * renamed away or swapped to see that no entry is lost or comes back. RecentUnInit drops what is
 * in memory, so that the next query or addition reads the file again, which is how the tests
 * imitate a restart.
 */
#include "native/LocalStore/Recent/RecentStore.h"

#include <algorithm>
#include <random>

#include "tests/native/LocalStore/StoreCard.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/LostSector.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace {

using TRecents = std::vector<_tRecentRecord>;

class RecentStore : public StoreCard {
protected:
    // The clock counts microseconds and the records count seconds.
    static constexpr uint32_t kNow = TestClock::kStart / 1'000'000;

    static _tRecentRecord::_tNameFields Named(std::u16string name) {
        _tRecentRecord::_tNameFields texts;
        texts[_tRecentRecord::Name] = std::move(name);
        return texts;
    }
    // The list has no count to ask for: a null pointer marks the index after the last entry.
    // Entries come oldest first.
    static TRecents GetAll() {
        TRecents all;
        for (int32_t i = 0; QueryRecentByIndex(i); ++i) all.push_back(*QueryRecentByIndex(i));
        return all;
    }
    // What this returns has come from the file, as the memory has been dropped before.
    static TRecents Reload() {
        RecentUnInit();
        return GetAll();
    }
    static std::string GetFile() { return GetPath("recentdb.bin"); }

    // An address named "Å" in "Elm" 7, with the full address "X".
    static std::string MakeRecord(uint32_t id, uint16_t length = 84) {
        // The record has 84 bytes: 20 for the numbers, 28 for the lengths, 16 for the position and
        // 20 for the texts. Lengths leave out the terminator, but each text that is not empty is
        // stored with one, so "Elm" has length 3 and takes four units. Empty texts take none.
        return Row<uint32_t>({id, 0xFF04, 0, kNow, 3}) +
               Row<uint16_t>({length, 0, 0, 0, 0, 3, 1, 1, 0, 0, 0, 1, 0, 0}) + Row({46.5, -7.25}) +
               Row<char16_t>({'E', 'l', 'm', 0, '7', 0, 0xC5, 0, 'X', 0});
    }
    static std::string MakeHeader(uint16_t version, uint16_t count, uint32_t nextId) {
        // The header has 16 bytes, and its third field is the size of the whole file, 100 for one
        // record.
        return Row({version, count}) + Row<uint32_t>({nextId, 16u + 84u * count, 0xABCD});
    }
};

}  // namespace

TEST_F(RecentStore, ReadsAndWritesItsFormat) {
    WriteFile(GetFile(), MakeHeader(2, 1, 9) + MakeRecord(5));
    const _tRecentRecord expected = {5,
                                     0xFF04,
                                     0,
                                     kNow,
                                     eDataSource::Address,
                                     46.5,
                                     -7.25,
                                     {u"", u"", u"", u"", u"Elm", u"7", u"Å", u"", u"", u"", u"X"}};
    EXPECT_TRUE(GetAll() == TRecents{expected});
    RecentDumpAll();
    // The dump is UTF-16 with a byte order mark. The street and its number follow each other
    // without a space.
    EXPECT_EQ(ReadFile("dump_recent.txt"), Row<char16_t>({0xFEFF, 0xC5, '\t', 'E', 'l', 'm', '7', '\t', '\r', '\n'}));

    RecentDeleteMultipleByID(std::array{5u});
    // The id comes from the header's 9 and not from the ids in use, so the deleted 5 is not given
    // out again. The header then goes on with 10.
    EXPECT_EQ(AddRecentAddress(expected.texts, 0xFF04, 46.5, -7.25), 9u);
    EXPECT_EQ(ReadFile(GetFile()), MakeHeader(2, 1, 10) + MakeRecord(9));
}

TEST_F(RecentStore, TheFirstVersionHasNoFullAddress) {
    WriteFile(GetFile(), MakeHeader(1, 1, 9) + MakeRecord(5));
    // Adding an entry makes the store write the file, and it does so in the second version. The
    // first byte is the low one of the version number.
    RecentAddItem(u"Home", u"", 1, 0, eDataSource::Wendmark);
    EXPECT_EQ(ReadFile(GetFile())[0], 2);
    const TRecents all = Reload();
    ASSERT_EQ(all.size(), 2u);
    // The bytes of the full address "X" are in the file, but they don't count in the first
    // version.
    EXPECT_TRUE(all[0].texts[_tRecentRecord::Name] == u"Å" && all[0].texts[_tRecentRecord::FullAddr].empty());
}

TEST_F(RecentStore, KeepsWhatComesBeforeABrokenRecord) {
    // The lengths are one byte less than the 64 of the fixed part, two bytes too few for the
    // texts, and more than the file has left. In the last case the next record is simply cut off
    // after 70 of its 84 bytes. The header promises three records each time, and just the first
    // can be kept.
    for (const std::string& broken : {MakeRecord(1, 63), MakeRecord(1, 82), MakeRecord(1, 999), std::string()}) {
        WriteFile(GetFile(), MakeHeader(2, 3, 9) + MakeRecord(0) + broken + MakeRecord(2).substr(0, 70));
        EXPECT_EQ(Reload().size(), 1u);
    }
    // One byte short of a header, nothing in the file counts, not even its next id of 9, so the
    // ids begin at 0.
    WriteFile(GetFile(), MakeHeader(2, 1, 9).substr(0, 15));
    EXPECT_TRUE(Reload().empty());
    EXPECT_EQ(AddRecentPOI({}, 0, 0, 0), 0u);
}

TEST_F(RecentStore, AFileThatHasLostItsHeadIsInTheWayForOneStart) {
    // Each call stands for one start of the application, which adds a place and looks whether it
    // is alone in the file afterwards.
    const auto isStored = [&] {
        RecentUnInit();
        m_clock.AdvanceMs(1000);
        const TestPlatform platform;
        AddRecentPOI(Named(u"Inn"), 0, 0, 0);
        return Reload().size() == 1;
    };
    WriteFile(GetFile(), MakeHeader(2, 1, 9) + MakeRecord(5));
    const LostSector lost(GetFile());
    EXPECT_FALSE(isStored());
    EXPECT_TRUE(isStored());
}

TEST_F(RecentStore, CutsOnlyTextsThatDoNotFit) {
    _tRecentRecord::_tNameFields texts = Named(u"Inn");
    texts[_tRecentRecord::URL].assign(100'000, u'u');
    texts[_tRecentRecord::Country].assign(5000, u'c');
    AddRecentPOI(texts, 0, 0, 0);
    const TRecents all = Reload();
    ASSERT_EQ(all.size(), 1u);
    // The length is a 16-bit field and texts have two bytes a unit, so 65534 is the most. Without
    // the 64 fixed bytes that leaves 32735 units. "Inn" takes 4 and the country 5001, so 27729
    // units of the URL and its terminator fit.
    EXPECT_EQ(all[0].GetLength(), 65534u);
    // The URL alone may be shorter, so the expected one is cut to what was kept and all texts are
    // compared.
    texts[_tRecentRecord::URL].resize(all[0].texts[_tRecentRecord::URL].size());
    EXPECT_TRUE(all[0].texts == texts);
}

TEST_F(RecentStore, AgreesWithAPlainListOverRestarts) {
    // The fixed seed gives the same steps in every run, so a failing step can be repeated.
    std::mt19937 random(1);
    // A place is a number, from which its type and all else follow.
    struct TEntry {
        uint32_t place, id, time;
        std::u16string name;
    };
    std::vector<TEntry> model;
    uint32_t nextId = 0;
    size_t most = 0;
    for (uint32_t step = 1; step <= 700; ++step) {
        m_clock.AdvanceMs(1000);
        // Odd places are saved ones, known by key / 2 and key % 2. Even ones are addresses or
        // points known by their texts and position. Place 53, say, has the key 13 and is saved as
        // 6 and 1.
        const uint32_t place = random() % 240, key = place / 4, action = random() % 20;
        const auto type = static_cast<eDataSource>(1 + place % 4);
        const bool isSaved = place % 2 == 1;
        const auto old = std::ranges::find(model, place, &TEntry::place);
        if (step == 600) {
            RecentClearAll();
            model.clear();
            nextId = 0;
        } else if (action == 0) {
            // The model is left as it is, so everything must come back from the file.
            RecentUnInit();
        } else if (action == 1) {
            // These ids may be deleted already or not be given out yet. The subtraction may also
            // wrap around to a huge number, which no entry has.
            const std::array<uint32_t, 2> ids = {nextId - key, nextId - place};
            RecentDeleteMultipleByID(ids);
            std::erase_if(model, [&](const TEntry& entry) { return entry.id == ids[0] || entry.id == ids[1]; });
        } else if (action < 5 && isSaved) {
            RecentDeleteItem(key / 2, key % 2, type);
            if (old != model.end()) model.erase(old);
        } else {
            // A place that is listed already keeps its id but gets the new time and name, and the
            // next id is used up only for a new one.
            const TEntry entry = {place, old == model.end() ? nextId++ : old->id, kNow + step,
                                  std::u16string(isSaved ? step % 9 : key % 3, u'n')};
            // The action shifts the latitude by at most 0.0000076, far less than the 0.00003
            // between neighbours, so the store must take it for the same place.
            const double latitude = key / 6 * 0.00003 + action * 0.0000004;
            const auto add = type == eDataSource::Poi ? AddRecentPOI : AddRecentAddress;
            ASSERT_EQ(isSaved ? RecentAddItem(entry.name, u"icon", key / 2, key % 2, type)
                              : add(Named(entry.name), key / 3 % 2, latitude, 7),
                      entry.id);
            // The old entry is taken out and the new one goes to the end. Past 100 entries the
            // oldest is dropped.
            if (old != model.end()) model.erase(old);
            model.push_back(entry);
            if (model.size() > 100) model.erase(model.begin());
        }
        most = std::max(most, model.size());
        ASSERT_TRUE(std::ranges::equal(GetAll(), model,
                                       [](const _tRecentRecord& record, const TEntry& entry) {
                                           return record.id == entry.id && record.createTime == entry.time &&
                                                  record.texts[_tRecentRecord::Name] == entry.name;
                                       }))
            << "step " << step;
    }
    // Without this the limit might never have been reached, and its check would mean nothing.
    EXPECT_EQ(most, 100u);
}

TEST_F(RecentStore, ListsByTypeAndFollowsTyping) {
    using TIds = std::vector<uint32_t>;
    const std::u16string longName(200, u'a');
    CSearchRecent store(GetFile());
    ASSERT_TRUE(store.Init());
    // The ids are 0, 1 and 2 in the order of adding. "ab" matches just the first letter typed,
    // while the long name matches all 200.
    store.AddPOI(Named(u"ab"), 0, 0, 0);
    store.AddWendmark(longName, u"", 1, 0, eDataSource::TripWaypoint);
    store.AddAddress({}, 0, 0, 0);
    EXPECT_EQ(store.SortByCreateTime(eDataSource::TripWaypoint), TIds{1});
    EXPECT_EQ(store.Search(u"a"), (TIds{0, 1}));
    for (size_t length = 2; length <= 200; ++length) EXPECT_EQ(store.Search(longName.substr(0, length)), TIds{1});
    // The same search found two entries above. A search depends on those made before it, so the
    // order of these calls matters.
    EXPECT_EQ(store.Search(u"a"), TIds{});

    EXPECT_FALSE(store.ModifyRecentWendmark(3, eDataSource::Poi));
    EXPECT_FALSE(store.ModifyRecentWendmark(0, eDataSource::Wendmark));
    EXPECT_TRUE(store.ModifyRecentWendmark(1, eDataSource::TripWaypoint));
    // The list runs from the last entry to the first, and the waypoint has moved to its head.
    EXPECT_EQ(store.SortByCreateTime(eDataSource::Any), (TIds{1, 2, 0}));
}

TEST_F(RecentStore, AFileThatWasOutOfReachIsNotOverwritten) {
    AddRecentPOI(Named(u"old"), 0, 0, 0);
    RecentUnInit();
    // The memory was dropped before, so the next query finds no file at all. That must not be
    // taken for an empty list, or adding "new" would write over "old".
    std::filesystem::rename(m_root / ".data", m_root / "away");
    EXPECT_TRUE(GetAll().empty());
    std::filesystem::rename(m_root / "away", m_root / ".data");
    AddRecentPOI(Named(u"new"), 0, 0, 0);
    EXPECT_EQ(Reload().size(), 2u);
}

TEST_F(RecentStore, AFullCardLeavesTheOldFile) {
    TestVolume volume(256 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    UseStorage(volume / "card");
    AddRecentPOI(Named(u"old"), 0, 0, 0);
    const std::string old = ReadFile(GetFile());
    volume.Fill(4096);
    // The name alone has 18000 bytes, and 4096 are free.
    AddRecentPOI(Named(std::u16string(9000, u'n')), 0, 0, 0);
    EXPECT_EQ(ReadFile(GetFile()), old);

    std::filesystem::remove(volume / "filling");
    // Saving this one also writes the long one that has waited in memory, which makes three.
    AddRecentPOI(Named(u"last"), 0, 0, 0);
    EXPECT_EQ(Reload().size(), 3u);
}

TEST_F(RecentStore, WhatIsDeletedStaysDeleted) {
    AddRecentPOI(Named(u"old"), 0, 0, 0);
    std::filesystem::rename(m_root / ".data", m_root / "away");
    // There is no file to clear now. The deletion must be remembered and made when the card is
    // back.
    RecentClearAll();
    std::filesystem::rename(m_root / "away", m_root / ".data");
    TakeCardBackToLocalStore();
    EXPECT_TRUE(Reload().empty());

    TestVolume volume(256 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    UseStorage(volume / "card");
    for (const char16_t* name : {u"1", u"2", u"3"}) AddRecentPOI(Named(name), 0, 0, 0);
    volume.Fill();
    RecentDeleteMultipleByID(std::array{1u});
    std::filesystem::remove(volume / "filling");
    // The full card could not take the shorter list, so the deletion is written here, once there
    // is room.
    RecentSaveWaiting();
    EXPECT_EQ(Reload().size(), 2u);
    volume.Fill();
    // Clearing must work even with no room for a new file.
    RecentClearAll();
    EXPECT_TRUE(Reload().empty());
}

TEST_F(RecentStore, EachCardHasItsOwn) {
    // The files change places and the store is told nothing, so it has to notice by itself at the
    // next call.
    const auto putIn = [&](const char* card, const char* last) {
        std::filesystem::rename(m_root / ".data", m_root / last);
        std::filesystem::rename(m_root / card, m_root / ".data");
    };
    std::filesystem::create_directories(m_root / "B/navigator");
    AddRecentPOI(Named(u"of A"), 0, 0, 0);
    putIn("B", "A");
    EXPECT_TRUE(GetAll().empty());
    putIn("A", "B");
    EXPECT_EQ(GetAll().size(), 1u);
    putIn("B", "A");
    AddRecentPOI(Named(u"of B"), 0, 0, 0);
    AddRecentPOI(Named(u"also of B"), 0, 0, 0);
    putIn("A", "B");
    // Had the store kept the list of B in memory, there would be two here.
    EXPECT_EQ(GetAll().size(), 1u);
    putIn("B", "A");
    EXPECT_EQ(GetAll().size(), 2u);
}

// So named, it runs before other suites start the threads of a virtual machine.
using RecentStoreDeathTest = RecentStore;

TEST_F(RecentStoreDeathTest, AKilledProcessLeavesAWholeFile) {
    // The oldest entry is added again under its own external id, so there are always eight, while
    // the whole file of some 80 kB is written anew.
    const auto pickOldest = [] {
        const uint32_t oldest = QueryRecentByIndex(0)->externalId;
        RecentAddItem(std::u16string(5000, u'n'), u"", oldest, 0, eDataSource::Wendmark);
        return true;
    };
    for (uint32_t place = 0; place < 8; ++place)
        RecentAddItem(std::u16string(5000, u'n'), u"", place, 0, eDataSource::Wendmark);
    for (int round = 0; round < 20; ++round) {
        RepeatAndKill(round, pickOldest);
        ASSERT_EQ(Reload().size(), 8u);
    }
}
