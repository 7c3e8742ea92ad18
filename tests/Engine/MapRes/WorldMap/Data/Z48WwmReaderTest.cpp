/*
 * Tests the reader of the world map with maps that WorldMapWriter packs in memory. FillSquare
 * makes the map that the tests share, except for the one on names; the fixture opens it from a
 * stream, and results come back through callbacks or through FakeSearch. FakeScene decides which
 * country counts as shown and how map units become pixels, and the searches depend on both. The
 * last tests lay an overlay over the base, and then spoil single values of a good file to see
 * whether opening fails or reading stops.
 */
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"

#include "Engine/MapRes/WorldMap/Data/WorldCitySearch.h"
#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Platform/IO/MemStream.h"
#include "sample/card/WorldMapWriter.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using EDatabase = CZ48WwmReader::EDatabase;
using EMarkedPart = CZ48WwmReader::EMarkedPart;
using Points = std::vector<vec2i>;

constexpr uint8_t kGermany = 82, kItaly = 106, kChina = 44;

// The square on the lowest level whose south-west corner is (0, 0), with two countries side by side, a lake, a bay, a
// border and three cities.
constexpr uint32_t kSquareId = 20;
// The square spans 4500000 units each way, and the two lands share the edge at x = 2000000. Each
// ring ends with its first point again.
const Points kWest = {{0, 0}, {2000000, 0}, {2000000, 3000000}, {0, 3000000}, {0, 0}};
const Points kEast = {{2000000, 0}, {4500000, 0}, {4500000, 4500000}, {2000000, 3000000}, {2000000, 0}};
// The middle point lies one unit beside the straight line, so a border that was rounded or
// simplified would fail the comparison.
const Points kBorder = {{2000000, 0}, {1999999, 1500000}, {2000000, 3000000}};
// Two triangles that split four corners along the diagonal from point 0 to point 2; the closing
// point 4 isn't used.
const std::vector<uint32_t> kHalves = {0, 1, 2, 0, 2, 3};

void FillSquare(WorldMapWriter& map) {
    map.header.flags |= TWwmHeader::HasTriangles;
    map.AddArea(WorldMapWriter::Lands, 0, kSquareId, {.country = kGermany, .points = kWest, .triangles = kHalves});
    map.AddArea(WorldMapWriter::Lands, 0, kSquareId, {.country = kItaly, .points = kEast, .triangles = kHalves});
    map.AddArea(WorldMapWriter::Lands, 0, kSquareId + 1, {.country = kChina});
    map.AddArea(WorldMapWriter::Borders, 0, kSquareId, {.points = kBorder});

    const uint32_t lake = map.AddName({{"eng", u"Lake"}, {"deu", u"See"}});
    map.AddArea(WorldMapWriter::Waters, 0, kSquareId, {.points = kWest, .triangles = kHalves, .name = lake});
    map.AddArea(WorldMapWriter::WaterNames, 0, kSquareId,
                {.points = kEast, .name = map.AddName({{"", u"Bay"}}), .label = vec2i(3000000, -7)});
    // GetTextureData takes these two numbers the other way round, as (3, 1).
    map.AddTexture(1, 3, "a picture");

    // The number after the position is the population: 1500000 is class 15, and 25600000 would be
    // 256 but is capped at 255. The flag after it makes Munich the only city that ReadAllCities
    // gives.
    map.AddCity({kGermany, {1000000, 5000}, 1500000, true, map.AddName({{"eng", u"Munich"}, {"deu", u"München"}})});
    map.AddCity({kItaly, {3000000, 5000}, 25600000, false, map.AddName({{"eng", u"Munto"}})});
    map.AddCity({kChina, {9000000, 1}, 7, false, map.AddName({{"eng", u"New Mun-City"}, {"zho", u"新门"}})});
}

struct TLand {
    uint8_t country;
    Points points;
    std::vector<uint32_t> triangles;
    bool operator==(const TLand&) const = default;
};

