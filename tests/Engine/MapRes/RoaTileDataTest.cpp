/*
 * Reads the road sections of a generated sample map with CRoaTileData and compares the links with
 * the table from which the map was made. Roads does the reading: Load picks section and loader by
 * the level of the tile, and CheckLinks leads the links of the finest level back to their rows in
 * the table. The upper levels are compared by name and nearness, as their points are coarser.
 * After that, records written by hand show which ones the loader leaves out, and the last test has
 * the heap refuse the point store.
 */
#include "Engine/MapRes/RoaTileData.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "Engine/MapRes/Data/HouseNumbers.h"
#include "Platform/Geometry/Polyline2D.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using TClasses = CRoaTileData::TClasses;
const TClasses kAll = TClasses().set();

std::vector<vec2i> GetPoints(const CLink& link) {
    return {link.GetPoints().begin(), link.GetPoints().end()};
}

// The roads of a map as the engine reads them.
class Roads {
public:
    explicit Roads(OpenedMap& map) : m_map(map), m_files(map.files) {}

    bool Load(CRoaTileData& tile, TTileId id, TClasses wanted) {
        const bool isFinest = id.GetLevel() == SampleMap::kFinestLevel;
        const SampleTile& stored = m_files.tiles.at(id);
        return Load(tile, m_map.GetHeader(id), isFinest ? stored.roads : stored.upperRoads, wanted);
    }
    bool Load(CRoaTileData& tile, const TTileHeader& header, const std::string& section, TClasses wanted) {
        const TTileId id = header.id;
        const bool isFinest = id.GetLevel() == SampleMap::kFinestLevel;
        // A tile of the finest level gets its names by way of its parent, so the context carries
        // the parent's header; on the other levels the tile's own header serves for both.
        const TTileHeader names = isFinest ? m_map.GetHeader(id.GetParent()) : header;
        const TTileContext context{header, m_files.GetTileRect(id), isFinest,
                                   static_cast<uint8_t>(SampleMap::kFinestLevel - id.GetLevel()), names};
        const z48PByteCursor from(section.data(), section.size());
        return isFinest ? tile.LoadDetailedLevelStreets(m_map.database, context, from, wanted)
                        : tile.LoadUpperLevelsStreets(m_map.database, context, from, wanted);
    }

    std::u16string GetName(const CRoaTileData& tile, const CLink& link) {
        if (link.name == CLink::kNone) return {};
        return ToText(m_map.database.ReadString_Offbrd(link.name, tile.GetStringTile(), CMapDB::EMarkedPart::Drop));
    }

    // All links of the finest level are those of the region's table.
    void CheckLinks() {
        // Leads from a tile and the number of a record in it to the row of the table. A second
        // link at the same place would be lost in the map, so insert() has to succeed.
        std::map<std::pair<TTileId, uint32_t>, int32_t> records;
        for (size_t i = 0; i < m_files.linkPlaces.size(); ++i) {
            const SampleMap::LinkPlace& place = m_files.linkPlaces[i];
            ASSERT_TRUE(records.insert({{place.tile, place.record}, static_cast<int32_t>(i)}).second);
        }
        // The lookup alone would still pass if the loader left links out, so they are counted too.
        size_t found = 0;
        for (const auto& [id, stored] : m_files.tiles) {
            if (stored.roads.empty()) continue;
            CRoaTileData tile;
            ASSERT_TRUE(Load(tile, id, kAll));
            // link.record includes the position of the section, place.record does not. Five bits
            // of roadInfo, from bit 2 on, tell how far behind that position the first record lies:
            // with position 1000 and roadInfo 0x0C it is 1000 + 3, so that link.record 1003 is
            // record 0.
            const uint32_t firstRecord = m_map.GetHeader(id).roads.position + (stored.roadInfo >> 2 & 0x1F);
            for (size_t roadClass = 0; roadClass < CRoaTileData::kClasses; ++roadClass) {
                for (const CLink& link : tile.GetLinks(roadClass)) {
                    const auto record = records.find({id, link.record - firstRecord});
                    ASSERT_NE(record, records.end());
                    EXPECT_EQ(m_files.region.links[record->second].roadClass, roadClass);
                    CheckLink(tile, link, m_files.region.links[record->second]);
                    ++found;
                }
            }
        }
        EXPECT_EQ(found, m_files.region.links.size());
    }

private:
    void CheckLink(const CRoaTileData& tile, const CLink& link, const SampleLink& expected) {
        ASSERT_EQ(GetPoints(link), expected.points);
        recti envelope;
        envelope.ExtendByPoints(expected.points);
        EXPECT_EQ(link.GetEnvelope(), envelope);
        EXPECT_EQ(GetName(tile, link), GetStreetName(m_files.region, expected).german);
        EXPECT_EQ((link.flags & CLink::OneWayForward) != 0, expected.way == SampleLink::Forward);
        EXPECT_EQ((link.flags & CLink::OneWayBackward) != 0, expected.way == SampleLink::Backward);
        EXPECT_EQ((link.flags & CLink::Tunnel) != 0, expected.tunnel);
        CheckHouses(tile, link, expected);

        // adminArea refers to the tile that also holds the names, so the position of the districts
        // there is taken off. A negative district is expected at the place of entry 0.
        const int32_t district = m_files.region.streets[expected.street].district;
        const TTileSection& districts = m_map.GetHeader(tile.GetStringTile()).administrative;
        if (!districts.IsPresent()) return;
        EXPECT_EQ(link.adminArea - districts.position,
                  m_files.tiles.at(tile.GetStringTile()).districtPlaces.at(std::max(district, 0)));
    }

