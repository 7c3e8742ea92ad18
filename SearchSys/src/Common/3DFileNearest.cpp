// What lies nearest to a place: links, districts and points of interest.
#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Geometry/Intersection2D.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/Text/Folding.h"
#include "Platform/Text/Script.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/src/Common/3DFileWalks.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"
#include "SearchSys/src/Routing/Turns/Road.h"

namespace {

// Looks outwards from a place through the tiles around it, for roads to match, the nearest link,
// the nearest town or point of interest, and the district. The searches share a pattern: a ring
// object hands out the tiles that a larger square adds, a walk decodes a tile's records one by
// one, and the best hit so far decides whether to grow again. A walk must be opened before it is
// stepped, and asked afterwards whether it broke, since a broken walk and a finished one both end
// the loop. Places and shape points are map-relative, while tiles are collected with absolute
// squares.
constexpr uint16_t kShapeFlags = kRLT_POINTS | kRLT_MASTERDATA;

// Where a road ends in a tile, the rest of it may be next to nothing.
bool IsStub(std::span<const vec2i> points, int32_t shortest) {
    // The test is on squared lengths, widened to 64 bits so that the product cannot overflow. With
    // a shortest length of 3, a link from (0,0) to (2,2) is a stub because 8 < 9, while one to
    // (3,0) is kept. Links with more than two points pass however short they are.
    return points.size() == 2 && (points[1] - points[0]).GetSquaredLength() < int64_t{shortest} * shortest;
}

recti GetEnvelope(std::span<const vec2i> points) {
    recti box;
    box.SetFromPoints(points);
    return box;
}

bool MeetsBox(const recti& box, const vec2i& a, const vec2i& b) {
    // The crossing test is needed for a long segment that runs through the box with both ends
    // outside it.
    return box.Contains(a) || box.Contains(b) || z48PGeometry2D::SegmentCrossesRectEdge(box, a, b);
}

// Changes the link's name in place, so the link must not be used for its text afterwards. The name
// looked for has to be normalized by the caller in the same way, and it may match in the middle of
// the link's name.
bool HasName(TLinkAllData& link, z48PWTextRef name) {
    CHelperFunctions::_ProcessLinkName(link.name);
    StrOps::Normalize(link.name, false);
    return link.name.Find(name) >= 0;
}

// Whether he may want to arrive there. In pedestrian streets there are doors that some may drive up to, and what lies
// above a tunnel is not reached from it by car.
bool Serves(ETraveller traveller, const TLinkAllData& link, uint8_t roadClass) {
    // The order matters: ferries are turned down for walkers and drivers alike before the traits
    // are looked at, but whoever takes anything gets them too.
    if (traveller == ETraveller::Anyone) return true;
    if (roadClass == kFerryClass || roadClass == kTrainFerryClass) return false;
    if (traveller == ETraveller::Walker) return link.traits & TRoadTraits::ForPedestrians;
    return !(link.traits & TRoadTraits::Tunnel) && (roadClass != kPathClass || link.traits & TRoadTraits::ForCars);
}

// In a dense town there are more roads around a vehicle than the matcher takes. Those that stay keep their order.
template <class Distance>
void KeepNearest(z48std::vector<TLinkMapMatchInfo>& links, Distance getDistance) {
    // After the partial sort, the element at index kMost is the distance of the first link too
    // many. Links at that distance or beyond go, so that ties at the limit are dropped together
    // and fewer than kMost may stay.
    constexpr size_t kMost = kGPS_NUM_MATCH_LINKS - 1;
    if (links.size() <= kMost) return;
    z48std::vector<int32_t> distances(links.size());
    std::ranges::transform(links, distances.begin(), getDistance);
    std::nth_element(distances.begin(), distances.begin() + kMost, distances.end());
    // If more than kMost links lie at distance 0, the limit would be 0 and would erase them all.
    // Raising it to 1 keeps those, and the resize below then cuts them to the number allowed.
    const int32_t tooFar = std::max(distances[kMost], 1);
    std::erase_if(links, [&](const TLinkMapMatchInfo& match) { return getDistance(match) >= tooFar; });
    if (links.size() > kMost) links.resize(kMost);
}

}  // namespace

