#include "SearchSys/src/Common/3DFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <numbers>
#include <set>
#include <tuple>

#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"
#include "sample/map/region/RegionTable.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/RunTogether.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/MapReader.h"

namespace {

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

TEST_F(MapFile, TellsTheKilometresBetweenTiles) {
    const TTileId tile = GetLink(0).tile;
    const auto to = [&](int32_t east, int32_t north) {
        return m_file.GetTileDistanceKm(tile, {tile.GetColumn() + east, tile.GetRow() + north, tile.GetLevel()});
    };
    EXPECT_NEAR(to(0, 20), 23, 1);
    EXPECT_NEAR(to(20, 0), 16, 1);
    EXPECT_EQ(to(-20, 0), to(20, 0));
}

TEST_F(MapFile, IsStillReadWhenLargerCachesAreRefused) {
    {
        const HeapRefusal refusal;
        EXPECT_FALSE(m_reader.AttachThread(500, 100, true));
    }
    TLinkAllData link;
    EXPECT_EQ(m_file.GetLinkDrawData(GetLink(0), link, false), IReader::Success);
}

TEST_F(MapFile, ALinkOfNoTileIsNotWaitedFor) {
    TLinkAllData link;
    EXPECT_EQ(m_file.GetLinkDrawData({0, TTileId()}, link, false), IReader::Failure);
    EXPECT_EQ(m_file.GetLinkDrawData({0, GetLink(0).tile.GetParent()}, link, false), IReader::Failure);
}

TEST_F(MapFile, NothingIsReadOfAMapThatHasClosed) {
    constexpr uint32_t kMap = 7;
    CSearchSys::Create();
    C3DFile* const file = C3DFile::GetInstance(kMap);
    ASSERT_TRUE(file && file->Init(&m_reader, nullptr));
    TLinkAllData data;
    EXPECT_EQ(file->GetLinkDrawData(GetLink(0), data, true), IReader::Success);
    C3DFile::OnMapClosed(kMap);
    EXPECT_EQ(file->GetLinkDrawData(GetLink(0), data, true), IReader::Failure);
    EXPECT_EQ(file->ReadLinkDraw(GetLink(0), kRLT_POINTS, data), IReader::Failure) << "it is not waited for";
    const TTileId tile = GetLink(0).tile;
    EXPECT_EQ(file->MakeGridTileId(tile), tile);
    EXPECT_EQ(file->MakeRoutingTileId(tile), tile);
    EXPECT_FALSE(file->IsTileAvailable(tile));
    TNearestObjects nearest;
    EXPECT_FALSE(file->FindNearestMapObjects({}, {.type = TMatchType::Node}, nearest));
    z48std::vector<TPoiStruct> places;
    EXPECT_FALSE(file->GetTilePOIs(tile, {}, 100, places));
    C3DFile::DeleteInstance(file, kMap);
    CSearchSys::Destroy();
}

TEST_F(PlatformTest, ATileThatIsCutShortIsNoTileWithFewerPoints) {
    SampleMap files(GetSampleRegion());
    const TTileId tile = files.GetTileAt(files.region.districts.back().centre, SampleMap::kFinestLevel - 1);
    for (const bool isCut : {false, true}) {
        std::string& nodes = files.tiles.at(tile).nodes;
        if (isCut) nodes.resize(nodes.size() / 2);
        MapReader reader(files);
        C3DFile file(reader.GetMapId());
        file.Init(&reader, nullptr);
        z48std::vector<TPoiStruct> found;
        EXPECT_EQ(file.GetTilePOIs(tile, {}, 1000, found), !isCut);
    }
}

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
        EXPECT_EQ(data.attributes, GetRoadAttributes(m_region, index));
        EXPECT_EQ(data.layer, GetRoadLayer(link));
        EXPECT_EQ(data.roadClass, link.roadClass);
        EXPECT_NEAR(data.length, m_file.GetDistances().GetApproxPathLengthM(MakeRelative(link.points)),
                    2 + data.length / 50);

