/*
 * Decodes the road links of one tile, class by class, from two record formats that share one loop.
 * Both loaders note the tile and the place of its names, then hand a reader for their format to
 * Load, which seeks to each class still needed, lets the reader fill links one by one and notes
 * where the next class begins. These places and the set of loaded classes outlive the call, so a
 * later call for more classes goes on from there. This holds only while a tile keeps to one loader
 * and the same section.
 */
#include "Engine/MapRes/RoaTileData.h"

#include "Engine/MapRes/Data/HouseNumbers.h"
#include "Engine/MapRes/Data/MapDB.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/IO/CompactInt.h"
#include "SearchSys/src/Common/RouteRecord.h"

namespace {

constexpr uint32_t kMostNameOffset = 0xFFFFFF;

// A place in a section, as links keep it.
uint32_t GetPosition(const TTileSection& section, uint32_t offset) {
    // An absent section gives kNone, not a bare offset that would pass for a real place.
    return section.IsPresent() ? section.position + offset : CLink::kNone;
}

// The records of the finest level. What routes and guidance need of them is passed over here.
class CDetailedRoads {
public:
    static constexpr const char* kName = "LoadDetailedLevelStreets";  // in messages
    static constexpr size_t kSmallestRecord = 6;

    // The cursor stands at the beginning of the section.
    CDetailedRoads(CMapDB& map, const TTileContext& tile, z48PByteCursor& from)
        : m_map(map), m_tile(tile), m_mostPoints(from.Remaining() * kMostPointsPerByte) {
        // The section opens with the counts of all classes. They are read for every new reader,
        // which brings the cursor to the first record before Load gets it.
        for (uint32_t& count : m_counts) count = z48PDecodeCompactInt16(from);
    }

    // Links are read into this store from now on.
    void BeginClass(CPointStore& points) {
        m_points = &points;
        // A chain ends with its class: its points may lie in a store that is gone by now, so no
        // follower may find them.
        m_chain = {};
    }
    uint32_t ReadCount(z48PByteCursor&, size_t roadClass) { return m_counts[roadClass]; }

    // False for a damaged one. The cursor has failed when its end is not known either.
    bool ReadLink(z48PByteCursor& from, CLink& link);

private:
    // A point takes two symbols of a bit at least.
    static constexpr size_t kMostPointsPerByte = 4;

    // What the links of a chain share.
    struct TChain {
        // The whole line; each follower takes a part of it.
        std::span<const vec2i> points;
        size_t ownPoints = 0;  // of the link that it begins with
        size_t begin = 0;      // place of its record
        uint32_t name = CLink::kNone;
        uint32_t adminArea = CLink::kNone;
        uint8_t country = 0;
    };

    bool BeginChain(z48PByteCursor& from, size_t place, const TRouteRecord& record, CLink& link);
    bool FollowChain(z48PByteCursor& from, size_t place, const TRouteRecord& record, CLink& link);
    bool SetPoints(CLink& link, std::span<const vec2i> points, bool reversed);
    uint8_t GetCountry(uint32_t adminArea);