// Converts by dividing by the map's distance factor: 200 metres at a factor of 0.5 become 400. A
// factor that is zero or negative leaves the number as it is, which also avoids the division by
// zero.
int32_t C3DFile::GetRadius(int32_t metres) const {
    const double factor = GetValues().distanceFactor;
    return factor > 0 ? z48Round<int32_t>(metres / factor) : metres;
}

// The first argument is the place already converted to metres, so that callers convert it once and
// not for each segment. The two ends are map points and are converted here.
int32_t C3DFile::GetDistanceM(const vec2i& metres, const vec2i& a, const vec2i& b) const {
    return z48PGeometry2D::GetDistanceToSegment(m_distances.ConvertMapToMeters(a), m_distances.ConvertMapToMeters(b),
                                                metres);
}

// The counts are cleared before anything can fail, so after a result other than Success the walk
// is simply empty and Next returns false. Callers rely on this: they stop at Failure but go on to
// step through a tile that has no roads.
C3DFile::TReadMapError C3DFile::CLinkWalk::Open(TTileId tile) {
    m_left = {};
    m_from = {};
    m_isBroken = false;
    const TReadMapError error = m_file.OpenRoads(tile, m_roads);
    if (error != IReader::Success) return error;
    // The connections are left out of the read, as the walk needs just the counts and the records.
    const size_t size = m_roads.section.size - m_roads.layout.connectionsSize;
    // The size comes from the map data, so it is held against the largest section before that much
    // is read.
    if (size > m_file.GetValues().GetLargestSection()) return IReader::Failure;
    const std::span<const uint8_t> section =
        m_file.Read(m_thread.section, size, m_roads.section.position, TMapDataTypes::Roads, tile);
    if (section.size() != size) return IReader::Failure;
    m_file.FindNames(m_roads);

    z48PByteCursor counts(section);
    // The section begins with one count for each road class. The records follow in the order of
    // the classes, which is how Next knows a record's class without reading it from the record.
    for (uint32_t& count : m_left) count = z48PDecodeCompactInt16(counts);
    m_class = 0;
    m_roads.records = section.subspan(m_roads.layout.firstRecord);
    m_from = z48PByteCursor(m_roads.records);
    m_thread.chain.offset = TLinkRef::kNone;
    return IReader::Success;
}

// Steps over classes with no records left, then decodes the record at the cursor. A record that
// cannot be read is logged and passed over while the cursor is still good; once the cursor has
// failed, the start of the next record is unknown and the walk ends as broken.
bool C3DFile::CLinkWalk::Next() {
    for (;;) {
        while (m_class < kClasses && m_left[m_class] == 0) ++m_class;
        if (m_class == kClasses) return false;
        // Counted down before the read, so that an unreadable record uses up its place too and the
        // classes of those after it stay right.
        --m_left[m_class];
        const auto record = static_cast<uint32_t>(m_from.Position());
        if (m_file.ReadLink(m_roads, record, m_from, m_flags, m_thread.link, &m_address)) return true;
        Z48_LOG(Error, "%s : Route record at offset %i could not be read! ", m_search, record);
        m_isBroken = !m_from.Ok();
        if (m_isBroken) return false;
    }
}