// At first no country is shown, as -1 equals no uint8_t. A pixel is 1000 map units, so a
// centimetre of 100 pixels covers 100000 of them.
class FakeScene final : public IWorldCityScene {
public:
    bool IsCountryShown(uint8_t country) const override { return country == shown; }
    bool IsCountryInstalled(uint8_t country, int32_t mapId) const override { return country == shown && mapId == 5; }
    float GetDotsPerInch() const override { return 254; }  // a centimetre is 100 pixels
    vec2i MapToScreen(const vec2i& point) const override { return point / 1000; }
    vec2i ScreenToMap(const vec2i& pixel) const override { return pixel * 1000; }

    int shown = -1;
};

// The set drops order and duplicates, so tests compare only which cities were found.
// ReleaseCityList empties it, which shows whether a search clears the last result.
class FakeSearch final : public IWorldCitySearch {
public:
    TSettings GetSettings() const override { return settings; }
    void ReleaseCityList() override { found.clear(); }
    void AddCity(const TWorldCityItem& city) override { found.insert(z48PAString(city.text).c_str()); }

    TSettings settings;
    std::set<std::string> found;
};

class WwmReader : public PlatformTest {
protected:
    // The stream is handed over with its position at the end, so the reader has to go back to the
    // start itself.
    static std::unique_ptr<z48PStream> MakeStream(const std::string& bytes) {
        auto stream = std::make_unique<z48PBinMem>();
        stream->Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
        return stream;
    }
    bool Open(const WorldMapWriter& map) {
        m_reader.Close();
        return m_reader.Open(MakeStream(map.Pack()));
    }
    // Copies each land within the callback, so the result doesn't depend on how long the record
    // stays valid. Success is expected, so an empty result means a square without lands and not an
    // error.
    std::vector<TLand> ReadLands(uint32_t square, EDatabase database = EDatabase::Base) {
        std::vector<TLand> lands;
        EXPECT_TRUE(m_reader.ReadLands(square, 0, database, [&](const CZ48WWmInfo::TAreaRecord& land) {
            lands.push_back({land.country,
                             {land.points.begin(), land.points.end()},
                             {land.triangles.begin(), land.triangles.end()}});
        }));
        return lands;
    }
    // Sets the language of the reader, which stays set for later calls. The name starts as "old",
    // so that an empty answer is seen to overwrite it.
    z48PWString GetName(uint32_t id, const char* language, EMarkedPart part = EMarkedPart::Remove) {
        TLanguageCode code = TLanguageCode::FromString(language);
        code.Normalize(0);
        m_reader.SetLanguage(code);
        z48PWString name(u"old");
        EXPECT_TRUE(m_reader.GetMapString(id, EDatabase::Base, part, name));
        return name;
    }

    // Declared before the reader, which is given its address, and so destroyed after it.
    FakeScene m_scene;
    CZ48WwmReader m_reader{&m_scene};
    FakeSearch m_search;
};

}  // namespace