    CMapDB& m_map;
    const TTileContext& m_tile;
    const TRouteLayout m_layout{m_tile.header.roadInfo};
    std::array<uint32_t, CRoaTileData::kClasses> m_counts{};
    CPointStore* m_points = nullptr;
    // Spent across all classes that one reader goes through, not anew for each.
    size_t m_mostPoints;  // that the links may still have
    z48std::vector<vec2i> m_line;
    TChain m_chain;
    int32_t m_linksRead = 0;
    // Of the area that was asked for last.
    uint32_t m_countryArea = CLink::kNone;
    uint8_t m_country = 0;
};

// Once the head of the record is read, even a damaged link is read to its end, because the next
// record is found only by getting there. Hence the verdict on the chain waits in isSound until
// signs and house numbers are passed.
bool CDetailedRoads::ReadLink(z48PByteCursor& from, CLink& link) {
    const size_t place = from.Position();
    TRouteRecord record;
    const TRecordPlace forMessages{kName, static_cast<uint32_t>(place), m_tile.header.id};
    if (!ReadRouteRecord(from, ERouteForm::Link, m_layout.fieldSize, m_map.GetMapBaseValues(), forMessages, record)) {
        return false;
    }
    link.record = GetPosition(m_tile.header.roads, static_cast<uint32_t>(place));
    link.flags = static_cast<uint8_t>((record.attributes & TLinkAttributes::OnlyAlong ? CLink::OneWayForward : 0) |
                                      (record.attributes & TLinkAttributes::OnlyAgainst ? CLink::OneWayBackward : 0) |
                                      (record.attributes & TLinkAttributes::Tunnel ? CLink::Tunnel : 0) |
                                      (record.attributes & TLinkAttributes::Toll ? CLink::SecondOutline : 0) |
                                      (record.traits & TRouteRecord::IsReversed ? CLink::Reversed : 0));
    const bool isSound =
        record.beginsChain ? BeginChain(from, place, record, link) : FollowChain(from, place, record, link);
    ++m_linksRead;
    if (record.traits & TRouteRecord::HasSigns) {
        // Three numbers for each sign are passed over: a byte of 2 means 6 of them.
        for (uint32_t texts = 3 * from.Read<uint8_t>(); texts > 0; --texts) DecodeCompactInt(from);
    }
    if (record.traits & TRouteRecord::HasHouses && from.Ok()) {
        // Taken before the house numbers are read, so that it is the place where they begin.
        link.address = GetPosition(m_tile.header.roads, static_cast<uint32_t>(from.Position()));
        ReadHouseNumbers(from);
        if (!from.Ok()) Z48_LOG(Error, "ProcessAddress failed!");
    }
    return isSound && from.Ok();
}

bool CDetailedRoads::BeginChain(z48PByteCursor& from, size_t place, const TRouteRecord& record, CLink& link) {
    // Forgotten first, so that followers of a chain that fails here are refused and not cut out of
    // the line before it.
    m_chain = {};
    // The points are counted southward there.
    const vec2i corner(m_tile.rect.minX, -m_tile.rect.maxY);
    // The corner has its y negated like the points, and the copy below turns it back: with maxY at
    // 1000, a point 30 below the upper edge comes as -970 and is kept as 970.
    const TChainData chain =
        ReadChain(from, m_map.GetRoadCodes(), record, corner, m_map.GetMapBaseValues().maxShapePoints, m_line);
    const auto position = static_cast<int32_t>(place);
    if (!Z48_LOG_UNLESS(from.Ok(), "Points reading for street offset %d failed!", position)) return false;
    const bool reversed = record.traits & TRouteRecord::IsReversed;
    if (!Z48_LOG_UNLESS(!reversed || chain.hasFollowers,
                        "Strange link for offset %d. Points are inverted and no slave links exist", position)) {
        return false;
    }
    if (!Z48_LOG_UNLESS(chain.name == TChainData::kNone || chain.name <= kMostNameOffset,
                        "LoadDetailedLevelStreets - string offset(%i) > 0x00FFFFFF !", chain.name)) {
        return false;
    }
    // The next chain uses m_line again, so the points move to the store. A line without points
    // ends here too, since Take(0) gives an empty span.
    const std::span<vec2i> points = m_points->Take(m_line.size());
    if (!Z48_LOG_UNLESS(!points.empty(), "ProcessStreetPoints: Memory allocation failed!")) return false;
    std::transform(m_line.begin(), m_line.end(), points.begin(),
                   [](const vec2i& point) { return vec2i(point.x, -point.y); });
    // Set before the first link gets its points: even if they are refused, followers can still be
    // cut from the line.
    m_chain = {points, chain.ownPoints, place};
    m_chain.adminArea = GetPosition(m_tile.names.administrative, chain.adminArea);
    // Only a chain with a name gets a country; the others keep 0.
    if (chain.name != TChainData::kNone) {
        m_chain.name = GetPosition(m_tile.names.strings, chain.name);
        m_chain.country = GetCountry(m_chain.adminArea);
    }
    return SetPoints(link, points.first(chain.ownPoints), reversed);
}

bool CDetailedRoads::FollowChain(z48PByteCursor& from, size_t place, const TRouteRecord& record, CLink& link) {
    TChainPart part;
    // Read before any check, so that the cursor gets past the part even when it is refused.
    const size_t distance = ReadChainPart(from, m_map.GetRoadCodes(), part);
    // The distance leads back to the record that began the chain: for a beginning at 400, a
    // follower at 460 must say 60.
    if (m_chain.points.empty() || m_chain.begin + distance != place) {
        Z48_LOG(Error, "Invalid slave road record:Tile %d Pos = %d - could not find master", m_tile.header.id.GetWord(),
                m_linksRead);
        return false;
    }
    // A part may begin at the last point of the first link, but not before it. With 5 own points
    // out of 12, first is at least 4, and count is then at most 8.
    if (part.first + 1 < m_chain.ownPoints || part.first + part.count > m_chain.points.size()) {
        Z48_LOG(Error, "Points reading for street offset %d failed!", static_cast<int32_t>(place));
        return false;
    }
    return SetPoints(link, m_chain.points.subspan(part.first, part.count), record.traits & TRouteRecord::IsReversed);
}

bool CDetailedRoads::SetPoints(CLink& link, std::span<const vec2i> points, bool reversed) {
    // Sound links share no more than their ends. Others could make a small tile very large.
    if (points.size() > m_mostPoints) return false;
    // Shared points are charged to each link that has them: 100 bytes allow 400 points in all,
    // however the parts overlap.
    m_mostPoints -= points.size();
    if (reversed) {
        // Turned in a copy, because other links of the chain take their parts from the same line.
        const std::span<vec2i> turned = m_points->Take(points.size());
        if (!Z48_LOG_UNLESS(!turned.empty(), "Memory allocation failed!")) return false;
        std::reverse_copy(points.begin(), points.end(), turned.begin());
        points = turned;
    }
    link.SetPoints(points);
    link.name = m_chain.name;
    link.adminArea = m_chain.adminArea;
    link.country = m_chain.country;
    return true;
}

uint8_t CDetailedRoads::GetCountry(uint32_t adminArea) {
    // Only the last answer is remembered, so a run of chains in one area asks the map once. Until
    // a first area is asked for, kNone counts as known, with country 0.
    if (adminArea != m_countryArea) {
        m_countryArea = adminArea;
        m_country = m_map.GetAdminAreaCtry(adminArea, m_tile.names.id);
    }
    return m_country;
}

// The records of the other levels: lines on a raster that gets coarser with each level, and their names.
class CUpperRoads {
public:
    static constexpr const char* kName = "LoadUpperLevelsStreets";
    static constexpr size_t kSmallestRecord = 5;