    void CheckHouses(const CRoaTileData& tile, const CLink& link, const SampleLink& expected) {
        const bool hasHouses = !expected.left.IsEmpty() || !expected.right.IsEmpty();
        ASSERT_EQ(link.address != CLink::kNone, hasHouses);
        if (!hasHouses) return;
        const std::string& section = m_files.tiles.at(tile.GetTileId()).roads;
        z48PByteCursor from(section.data(), section.size());
        // The address includes the position of the road section, but the cursor sees just the
        // section, so the position is taken off.
        from.Seek(link.address - m_map.GetHeader(tile.GetTileId()).roads.position);
        const THouseNumbers houses = ReadHouseNumbers(from);
        const std::pair<const THouseSide&, const SampleHouses&> sides[] = {{houses.left, expected.left},
                                                                           {houses.right, expected.right}};
        for (const auto& [side, table] : sides) {
            EXPECT_EQ(side.IsEmpty(), table.IsEmpty());
            if (table.IsEmpty()) continue;
            EXPECT_EQ(std::pair(side.first, side.last), std::pair(table.first, table.last));
        }
    }

    OpenedMap& m_map;
    const SampleMap& m_files;
};

class RoaTileData : public PlatformTest {
protected:
    // Has to stand before m_roads, which is built from it, as members are initialized in the order
    // of their declaration.
    OpenedMap m_map;
    Roads m_roads{m_map};
    const TTileId m_town{29, 26, 6};  // the market place lies there
};

TEST_F(RoaTileData, LinksAreThoseOfTheTown) {
    m_roads.CheckLinks();
}

TEST_F(RoaTileData, LinksAreThoseOfALargeCountry) {
    const SampleRegion region = MakeLargeRegion(1000);
    const SampleMap files(region);
    OpenedMap map(files);
    Roads(map).CheckLinks();
}