TEST_F(WwmReader, GivesBackWhatASquareHolds) {
    WorldMapWriter map;
    FillSquare(map);
    ASSERT_TRUE(Open(map));

    EXPECT_EQ(ReadLands(kSquareId), (std::vector<TLand>{{kGermany, kWest, kHalves}, {kItaly, kEast, kHalves}}));
    // The map holds no points for this land, which stands for the whole square, so the reader
    // supplies the corners.
    const Points whole = {{4500000, 0}, {9000000, 0}, {9000000, 4500000}, {4500000, 4500000}, {4500000, 0}};
    EXPECT_EQ(ReadLands(kSquareId + 1), (std::vector<TLand>{{kChina, whole, {}}}));
    EXPECT_TRUE(ReadLands(kSquareId + 2).empty());
    EXPECT_TRUE(ReadLands(16382).empty());

    // Counts the callbacks, since the checks inside them would be skipped unseen if none came.
    int calls = 0;
    EXPECT_TRUE(m_reader.ReadBorders(kSquareId, 0, EDatabase::Base, [&](const auto& border) {
        ++calls;
        EXPECT_EQ(Points(border.points.begin(), border.points.end()), kBorder);
    }));
    EXPECT_TRUE(m_reader.ReadWaters(kSquareId, 0, EDatabase::Base, [&](const auto& water) {
        ++calls;
        // Fetches a name while the waters are still being read, which must not disturb the
        // reading.
        EXPECT_EQ(GetName(static_cast<uint32_t>(water.nameId), "deu"), u"See");
        EXPECT_EQ(water.triangles.size(), 6u);
    }));
    EXPECT_TRUE(m_reader.ReadWaterNameAreas(kSquareId, 0, EDatabase::Base, [&](const auto& water) {
        ++calls;
        EXPECT_EQ(GetName(static_cast<uint32_t>(water.nameId), "deu"), u"Bay");
        EXPECT_EQ(water.label, vec2i(3000000, -7));
        EXPECT_TRUE(water.triangles.empty());
    }));
    EXPECT_EQ(calls, 3);

    std::span<const uint8_t> image;
    EXPECT_TRUE(m_reader.GetTextureData(3, 1, image));
    EXPECT_EQ(std::string(image.begin(), image.end()), "a picture");
    // No picture at this place: that is no error, and the image comes back empty.
    EXPECT_TRUE(m_reader.GetTextureData(3, 0, image));
    EXPECT_TRUE(image.empty());
}

TEST_F(WwmReader, ChoosesTheNameByLanguage) {
    WorldMapWriter map;
    const uint32_t rome = map.AddName({{"ita", u"Roma"}, {"eng-USA", u"Rome"}, {"srp-Latn-2", u"Rim"}, {"", u"ROMA"}});
    // The \b is one character that encloses the part for reading; the part for drawing follows the
    // second one. Remove leaves the latter, Keep the former.
    const uint32_t marked = map.AddName({{"", u"\bread\bdrawn"}});
    const uint32_t endless = map.AddName({{"", std::u16string(300, u'x')}});
    ASSERT_TRUE(Open(map));
    // "eng" is served by "eng-USA". A missing language such as jpn falls back to English, but qaa
    // gets the text without a language.
    const std::pair<const char*, const char16_t*> cases[] = {
        {"ita", u"Roma"}, {"eng", u"Rome"}, {"srp-Latn-2", u"Rim"}, {"qaa", u"ROMA"}, {"jpn", u"Rome"}};
    for (const auto& [language, name] : cases) EXPECT_EQ(GetName(rome, language), name) << language;
    EXPECT_EQ(GetName(marked, "eng"), u"drawn");
    EXPECT_EQ(GetName(marked, "eng", EMarkedPart::Keep), u"read");
    EXPECT_EQ(GetName(endless, "eng").GetLength(), 199);
    // An unknown id counts as success with an empty name.
    EXPECT_EQ(GetName(UINT32_MAX, "eng"), u"");

    ASSERT_TRUE(Open(WorldMapWriter()));
    EXPECT_EQ(GetName(rome, "eng"), u"") << "a map without names";
}

TEST_F(WwmReader, ReadsCitiesOfSquaresOnAllLevels) {
    WorldMapWriter map;
    FillSquare(map);
    ASSERT_TRUE(Open(map));
    std::vector<std::pair<uint8_t, int>> cities;
    const auto add = [&](const CZ48WWmInfo::TNodeRecord& city) {
        cities.emplace_back(city.country, city.GetPopulationClass());
    };
    // The third city lies at x = 9000000, beyond this square, so only two are read.
    EXPECT_TRUE(m_reader.ReadSquareNodes(kSquareId, add));
    EXPECT_EQ(cities, (std::vector<std::pair<uint8_t, int>>{{kGermany, 15}, {kItaly, 255}}));
    cities.clear();
    EXPECT_TRUE(m_reader.LoadSquareCities(1, 1, add));
    EXPECT_EQ(cities.size(), 3u) << "the eastern half of the earth";
    cities.clear();
    EXPECT_TRUE(m_reader.LoadSquareCities(0, 1, add));
    EXPECT_TRUE(cities.empty());

    std::vector<std::pair<vec2i, std::u16string>> capitals;
    EXPECT_TRUE(m_reader.ReadAllCities([&](const CZ48WWmInfo::TNodeRecord& city, const z48PWString& name) {
        capitals.emplace_back(city.position, name.View());
    }));
    EXPECT_EQ(capitals, (std::vector<std::pair<vec2i, std::u16string>>{{{1000000, 5000}, u"Munich"}}));
}

