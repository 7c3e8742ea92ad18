#include "SearchSys/src/Common/3DFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "SearchSys/src/Common/SearchSys.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

std::u16string ToText(z48PWTextRef text) {
    return std::u16string(text.View());
}

class MapFile : public PlatformTest {
protected:
    MapFile() { m_file.Init(&m_reader, nullptr); }

    TLinkRef GetLink(int32_t link) const {
        const SampleMap::LinkPlace& place = m_files.linkPlaces[link];
        return {place.record, place.tile};
    }

    std::vector<vec2i> MakeRelative(const std::vector<vec2i>& points) const {
        std::vector<vec2i> relative;
        for (const vec2i& point : points) relative.push_back(m_file.ToMapRelative(point));
        return relative;
    }

    MapReader m_reader;
    const SampleMap& m_files = m_reader.map.files;
    const SampleRegion& m_region = m_files.region;
    C3DFile m_file{m_reader.GetMapId()};
};

// What route calculation learns is what stands in the region's table.
TEST_F(MapFile, RoutesKnowEveryConnectionAndForbiddenTurn) {
    TLinkRoutingData data;
    size_t turns = 0;
    for (size_t i = 0; i < m_region.links.size(); ++i) {
        const auto index = static_cast<int32_t>(i);
        const SampleLink& link = m_region.links[i];
        ASSERT_TRUE(m_file.ReadLinkRouteData(data, GetLink(index)));
        ASSERT_TRUE(data.available);
        EXPECT_EQ(data.link, GetLink(index));
        EXPECT_EQ(data.wAttr, GetRoadAttributes(m_region, index));
        EXPECT_EQ(data.nDir, GetRoadLayer(link));
        EXPECT_EQ(data.nClass, link.roadClass);
        EXPECT_NEAR(data.nValue, m_file.GetDistances().GetApproxPathLengthM(MakeRelative(link.points)),
                    2 + data.nValue / 50);

        for (const bool atEnd : {false, true}) {
            std::map<TLinkRef, uint8_t> expected, found;
            for (const int32_t other : m_region.GetConnections(index, atEnd)) {
                expected[GetLink(other)] = GetRoadLayer(m_region.links[other]);
            }
            const uint32_t begin = atEnd ? data.nConFirst : 0, count = atEnd ? data.nConSecond : data.nConFirst;
            for (uint32_t at = begin; at < begin + count; ++at) {
                found[data.connections[at].link] = data.connections[at].layer;
            }
            EXPECT_EQ(found, expected) << "link " << i << " at its " << (atEnd ? "end" : "start");
        }
        for (const TCdmEntry& manoeuvre : std::span(data.manoeuvres).first(data.nCdm)) {
            const bool isOnTheWayThere = manoeuvre.word & 0x0010;
            const bool isForbidden = std::any_of(
                m_region.forbiddenTurns.begin(), m_region.forbiddenTurns.end(), [&](const SampleForbiddenTurn& turn) {
                    const int32_t own = isOnTheWayThere ? turn.fromLink : turn.toLink;
                    const int32_t other = isOnTheWayThere ? turn.toLink : turn.fromLink;
                    return own == index && GetLink(other) == manoeuvre.first;
                });
            EXPECT_TRUE(isForbidden);
            ++turns;
        }
    }
    EXPECT_GT(turns, 0u);
    EXPECT_EQ(turns, 2 * m_region.forbiddenTurns.size());
}

// The same for drawing and guidance.
TEST_F(MapFile, LinksAreDrawnAndNamedAsInTheTable) {
    constexpr uint16_t kAll =
        kRLT_POINTS | kRLT_SIGNS | kRLT_ADDRESS | kRLT_NAME | kRLT_NAMEFIELDS | kRLT_VOICE | kRLT_NAMETEXT;
    TLinkAllData data;
    TLocAddressRecord address;
    size_t signs = 0, houses = 0;
    for (size_t i = 0; i < m_region.links.size(); ++i) {
        const SampleLink& link = m_region.links[i];
        const TLinkRef ref = GetLink(static_cast<int32_t>(i));
        ASSERT_EQ(m_file.ReadLinkDraw(ref, kAll, data, &address), IReader::Success) << "link " << i;
        EXPECT_EQ(std::vector<vec2i>(data.points.begin(), data.points.end()), MakeRelative(link.points));
        EXPECT_EQ(ToText(data.wszName), GetStreetName(m_region, link).german);
        EXPECT_EQ(data.nClass, link.roadClass);
        EXPECT_EQ(data.nSpeedFwd, link.speedLimit / 5 * 5);
        EXPECT_EQ((data.wFlags & 0x0100) != 0, link.way == SampleLink::Forward);
        EXPECT_EQ((data.wFlags & 0x0200) != 0, link.way == SampleLink::Backward);
        EXPECT_EQ((data.wFlags & 0x0010) != 0, link.roundabout);
        EXPECT_EQ((data.wFlags & 0x0020) != 0, link.tunnel);

        ASSERT_EQ(data.signs.size(), link.signs.size());
        for (size_t sign = 0; sign < link.signs.size(); ++sign, ++signs) {
            EXPECT_EQ(data.signs[sign].target, GetLink(link.signs[sign].toLink));
            EXPECT_EQ(ToText(data.signs[sign].exitNumber), link.signs[sign].exitNumber);
            EXPECT_EQ(ToText(data.signs[sign].secondText), link.signs[sign].roadNumber);
            EXPECT_EQ(ToText(data.signs[sign].text), link.signs[sign].destination.german);
        }
        if (!data.bHasAddress) continue;
        for (const auto& [side, expected] : {std::pair(&address.left, &link.left), {&address.right, &link.right}}) {
            EXPECT_EQ(side->houses.IsEmpty(), expected->IsEmpty());
            if (expected->IsEmpty()) continue;
            EXPECT_EQ(side->houses.first, expected->first);
            EXPECT_EQ(side->houses.last, expected->last);
            ++houses;
        }
    }
    EXPECT_GT(signs, 0u);
    EXPECT_GT(houses, 0u);
}

}  // namespace