        for (const bool atEnd : {false, true}) {
            std::map<TLinkRef, uint8_t> expected, found;
            for (const int32_t other : m_region.GetConnections(index, atEnd)) {
                expected[GetLink(other)] = GetRoadLayer(m_region.links[other]);
            }
            const uint32_t begin = atEnd ? data.connectionsAtStart : 0,
                           count = atEnd ? data.connectionsAtEnd : data.connectionsAtStart;
            for (uint32_t at = begin; at < begin + count; ++at) {
                found[data.connections[at].link] = data.connections[at].layer;
            }
            EXPECT_EQ(found, expected) << "link " << i << " at its " << (atEnd ? "end" : "start");
        }
        for (const TCdmEntry& manoeuvre : std::span(data.manoeuvres).first(data.manoeuvreCount)) {
            if (manoeuvre.word & 0x0600) continue;  // no turn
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

// Route calculation changes from a link to the composed one that it is a part of, and back.
TEST_F(MapFile, ComposedLinksAreMadeOfTheirLinks) {
    ASSERT_GT(m_files.composed.size(), 2u);
    TLinkRoutingData data, part;
    z48std::vector<TLinkRef> links;
    size_t connections = 0;
    for (const SampleMap::ComposedLink& composed : m_files.composed) {
        ASSERT_TRUE(m_file.ReadLinkRouteData(data, {composed.record, composed.tile}));
        ASSERT_TRUE(data.available);
        EXPECT_EQ(data.composedRecord, composed.record);
        ASSERT_TRUE(m_file.ReadUFComposedData(data.link, links));
        ASSERT_EQ(links.size(), composed.links.size());
        uint32_t length = 0;
        for (size_t i = 0; i < links.size(); ++i) {
            EXPECT_EQ(links[i], GetLink(composed.links[i]));
            ASSERT_TRUE(m_file.ReadLinkRouteData(part, links[i]));
            EXPECT_EQ(part.partOf, composed.record);
            EXPECT_EQ(m_file.MakeRoutingTileId(links[i].tile), composed.tile);
            length += part.length;
        }
        EXPECT_EQ(data.length, length);
        for (uint32_t i = 0; i < uint32_t{data.connectionsAtStart} + data.connectionsAtEnd; ++i, ++connections) {
            const TLinkRef& other = data.connections[i].link;
            EXPECT_TRUE(std::any_of(m_files.composed.begin(), m_files.composed.end(), [&](const auto& at) {
                return TLinkRef{at.record, at.tile} == other;
            }));
        }
    }
    EXPECT_GT(connections, 0u);
}

TEST_F(MapFile, TrafficMessagesReferToLinks) {
    TLinkTmcRecord record;
    uint32_t count = 0;
    for (size_t i = 0; i < m_region.links.size(); ++i) {
        if (m_region.links[i].roadClass != SampleLink::Motorway) continue;
        ASSERT_TRUE(m_file.ReadTmcRecord(count++, record));
        EXPECT_EQ(record.link, GetLink(static_cast<int32_t>(i)));
        EXPECT_EQ(record.secondRecord, TLinkRef::kNone);
        EXPECT_EQ(record.location, count);
        EXPECT_EQ(record.country, m_region.country);
        EXPECT_EQ(record.direction, 1);
    }
    EXPECT_GT(count, 0u);
    EXPECT_FALSE(m_file.ReadTmcRecord(count, record));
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
        EXPECT_EQ(ToText(data.name), GetStreetName(m_region, link).german);
        EXPECT_EQ(data.roadClass, link.roadClass);
        EXPECT_EQ(data.speedAlong, link.speedLimit / 5 * 5);
        EXPECT_EQ((data.traits & 0x0100) != 0, link.way == SampleLink::Forward);
        EXPECT_EQ((data.traits & 0x0200) != 0, link.way == SampleLink::Backward);
        EXPECT_EQ((data.traits & 0x0010) != 0, link.roundabout);
        EXPECT_EQ((data.traits & 0x0020) != 0, link.tunnel);

        ASSERT_EQ(data.signs.size(), link.signs.size() + link.lanes.size());
        for (size_t sign = 0; sign < link.signs.size(); ++sign, ++signs) {
            EXPECT_EQ(data.signs[sign].target, GetLink(link.signs[sign].fromLink));
            EXPECT_EQ(ToText(data.signs[sign].exitNumber), link.signs[sign].exitNumber);
            EXPECT_EQ(ToText(data.signs[sign].secondText), link.signs[sign].roadNumber);
            EXPECT_EQ(ToText(data.signs[sign].text), link.signs[sign].destination.german);
        }
        if (!data.hasHouses) continue;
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

// What a scan of the whole table finds, in metres.
struct Nearest {
    int32_t distance = INT32_MAX;
    std::vector<TLinkRef> links;
};

class NearestLink : public MapFile {
protected:
    Nearest ScanTable(const vec2i& place) const {
        const CWGS84Utils& distances = m_file.GetDistances();
        const vec2i metres = distances.ConvertMapToMeters(place);
        Nearest nearest;
        for (size_t i = 0; i < m_region.links.size(); ++i) {
            const std::vector<vec2i> points = MakeRelative(m_region.links[i].points);
            if (points.size() == 2 && (points[1] - points[0]).GetSquaredLength() < 25) continue;
            for (size_t at = 1; at < points.size(); ++at) {
                const int32_t distance = z48PGeometry2D::GetDistanceToSegment(
                    distances.ConvertMapToMeters(points[at - 1]), distances.ConvertMapToMeters(points[at]), metres);
                if (distance < nearest.distance) nearest = {distance, {}};
                if (distance == nearest.distance) nearest.links.push_back(GetLink(static_cast<int32_t>(i)));
            }
        }
        return nearest;
    }
};

TEST_F(NearestLink, IsTheOneThatAScanFinds) {
    TNearestObjects found;
    const vec2i town = m_file.ToMapRelative(m_region.districts.back().centre);
    size_t far = 0;
    for (int32_t i = 0; i < 400; ++i) {
        const vec2i place = town + vec2i(i * 7919 % 18000, i * 104729 % 18000) - 9000;
        const Nearest expected = ScanTable(place);
        ASSERT_TRUE(m_file.FindNearestMapObjects(place, {.type = TMatchType::Link}, found));
        // The search ends five kilometres away.
        if (expected.distance > 5000) {
            EXPECT_EQ(found.linkDistance, INT32_MAX);
            ++far;
            continue;
        }
        ASSERT_EQ(found.linkDistance, expected.distance);
        EXPECT_TRUE(std::count(expected.links.begin(), expected.links.end(), found.link.link));
        const vec2i foot = m_file.ToMapRelative(found.link.nearestPoint);
        const CWGS84Utils& distances = m_file.GetDistances();
        EXPECT_NEAR((distances.ConvertMapToMeters(foot) - distances.ConvertMapToMeters(place)).GetLength(),
                    expected.distance, 2);
    }
    EXPECT_GT(far, 0u);
    EXPECT_LT(far, 200u);
}

// Each segment comes once for each direction in which it may be travelled.
TEST_F(NearestLink, PositioningIsGivenTheWaysAround) {
    const int32_t street = m_region.FindStreet(u"Marktgasse");
    const auto link = std::find_if(m_region.links.begin(), m_region.links.end(),
                                   [&](const SampleLink& at) { return at.street == street; });
    const vec2i place = m_file.ToMapRelative(link->points[0]);
    z48std::vector<TLinkMapMatchInfo> oneWays, bothWays;
    ASSERT_TRUE(m_file.FindNearestLinksForNavigation(place, 0, false, oneWays));
    ASSERT_TRUE(m_file.FindNearestLinksForNavigation(place, 0, true, bothWays));
    std::set<std::tuple<TLinkRef, int32_t, bool>> seen;
    for (const TLinkMapMatchInfo& match : oneWays) {
        EXPECT_TRUE(seen.insert({match.link, match.segment, match.alongLink}).second);
        const vec2i way = match.end - match.start;
        const double heading = match.heading * std::numbers::pi / 180;
        EXPECT_GE(way.x * std::sin(heading) - way.y * std::cos(heading), 0.9 * way.GetLength());
    }
    const auto at = static_cast<int32_t>(link - m_region.links.begin());
    EXPECT_EQ(seen.count({GetLink(at), 0, true}), 1u);
    EXPECT_GT(bothWays.size(), oneWays.size());
    EXPECT_LE(bothWays.size(), kGPS_NUM_MATCH_LINKS);
}

// Forty crooked alleys side by side have more segments than the matcher takes.
TEST_F(PlatformTest, InADenseTownTheRoadUnderfootIsAmongTheWaysAround) {
    constexpr int32_t kAlleys = 40, kBends = 20;
    const auto at = [](int32_t alley, int32_t bend) { return vec2i(100300 + 4 * alley + bend % 2, 200300 + 6 * bend); };
    const auto text = [](const vec2i& point) { return std::to_string(point.x) + ',' + std::to_string(point.y); };
    std::string table =
        "region|Souk|CHL|Chile|Chili|100000,200000|101000,201000\n"
        "district|0|Canton|-|Souk|-|6200|100500,200500\nstreet|0|0|-|-|-\n";
    std::string links;
    for (int32_t alley = 0; alley < kAlleys; ++alley) {
        const std::string from = std::to_string(2 * alley), to = std::to_string(2 * alley + 1);
        table +=
            "junction|" + from + '|' + text(at(alley, 0)) + "\njunction|" + to + '|' + text(at(alley, kBends)) + '\n';
        links += "link|" + std::to_string(alley) + "|0|Street|Both|toll|30|" + from + '|' + to + "|-|-|";
        for (int32_t bend = 0; bend <= kBends; ++bend) links += text(at(alley, bend)) + (bend < kBends ? ' ' : '\n');
    }
    table += links;
    std::ranges::replace(table, '|', '\t');
    const TempFolder folder;
    WriteFile(folder / "souk.tsv", table);
    std::string error;
    const std::optional<SampleRegion> region = LoadRegion(folder / "souk.tsv", &error);
    ASSERT_TRUE(region) << error;
    const SampleMap files(*region);
    MapReader reader(files);
    C3DFile file(reader.GetMapId());
    ASSERT_TRUE(file.Init(&reader, nullptr));

    for (int32_t alley = 0; alley < kAlleys; ++alley) {
        const vec2i place = file.ToMapRelative(at(alley, kBends / 2));
        z48std::vector<TLinkMapMatchInfo> ways;
        ASSERT_TRUE(file.FindNearestLinksForNavigation(place, 0, true, ways));
        EXPECT_GT(ways.size(), kGPS_NUM_MATCH_LINKS / 2);
        EXPECT_LT(ways.size(), kGPS_NUM_MATCH_LINKS);
        EXPECT_EQ(std::ranges::count(ways, place, &TLinkMapMatchInfo::start), 2) << alley;
    }
}

// Where a road or a town is nearest, there is its district.
TEST_F(NearestLink, TellsTheDistrict) {
    const std::atomic<bool> goesOn = false, isCancelled = true;
    for (const char16_t* name : {u"Marktgasse", u"Seestrasse"}) {
        const int32_t street = m_region.FindStreet(name);
        const auto link = std::find_if(m_region.links.begin(), m_region.links.end(),
                                       [&](const SampleLink& at) { return at.street == street; });
        const vec2i place = m_file.ToMapRelative((link->points[0] + link->points[1]) / 2);
        TNearestArea area;
        ASSERT_TRUE(m_file.FindNearestArea(place, area, goesOn, false));
        EXPECT_EQ(area.regionKey, m_region.mapId << 8 | m_region.country);
        EXPECT_EQ(area.treeOffset, OpenedMap::GetSampleMap().treeOffsets[m_region.streets[street].district]);
        CBaseWaypoint waypoint;
        ASSERT_TRUE(m_file.GetWaypointAdminAreaName(area.position, area.tile, waypoint));
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::City).View(), u"Wallern");
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::State).View(), u"Lorngau");
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::Country).View(), u"Schweiz");
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::MapCountry).View(), u"Switzerland");
        EXPECT_FALSE(m_file.FindNearestArea(place, area, isCancelled, false));
    }
    TNearestArea none;
    ASSERT_TRUE(m_file.FindNearestArea({1000, 1000}, none, goesOn, false));
    EXPECT_EQ(none.regionKey, UINT32_MAX);
}