TEST_F(WwmReader, SearchesCitiesByName) {
    WorldMapWriter map;
    FillSquare(map);
    ASSERT_TRUE(Open(map));
    // The text is trimmed, case is ignored even for Ü, and a later word may match too, so "mun"
    // finds New Mun-City. With wholeWords the word must be complete: "Muni" finds nothing. Other
    // languages are searched as well, and the name that matched is the one given back.
    const struct {
        const char16_t* text;
        bool wholeWords;
        std::set<std::string> found;
    } cases[] = {
        {u" mun ", false, {"Munich [DEU]", "Munto [ITA]", "New Mun-City [CHN]"}},
        {u"MÜNCH", false, {"München [DEU]"}},
        {u"Munich", true, {"Munich [DEU]"}},
        {u"Muni", true, {}},
        {u"new", true, {"New Mun-City [CHN]"}},
        {u"新", false, {"新门 [CHN]"}},
        {u"  ", false, {}},
    };
    for (const auto& test : cases) {
        m_search.settings.wholeWords = test.wholeWords;
        // A left-over entry, which even a search for blanks has to clear.
        m_search.found = {"old"};
        EXPECT_TRUE(m_reader.SearchCities(test.text, m_search));
        EXPECT_EQ(m_search.found, test.found) << z48PAString(test.text).c_str();
    }
    // Returns false, unlike "Muni" and the blanks above, which find nothing either but succeed.
    EXPECT_FALSE(m_reader.SearchCities(u"zz", m_search));

    m_scene.shown = kItaly;
    // Italy is shown, and FakeScene calls it installed only for map 5, so Munto is left out.
    m_search.settings = {.skipInstalledCountries = true, .mapId = 5};
    EXPECT_TRUE(m_reader.SearchCities(u"mun", m_search));
    EXPECT_EQ(m_search.found, (std::set<std::string>{"Munich [DEU]", "New Mun-City [CHN]"}));
}

TEST_F(WwmReader, SearchesCitiesAroundAPoint) {
    WorldMapWriter map;
    FillSquare(map);
    ASSERT_TRUE(Open(map));
    // Both cities are exactly 1000000 units from the point, and the radius includes its end; one
    // unit less finds neither.
    m_search.settings.radius = 1000000;
    EXPECT_TRUE(m_reader.FindCitiesInRadius({2000000, 5000}, m_search));
    EXPECT_EQ(m_search.found, (std::set<std::string>{"Munich, DEU", "Munto, ITA"}));
    m_search.settings.radius = 999999;
    EXPECT_TRUE(m_reader.FindCitiesInRadius({2000000, 5000}, m_search));
    EXPECT_TRUE(m_search.found.empty());
    // The largest radius: added to the point below it would pass the range of 32 bits, and so
    // would the square of the 18000000 units to Munich. Munto is missing because its country is
    // shown now.
    m_search.settings.radius = INT32_MAX;
    m_scene.shown = kItaly;
    EXPECT_TRUE(m_reader.FindCitiesInRadius({-17000000, 8000000}, m_search));
    EXPECT_EQ(m_search.found, (std::set<std::string>{"Munich, DEU", "New Mun-City, CHN"}));
}