// The lines of the upper levels pass the points of the table, as nearly as the raster of the level lets them.
TEST_F(RoaTileData, UpperLevelsShowTheSameRoads) {
    const SampleRegion& region = m_map.files.region;
    for (const auto& [id, stored] : m_map.files.tiles) {
        if (id.GetLevel() == SampleMap::kFinestLevel || stored.upperRoads.empty()) continue;
        // The raster doubles with each level. One level above the finest the step is 2 << 1 = 4,
        // and a point may lie 3 * 4 = 12 off its line; two levels above it is 8 and 24.
        const int32_t step = 2 << (SampleMap::kFinestLevel - id.GetLevel());
        CRoaTileData tile;
        ASSERT_TRUE(m_roads.Load(tile, id, kAll));
        using Name = std::pair<size_t, std::u16string>;
        std::map<Name, std::vector<std::span<const vec2i>>> lines;
        for (size_t roadClass = 0; roadClass < CRoaTileData::kClasses; ++roadClass) {
            for (const CLink& link : tile.GetLinks(roadClass)) {
                const std::u16string name = m_roads.GetName(tile, link);
                EXPECT_EQ(link.country, name.empty() ? 0 : region.country);
                lines[{roadClass, name}].push_back(link.GetPoints());
            }
        }
        for (const SampleLink& link : region.links) {
            const TTileId tileOfLink = m_map.files.GetTileOfLink(link);
            const auto shown = lines.find({link.roadClass, GetStreetName(region, link).german});
            // Passes over links of other tiles, and those whose class and name this level does not
            // show, so an upper level may leave roads out.
            if (tileOfLink.GetAncestor(id.GetLevel()) != id || shown == lines.end()) continue;
            for (const vec2i& point : link.points) {
                const auto passes = [&](std::span<const vec2i> line) {
                    return z48PGeometry2D::IsPointNearPolyline<int32_t>(line, point, 3 * step);
                };
                // A link whose ends lie within one step of each other may vanish in the raster, so
                // no line has to pass its points.
                EXPECT_TRUE(std::ranges::any_of(shown->second, passes) ||
                            z48PGeometry2D::IsWithinDistance(link.points.front(), link.points.back(), step));
            }
        }
        // Missing roads are skipped above, so a level without roads would pass if motorways were
        // not demanded on level 0.
        EXPECT_FALSE(tile.GetLinks(SampleLink::Motorway).empty() && id.GetLevel() == 0);
    }
}

TEST_F(RoaTileData, ClassesFollowWhenTheyAreWanted) {
    CRoaTileData all, byAndBy;
    ASSERT_TRUE(m_roads.Load(all, m_town, kAll));
    // The first two rounds do not ask for Street, so its list has to stay empty until the third
    // one asks for everything.
    for (const TClasses wanted : {TClasses(1 << SampleLink::LocalRoad), TClasses(1 << SampleLink::MainRoad), kAll}) {
        ASSERT_TRUE(m_roads.Load(byAndBy, m_town, wanted));
        EXPECT_EQ(byAndBy.GetLoadedClasses() & wanted, wanted);
        EXPECT_EQ(byAndBy.GetLinks(SampleLink::Street).empty(), wanted != kAll);
    }
    // A class that was loaded in an earlier round must not come in twice, which the sizes would
    // show.
    for (size_t roadClass = 0; roadClass < CRoaTileData::kClasses; ++roadClass) {
        ASSERT_EQ(byAndBy.GetLinks(roadClass).size(), all.GetLinks(roadClass).size());
        for (size_t i = 0; i < all.GetLinks(roadClass).size(); ++i) {
            EXPECT_EQ(GetPoints(byAndBy.GetLinks(roadClass)[i]), GetPoints(all.GetLinks(roadClass)[i]));
        }
    }
}

// Records as the sample map has none: with the connections and attributes of a scheme, in the least bytes.
enum ETraits : uint8_t { HasName = 0x20, IsReversed = 0x80 };

// Writes the four bytes at the start of a record. The second has the beginning of a chain in bit 7
// and the preset from bit 4 on, so it is 0xA0 for a first record and 0x20 for a follower.
std::string WriteHead(bool beginsChain, uint8_t traits) {
    constexpr uint8_t kPreset = 2 << 4;  // one way along the points
    return {0, static_cast<char>(beginsChain << 7 | kPreset), static_cast<char>(traits), 0};
}

// Writes a record that brings points of its own. The bits are gathered first but stand last,
// behind the head and a zero byte. The name is written just when the traits announce it, so that
// the two agree.
std::string WriteFirst(SymbolCoder& codes, uint8_t traits, bool hasFollowers, const std::vector<uint16_t>& line,
                       uint32_t name = 0) {
    BitWriter bits;
    bits.Write(hasFollowers, 3);
    for (const uint16_t number : line) codes.Write(bits, number);
    if (traits & HasName) codes.WriteLong(bits, name);
    codes.WriteLong(bits, 0);
    return WriteHead(true, traits) + '\0' + bits.GetBytes();
}

// Writes a record that borrows its points from the one that begins distance bytes before it. One
// number holds the first point and the count: 1 and 2 give 0, 1 and 3 give 2. Below 1 and 2 the
// subtractions would turn negative.
std::string WriteFollower(SymbolCoder& codes, size_t distance, uint16_t first, uint16_t count) {
    BitWriter bits;
    codes.Write(bits, static_cast<uint16_t>((first - 1) << 8 | (count - 2) << 1));
    return WriteHead(false, 0) + ByteWriter().WriteCompact(static_cast<uint32_t>(distance)).bytes + bits.GetBytes();
}