TEST_F(NearestLink, ComesWithTheNearestTown) {
    TNearestObjects found;
    size_t towns = 0;
    for (const SamplePoint& point : m_region.points) {
        const vec2i place = m_file.ToMapRelative(point.position) + vec2i(3, 4);
        const bool isTown = point.type < SamplePoint::Important;
        const TMatchType type = isTown ? TMatchType::LinkAndNode : TMatchType::Node;
        ASSERT_TRUE(m_file.FindNearestMapObjects(place, {.type = type}, found));
        EXPECT_EQ(found.linkDistance != INT32_MAX, isTown);
        EXPECT_LE(found.nodeDistance, 6);
        if (!isTown) continue;
        EXPECT_EQ(ToText(found.nodeName), point.name.german);
        ++towns;
    }
    EXPECT_GT(towns, 0u);
}

TEST_F(MapFile, ConcurrentReadersGetTheSameAnswers) {
    // All that a thread can learn of some links, in one number.
    const auto read = [&](size_t first) {
        const std::hash<std::u16string_view> hash;
        TLinkRoutingData route;
        TLinkAllData link;
        TNearestObjects nearest;
        size_t sum = 0;
        for (size_t i = first; i < m_region.links.size(); i += 7) {
            const TLinkRef ref = GetLink(static_cast<int32_t>(i));
            const bool isRead = m_file.ReadLinkRouteData(route, ref) &&
                                m_file.ReadLinkDraw(ref, kRLT_POINTS | kRLT_NAMETEXT, link) == IReader::Success &&
                                m_file.FindNearestMapObjects(link.points[0], {.type = TMatchType::Link}, nearest);
            if (!isRead) return size_t{0};
            sum = sum * 31 + hash(link.name) + link.points.size() + nearest.link.link.record +
                  route.connections[0].link.record;
        }
        return sum;
    };
    std::array<size_t, 4> alone;
    for (size_t i = 0; i < alone.size(); ++i) alone[i] = read(i);
    std::atomic<size_t> next = 0;
    std::atomic<int32_t> good = 0;
    RunTogether(4, [&] {
        const size_t first = next++;
        m_reader.AttachThread(100, 10, true);
        good += read(first) == alone[first];
        m_file.ReleaseThread();
        m_reader.AttachThread(50, 10, false);
    });
    EXPECT_EQ(good, 4);
    EXPECT_NE(alone[0], 0u);
}