TEST_F(WwmReader, FindsTheCityUnderAFinger) {
    WorldMapWriter map;
    FillSquare(map);
    ASSERT_TRUE(Open(map));
    m_scene.shown = kItaly;
    // Munich is at pixel (1000, 5), so the first point is 90 pixels to the east of it and the
    // second 110. Country -1 means any. Another id gives the plain country name if no city of it
    // is near, and 0 gives nothing.
    const struct {
        vec2i point;
        bool allCountries;
        int32_t country;
        const char16_t* text;
        bool isCity;
    } cases[] = {
        {{1090000, 0}, false, -1, u"Munich, DEU", true},
        {{1110000, 0}, false, -1, u"", false},           // more than a centimetre away
        {{1090000, 0}, false, kChina, u"China", false},  // of another country
        {{3000000, 0}, false, -1, u"", false},           // on the map that is shown
        {{3000000, 0}, true, kItaly, u"Munto, ITA", true},
        {{1090000, 0}, false, 0, u"", false},
    };
    for (const auto& test : cases) {
        TWorldCityItem city;
        // Succeeds even if nothing is found; the position kNowhere tells that the text is no city.
        EXPECT_TRUE(m_reader.FindCityAtScreenPoint(test.point, test.allCountries, test.country, city));
        EXPECT_EQ(city.text, test.text) << test.point.x;
        EXPECT_EQ(city.position != TWorldCityItem::kNowhere, test.isCity) << test.point.x;
    }
}

TEST_F(WwmReader, ShowsAnOverlayInPlaceOfTheBase) {
    TempFolder folder;
    WorldMapWriter base, overlay;
    FillSquare(base);
    // The two levels hold different countries, so the id tells which level was read.
    overlay.AddArea(WorldMapWriter::Lands, 0, kSquareId, {.country = 1, .points = kWest});
    overlay.AddArea(WorldMapWriter::Lands, 1, kSquareId, {.country = 2, .points = kWest});
    const z48PWString path(z48PATextRef(folder / "map"));
    // Twelve bytes stand in front of the map, which is why offset 12 opens it below and 11
    // doesn't.
    WriteFile(folder / "map", "other things" + overlay.Pack());

    ASSERT_TRUE(Open(base));
    EXPECT_EQ(ReadLands(kSquareId, EDatabase::Overlay).size(), 2u) << "the base, without an overlay";
    ASSERT_TRUE(m_reader.OpenOverlayFile(path, 12));
    EXPECT_EQ(ReadLands(kSquareId, EDatabase::Overlay), (std::vector<TLand>{{1, kWest, {}}}));
    EXPECT_EQ(ReadLands(kSquareId).size(), 2u);

    // What can't be used is dropped, and the base stays.
    EXPECT_FALSE(m_reader.OpenOverlayFile(u"/nowhere"));
    // A file that can't be opened gives false, but data that is refused gives true and an entry in
    // the log.
    EXPECT_TRUE(m_reader.OpenOverlayFile(path, 11));
    EXPECT_EQ(m_log.Count("World wide map database version not supported"), 1u);
    z48PBinMem scrap("abc", 3);
    EXPECT_TRUE(m_reader.OpenOverlayStream(scrap));
    EXPECT_EQ(m_log.Count("Could not access version information in database file"), 1u);
    EXPECT_EQ(ReadLands(kSquareId, EDatabase::Overlay).size(), 2u);

    // A base of one level matches the second one of the overlay. Its texts are UTF-8.
    WorldMapWriter flat;
    flat.header.flags = TWwmHeader::SingleLevel;
    flat.AddArea(WorldMapWriter::Borders, 0, kSquareId, {.points = kBorder});
    const uint32_t name = flat.AddName({{"", u"Ä門"}});
    ASSERT_TRUE(Open(flat));
    EXPECT_EQ(GetName(name, "eng"), u"Ä門");
    EXPECT_TRUE(m_reader.ReadBorders(kSquareId, 0, EDatabase::Base, [](const auto& border) {
        EXPECT_EQ(Points(border.points.begin(), border.points.end()), kBorder);
    }));
    const std::string bytes = overlay.Pack();
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    ASSERT_TRUE(m_reader.OpenOverlayStream(stream));
    // Level 0 was asked for, yet country 2 comes from level 1 of the overlay.
    EXPECT_EQ(ReadLands(kSquareId, EDatabase::Overlay).at(0).country, 2);
}

