/*
 * Opens a sample map and reads it back through the database: raw sections, parts of region files,
 * names, administrative areas and tiles that arrive in pieces. The fixture first fills the sample,
 * then opens it, and the tests compare what the database returns with the bytes and texts that
 * went in. Positions count from the start of a tile, so a place within a section is added to the
 * position of that section from the tile's header. Names and areas of the town are looked up in
 * its parent tile.
 */
#include "Engine/MapRes/Data/MapDB.h"

#include <gtest/gtest.h>

#include <atomic>

#include "tests/support/RunTogether.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

const TTileId kTown(29, 26, 6);  // the market place lies there
const SampleName kShortForm = {u"\bMG\bMarktgasse", u"\bRM\bRue du Marché"};
const SampleName kSpoken = {u"Genf", u"", u"gɛnf"};

// A map with sections that are larger than a chunk of a file, and with names.
class MapDB : public PlatformTest {
protected:
    // Both must stand before m_files: members are initialized in the order of their declaration,
    // and the function passed to m_files assigns them. Declared after it, they would be reset to
    // 0.
    uint32_t m_shortForm = 0;  // places of names
    uint32_t m_spoken = 0;
    const SampleMap m_files{GetSampleRegion(), [this](SampleMap& map) {
                                SampleTile& tile = map.tiles[kTown];
                                // The numbers 0 to 2999 add 10 + 180 + 2700 + 8000 = 10890 digits,
                                // and hardly any stretch of them looks like another, so a read
                                // from a wrong offset shows.
                                for (uint32_t i = 0; i < 3000; ++i) tile.roads += std::to_string(i);
                                tile.nodes = "nodes";
                                for (const SampleStreet& street : map.region.streets) {
                                    map.AddName(map.GetNameTile(kTown), street.name);
                                }
                                m_shortForm = map.AddName(map.GetNameTile(kTown), kShortForm);
                                m_spoken = map.AddName(map.GetNameTile(kTown), kSpoken);
                            }};
    // Built from m_files, and m_database refers into it, so the order of these three has to stay.
    OpenedMap m_map{m_files};
    CMapDB& m_database = m_map.database;

    // Expects the given answer, which is a count of bytes or a negative code, and returns that
    // many bytes. A negative answer gives an empty string, so callers that test only the code can
    // ignore the result.
    std::string Read(TTileId tile, uint32_t position, uint32_t size, TMapDataTypes kind, int32_t answer) {
        std::string bytes(size, '?');
        EXPECT_EQ(m_database.ReadMapData_Offbrd(tile, position, {reinterpret_cast<uint8_t*>(bytes.data()), size}, kind),
                  answer);
        return bytes.substr(0, std::max(answer, 0));
    }
};

TEST_F(MapDB, ReadsSectionsByTheirPositions) {
    const TTileHeader& tile = m_map.GetHeader(kTown);
    const std::string& roads = m_files.tiles.at(kTown).roads;
    const std::span<const uint8_t> section = m_database.ReadSection(kTown, tile.roads);
    EXPECT_EQ(std::string(section.begin(), section.end()), roads);
    EXPECT_EQ(Read(kTown, tile.roads.position + 4000, 200, TMapDataTypes::Roads, 200), roads.substr(4000, 200));
    // The section holds the five bytes of "nodes", so from offset 2 only 3 of the 100 bytes can be
    // had. A short read is an answer, not an error.
    EXPECT_EQ(Read(kTown, tile.nodes.position + 2, 100, TMapDataTypes::Nodes, 3), "des");
    EXPECT_EQ(Read(kTown, 0, 4, TMapDataTypes::Tile, 4), m_files.GetTileBytes(kTown).substr(0, 4));

    // One byte before the section and one beyond its end are both unknown positions, unlike data
    // that has not arrived yet.
    Read(kTown, tile.nodes.position - 1, 10, TMapDataTypes::Nodes, CMapDB::kUnknown);
    Read(kTown, tile.nodes.position + 6, 10, TMapDataTypes::Nodes, CMapDB::kUnknown);
    Read(kTown, 0, 10, TMapDataTypes::Areas, CMapDB::kNotArrived);
    // Level 7 does not exist in this map, so its tile is unknown. The same column and row on level
    // 6 make a possible tile that is just not there.
    Read({0, 0, 7}, 0, 10, TMapDataTypes::Nodes, CMapDB::kUnknown);
    Read({0, 0, 6}, 0, 10, TMapDataTypes::Nodes, CMapDB::kNotArrived);
    Read({}, 0, 10, TMapDataTypes::Tile, CMapDB::kNotArrived);
    Read({}, 0, 10, static_cast<TMapDataTypes>(12), CMapDB::kUnknown);
}

