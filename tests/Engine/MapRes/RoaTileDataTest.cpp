#include "Engine/MapRes/RoaTileData.h"

#include <gtest/gtest.h>

#include "Engine/MapRes/HouseNumbers.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using TClasses = CRoaTileData::TClasses;
const TClasses kAll = TClasses().set();

std::u16string ToText(z48PWTextRef text) {
    return std::u16string(text.View());
}

std::vector<vec2i> GetPoints(const CLink& link) {
    return {link.GetPoints().begin(), link.GetPoints().end()};
}

// The roads of a map as the engine reads them.
class Roads {
public:
    explicit Roads(OpenedMap& map) : m_map(map), m_files(map.files) {}

    bool Load(CRoaTileData& tile, TTileId id, TClasses wanted, const std::string* section = nullptr) {
        const bool isFinest = id.GetLevel() == SampleMap::kFinestLevel;
        const TTileHeader header = m_map.GetHeader(id);
        const TTileHeader names = isFinest ? m_map.GetHeader(id.GetParent()) : header;
        const TTileContext context{header, m_files.GetTileRect(id), isFinest,
                                   static_cast<uint8_t>(SampleMap::kFinestLevel - id.GetLevel()), names};
        const SampleTile& stored = m_files.tiles.at(id);
        const std::string& bytes = section ? *section : isFinest ? stored.roads : stored.upperRoads;
        const z48PByteCursor from(bytes.data(), bytes.size());
        return isFinest ? tile.LoadDetailedLevelStreets(m_map.database, context, from, wanted)
                        : tile.LoadUpperLevelsStreets(m_map.database, context, from, wanted);
    }

    std::u16string GetName(const CRoaTileData& tile, const CLink& link) {
        if (link.name == CLink::kNone) return {};
        return ToText(m_map.database.ReadString_Offbrd(link.name, tile.GetStringTile(), CMapDB::EMarkedPart::Drop));
    }

    // All links of the finest level are those of the region's table.
    void CheckLinks() {
        std::map<std::pair<TTileId, uint32_t>, int32_t> records;
        for (size_t i = 0; i < m_files.linkPlaces.size(); ++i) {
            const SampleMap::LinkPlace& place = m_files.linkPlaces[i];
            ASSERT_TRUE(records.insert({{place.tile, place.record}, static_cast<int32_t>(i)}).second);
        }
        size_t found = 0;
        for (const auto& [id, stored] : m_files.tiles) {
            if (id.GetLevel() != SampleMap::kFinestLevel) continue;
            CRoaTileData tile;
            ASSERT_TRUE(Load(tile, id, kAll));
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
    OpenedMap m_map;
    Roads m_roads{m_map};
    const TTileId m_town{29, 26, 6};
};

TEST_F(RoaTileData, LinksAreThoseOfTheTown) {
    m_roads.CheckLinks();
}

TEST_F(RoaTileData, LinksAreThoseOfALargeCountry) {
    const SampleRegion region = MakeLargeRegion(4000);
    const SampleMap files(region);
    OpenedMap map(files);
    Roads(map).CheckLinks();
}

}  // namespace