// Prepares the cursor, the origin that node positions are relative to, and the bases for names and
// districts. Those two bases come from the grid tile that belongs to this tile, not from the tile
// itself, so names must be read with the grid tile's id.
C3DFile::TReadMapError C3DFile::CNodeWalk::Open(TTileId tile) {
    m_from = {};
    m_isBroken = false;
    // Next raises the type when it reads a count, so starting at -1 makes the first count that of
    // type 0.
    m_type = -1;
    m_left = 0;
    TSearchSysTileData data;
    if (const TReadMapError error = m_file.OpenTile(tile, data)) return error;
    const TTileSection& section = data.header.nodes;
    if (!section.IsPresent()) return IReader::NoResult;
    if (section.size > m_file.GetValues().GetLargestSection()) return IReader::Failure;
    const std::span<const uint8_t> bytes =
        m_file.Read(m_thread.section, section.size, section.position, TMapDataTypes::Nodes, tile);
    if (bytes.size() != section.size) return IReader::Failure;
    m_from = z48PByteCursor(bytes);
    m_section = section.position;
    m_origin = m_file.ToMapRelative(data.rect.GetMinXMaxY());
    m_nameTile = m_file.MakeGridTileId(tile);
    const TSearchSysTileData names = m_file.GetMap().GetSearchSysTileData(m_nameTile);
    m_names = names.valid ? names.header.strings.position : TTileSection::kNone;
    m_administrative = names.valid ? names.header.administrative.position : TTileSection::kNone;
    return IReader::Success;
}

// Unlike in the road section, each count stands directly before the records of its type. The types
// come in rising order, so the walk can stop at the last one wanted without decoding the rest of
// the section.
bool C3DFile::CNodeWalk::Next(uint8_t lastType) {
    while (m_left == 0) {
        if (m_type >= lastType || m_from.AtEnd()) return false;
        m_left = z48PDecodeCompactInt16(m_from);
        ++m_type;
    }
    --m_left;
    // Taken before the record is decoded, because decoding moves the cursor on.
    m_position = m_section + static_cast<uint32_t>(m_from.Position());
    m_node = ReadNodeRecord(m_from, static_cast<uint8_t>(m_type), m_origin);
    if (!m_from.Ok()) {
        Z48_LOG(Error, "%s: parsing data - buffer overflow!", m_search);
        Z48_LOG(Error, "%s : Node record at offset %i could not be read! ", m_search, m_position - m_section);
        m_isBroken = true;
        return false;
    }
    // The record holds offsets within the sections opened above. They are turned into positions
    // here, so that users of the node need not know the bases.
    for (uint32_t& name : m_node.names) name = ToPosition(m_names, name);
    m_node.adminPosition = ToPosition(m_administrative, m_node.adminPosition);
    return true;
}

// Collects the tiles under the square but keeps just those that no earlier call on this object
// gave, so a growing search reads no tile twice. An empty list therefore means nothing new, not
// that the square has no tiles. The reader's own list of visible tiles is overwritten.
bool C3DFile::CTileRings::Grow(const recti& square) {
    m_tiles.clear();
    IReader& reader = m_file.GetMap();
    reader.ClearVisibleTiles();
    if (!reader.CollectVisibleTiles(square, {.parentLevel = false})) return false;
    for (const TTileId tile : reader.GetVisibleTiles()) {
        if (m_seen.insert(tile).second) m_tiles.push_back(tile);
    }
    return true;
}

// The segment index is the same for both directions, and the ends are swapped instead. For segment
// 2 driven against the link, start is point 3 and end is point 2, so the heading is the direction
// of travel.
TLinkMapMatchInfo C3DFile::MakeMatch(const TLinkAllData& link, TTileId nameTile, int32_t segment, bool forward) const {
    TLinkMapMatchInfo match;
    match.link = link.link;
    match.gridTile = nameTile;
    match.segment = match.routeSegment = segment;
    match.namePosition = link.namePosition;
    match.adminPosition = link.adminPosition;
    match.roadClass = link.roadClass;
    match.traits = link.traits;
    match.noTurnAroundAgainst = link.noTurnAroundAgainst;
    match.noTurnAroundAlong = link.noTurnAroundAlong;
    match.alongLink = forward;
    match.start = link.points[forward ? segment : segment + 1];
    match.end = link.points[forward ? segment + 1 : segment];
    match.speedLimit = forward ? link.speedAlong : link.speedAgainst;
    match.heading = m_distances.GetHeading(match.start, match.end);
    return match;
}