TEST_F(WwmReader, RefusesFilesThatItCannotRead) {
    WorldMapWriter map;
    FillSquare(map);
    const std::string good = map.Pack();
    // The version takes the first four bytes, and the header follows as 32-bit words: word 3 is at
    // byte 4 + 4 * 3 = 16.
    const auto patch = [&good](size_t word, uint32_t value) {
        std::string bytes = good;
        std::memcpy(&bytes[4 + 4 * word], &value, sizeof value);
        return bytes;
    };
    // Changed after the good bytes were packed, so only the second case has this version.
    map.version = 230005;
    const std::pair<std::string, const char*> cases[] = {
        {"abc", "Could not access version information in database file"},
        {map.Pack(), "World wide map database version not supported"},
        {good.substr(0, 700), "Unknown error"},
        {patch(3, 0), "Unknown error"},         // squares without a size
        {patch(3, 1000), "Unknown error"},      // too many squares
        {patch(137, 1 << 30), "Unknown error"}  // texts beyond the end
    };
    // The log is cleared for each case, so the one entry that is counted belongs to this file.
    for (const auto& [bytes, text] : cases) {
        m_log.Clear();
        EXPECT_FALSE(m_reader.Open(MakeStream(bytes)));
        m_reader.ReportError(true);
        EXPECT_EQ(m_log.Count(text), 1u) << text;
    }
    EXPECT_FALSE(m_reader.Open(u"/nowhere"));
    m_reader.ReportError(true);
    EXPECT_EQ(m_log.Count("Could not open the file for read"), 1u);
    // After the failed opening there is nothing to read, so the null callback is never called.
    EXPECT_FALSE(m_reader.ReadLands(kSquareId, 0, EDatabase::Base, nullptr)) << "closed";
}

TEST_F(WwmReader, StopsAtDamageWithinASquare) {
    WorldMapWriter map;
    FillSquare(map);
    // Returns -1 if all lands were read, otherwise how many were delivered before the damage.
    // Opening has to succeed, as such damage is found only when the square is read.
    const auto readLands = [&](const std::string& bytes) {
        m_reader.Close();
        EXPECT_TRUE(m_reader.Open(MakeStream(bytes)));
        size_t count = 0;
        const bool read = m_reader.ReadLands(kSquareId, 0, EDatabase::Base, [&](const auto&) { ++count; });
        EXPECT_EQ(m_log.Count("Could not load lands"), read ? 0u : 1u);
        m_log.Clear();
        return read ? -1 : static_cast<int>(count);
    };
    const std::string good = map.Pack();
    EXPECT_EQ(readLands(good), -1);
    TWwmHeader header;
    std::memcpy(&header, &good[4], sizeof header);

    std::string bytes = good;
    const size_t firstLand = header.lands.blocks[0].offset;
    const size_t blockSize = static_cast<uint8_t>(good[header.lands.sizes[0].offset + 1]);
    // The last byte of the block belongs to the second land, whose points are 0 to 4, so index 5
    // is refused after the first land has been delivered.
    bytes[firstLand + blockSize - 1] = 5 << 2;  // a triangle with a point that the land doesn't have
    EXPECT_EQ(readLands(bytes), 1);
    bytes = good;
    bytes[firstLand + 1] = static_cast<char>(15 << 4);  // more points than any land of the level has
    EXPECT_EQ(readLands(bytes), 0);
    bytes = good;
    // The offset points beyond the end of the file. Opening lets it pass, so the read has to
    // notice it before it delivers a land.
    header.lands.presence[0].offset = UINT32_MAX;
    std::memcpy(&bytes[4], &header, sizeof header);
    EXPECT_EQ(readLands(bytes), 0);
}