    // Two levels below give a step of 3, which is a raster of 8 units.
    CUpperRoads(CMapDB& map, const TTileContext& tile)
        : m_tile(tile), m_maxPoints(map.GetMapBaseValues().maxShapePoints), m_step(tile.levelsBelow + 1) {}

    void BeginClass(CPointStore& points) { m_points = &points; }
    // Here each count stands right before the records of its class, so the beginning that Load
    // notes for a class is the place of its count.
    uint32_t ReadCount(z48PByteCursor& from, size_t) { return z48PDecodeCompactInt16(from); }
    bool ReadLink(z48PByteCursor& from, CLink& link);

private:
    std::span<const vec2i> ReadPoints(z48PByteCursor& from, size_t count, const TAxisForm (&form)[2]);

    const TTileContext& m_tile;
    const uint32_t m_maxPoints;
    const uint32_t m_step;  // of the raster: 2 to that power
    CPointStore* m_points = nullptr;
};

bool CUpperRoads::ReadLink(z48PByteCursor& from, CLink& link) {
    enum EFlags : uint8_t { HasName = 1, IsToll = 2, HasMarks = 4, HasLongCount = 8 };
    link.record = GetPosition(m_tile.header.upperRoads, static_cast<uint32_t>(from.Position()));
    const uint8_t flags = from.Read<uint8_t>();
    // The upper half of the byte is the count less 2: 0x31 is a link with a name and 5 points.
    // With HasLongCount another byte follows: 0x38 and 0x10 give 3 * 256 + 16 + 2 = 786.
    size_t count = (flags >> 4) + 2u;
    if (flags & HasLongCount) count = (flags >> 4) * 256u + from.Read<uint8_t>() + 2u;
    // The country stands before the points and the name behind them, so these two reads cannot be
    // joined.
    if (flags & HasName) link.country = from.Read<uint8_t>();
    if (flags & IsToll) link.flags = CLink::SecondOutline;

    bool isSound = count <= m_maxPoints;
    if (isSound) {
        link.SetPoints(ReadPoints(from, count, kAxisForms[(flags & HasMarks) != 0]));
    } else {
        Z48_LOG(Error, "CRoaTileData::load : m_uiNumPoints(%i) > LINK_MAX_SHAPE_POINTS(%i)",
                static_cast<int32_t>(count), static_cast<int32_t>(m_maxPoints));
        // Two numbers a point are passed over, so that only this link is lost and not those behind
        // it.
        for (size_t i = 0; i < 2 * count; ++i) z48PDecodeCompactInt16(from);
    }
    if (flags & HasName) {
        const uint32_t name = DecodeCompactInt(from);
        isSound &= Z48_LOG_UNLESS(name <= kMostNameOffset, "LoadUpperLevelsStreets - string offset(%i) > 0x00FFFFFF",
                                  static_cast<int32_t>(name));
        link.name = GetPosition(m_tile.names.strings, name);
    }
    return isSound && from.Ok();
}

std::span<const vec2i> CUpperRoads::ReadPoints(z48PByteCursor& from, size_t count, const TAxisForm (&form)[2]) {
    // Each point takes two bytes at least. This is tested before memory is taken, so a count that
    // the section cannot hold costs none.
    const std::span<vec2i> points = from.Fits(count, 2) ? m_points->Take(count) : std::span<vec2i>();
    if (points.empty()) {
        if (from.Fits(count, 2)) Z48_LOG(Error, "Memory allocation failed!");
        // The points have not been passed, so the cursor is not where a record begins. Failing it
        // ends the reading of this class.
        from.Fail();
        return {};
    }
    vec2i point = m_tile.rect.GetMinXMaxY();
    // The first point is counted from the corner, with y southward. With firstShift 1 and m_step
    // 3, a value of 5 becomes 5 >> 1 = 2, then 2 << 3 = 16.
    point.x += z48PDecodeCompactInt16(from) >> form[0].firstShift << m_step;
    point.y -= z48PDecodeCompactInt16(from) >> form[1].firstShift << m_step;
    points[0] = point;
    for (vec2i& next : points.subspan(1)) {
        // From here on the values are differences to the point before, and y is added instead of
        // subtracted.
        point.x += form[0].Decode(z48PDecodeCompactInt16(from)) * (1 << m_step);
        point.y += form[1].Decode(z48PDecodeCompactInt16(from)) * (1 << m_step);
        next = point;
    }
    return points;
}

}  // namespace

