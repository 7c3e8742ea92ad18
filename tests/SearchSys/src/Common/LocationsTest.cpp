// The location search on the sample map: its index, its records, and how names and house numbers are compared.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <tuple>

#include "Platform/IO/CompactInt.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/MapReader.h"

namespace {

// The order of the members matters: m_region refers into the map that m_reader owns, and m_file is
// made with the map id of m_reader, so m_reader has to come first.
class Locations : public PlatformTest {
protected:
    Locations() { m_file.Init(&m_reader, nullptr); }

    // The locations that the entries of the index lead to.
    std::set<uint32_t> ReadEntries(const TLocIndexRange& range) {
        std::set<uint32_t> locations;
        // Both ends of a range belong to it, so a word with a single entry has first equal to
        // last.
        for (int32_t entry = range.first; entry <= range.last; ++entry) {
            const std::string bytes = ReadEntry(entry);
            z48PByteCursor from(bytes.data(), bytes.size());
            z48PAString word;
            // The word is decoded only to move the cursor behind it, to where the list of
            // locations begins.
            EXPECT_TRUE(m_reader.GetNameCodes().DecodeText(from, word));
            const TLocationFile& file = m_reader.GetLocationFiles()->GetSections();
            uint32_t location = 0;
            // An odd step holds a location itself, an even one the distance from the location
            // before, both shifted left by one. A second number follows the first step and each
            // odd one. The steps 20, 6 and 41 thus lead to 10, to 10 + 3 = 13 and to 20, with a
            // number to skip after 20 and after 41.
            for (bool isFirst = true; !from.AtEnd(); isFirst = false) {
                const uint32_t step = DecodeCompactInt(from);
                if (isFirst || step & 1) DecodeCompactInt(from);
                location = (step & 1 ? 0 : location) + (step >> 1);
                // Locations from behindPlaces up to, but without, pois have no further byte. All
                // others have one, which must be skipped or the next step would be read from the
                // wrong place.
                if (location < file.behindPlaces || location >= file.pois) from.Skip(1);
                locations.insert(location);
            }
            EXPECT_TRUE(from.Ok());
        }
        return locations;
    }

    // The index is a row of 32-bit offsets into the words, and an entry ends where the next one
    // begins. The last has no successor and ends with the section: in an index of 12 bytes,
    // begin(3) is the size of the words.
    std::string ReadEntry(int32_t entry) {
        const std::string& index = GetSection(TMapDataTypes::LocationIndex);
        const std::string& words = GetSection(TMapDataTypes::LocationWords);
        const auto begin = [&](size_t i) {
            return 4 * i == index.size() ? words.size() : z48LoadUnaligned<uint32_t>(index.data() + 4 * i);
        };
        return words.substr(begin(entry), begin(entry + 1) - begin(entry));
    }
    const std::string& GetSection(TMapDataTypes kind) {
        // A reference into a std::map stays valid when other keys are added, so ReadEntry can hold
        // the index while it fetches the words. The bytes themselves are read anew on each call.
        std::string& bytes = m_sections[kind];
        const auto section = kind == TMapDataTypes::LocationIndex ? TLocationFile::Index : TLocationFile::Words;
        // The buffer gets the size of the section first, because the span made from it sets how
        // much is read.
        bytes.resize(m_reader.GetLocationFiles()->GetSections().sections[section].size);
        std::span<uint8_t> to(reinterpret_cast<uint8_t*>(bytes.data()), bytes.size());
        m_reader.ReadMapData(to, 0, kind, {});
        return bytes;
    }

