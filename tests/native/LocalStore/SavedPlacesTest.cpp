/*
 * Tests the table of saved places with its file, the search by letters, the index for places
 * nearby and the distances below it. The fixture goes through SearchEngineMgr, which opens the
 * file when it is first asked for. Changes stay in memory until Flush or CloseLocalStore, and the
 * next access loads the file again. Places are known by their lid, the number of their slot, and
 * both searches answer with lids.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <random>

#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/LocalStore/Recent/RecentStore.h"
#include "native/LocalStore/SearchUtils.h"
#include "tests/native/LocalStore/StoreCard.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/TestVolume.h"

namespace {

constexpr ELdbResult kOk = ELdbResult::Ok;

class SavedPlaces : public StoreCard {
protected:
    using TLids = std::vector<uint16_t>;

    static LdbDataTable& GetTable() { return SearchEngineMgr::GetLdbDataFile()->GetTable(); }
    static ELdbResult Flush() { return SearchEngineMgr::GetLdbDataFile()->Flush(); }
    static std::string GetFile() { return GetPath("LdbDataWm.ldb"); }
    // EXPECT is used because ASSERT would need a function that returns void. If adding fails, the
    // lid stays 0.
    static uint16_t Add(const TLdbRecord& record) {
        uint16_t lid = 0;
        EXPECT_EQ(GetTable().AddRecord(lid, record), kOk);
        return lid;
    }
    // value() throws if there is no index to search, so ssInit must have run.
    static TLids Find(std::u16string_view keyword, SearchUtils::ESource source = SearchUtils::ESource::Wendmark) {
        const auto hits = SearchUtils::ssKeywordSearch(source, keyword, {}).value();
        TLids lids;
        for (const SearchUtils::THit& hit : hits) lids.push_back(hit.id);
        return lids;
    }

    // Two slots; in the second "Hi", number 77.
    static std::string MakeSmallFile() {
        // The header has 28 bytes and the table follows at 28. The offsets count from the table:
        // 32 for the marks of the used slots, 36 for the numbers, 44 for the positions, 60 for the
        // categories and 68 for the pool of names. In the pool, the first slot's name starts at
        // byte 0, which is an empty text, and the second's at byte 2. With the four bytes behind
        // the table that makes 144.
        return Row<uint32_t>({0x01020304, 144, 0x10000, 0, 0, 28, 0}) + Row<uint32_t>({1, 2, 0, 32, 36, 44, 60, 68}) +
               Row<uint8_t>({0, 1, 0, 0}) + Row({0, 77}) + Row({0, 0, 4686000, -720000}) + Row({0, 5}) +
               Row({2, 1, 24, 12, 8, 32}) + Row({0, 2}) + Row<char16_t>({0, 'H', 'i', 0, 0, 0}) + "more";
    }
};

}  // namespace

TEST_F(SavedPlaces, ReadsAndWritesItsFormat) {
    WriteFile(GetFile(), MakeSmallFile());
    ASSERT_EQ(SearchEngineMgr::GetLdbDataFile()->ConvertTxt("dump"), kOk);
    EXPECT_EQ(ReadFile("dump"), "00001         77    4686000    -720000 00000005 Hi \n");
    ASSERT_EQ(Flush(), kOk);
    // The bytes "more" behind the table mean nothing to it but must survive the writing.
    EXPECT_EQ(ReadFile(GetFile()), MakeSmallFile());
}

TEST_F(SavedPlaces, ANewFileKeepsItsSizeUntilItGrows) {
    // Opening the store has written an empty table, and the added place is not in that file yet,
    // so the expected count is 0. A slot takes 17 bytes, 1 for the mark, 4 for the number, 8 for
    // the position and 4 for the categories, which gives 17000 for 1000 slots.
    Add({7, u"", {}, 0});
    std::string expected = Row<uint32_t>({0x01020304, 85108, 0x10000, 0, 0, 28, 0}) +
                           Row({0, 1000, 0, 32, 1032, 5032, 13032, 17032}) + std::string(17000, 0);
    for (const int32_t room : {20000, 40000})
        expected += Row({1000, 0, 24, room, 2, 4024}) + std::string(4000 + room, 0);
    EXPECT_TRUE(ReadFile(GetFile()) == expected);
    ASSERT_EQ(Flush(), kOk);
    EXPECT_EQ(ReadFile(GetFile()).size(), 85108u);

    ASSERT_EQ(GetTable().DelRecord(0), kOk);
    // The freed slot 0 is used again only after the slots up to 999, so id 1000 gets it. Id 1001
    // then finds the table full, which doubles it to 2000 slots, and gets lid 1000.
    for (uint32_t id = 1; id <= 1001; ++id) ASSERT_EQ(Add({id, u"", {}, 0}), id == 1000 ? 0 : std::min(id, 1000u));
    ASSERT_EQ(Flush(), kOk);
    EXPECT_EQ(ReadFile(GetFile()).size(), 28u + 32 + 34000 + 24 + 8000 + 20000);
}

TEST_F(SavedPlaces, HoldsAsManyPlacesAsThereAreLids) {
    // Starts just below the limit, so that the last growth has to stop at 65536 slots and not
    // double.
    LdbDataTable table(LdbDataTable::kMaxCapacity - 2);
    uint16_t lid = 0;
    while (table.AddRecord(lid, {}) == kOk) {
    }
    EXPECT_EQ(table.GetCount(), 65536u);
    // The refused call has left the lid at the last one given, the highest that 16 bits hold.
    EXPECT_EQ(lid, 65535);
}

TEST_F(SavedPlaces, OnlyABrokenFileIsDeleted) {
    const std::pair<size_t, char> kDamages[] = {
        {5, 1},      // the file's size
        {21, 1},     // where the table lies
        {28, 2},     // its count
        {34, 1},     // its capacity
        {36, 2},     // the next id
        {49, 1},     // where the positions lie
        {96, 1},     // the pool's capacity
        {109, 1},    // its room
        {120, 2},    // a name is shared
        {124, 8},    // or lies outside
        {134, '!'},  // or does not end
    };
    for (const auto& [offset, value] : kDamages) {
        // One byte is changed in each round. A 1 at offset 5, for example, turns the size of 144
        // into 400.
        std::string bytes = MakeSmallFile();
        bytes[offset] = value;
        WriteFile(GetFile(), bytes);
        EXPECT_FALSE(SearchEngineMgr::GetLdbDataFile()) << offset;
        // The broken file had two slots. The second access finds it gone and starts a new table
        // with 1000.
        EXPECT_EQ(GetTable().GetCapacity(), 1000u) << offset;
        CloseLocalStore();
    }
    std::filesystem::remove(GetFile());
    // A link to itself exists but can't be opened. That says nothing about its contents, so it
    // must not be deleted.
    std::filesystem::create_symlink(GetFile(), GetFile());  // can't be opened
    EXPECT_FALSE(SearchEngineMgr::GetLdbDataFile());
    EXPECT_TRUE(std::filesystem::is_symlink(GetFile()));
}

TEST_F(SavedPlaces, AgreeWithAPlainMapOverRestarts) {
    std::mt19937 random(1);
    std::map<uint32_t, std::pair<std::u16string, int32_t>> model;
    for (int32_t step = 1; step <= 3000; ++step) {
        const uint32_t id = random() % 2000;
        std::u16string name(random() % 40, 0);
        for (char16_t& unit : name) unit = static_cast<char16_t>(u'a' + random() % 26);
        const TLdbRecord record = {id, name, {step, -step}, static_cast<uint32_t>(step)};
        const std::optional<uint16_t> lid = GetTable().GetLid(id);
        ASSERT_EQ(lid.has_value(), model.contains(id));
        // Adding and editing both end with this entry, and deletion takes it out again below.
        model[id] = {name, step};
        if (!lid) {
            Add(record);
        } else if (random() % 2) {
            ASSERT_EQ(GetTable().EdtRecord(*lid, record), kOk);
        } else {
            ASSERT_EQ(GetTable().DelRecord(*lid), kOk);
            model.erase(id);
        }
        // Closes the store at about one step in 200, after which all must come back from the file.
        if (random() % 200 == 0) CloseLocalStore();
        if (step % 500 != 0) continue;

        ASSERT_EQ(GetTable().GetCount(), model.size());
        TLids withLetters;
        for (const auto& [key, place] : model) {
            const auto& [text, number] = place;
            const uint16_t found = GetTable().GetLid(key).value();
            ASSERT_TRUE(GetTable().GetName(found) == text &&
                        GetTable().GetGeoPos(found) == (TLdbPosition{number, -number}) &&
                        GetTable().GetCategories(found) == static_cast<uint32_t>(number));
            if (text.find(u'z') != text.npos && text.find(u'a') != text.npos) withLetters.push_back(found);
        }
        std::ranges::sort(withLetters);
        // The search works on what it read at ssInit, so it is started anew to see the latest
        // changes.
        SearchUtils::ssFinal();
        SearchUtils::ssInit();
        // Case, accent and order don't matter: a name is found if it has both a z and an a. The
        // lids come in ascending order.
        ASSERT_EQ(Find(u"Z ä"), withLetters);
    }
    // More than the first 1000 slots were in use, so the table must have grown.
    EXPECT_GT(model.size(), 1000u);
}

TEST_F(SavedPlaces, AFullCardLeavesTheOldFile) {
    TestVolume volume(512 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    UseStorage(volume / "card");
    for (const size_t length : {3, 20000}) {  // the second makes the pool grow
        Add({static_cast<uint32_t>(length), std::u16string(length, u'n'), {}, 0});
        const std::string old = ReadFile(GetFile());
        volume.Fill(8192);
        // The file has over 85 kB and 8192 bytes are free. The old one must stay whole, and the
        // change waits in memory for the Flush below.
        EXPECT_EQ(Flush(), ELdbResult::FileError);
        EXPECT_TRUE(ReadFile(GetFile()) == old);
        std::filesystem::remove(volume / "filling");
        EXPECT_EQ(Flush(), kOk);
    }
    CloseLocalStore();
    EXPECT_EQ(GetTable().GetCount(), 2u);
}

// So named, it runs before other suites start the threads of a virtual machine.
using SavedPlacesDeathTest = SavedPlaces;

TEST_F(SavedPlacesDeathTest, AKilledProcessLeavesAWholeFile) {
    uint32_t count = 0;
    for (int round = 0; round < 20; ++round) {
        RepeatAndKill(round, [] {
            // The places come in groups of 30 with one Flush after each, so a whole file holds a
            // multiple of 30.
            for (int i = 0; i < 30; ++i) Add({GetTable().GetCount(), u"a name that fills the pool", {}, 0});
            return Flush() == kOk;
        });
        // Reads the file on its own and not through SearchEngineMgr, so that what counts is what
        // the killed process has left on the card.
        LdbDataFile file;
        ASSERT_EQ(file.LoadFile(GetFile()), kOk);
        EXPECT_GT(file.GetTable().GetCount(), count);
        count = file.GetTable().GetCount();
        EXPECT_EQ(count % 30, 0u);
    }
}

// --- Keywords

TEST_F(SavedPlaces, AreFoundByTheLettersOfTheirNames) {
    // Without the two spaces, x is the 300th unit and y the 301st. The cases below find x but not
    // y, so the search ends there.
    const std::u16string longName = std::u16string(299, u'-') + u"  xy";
    for (const char16_t* name : {u"Café", u"face", u"Straße 7", u"台北", longName.c_str()}) Add({0, name, {0, 100}, 0});
    AddRecentPOI({u"", u"", u"", u"", u"", u"", u"Øl"}, 0, 0, 0);
    EXPECT_FALSE(SearchUtils::ssKeywordSearch(SearchUtils::ESource::Wendmark, u"a", {}));
    SearchUtils::ssInit();
    // A name is found if it has all letters of the keyword, in any order and counted once. "CAFE"
    // thus finds "face" too, "aa" asks for a single a, and "cafes" fails for want of an s.
    const std::pair<const char16_t*, TLids> kCases[] = {
        {u"CAFE", {0, 1}}, {u"aa", {0, 1, 2}}, {u"7 ss", {2}}, {u"北", {3}}, {u"x", {4}}, {u"y", {}}, {u"cafes", {}},
    };
    for (const auto& [keyword, lids] : kCases) EXPECT_EQ(Find(keyword), lids) << z48Api::ToUtf8(keyword);
    EXPECT_EQ(Find(u"lo", SearchUtils::ESource::Recent), TLids{0});
    EXPECT_EQ(Find(u" ", SearchUtils::ESource::Recent).size(), 100u);

    const auto all = SearchUtils::ssKeywordSearch(SearchUtils::ESource::Wendmark, u"", {}).value();
    ASSERT_EQ(all.size(), 3000u);
    // An empty keyword gives the unused slots as well. Lid 4 is the last place, 112 m away, and
    // 112 squared is 12544. Slots behind it have no distance.
    EXPECT_EQ(all[4].squaredDistance, 12544u);
    EXPECT_EQ(all[5].squaredDistance, SearchUtils::THit::kNoDistance);

    Add({0, u"y", {}, 0});
    // Another ssInit keeps the index that is there, so the new place is found only after
    // ssInvalidate.
    SearchUtils::ssInit();
    EXPECT_EQ(Find(u"y"), TLids{});
    SearchUtils::ssInvalidate(SearchUtils::ESource::Wendmark);
    SearchUtils::ssInit();
    EXPECT_EQ(Find(u"y"), TLids{5});
}

TEST(SearchUtils, NormalizesLettersAndReadsCategories) {
    // Each unit becomes exactly one, so ß turns into a single s and Æ into an a. The sign × lies
    // among the letters but stays, as do Œ, Ỻ and Ж.
    EXPECT_TRUE(SearchUtils::strNormalize(u"@AZ[ÆÐ×ÞßıŁŒƏȜẚỹỺЖ") == u"@az[ad×tsilŒeyayỺЖ");
    // The low byte must be 2, and the high byte is then the number of a bit: 1 and 3 give 0x0A.
    // 0x0001 has another low byte, and 0x20 is past bit 31. A high byte of 0xFF stands for all
    // bits.
    EXPECT_EQ(SearchUtils::getWmCategoryMaskIds(std::array{0x0102, 0x0302, 0x0001, 0x2002}), 0x0Au);
    EXPECT_EQ(SearchUtils::getWmCategoryMaskIds(std::array{0xFF02, 0x0102}), 0xFFFFFFFF);
}

// --- Nearby

TEST_F(SavedPlaces, TheNearbyIndexKeepsItsFormat) {
    // The bytes must not be longer than the size, or the subtraction would wrap around.
    const auto padded = [](std::string bytes, size_t size) { return bytes.append(size - bytes.size(), 0); };
    // After 44 bytes of header come three arrays with room for 1000 entries: the second
    // coordinates in ascending order, the first coordinates and the lids. Place 9 was moved to
    // 200, so it stands between 7 at -100 and 8 at 300.
    const std::string expected = Row({0x01020304, 0x10000, 0, 0, 3, 997, 44, 4044, 8044, 0, 0}) +
                                 padded(Row({-100, 200, 300}), 4000) + padded(Row({1, 3, 2}), 4000) +
                                 padded(Row<uint16_t>({7, 9, 8}), 2000);
    {
        CLdbNearbyIndex index("index");
        EXPECT_EQ(ReadFile("index").size(), 10044u);
        EXPECT_EQ(index.AddRecord({{1, -100}, 7}), kOk);
        EXPECT_EQ(index.AddRecord({{2, 300}, 8}), kOk);
        EXPECT_EQ(index.AddRecord({{0, 400}, 9}), kOk);
        EXPECT_EQ(index.EditRecord({{3, 200}, 9}), kOk);
        EXPECT_EQ(index.EditRecord({{}, 10}), ELdbResult::Invalid);
    }
    // Compared after the block, because the index must be closed before its records are sure to be
    // in the file.
    EXPECT_TRUE(ReadFile("index") == expected);

    CLdbNearbyIndex index("index");
    EXPECT_TRUE(index.LockIndexTable()[1] == (CLdbNearbyIndex::_RecordInfo{{3, 200}, 9}));
    // While the table is locked nothing may be removed, so the adding below needs the unlock
    // first.
    EXPECT_EQ(index.RemoveRecord(7), ELdbResult::Invalid);
    index.UnLockIndexTable();
    while (index.AddRecord({}) == kOk) {
    }
    EXPECT_EQ(index.GetRecordCount(), 1000u);

    // The last damage raises the top byte of the second coordinate, 200, which then lies above the
    // third, 300.
    for (const size_t offset : {17, 27, 51}) {  // the count, an offset, the order
        WriteFile("broken", std::string(expected).replace(offset, 1, "\x7F"));
        EXPECT_EQ(CLdbNearbyIndex("broken").GetRecordCount(), 0u) << offset;
    }
}

TEST_F(SavedPlaces, AreFoundNearby) {
    CLdbNearbyIndex index("index");
    for (const TLdbPosition position : {TLdbPosition{0, 100}, {100, 0}, {10, -20}, {-100000, 50}, {0, 101}}) {
        // Lids 0, 2 and 4 get category 0, and 1 and 3 get category 1. It is worked out before Add
        // raises the count.
        const uint32_t category = GetTable().GetCount() % 2;
        ASSERT_EQ(index.AddRecord({position, Add({0, u"", position, 1u << category})}), kOk);
    }
    CSearchNearby search(&index, ELdbType::Wendmark);
    CSearchNearby::TResults results;
    // Takes either two corners or a centre and a radius. The results stay outside, so that the
    // distances of the last search can be read.
    const auto find = [&](auto... area) {
        results.clear();
        EXPECT_EQ(search.Search(area..., results), kOk);
        TLids lids;
        for (const SNearbySearchResult& result : results) lids.push_back(result.lid);
        return lids;
    };
    // Lid 1 lies on the upper edge of the first coordinate and is out, while lid 0 on that of the
    // second is in. The nearest comes first.
    EXPECT_EQ(find(TLdbPosition{-100, -100}, TLdbPosition{100, 100}), (TLids{2, 0}));
    EXPECT_EQ(find(TLdbPosition{}, 1u), TLids{});
    EXPECT_EQ(find(TLdbPosition{}, 50u), TLids{2});
    search.SetTag(0, false);
    // A radius of 0 sets no limit, so even the place 110 km away is found. Tag 0 hides lids 0, 2
    // and 4.
    EXPECT_EQ(find(TLdbPosition{}, 0u), (TLids{1, 3}));
    EXPECT_EQ(results[0].distance, 111u);
    EXPECT_EQ(results[1].distance, 110592u);
    search.SetTagAll(true);
    search.SetSortInDistance(false);
    search.SetMaxResultCount(4);
    // Unsorted results follow the second coordinate: -20, 0, 50, 100. The limit of four cuts off
    // lid 4 at 101.
    EXPECT_EQ(find(TLdbPosition{}, 0u), (TLids{2, 1, 3, 0}));
}

TEST(LocalDistances, AreMeasuredTheShortWay) {
    const struct {
        TLdbPosition a, b;
        uint32_t squared;
        int32_t meters;
    } kCases[] = {
        {{0, 100}, {0, 0}, 12321, 111},
        {{0, 0}, {0, 100}, 12544, 112},
        {{0, 0}, {100000, 0}, 0x80002E0A, 111172},
        {{0, 17999000}, {0, -17999000}, 2227 * 2227, 2227},
        {{100, 0}, {-100, 0}, 223 * 223, 223},
        {{INT32_MAX, 100000}, {INT32_MAX, 0}, 419 * 419, 419},
    };
    // The order of the two places matters, as the first two cases give 111 and 112 m. The square
    // of 111172 does not fit into 32 bits, so the squared result takes another form there while
    // the metres stay right. From 179.99 to -179.99 degrees the way leads over the date line.
    for (const auto& [a, b, squared, meters] : kCases) {
        EXPECT_EQ(Velmor::n32Getdistance2(a, b), squared);
        EXPECT_EQ(Velmor::n32Getdistance(a, b), meters);
    }
    // The largest 32-bit number is one less than 65536 squared, so its root is rounded down to
    // 65535.
    EXPECT_EQ(Velmor::_usqrSimple16(0xFFFFFFFF), 65535u);
    EXPECT_EQ(Velmor::EstimateDistancePrecise(0, 0, 0, 1), 111173u);
    EXPECT_EQ(Velmor::EstimateDistancePrecise(0, 0, 1, 0), 111173u);
    EXPECT_EQ(Velmor::MeterToLongitude(1000, INT32_MIN), 238095);
    // The rest is cut off towards zero: -1.9 units become -1 and not -2.
    EXPECT_TRUE(TLdbPosition::FromDegrees(52.123456789, -0.000019) == (TLdbPosition{5212345, -1}));
    EXPECT_GT(Velmor::EstimateDistance(1e300, -1e300, NAN, 0), 0);
}