void C3DFile::AddSegment(const TLinkAllData& link, TTileId nameTile, uint8_t roadClass, int32_t segment, bool bothWays,
                         z48std::vector<TLinkMapMatchInfo>& links) const {
    for (const bool forward : {true, false}) {
        // A one-way link yields one match, in the direction that is permitted, unless the caller
        // asks for both ways.
        if (!bothWays && link.traits & (forward ? TRoadTraits::OnlyAgainst : TRoadTraits::OnlyAlong)) continue;
        links.push_back(MakeMatch(link, nameTile, segment, forward));
        // The class under which the walk found the link replaces the one copied from the link.
        links.back().roadClass = roadClass;
    }
}

// Adds a match for each permitted direction of the segments near the place, then thins them out.
// The list is not emptied first, so matches already in it compete with the new ones.
bool C3DFile::FindNearestLinksForNavigation(const vec2i& place, uint32_t imprecision, bool bothWays,
                                            z48std::vector<TLinkMapMatchInfo>& links) {
    const int32_t reach = GetRadius(300);
    const recti box = GetSearchBox(place, reach / 2);
    if (box.IsDegenerate()) return true;
    constexpr uint32_t kLeastMargin = 700, kMostMargin = 2200;
    // The margin grows evenly with the imprecision, from 700 at 0 to 2200 at 255, and stays there
    // for larger values. An imprecision of 100 gives 588 + 700 = 1288. It widens the choice of
    // tiles but not the box that segments must meet.
    const uint32_t margin = imprecision < 256 ? imprecision * 1500 / 255 + kLeastMargin : kMostMargin;

    recti searched = ToAbsolute(box);
    searched.Inflate(static_cast<int32_t>(margin), static_cast<int32_t>(margin));
    CTileRings tiles(*this);
    if (!tiles.Grow(searched)) return false;
    const vec2i metres = m_distances.ConvertMapToMeters(place);
    CLinkWalk walk(*this, "FindNearestMapObject", kShapeFlags);
    for (const TTileId tile : tiles.GetTiles()) {
        const TReadMapError error = walk.Open(tile);
        if (error == IReader::Failure) {
            Z48_LOG(Error, "FindNearestLinksForNavigation : Tile at offset %i could not be read! ", tile.GetWord());
            return false;
        }
        while (walk.Next()) {
            const TLinkAllData& link = walk.Get();
            // The envelope is a cheap test that spares most distant links the work on their single
            // segments.
            if (!GetEnvelope(link.points).Intersects(box) || IsStub(link.points, 3)) continue;
            for (size_t i = 0; i + 1 < link.points.size(); ++i) {
                const vec2i &a = link.points[i], &b = link.points[i + 1];
                if (!MeetsBox(box, a, b) || GetDistanceM(metres, a, b) >= reach) continue;
                AddSegment(link, walk.GetNameTile(), walk.GetClass(), static_cast<int32_t>(i), bothWays, links);
            }
        }
        if (walk.IsBroken()) return false;
    }
    KeepNearest(links, [&](const TLinkMapMatchInfo& match) { return GetDistanceM(metres, match.start, match.end); });
    return true;
}

// The nearest link of those that have been looked at.
struct C3DFile::TNearestLink {
    TLinkRef link;
    uint8_t roadClass = UINT8_MAX;
    int32_t segment = -1;
    int32_t distance = INT32_MAX;

    template <class Distance>
    void Consider(const TLinkAllData& other, uint8_t otherClass, Distance getDistance) {
        // Going through the segments in order settles ties within one link as well. If the place
        // is nearest to the bend between segments 2 and 3, a named link ends up with 3, as its
        // class equals its own, and an unnamed one keeps 2.
        for (size_t i = 0; i + 1 < other.points.size(); ++i) {
            const int32_t to = getDistance(other.points[i], other.points[i + 1]);
            // Of equally near ones the more important, but only when it has a name.
            const bool isBetter = to < distance || (to == distance && other.namePosition != TTileSection::kNone &&
                                                    otherClass <= roadClass);
            if (isBetter) *this = {other.link, otherClass, static_cast<int32_t>(i), to};
        }
    }
};