bool CRoaTileData::LoadDetailedLevelStreets(CMapDB& map, const TTileContext& tile, z48PByteCursor section,
                                            TClasses wanted) {
    if (!tile.names.id.IsValid()) {
        Z48_LOG(Error, "LoadDetailedLevelStreets: Missing parent tile %i!", tile.header.id.GetParent().GetWord());
        return false;
    }
    m_tile = tile.header.id;
    m_stringTile = tile.names.id;
    m_stringBase = tile.names.strings.position;
    // The connections of the links lie behind their records.
    const size_t connections = tile.header.roadInfo >> 7;
    // The connections are cut off, so that no record can run into them. A roadInfo of 4660 means
    // 36 bytes of them; a number above the size of the section leaves nothing to read.
    z48PByteCursor from(section.ReadBytes(section.Remaining() - std::min(connections, section.Remaining())));
    CDetailedRoads reader(map, tile, from);
    return Load(reader, from, wanted);
}

bool CRoaTileData::LoadUpperLevelsStreets(CMapDB& map, const TTileContext& tile, z48PByteCursor section,
                                          TClasses wanted) {
    m_tile = tile.header.id;
    m_stringTile = tile.names.id;
    m_stringBase = tile.names.strings.position;
    CUpperRoads reader(map, tile);
    return Load(reader, section, wanted);
}