TEST_F(MapDB, ReadsPartsOfRegionFiles) {
    // Position 7 stands for byte 100 of the region file, and the 20 bytes of the part take up
    // positions 7 to 26.
    m_map.regionParts[TMapDataTypes::LocationIndex] = {.region = 0, .begin = 100, .size = 20, .position = 7};
    std::string whole(200, 0);
    ASSERT_EQ(m_database.ReadRegionData(0, 0, {reinterpret_cast<uint8_t*>(whole.data()), 200}, TMapDataTypes::Region),
              200);
    EXPECT_EQ(Read({}, 7, 100, TMapDataTypes::LocationIndex, 20), whole.substr(100, 20));
    // 27 is the end of the part and yields 0 bytes without an error. 28 and 6 lie outside it and
    // are refused.
    Read({}, 27, 100, TMapDataTypes::LocationIndex, 0);
    Read({}, 28, 100, TMapDataTypes::LocationIndex, CMapDB::kUnknown);
    Read({}, 6, 100, TMapDataTypes::LocationIndex, CMapDB::kUnknown);
}

TEST_F(MapDB, ReadsNamesForTheirReader) {
    using enum CMapDB::EMarkedPart;
    const TTileHeader& tile = m_map.GetHeader(kTown.GetParent());
    const uint32_t shortForm = tile.strings.position + m_shortForm;
    // The part between the two \b is the marked one: Drop leaves "Marktgasse" of it, and Only
    // leaves "MG".
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(shortForm, tile.id, Drop)), u"Marktgasse");
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(shortForm, tile.id, Only)), u"MG");
    // An explicit language 3 picks the French wording while the user's language is still
    // unchanged. Below, the user's language leads to the same wording without that argument.
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(shortForm, tile.id, Drop, 3)), u"Rue du Marché");
    m_map.userLanguage = TLanguageCode::FromString("fra");
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(shortForm, tile.id, Drop)), u"Rue du Marché");
    EXPECT_EQ(ToText(m_database.ReadStringWithVoice(tile.strings.position + m_spoken, tile.id).voice), kSpoken.voice);

    // Position 0 holds no name: the text is empty and the failure is logged once.
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(0, tile.id, Drop)), u"");
    EXPECT_EQ(m_log.Count("Fail read string from (0) in tile"), 1u);
    EXPECT_EQ(ToText(m_database.ReadString_Offbrd(0, {}, Drop)), u"");  // no location files
}

TEST_F(MapDB, FindsTheWordingThatWasSearched) {
    const TTileHeader& tile = m_map.GetHeader(kTown.GetParent());
    const auto find = [&](const SampleName& name, const char16_t* text, bool& fromStart, int32_t& language) {
        const uint32_t place = m_files.tiles.at(tile.id).namePlaces.at(name);
        return ToText(
            m_database.ReadStringMatching(text, 0, fromStart, &language, tile.strings.position + place, tile.id));
    };
    const SampleName market = {u"Marktgasse", u"Rue du Marché", u"maʁktɡasə"};
    static constexpr struct {
        const char16_t* text;
        bool fromStart;
        const char16_t* wording;
        int32_t language;
        bool isFound;  // of those that need not begin with it
    } kCases[] = {
        {u"markt", true, u"Marktgasse", 1, true},       {u"rue du marche", true, u"Rue du Marché", 3, true},
        {u"marche", true, u"Marktgasse", 1, true},      {u"marche", false, u"Rue du Marché", 3, true},
        {u"\rmarche", true, u"Rue du Marché", 3, true}, {u"platz", false, u"Marktgasse", 1, false},
    };
    for (const auto& [text, fromStart, wording, language, isFound] : kCases) {
        // The flag goes both ways: it says whether the wording must begin with the text, and comes
        // back telling whether the search succeeded. A copy is needed because the cases are
        // constant.
        bool flag = fromStart;
        int32_t found = 0;
        // Case and accents do not matter, so "marche" matches "Marché". It does not begin the
        // French name, so with the flag set the German wording is returned, unless a leading \r
        // lets it match a later word. "platz" matches nothing and also yields the German wording,
        // but clears the flag.
        EXPECT_EQ(find(market, text, flag, found), wording);
        EXPECT_EQ(found, language);
        EXPECT_EQ(flag, isFound);
    }

    const uint32_t position = tile.strings.position + m_files.tiles.at(tile.id).namePlaces.at(market);
    int32_t language = 0;
    EXPECT_EQ(ToText(m_database.FindNameVariant(u"marche", &language, position, tile.id)), u"Rue du Marché");
    EXPECT_EQ(language, 3);
    // Without a place for the language the result is null, even for a text that was found just
    // before.
    EXPECT_TRUE(m_database.FindNameVariant(u"marche", nullptr, position, tile.id).IsNull());
}