// No other link can be nearer than one that is not further away than the square reaches.
bool C3DFile::SearchNearestLink(const vec2i& metres, const TNearestQuery& query, TNearestLink& nearest) {
    const bool anyName = query.name.IsNull();
    z48PWString wanted(query.name);
    StrOps::Normalize(wanted, false);
    // Without a name the steps are half as long and their number follows from the reach: a reach
    // of 250 gives 3 rings, and 5000 or more is held at 50. With a name there are 3 full steps.
    const int32_t step = GetRadius(200) / (anyName ? 2 : 1);
    const int32_t rings = anyName ? std::min(50, query.reach / 100 + 1) : 3;
    CLinkWalk walk(*this, "FindNearestMapObject", anyName ? kShapeFlags : kShapeFlags | kRLT_NAMETEXT);
    CTileRings tiles(*this);
    // Tiles stick out beyond the square, so a hit may lie further away than the square reaches,
    // with a nearer link in a tile not yet read. With a step of 100, a hit at 150 in the first
    // ring makes the second ring run, and the third is skipped because 150 is not above 200.
    for (int32_t ring = 1; ring <= rings && nearest.distance > (ring - 1) * step; ++ring) {
        if (!tiles.Grow(ToAbsolute(GetSearchBoxFromMeters(metres, ring * step)))) return false;
        for (const TTileId tile : tiles.GetTiles()) {
            if (walk.Open(tile) == IReader::Failure) {
                Z48_LOG(Error, "FindNearestMapObject : Tile at offset %i could not be read! ", tile.GetWord());
                return false;
            }
            while (walk.Next()) {
                TLinkAllData& link = walk.Get();
                if (!Serves(query.traveller, link, walk.GetClass())) continue;
                if (query.except && query.except->contains(link.link)) continue;
                if (IsStub(link.points, 5) || !(anyName || HasName(link, wanted))) continue;
                nearest.Consider(link, walk.GetClass(),
                                 [&](const vec2i& a, const vec2i& b) { return GetDistanceM(metres, a, b); });
            }
            if (walk.IsBroken()) return false;
        }
    }
    // A hit beyond the outermost square is dropped, since something nearer could lie in tiles that
    // were not read. The link is then invalid, which the caller takes as nothing found.
    if (nearest.distance > rings * step) nearest = {};
    return true;
}

// For a link that is already known, so neither the traveller nor the name is checked and just its
// nearest segment is sought.
bool C3DFile::FindNearestSegment(const vec2i& metres, const TLinkRef& link, TNearestLink& nearest) {
    TLinkAllData& data = m_threads.Get().link;
    if (ReadLinkDraw(link, kShapeFlags, data) != IReader::Success) return false;
    nearest.Consider(data, data.roadClass, [&](const vec2i& a, const vec2i& b) { return GetDistanceM(metres, a, b); });
    return true;
}