template <class Reader>
bool CRoaTileData::Load(Reader& reader, z48PByteCursor from, TClasses wanted) {
    const size_t size = from.Position() + from.Remaining();
    if (m_classesRead == 0) m_begins[0] = from.Position();
    for (size_t i = 0; i < kClasses; ++i) {
        const TClasses missing = wanted & ~m_loaded;
        // Nothing is wanted from here on, so the rest stays unread and its beginnings stay
        // unknown.
        if ((missing >> i).none()) break;
        // A class that is not wanted is read nevertheless when it is not known yet where the next one begins.
        if (i < m_classesRead && !missing[i]) continue;
        // This place is known: i is never above m_classesRead, because each class that is passed
        // for the first time sets the beginning of the next.
        from.Seek(m_begins[i]);
        const uint32_t count = reader.ReadCount(from, i);
        // Takes the points of a class that is only read to find its end; they are freed with this
        // turn of the loop.
        CPointStore dropped;
        reader.BeginClass(missing[i] ? m_points : dropped);
        z48std::vector<CLink>& links = m_links[i];
        links.clear();  // what an attempt without memory has left
        const bool fits = from.Fits(count, Reader::kSmallestRecord);
        if (fits && !Z48_LOG_UNLESS(z48std::TryResize(links, missing[i] ? count : 1), "Memory allocation failed!"))
            return false;

        size_t kept = 0;
        // Runs on every way out from here, so that a failed reading leaves just the sound links
        // and no spare ones.
        const z48PScopeExit trimmed([&] { links.resize(kept); });
        size_t record = from.Position();
        for (uint32_t left = fits ? count : 0; left > 0 && from.Ok(); --left) {
            record = from.Position();
            if (reader.ReadLink(from, links[kept]) && missing[i]) {
                ++kept;
            } else {
                // The next record is read into the same place and must not inherit a name or
                // flags.
                links[kept] = CLink();
            }
        }
        // The class is not marked as loaded, so a later call reads it again from its known
        // beginning.
        if (!fits || !from.Ok()) {
            if (!missing[i]) Z48_LOG(Error, "ProcessUpperLevelFake failed!");
            Z48_LOG(Error, "CRoaTileData::%s - invalid parsing ( pBufPos - pData )(%i) > (int32)uiDataSize(%i)",
                    Reader::kName, static_cast<int32_t>(record), static_cast<int32_t>(size));
            return false;
        }
        // An empty class is complete even when nobody wanted it.
        if (missing[i] || count == 0) m_loaded.set(i);
        if (i == m_classesRead) m_begins[++m_classesRead] = from.Position();
    }
    return true;
}

void CRoaTileData::Culling(const IMapView& view, bool tileInView, ETileRelation relation, TVisibleLinks& visible) {
    for (size_t roadClass = 0; roadClass < kClasses; ++roadClass) {
        const bool isClassVisible = view.IsRoadClassVisible(roadClass);
        for (CLink& link : m_links[roadClass]) {
            // Cleared for hidden classes too, or links would keep the mark from when their class
            // was last shown.
            link.flags &= static_cast<uint8_t>(~CLink::Visible);
            if (!isClassVisible || !link.Culling(view, roadClass, tileInView, relation)) continue;
            // The entries point into m_links, so they hold only until a load fills this class
            // again.
            visible.all[roadClass].push_back({&link, this});
            if (link.flags & CLink::Tunnel) visible.tunnels[roadClass].push_back({&link, this});
        }
    }
}

void CRoaTileData::ReleaseRoadClassObjects() {
    for (z48std::vector<CLink>& links : m_links) {
        for (CLink& link : links) link.ReleaseValidNames();
    }
}