TEST_F(MapDB, NamesAdministrativeAreas) {
    const TTileHeader& tile = m_map.GetHeader(kTown.GetParent());
    const uint32_t oldTown = tile.administrative.position + m_files.tiles.at(tile.id).districtPlaces.at(3);
    using Form = TAdminTextForm;
    // Bit 0 of the levels is the smallest area and bit 4 the largest, so 0x0A selects Wallern (bit
    // 1) and Lorngau (bit 3). Unless repeated parts are dropped, levels left out keep their \r,
    // which holds each name at its place. With no levels only the country remains, and a searched
    // text can bring up the wording in another language, here Vallorne for level 3.
    const struct {
        Form form;
        const char16_t* text;
        uint8_t levels;
    } cases[] = {
        {{}, u"\rAltstadt\rWallern\rSeebezirk\rLorngau\rSchweiz\rSwitzerland", 0x1F},
        {{.levels = 0x0A}, u"\r\rWallern\r\rLorngau\r\r", 0x0A},
        {{.style = Form::List, .levels = 0x0A, .dropRepeated = true}, u"[Wallern; Lorngau]", 0x0A},
        {{.levels = 0}, u"Switzerland", 0},
        {{.levels = 8, .dropRepeated = true, .searchText = u"vallorne"}, u"\rVallorne", 8},
    };
    for (const auto& [form, expected, levels] : cases) {
        z48PWString text;
        TAdminTextSource source;
        EXPECT_TRUE(m_database.GetAdminAreaName(oldTown, tile.id, form, text, &source));
        EXPECT_EQ(ToText(text), expected);
        EXPECT_EQ(source.levels, levels);
        EXPECT_EQ(source.country, m_files.region.country);
    }
    EXPECT_EQ(m_database.GetAdminAreaCtry(oldTown, tile.id), m_files.region.country);
    // Offset 0 has no record, so the country is 0 and one message is logged.
    EXPECT_EQ(m_database.GetAdminAreaCtry(0, tile.id), 0);
    EXPECT_EQ(m_log.Count("GetAdminAreaCtry: Record at offset 0 could not be read! "), 1u);
}

TEST_F(MapDB, RefusesDamagedAreaRecords) {
    // The two sound records differ in their bytes but describe the same area, so one set of
    // expected values serves both. The last record stops where the sound ones go on with compact
    // numbers.
    const struct {
        std::string bytes;
        bool isSound;
    } cases[] = {
        {ByteWriter()
             .WriteCompact(9)
             .Write<uint8_t>(0xAB)
             .Write<uint8_t>(7)
             .Write<uint8_t>(0x49)
             .WriteCompact(2)
             .WriteCompact(3)
             .bytes,
         true},
        {ByteWriter().WriteCompact(8).Write<uint8_t>(7).Write<uint8_t>(0x4D).WriteCompact(2).bytes + "\1\1\1\1\1",
         false},
        {ByteWriter()
             .WriteCompact(8)
             .Write<uint8_t>(7)
             .Write<uint8_t>(0x4A)
             .WriteCompact(2)
             .WriteCompact(3)
             .WriteCompact(3)
             .bytes,
         true},
        {ByteWriter().WriteCompact(8).Write<uint8_t>(7).Write<uint8_t>(0x49).bytes, false},
    };
    for (const auto& [bytes, isSound] : cases) {
        z48PByteCursor from(bytes.data(), bytes.size());
        TAdminArea area;
        EXPECT_EQ(area.Read(from), isSound);
        // What a refused record leaves in the area is not specified here, so nothing of it is
        // compared.
        if (!isSound) continue;
        EXPECT_EQ(area.names, (std::array<uint32_t, 5>{2, TAdminArea::kNone, TAdminArea::kNone, 4, TAdminArea::kNone}));
        EXPECT_EQ(std::tuple(area.country, area.treeType, area.treeOffset), std::tuple(7, 1, 3u));
    }
}