// Finds the link first and then reads it again with the flags the caller asked for, because the
// search loads little more than the shape. Finding nothing is a success that leaves linkDistance
// as it was; false means that reading failed.
bool C3DFile::FindNearestLink(const vec2i& place, const TNearestQuery& query, TNearestObjects& found) {
    const vec2i metres = m_distances.ConvertMapToMeters(place);
    TNearestLink nearest;
    const bool isRead = query.link.IsValid() ? FindNearestSegment(metres, query.link, nearest)
                                             : SearchNearestLink(metres, query, nearest);
    if (!isRead) return false;
    if (!nearest.link.IsValid()) return true;

    TLinkAllData& link = found.link;
    // The points are requested whatever the caller's flags are, as the segment index found by the
    // search refers to them.
    if (ReadLinkDraw(nearest.link, query.flags | kRLT_POINTS, link) != IReader::Success) {
        Z48_LOG(Error, "FindNearestMapObject : Route record at offset %i and tile %i could not be read! ",
                nearest.link.record, nearest.link.tile.GetWord());
        return false;
    }
    if (!Z48_ASSERT_AS(nearest.segment + 1 < static_cast<int32_t>(link.points.size()),
                       "nLowestDistSegment < pLinkAllData->nNumPoints")) {
        return false;
    }
    found.linkDistance = nearest.distance;
    link.roadClass = nearest.roadClass;
    link.nearestSegment = nearest.segment;
    const vec2i &a = link.points[nearest.segment], &b = link.points[nearest.segment + 1];
    // The foot of the perpendicular is worked out in metres as a share of the segment, and that
    // share is then applied to the map points.
    const double part = z48PGeometry2D::GetProjectionParameter(m_distances.ConvertMapToMeters(a),
                                                               m_distances.ConvertMapToMeters(b), metres);
    link.nearestPoint = ToAbsolute(z48PGeometry2D::GetPointAtRatio(a, b, part));
    return true;
}

// Expects nodeDistance to be set beforehand, as it is both the best distance so far and the
// condition for growing. FindNearestMapObjects sets it to INT32_MAX. Nodes beyond the outermost
// ring are ignored even if their tile was read.
bool C3DFile::FindNearestNode(const vec2i& place, TMatchType type, TNearestObjects& found) {
    const bool wantsTown = type == TMatchType::LinkAndNode;
    const vec2i metres = m_distances.ConvertMapToMeters(place);
    const int32_t step = GetRadius(200);
    constexpr int32_t kRings = 50;
    CNodeWalk walk(*this, "FindNearestMapObjects");
    CTileRings tiles(*this);
    for (int32_t ring = 1; ring <= kRings && found.nodeDistance > (ring - 1) * step; ++ring) {
        if (!tiles.Grow(ToAbsolute(GetSearchBoxFromMeters(metres, ring * step)))) return false;
        for (const TTileId tile : tiles.GetTiles()) {
            if (walk.Open(tile) == IReader::Failure) {
                Z48_LOG(Error, "FindNearestMapObject : Tile at offset %i could not be read! ", tile.GetWord());
                return false;
            }
            while (walk.Next(wantsTown ? LocationKind::kPostcode : LocationKind::kSimplePoi)) {
                const TNodeAllData& node = walk.Get();
                // Towns are filtered by subcategory and points of interest by type. The walk
                // starts at type 0 either way, so lower types have to be skipped here.
                if (wantsTown ? node.subCategory > 1 : node.type < LocationKind::kImportantPoi) continue;
                const vec2i at = m_distances.ConvertMapToMeters(node.position);
                const int32_t distance = z48PGeometry2D::GetDistance(metres, at);
                if (distance >= found.nodeDistance || distance > kRings * step) continue;
                // The name is read last, for nodes that would win by distance. One without a name
                // is passed over and does not hide a named one further away.
                z48PWText<576> name;
                ReadNodeName(node, walk.GetNameTile(), name);
                if (name.IsEmpty()) continue;
                found.node = node;
                found.nodeName = name;
                found.nodeTile = walk.GetNameTile();
                found.nodeDistance = distance;
            }
            if (walk.IsBroken()) return false;
        }
    }
    return true;
}

bool C3DFile::FindNearestMapObjects(const vec2i& place, const TNearestQuery& query, TNearestObjects& found) {
    // Both distances start at INT32_MAX, and a caller can tell from a value that is still there
    // that this kind of object was not found, although the result is true.
    found.linkDistance = found.nodeDistance = INT32_MAX;
    if (query.type != TMatchType::Node && !FindNearestLink(place, query, found)) return false;
    // A search by name is for links, so no node is looked for then.
    if (query.type == TMatchType::Link || !query.name.IsNull()) return true;
    return FindNearestNode(place, query.type, found);
}