    MapReader m_reader;
    const SampleRegion& m_region = m_reader.map.files.region;
    C3DFile m_file{m_reader.GetMapId()};
    std::map<TMapDataTypes, std::string> m_sections;
};

TEST_F(Locations, EveryWordOfAStreetLeadsToIt) {
    for (const SampleStreet& street : m_region.streets) {
        if (street.name.IsEmpty()) continue;
        z48PWString name(street.name.german.c_str());
        // The index is searched with normalized words, so the name from the sample has to go
        // through the same step before it is split.
        CMapDB::NormalizeName(name, false);
        z48std::deque<z48PWString> words;
        name.Split(&words, u" ", true);
        for (const z48PWString& word : words) {
            TLocIndexRange exact, prefix;
            ASSERT_TRUE(m_file.SearchLocIndexTable(word, exact, true, false));
            ASSERT_EQ(exact.first, exact.last) << ToText(word).size();
            // The first two letters must give a range around the exact entry, which holds only if
            // words with the same beginning stand next to each other in the index.
            ASSERT_TRUE(m_file.SearchLocIndexTable(word.Left(2), prefix, false, false));
            EXPECT_LE(prefix.first, exact.first);
            EXPECT_GE(prefix.last, exact.last);

            TLocRecord record;
            bool isFound = false;
            for (const uint32_t location : ReadEntries(exact)) {
                bool matches = false;
                ASSERT_EQ(m_file.ReadLocationData(location, {}, record, matches), IReader::Success);
                // One hit is enough, since streets that share a word also share its entry, and the
                // other locations there have other names.
                isFound |= ToText(record.text).find(street.name.german) != std::u16string::npos;
            }
            EXPECT_TRUE(isFound);
        }
    }
}

// The houses of a street that are told one by one, in more than one part of the file.
TEST_F(Locations, NumberedPointsTellTheirPlaces) {
    constexpr uint32_t kPoints = 300, kNumberedPoint = 14;
    ByteWriter to;
    // The lowest bit of the first byte is set and the kind stands above it: 14 << 1 | 1 is 29.
    to.Write<uint8_t>(kNumberedPoint << 1 | 1).WriteCompact(7).WriteCompact(8).Write<uint8_t>(0);
    // The number of points is stored less one, so 299 stands for 300.
    to.WriteCompact16(kPoints - 1);
    for (int32_t i = 0; i < static_cast<int32_t>(kPoints); ++i) {
        to.WriteCompact(static_cast<uint32_t>(i)).WriteCompactSigned(700000 + i).WriteCompactSigned(-i);
    }
    m_reader.map.AddRegionPart(TMapDataTypes::Locations, to.bytes);
    TLocRecord record;
    // Starts as true so that the check below shows that the call itself clears it when there are
    // no tokens.
    bool matches = true;
    ASSERT_EQ(m_file.ReadLocationData(0, {}, record, matches), IReader::Success);
    EXPECT_FALSE(matches);
    EXPECT_TRUE(record.text.IsEmpty());
    EXPECT_EQ(record.size, to.bytes.size());
    ASSERT_EQ(record.points.size(), kPoints);
    EXPECT_EQ(record.points.back().position, vec2i(700299, -299));

    // Without its last byte the record breaks off inside the last point. Both ways to read it must
    // then fail, each with its own message in the log.
    to.bytes.resize(to.bytes.size() - 1);
    m_reader.map.AddRegionPart(TMapDataTypes::Locations, to.bytes);
    EXPECT_EQ(m_file.ReadLocationData(0, {}, record, matches), IReader::Failure);
    EXPECT_EQ(m_log.Count("ReadLocationData: ReadMapData failed to read LSD record(0)"), 1u);
    TLinkRef link;
    EXPECT_FALSE(m_file.LinkAddressCheck(0, {}, link));
    EXPECT_EQ(m_log.Count("LinkAddressCheck: Invalid record(0) to parse"), 1u);
}

// That of a point is measured from the centre of its tile.
TEST_F(Locations, TellTheirDistanceInPlaceOfTheirAreas) {
    TLocIndexRange entries;
    ASSERT_TRUE(m_file.SearchLocIndexTable(u"ma", entries, false, false));
    TLocRecord record;
    std::set<bool> kinds;
    for (const uint32_t location : ReadEntries(entries)) {
        bool matches = false;
        // The first reading has no point to measure from and gives the text with its area. It also
        // tells type and position, from which the second query is made.
        ASSERT_EQ(m_file.ReadLocationData(location, {.isStep = true}, record, matches), IReader::Success);
        const bool isStreet = record.type == TLocRecord::kStreet;
        const TTileId tile = m_reader.map.files.GetTileAt(record.position, SampleMap::kFinestLevel);
        const vec2i place = isStreet ? record.position : m_reader.map.files.GetTileRect(tile).GetCenter();
        // Kept as a copy, because the second reading fills the same record.
        const z48PWString text(record.text);
        // The offset of 300 and -400 makes a right triangle with a long side of 500, the distance
        // expected below for streets and points alike. The query wants its point relative to the
        // map, hence the conversion.
        const TLocationQuery query{.isStep = true, .distanceFrom = m_file.ToMapRelative(place + vec2i(300, -400))};
        ASSERT_EQ(m_file.ReadLocationData(location, query, record, matches), IReader::Success);
        EXPECT_EQ(record.distance, 500);
        EXPECT_LT(record.text.GetLength(), text.GetLength());
        kinds.insert(isStreet);
    }
    // Both streets and other locations must have come up, or one of the two ways to measure would
    // not have been tested.
    EXPECT_EQ(kinds.size(), 2u);
}

// Points of interest by the words of their names, with what they are and where.
TEST_F(Locations, EveryPointIsFoundByItsName) {
    TLocRecord record;
    size_t pois = 0;
    for (const SamplePoint& point : m_region.points) {
        z48PWString name(point.name.german.c_str());
        CMapDB::NormalizeName(name, false);
        TLocIndexRange entries;
        // The first word of the name is enough to find the entry. It may lead to other locations
        // as well, so the loop picks the right one by position and type.
        ASSERT_TRUE(m_file.SearchLocIndexTable(name.Left(name.FindChar(u' ')), entries, true, false));
        bool isFound = false;
        for (const uint32_t location : ReadEntries(entries)) {
            bool matches = false;
            // Types below Important are read as places, with details. For them the test ends at
            // the name; category and district are compared for the other points only.
            const bool isPlace = point.type < SamplePoint::Important;
            const TLocationQuery query{.isStep = isPlace, .details = isPlace};
            ASSERT_EQ(m_file.ReadLocationData(location, query, record, matches), IReader::Success);
            if (record.position != point.position || record.type != point.type) continue;
            isFound = true;
            EXPECT_EQ(record.type, point.type);
            EXPECT_EQ(ToText(record.text).substr(0, point.name.german.size()), point.name.german);
            if (isPlace) continue;
            EXPECT_EQ(record.category, point.category);
            const std::u16string area = m_region.districts[point.district].name.german;
            EXPECT_NE(ToText(record.text).find(area), std::u16string::npos);
            ++pois;
        }
        EXPECT_TRUE(isFound);
    }
    EXPECT_GT(pois, 0u);
}

// The same from the tiles, with a limit.
TEST_F(Locations, PointsOfATile) {
    // Multisets keep equal points apart, so one that is missing or that is given by two tiles
    // makes the comparison fail.
    std::multiset<std::tuple<int32_t, int32_t, uint8_t>> expected, found;
    for (const SamplePoint& point : m_region.points) {
        if (point.type >= SamplePoint::Important) {
            expected.insert({point.position.x, point.position.y, point.category});
        }
    }
    z48std::vector<TPoiStruct> pois, some;
    TTileId fullest;
    size_t most = 0;
    for (const auto& [tile, stored] : m_reader.map.files.tiles) {
        if (tile.GetLevel() != SampleMap::kFinestLevel) continue;
        pois.clear();
        ASSERT_TRUE(m_file.GetTilePOIs(tile, {.firstType = 11}, 1000, pois));
        // Must come before most is raised, as it compares with the largest count of the tiles
        // before.
        if (pois.size() > most) fullest = tile;
        most = std::max(most, pois.size());
        for (const TPoiStruct& poi : pois) {
            const vec2i place = m_file.ToAbsolute(poi.position);
            found.insert({place.x, place.y, poi.category});
        }
    }
    EXPECT_EQ(found, expected);
    ASSERT_GT(most, 2u);
    // A limit one below the number of points is no failure: the call returns true, fills the list
    // up to the limit and logs that something was left out.
    ASSERT_TRUE(m_file.GetTilePOIs(fullest, {.firstType = 11}, most - 1, some));
    EXPECT_EQ(some.size(), most - 1);
    EXPECT_EQ(m_log.Count("GetTilePOIs: Not all records could be saved."), 1u);
    // A filter with no category set lets nothing through, although the same tile gave more than 2
    // points without it.
    const TPoiFilter::TCategories none{};
    some.clear();
    ASSERT_TRUE(m_file.GetTilePOIs(fullest, {.firstType = 11, .categories = &none}, 1000, some));
    EXPECT_TRUE(some.empty());
}

TLocationSearchToken MakeToken(z48PWTextRef text, uint16_t flags = 0) {
    TLocationSearchToken token;
    token.text = text;
    token.flags = flags;
    return token;
}

TEST_F(Locations, LinksOfATileByTheirNames) {
    const TLocationSearchToken tokens[] = {MakeToken(u"gasse"), MakeToken(u"see")};
    const SampleMap& files = m_reader.map.files;
    z48std::vector<TPoiStruct> links;
    size_t found = 0;
    for (const auto& [tile, stored] : files.tiles) {
        if (tile.GetLevel() != SampleMap::kFinestLevel) continue;
        std::set<uint32_t> expected, records;
        for (size_t i = 0; i < m_region.links.size(); ++i) {
            // The blank in front lets the first word be found like the later ones. "Seeweg" would
            // fit, while "Marktgasse" does not, since "gasse" does not begin a word there.
            const std::u16string name = u" " + GetStreetName(m_region, m_region.links[i]).german;
            const bool fits = name.find(u" See") != name.npos || name.find(u",See") != name.npos;
            // linkPlaces runs parallel to the links of the region: the same index gives the tile
            // and the record of a link.
            if (files.linkPlaces[i].tile == tile && fits) expected.insert(files.linkPlaces[i].record);
        }
        links.clear();
        ASSERT_TRUE(m_file.GetTileLinks(tile, tokens, 1000, links));
        for (const TPoiStruct& link : links) records.insert(link.record);
        EXPECT_EQ(records, expected);
        found += links.size();
    }
    EXPECT_GT(found, 0u);
}

// To the left and to the right of a line that passes a point on either side.
TEST_F(Locations, PointsAlongARoad) {
    const auto poi = std::find_if(m_region.points.begin(), m_region.points.end(),
                                  [](const SamplePoint& point) { return point.type == SamplePoint::Simple; });
    const vec2i place = m_file.ToMapRelative(poi->position);
    const TTileId tile = m_reader.map.files.GetTileAt(poi->position, SampleMap::kFinestLevel);
    for (const bool toTheLeft : {false, true}) {
        // Eastward, to the north or to the south of it.
        const int32_t y = place.y + (toTheLeft ? 20 : -20);
        const vec2i line[] = {{place.x - 500, y}, {place.x + 500, y}};
        // Distances have another unit than coordinates: 1000 steps in x count as 759 here, and 20
        // steps in y as about 22. The point lies halfway, at 759 / 2 = 379.5, and with the 1000
        // from the end of the query this makes about 1380.
        const int32_t distances[] = {0, 759};
        z48std::vector<TPoiStructLink> found;
        ASSERT_TRUE(m_file.GetTilePOIsAlongLink(tile, {line, distances, 30, 40, 1000}, 100, found));
        // Other points may lie along the line too, so the one in question is picked by its
        // position.
        const auto at = std::find_if(found.begin(), found.end(),
                                     [&](const TPoiStructLink& point) { return point.position == place; });
        ASSERT_NE(at, found.end());
        EXPECT_NEAR(at->distance, 22, 1);
        EXPECT_NEAR(at->along, 1380, 2);
        EXPECT_EQ(at->leftSide, toTheLeft);
    }
}

// Every house of the table, and only those.
TEST_F(Locations, HouseNumbersLeadToTheirLinks) {
    using enum TLocationSearchToken::EFlags;
    TLocIndexRange street;
    ASSERT_TRUE(m_file.SearchLocIndexTable(u"marktgase", street, true, false));  // as names are searched
    ASSERT_EQ(street.first, street.last);
    const uint32_t location = *ReadEntries(street).begin();
    const int32_t index = m_region.FindStreet(u"Marktgasse");
    int32_t found = 0;
    for (int32_t number = 1; number < 100; ++number) {
        // Numbers may run down as well as up, so the ends are sorted first. From 9 to 3 and not
        // mixed, the houses are 3, 5, 7 and 9; 4 is refused because 4 - 3 is odd.
        const auto has = [&](const SampleHouses& houses) {
            const auto [low, high] = std::minmax(houses.first, houses.last);
            return !houses.IsEmpty() && low <= number && number <= high && (houses.mixed || (number - low) % 2 == 0);
        };
        // Several links may have the same number, and any one of them is a right answer.
        std::set<TLinkRef> expected;
        for (size_t i = 0; i < m_region.links.size(); ++i) {
            const SampleLink& link = m_region.links[i];
            const SampleMap::LinkPlace& place = m_reader.map.files.linkPlaces[i];
            if (link.street == index && (has(link.left) || has(link.right)))
                expected.insert({place.record, place.tile});
        }
        const TLocationSearchToken tokens[] = {MakeToken(u"marktgasse"),
                                               MakeToken(z48PWString(z48PATextRef(std::to_string(number))), IsNumber)};
        TLinkRef link;
        // A number that no house has is not an error: the call still returns true, and only the
        // link stays invalid.
        ASSERT_TRUE(m_file.LinkAddressCheck(location, tokens, link));
        EXPECT_EQ(link.IsValid(), !expected.empty()) << number;
        EXPECT_TRUE(!link.IsValid() || expected.count(link)) << number;
        found += link.IsValid();
    }
    EXPECT_GT(found, 10);
}

TEST_F(Locations, HouseNumbersAreComparedAsTheMapWritesThem) {
    using enum TLocationSearchToken::EFlags;
    // A side of 0 means that no house fits, and position is then not compared. Otherwise it is the
    // place of the house among those of its side, in percent and with a gap at both ends: 7 is the
    // fourth of 1, 3, 5, 7 and 9, so 4 / 6 gives 67, and 8 is the first of three, so 1 / 4 gives
    // 25.
    struct {
        const char16_t* text;
        uint16_t flags;
        const char16_t* pattern;
        uint8_t side;  // 1: odd numbers from 1 to 9, 2: even ones from 8 to 12
        uint8_t position = 0;
    } const kCases[] = {
        {u"7", IsNumber, u"", 1, 67},
        {u"8", IsNumber, u"", 2, 25},
        {u"11", IsNumber, u"", 0},
        {u"7", 0, u"", 0},
        {u"7a", IsNumber | IsExact, u"", 0},
        {u"7a", IsNumber | IsExact, u"%dA", 1, 67},
        {u"7b", IsNumber | IsExact, u"%dA", 0},
        {u"3-7", IsNumber | HasDash, u"3-%d", 1, 67},
        {u"7-11", IsNumber | HasDash, u"", 1, 67},  // has both numbers
        {u"1-2", IsNumber | HasDash, u"", 1, 17},   // not 12
        {u"7-11", IsNumber | HasDash, u"%dA", 0},
        {u"11-7", IsNumber | HasDash, u"", 0},
        {u"7-950", IsNumber | HasDash, u"", 0},  // postcodes
        {u"07-010", IsNumber | HasDash, u"", 0},
        {u"7", IsNumber, u"%s%n%d", 1, 67},  // no pattern at all
    };
    for (const auto& at : kCases) {
        TLocAddressRecord address;
        address.left = {{1, 9, EHouseParity::Odd}, at.pattern};
        address.right = {{8, 12, EHouseParity::Even}, at.pattern};
        const TLocationSearchToken token = MakeToken(at.text, at.flags);
        TLinkAllData link;
        // A mark to be recognized: the address must carry this 5 after a match and kNone
        // otherwise.
        link.link.record = 5;
        m_file.MatchHouseNumber(link, address, {&token, 1});
        const std::string name = z48PAString(z48PWTextRef(at.text)).c_str();
        EXPECT_EQ(address.linkRecord, at.side ? 5 : TLinkRef::kNone) << name;
        if (at.side == 0) continue;
        EXPECT_EQ(address.side, at.side) << name;
        EXPECT_EQ(address.positionPercent, at.position) << name;
    }
}

TEST_F(Locations, NamesHoldTheWordsThatAreSearched) {
    using enum TLocationSearchToken::EFlags;
    // The two results are those of CheckNameTokens with false and with true as its last argument.
    // Tokens may stand in another order than in the name, and an empty one does not hinder a
    // match. Joined tokens must follow each other without a gap but may start inside a word: "al"
    // and "te" fit "xalte" and not "al te". EndsPhrase ends such a run, so "te" may then be a word
    // of its own.
    struct {
        const char16_t* name;
        std::vector<TLocationSearchToken> tokens;
        bool anywhere;  // between letters no word begins
        bool strict;
    } const kCases[] = {
        {u" alte markt gasse", {MakeToken(u"markt"), MakeToken(u""), MakeToken(u"alte")}, true, true},
        {u"marktgasse", {MakeToken(u"gasse")}, false, false},
        {u"vormarkt markt", {MakeToken(u"markt")}, true, false},
        {u"neu-markt", {MakeToken(u"markt")}, false, true},
        {u"\u6771\u4EAC", {MakeToken(u"\u4EAC")}, true, true},
        {u"xalte gasse", {MakeToken(u"al", IsJoined), MakeToken(u"te", IsJoined)}, true, true},
        {u"al te", {MakeToken(u"al", IsJoined), MakeToken(u"te", IsJoined)}, false, false},
        {u"xal te", {MakeToken(u"al", IsJoined | EndsPhrase), MakeToken(u"te")}, true, true},
    };
    for (const auto& at : kCases) {
        const std::string name = z48PAString(z48PWTextRef(at.name)).c_str();
        EXPECT_EQ(C3DFile::CheckNameTokens(at.name, at.tokens, false), at.anywhere) << name;
        EXPECT_EQ(C3DFile::CheckNameTokens(at.name, at.tokens, true), at.strict) << name;
    }
}

}  // namespace