// A link whose chain is damaged is lost, and so are those behind it in the tile. All others are still found.
TEST_F(PlatformTest, DamagedLinksAreLeftOut) {
    TLinkRef first, follower;
    const SampleMap files(GetSampleRegion(), [&](SampleMap& map) {
        // Two links of one street, one behind the other: the second tells that it follows the first.
        for (size_t i = 0; i + 1 < map.linkPlaces.size(); ++i) {
            const SampleMap::LinkPlace &a = map.linkPlaces[i], &b = map.linkPlaces[i + 1];
            constexpr uint32_t kCounts = 4;  // place of the byte that tells whether a record begins a chain
            SampleTile& tile = map.tiles[a.tile];
            const uint32_t begin = tile.roadInfo >> 2 & 0x1F;
            const auto beginsChain = [&](uint32_t record) { return tile.roads[begin + record + kCounts] & 0x80; };
            if (a.tile != b.tile || a.record >= b.record || !beginsChain(a.record) || beginsChain(b.record)) continue;
            tile.roads[begin + a.record + kCounts] &= 0x7F;
            first = {a.record, a.tile};
            follower = {b.record, b.tile};
            return;
        }
    });
    ASSERT_TRUE(first.IsValid());
    MapReader reader(files);
    C3DFile file(reader.GetMapId());
    file.Init(&reader, nullptr);
    TLinkAllData data;
    EXPECT_EQ(file.ReadLinkDraw(first, kRLT_POINTS, data), IReader::Failure);
    EXPECT_EQ(file.ReadLinkDraw(follower, kRLT_POINTS, data), IReader::Failure);
    EXPECT_GE(m_log.Count("ReadRutDataFromMaster: Master link is marked as slave by offset"), 1u);

    TNearestObjects found;
    const SampleLink& link = files.region.links.back();
    ASSERT_TRUE(file.FindNearestMapObjects(file.ToMapRelative(link.points[0]), {.type = TMatchType::Link}, found));
    EXPECT_LT(found.linkDistance, 50);
}

// It lives until the last of its users gives it back.
TEST_F(PlatformTest, MapFilesAreShared) {
    CSearchSys::Create();
    C3DFile* const file = C3DFile::GetInstance(7);
    EXPECT_EQ(C3DFile::GetInstance(7), file);
    C3DFile* const other = C3DFile::GetInstance(8);
    EXPECT_NE(other, file);
    C3DFile::DeleteInstance(other, 7);
    EXPECT_EQ(m_log.Count("DeleteInstance(): Invalid pointer"), 1u);
    C3DFile::DeleteInstance(file, 7);
    EXPECT_EQ(CSearchSys::GetInstance()->GetWorkBuffers(7).mapFile.get(), file);
    C3DFile::DeleteInstance(file, 7);
    EXPECT_FALSE(CSearchSys::GetInstance()->GetWorkBuffers(7).mapFile);
    CSearchSys::Destroy();
    EXPECT_EQ(m_log.Count("~C3DFile() Forced delete"), 1u);  // the other one
}

}  // namespace