// What a name goes on with is of no use to somebody who is told where he is.
void C3DFile::ReadNodeName(const TNodeAllData& node, TTileId nameTile, z48PWStringBase& name) {
    // A postcode takes its text from its district and not from its own name, and loses the
    // brackets and spaces around it.
    if (node.type == LocationKind::kPostcode) {
        GetAdminAreaName(node.adminPosition, nameTile, name, {}, 0);
        name.TrimLeftCharSet(u"[] ");
        name.TrimRightCharSet(u"[] ");
        return;
    }
    const z48PWTextRef text = GetMap().ReadString(node.names[0], nameTile);
    const bool isCJK = !text.IsEmpty() && IsCJKChar(text.data()[0]);
    // Cuts at the first bracket, comma or semicolon, so "Central Station, East" becomes "Central
    // Station". In a name that begins with a CJK character a space ends it as well. If none of
    // these occur, the whole text stays.
    name = text.View().substr(0, text.View().find_first_of(isCJK ? u" ([,;" : u"([,;"));
}

bool C3DFile::GetAdminAreaName(uint32_t position, TTileId tile, z48PWStringBase& name, z48PWTextRef searchText,
                               int32_t language, TAdminTextSource* source) {
    const TAdminTextForm form{.style = TAdminTextForm::List, .searchText = searchText, .language = language};
    return GetMap().GetAdminAreaName(position, tile, form, name, source);
}

bool C3DFile::GetWaypointAdminAreaName(uint32_t position, TTileId tile, CBaseWaypoint& waypoint,
                                       z48PWTextRef searchText, int32_t language) {
    // Levels index both arrays below, so they must be equally long.
    static_assert(std::size(CBaseWaypoint::kAreas) == kAdminLevels);
    TAdminNames names;
    if (!GetMap().GetAdminAreaNames(position, tile, names, searchText, language)) return false;
    waypoint.SetText(CBaseWaypoint::MapCountry,
                     z48PWString(z48PATextRef(CZ48WwmReader::GetCountryName(names.country))));
    for (size_t level = 0; level < kAdminLevels; ++level) {
        // Bit n of the mask stands for level n: with 5, levels 0 and 2 are set. The waypoint's
        // texts for the other levels are left untouched.
        if (names.present >> level & 1) waypoint.SetText(CBaseWaypoint::kAreas[level], names.names[level]);
    }
    return true;
}

// The district of what lies nearest to a place: a link, or a town.
class C3DFile::CAreaSearch {
public:
    CAreaSearch(C3DFile& file, const vec2i& place, TNearestArea& area)
        : m_links(file, "FindNearestAdmin", kShapeFlags),
          m_towns(file, "FindNearestAdmin"),
          m_place(place),
          m_area(area) {}

    int32_t GetDistance() const { return m_distance; }  // in map units

    // Links and towns compete for one distance, which is kept from tile to tile. A tile without
    // roads still has its towns looked at, since just a Failure ends the search.
    bool SearchTile(TTileId tile) {
        if (m_links.Open(tile) == IReader::Failure) return false;
        while (m_links.Next()) {
            const TLinkAllData& link = m_links.Get();
            for (size_t i = 0; i + 1 < link.points.size(); ++i) {
                Consider(z48PGeometry2D::GetDistanceToSegment(link.points[i], link.points[i + 1], m_place),
                         link.adminPosition, m_links.GetNameTile());
            }
        }
        if (m_links.IsBroken() || m_towns.Open(tile) == IReader::Failure) return false;
        while (m_towns.Next(LocationKind::kLastTown)) {
            const TNodeAllData& town = m_towns.Get();
            Consider(z48PGeometry2D::GetDistance(town.position, m_place), town.adminPosition, m_towns.GetNameTile());
        }
        return !m_towns.IsBroken();
    }

private:
    void Consider(int32_t distance, uint32_t position, TTileId nameTile) {
        // What has no district is skipped even when it is nearest, and of equally near ones the
        // first stays. The caller's area is written straight away, so it may hold an interim
        // result if the search is given up.
        if (distance >= m_distance || position == TTileSection::kNone) return;
        m_distance = distance;
        m_area.position = position;
        m_area.tile = nameTile;
    }