TEST_F(MapDB, TakesTilesFromTheServer) {
    const TTileId id(28, 26, 6);
    const std::string bytes = m_files.GetTileBytes(kTown);
    const auto announce = [&](uint32_t column, uint32_t row, uint32_t level) {
        // Five bytes announce a tile: the column in the low 16 bits, the row in the high 16 bits,
        // then one byte for the level.
        const std::string place =
            ByteWriter().Write<uint32_t>(column | row << 16).Write<uint8_t>(static_cast<uint8_t>(level)).bytes;
        z48PByteCursor from(place.data(), place.size());
        TTileId tile;
        return m_database.ReadResponseTileId(from, tile) && tile == TTileId(column, row, level);
    };
    // Level 6 has 64 columns and rows, 0 to 63, so 64 is the first value to be refused in either
    // direction.
    EXPECT_FALSE(announce(64, 0, 6));
    EXPECT_FALSE(announce(0, 64, 6));
    EXPECT_FALSE(announce(0, 0, 7));
    EXPECT_FALSE(announce(0, 0, 255));
    ASSERT_TRUE(announce(28, 26, 6));
    // The tile must be gone first, or the check after the first piece would find the old one.
    m_map.RemoveTile(id);
    const std::span data(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    // The first 100 bytes are accepted, but the tile counts as cached only once the piece marked
    // as the last has come. It is then stored a single time.
    EXPECT_TRUE(m_database.AddTileData_Offbrd(id, data.first(100), false, false));
    EXPECT_FALSE(m_database.IsTileCached(id));
    EXPECT_TRUE(m_database.AddTileData_Offbrd(id, data.subspan(100), true, false));
    EXPECT_TRUE(m_database.IsTileCached(id));
    EXPECT_EQ(m_map.storedTiles, std::vector<TTileId>{id});
    EXPECT_EQ(Read(id, 0, static_cast<uint32_t>(bytes.size()), TMapDataTypes::Tile, static_cast<int32_t>(bytes.size())),
              bytes);
}

// What one thread has read stays while others read.
TEST_F(MapDB, ConcurrentReadersHaveTheirOwnBuffers) {
    // Copies, made before the threads start, so that no thread asks for headers while the others
    // read.
    const TTileHeader tile = m_map.GetHeader(kTown);
    const TTileHeader parent = m_map.GetHeader(kTown.GetParent());
    const std::string& roads = m_files.tiles.at(kTown).roads;
    std::atomic<int32_t> next = 0;
    std::atomic<int32_t> good = 0;
    constexpr int32_t kRounds = 200;
    RunTogether(4, [&] {
        const std::vector<SampleStreet>& streets = m_files.region.streets;
        // The shared counter gives each thread its own number, and the remainder keeps it within
        // the list however few streets there are.
        const SampleStreet& street = streets[next++ % streets.size()];
        const uint32_t name = m_files.tiles.at(parent.id).namePlaces.at(street.name);
        for (int32_t round = 0; round < kRounds; ++round) {
            const std::span<const uint8_t> section = m_database.ReadSection(kTown, tile.roads);
            const z48PWTextRef text = m_database.ReadStringVariants(parent.strings.position + name, parent.id)[0].text;
            // The section is compared only after the name has been read, so the second read must
            // not overwrite the first. Each round adds 1 if both are right, which makes 4 * 200 =
            // 800 in the end.
            good += std::equal(section.begin(), section.end(), roads.begin(), roads.end(),
                               [](uint8_t a, char b) { return a == static_cast<uint8_t>(b); }) &&
                    text.View() == street.name.german;
        }
        // Comes after the last use of the section and the text, which refer to memory they do not
        // own.
        m_database.ReleaseThread();
    });
    EXPECT_EQ(good, 4 * kRounds);
}

TEST_F(MapDB, SchemesTellHowManyLinksMeet) {
    EXPECT_EQ(CMapDB::GetConLinks(4).second, 3);
    // 8 is not a valid scheme: it gives 0 links and one message instead of stopping the program.
    EXPECT_EQ(CMapDB::GetConLinks(8).first, 0);
    EXPECT_EQ(m_log.Count("Connection scheme is not valid 8"), 1u);
}

}  // namespace