TEST_F(RoaTileData, DamagedRecordsAreLeftOut) {
    // Three points, of which the first two are the link's own.
    const std::vector<uint16_t> line = {1, 0, 10, 20, 6, 5, 4, 4};
    struct {
        // Empty for a record that has to be accepted, otherwise the text that the log has to gain.
        const char* message;
        std::function<std::string(SymbolCoder&, size_t)> write;  // behind a record of that length
    } const cases[] = {
        {"", [](SymbolCoder& codes, size_t before) { return WriteFollower(codes, before, 1, 2); }},
        {"Invalid slave road record",
         [](SymbolCoder& codes, size_t before) { return WriteFollower(codes, before + 1, 1, 2); }},
        {"Points reading for street offset",
         [](SymbolCoder& codes, size_t before) { return WriteFollower(codes, before, 1, 3); }},
        {"Strange link for offset",
         [](SymbolCoder& codes, size_t) {
             return WriteFirst(codes, IsReversed, false, {0, 10, 20, 6, 5});
         }},
        {"",
         [](SymbolCoder& codes, size_t) {
             // The greatest offset of a name that is accepted; the next case goes one beyond it
             // and is refused.
             return WriteFirst(codes, HasName, false, {0, 10, 20, 6, 5}, 0xFFFFFF);
         }},
        {"string offset(16777216) > 0x00FFFFFF",
         [](SymbolCoder& codes, size_t) {
             return WriteFirst(codes, HasName, false, {0, 10, 20, 6, 5}, 0x1000000);
         }},
    };
    std::vector<std::string> sections;
    const SampleMap files(GetSampleRegion(), [&](SampleMap& map) {
        sections.clear();
        for (const auto& test : cases) {
            const std::string sound = WriteFirst(map.roadCodes, 0, true, line);
            // One byte for each class stands in front: 3 << 1 for the three records of class 0,
            // then zeros. The record under test lies between two sound ones, to show that reading
            // goes on behind it.
            const std::string counts = std::string(1, 3 << 1) + std::string(CRoaTileData::kClasses - 1, 0);
            sections.push_back(counts + sound + test.write(map.roadCodes, sound.size()) + sound);
        }
    });
    OpenedMap map(files);
    TTileHeader header = map.GetHeader(m_town);
    header.roadInfo = 0;
    const vec2i corner = files.GetTileRect(m_town).GetMinXMaxY();
    // The numbers 10 and 20 of the line count from the corner, to the right and down; 6 and 5 then
    // lead on by 3 and -2, to 13 and -22.
    const std::vector<vec2i> expected = {corner + vec2i(10, -20), corner + vec2i(13, -22)};
    for (size_t i = 0; i < std::size(cases); ++i) {
        CRoaTileData tile;
        const size_t before = m_log.Count(cases[i].message);
        // Loading succeeds in spite of a damaged record, which costs no link but its own.
        EXPECT_TRUE(Roads(map).Load(tile, header, sections[i], kAll));
        const bool isSound = *cases[i].message == 0;
        ASSERT_EQ(tile.GetLinks(0).size(), isSound ? 3u : 2u) << i;
        EXPECT_EQ(GetPoints(tile.GetLinks(0).front()), expected);
        EXPECT_EQ(GetPoints(tile.GetLinks(0).back()), expected);
        EXPECT_EQ(tile.GetLinks(0).front().flags, CLink::OneWayForward);
        EXPECT_TRUE(isSound || m_log.Count(cases[i].message) == before + 1) << i;

        // What lies behind the records is not for them.
        header.roadInfo = 1 << 7;
        EXPECT_FALSE(Roads(map).Load(*std::make_unique<CRoaTileData>(), header, sections[i], kAll));
        header.roadInfo = 0;
    }
}

using PointStore = PlatformTest;

// The sanitizer tells when a block is used that has gone again.
TEST_F(PointStore, HandsOutNoBlockThatItCouldNotKeep) {
    CPointStore points;
    {
        // Ends with the scope, so that the next Take can get memory for a store that has failed
        // once.
        const HeapRefusal refusal(1);
        EXPECT_THROW(points.Take(4), std::bad_alloc);
    }
    std::ranges::fill(points.Take(4), vec2i(1, 2));
}

}  // namespace