    CLinkWalk m_links;
    CNodeWalk m_towns;
    const vec2i m_place;
    TNearestArea& m_area;
    int32_t m_distance = INT32_MAX;
};

// Enlarges the square by half until the best hit lies within it: 200, 300, 450, 675 and so on, at
// a distance factor of 1. The result is false on cancelling as well as on read errors, and true
// with an empty area if nothing was found. A hit beyond the last square still counts.
bool C3DFile::FindNearestArea(const vec2i& place, TNearestArea& area, const std::atomic<bool>& cancel, bool extend) {
    area = {};
    const int32_t near = GetRadius(9800), far = extend ? GetRadius(5000000) : near;
    CAreaSearch search(*this, place, area);
    CTileRings tiles(*this);
    // The sum is formed in 64 bits and capped at far. Adding at least 1 makes a reach of 0 or 1
    // grow too, without which the loop might not end.
    for (int32_t reach = GetRadius(200);;
         reach = z48Saturate<int32_t>(std::min<int64_t>(int64_t{reach} + std::max(reach / 2, 1), far))) {
        if (cancel) return false;
        if (!tiles.Grow({ToAbsolute(place), reach, reach})) return false;
        for (const TTileId tile : tiles.GetTiles()) {
            if (search.SearchTile(tile)) continue;
            Z48_LOG(Error, "FindNearestAdmin : Tile at offset %i could not be read! ", tile.GetWord());
            return false;
        }
        // Near the place an empty ring is normal, because a slightly larger square often lies in
        // the same tiles. Beyond the near limit it is taken as the end of the map, which spares an
        // extended search the remaining steps.
        const bool isBeyondMap = reach > near && tiles.GetTiles().empty();
        if (search.GetDistance() <= reach || reach >= far || isBeyondMap) break;
    }
    if (search.GetDistance() == INT32_MAX) return true;
    IReader::TAdminTreePlace found;
    if (!GetMap().GetAdminTreeOff(area.position, area.tile, found)) return false;
    area.regionKey = found.regionKey;
    area.treeOffset = found.offset;
    area.type = found.type;
    return true;
}

// Takes an absolute place, unlike FindNearestArea. If no district is near, the result is true and
// the area stays the none value set here.
bool C3DFile::FindNearestAdmin(const vec2i& place, TAdminData& area, const std::atomic<bool>& cancel, bool extend) {
    area = TAdminData::MakeNone();
    TNearestArea nearest;
    if (!FindNearestArea(ToMapRelative(place), nearest, cancel, extend)) return false;
    if (nearest.regionKey == TAdminData::kNoCountry) return true;
    IReader& reader = GetMap();
    // The key holds the map's id above its low byte, which selects the region. Shifting the
    // reader's id left and back drops its top bits, for which the key has no room.
    const bool isInstalled = nearest.regionKey >> 8 == (reader.GetMapId() << 8) >> 8;
    // The low three bits of the type are the level, with 0 for a country, and the rest is the
    // mark. A type of 26 is level 2 with mark 3. A country is read at offset 0 instead of the
    // offset found.
    const bool isCountry = (nearest.type & 7) == 0;
    uint32_t length = 0;
    if (!isInstalled || !reader.ReadAdminRecord(nearest.regionKey & 0xFF, isCountry ? 0 : nearest.treeOffset, area,
                                                length, true, nullptr)) {
        return false;
    }
    // Set after the record has been read, as reading fills the same area.
    area.mark = nearest.type >> 3;
    return true;
}
