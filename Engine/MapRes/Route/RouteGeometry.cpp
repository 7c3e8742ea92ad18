/*
 * Turns the engine's calculated path into geometry that can be drawn and measured. Create points
 * at the engine's link array and derives box, longitude scale, length and waypoint cuts from it;
 * CopyPathLinks swaps that array for a private copy before a new calculation. Readers go through
 * GetPathLinks, which yields nothing while the engine is writing its own array. Road points are
 * loaded link by link into one shared record, cut at the waypoints and turned into the direction
 * of travel, then joined into a line if asked. Indices fall toward the destination, so loops that
 * follow the journey count down.
 */
#include "Engine/MapRes/Route/RouteGeometry.h"

#include <algorithm>

#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/LongitudeScale.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

namespace {

// Where on its segment of the road a foot really lies.
vec2i GetFineFoot(const TLinkWaypoints::TCut& side, std::span<const vec2i> points) {
    // Both ends and the foot are scaled up before the projection, so its result keeps fractions of
    // a map unit. The segment must have been checked against the points, as CutToUsedLine does.
    const auto segment = static_cast<size_t>(side.segment);
    return z48PGeometry2D::GetNearestPointOnSegment(points[segment] * kFineUnits, points[segment + 1] * kFineUnits,
                                                    side.point * kFineUnits);
}

}  // namespace

CRouteGeometry::CRouteGeometry(const IRouteScene& scene, const CRoutePathAdapter& path, uint32_t mapId)
    : m_scene(scene), m_path(path), m_mapId(mapId) {}

CRouteGeometry::~CRouteGeometry() = default;

// --- The links

void CRouteGeometry::Create() {
    Clear();
    m_links = &m_path.GetPathLinks();
    m_box.Reset();
    for (const TLinkPathData& link : *m_links) m_box.Union(link.box);
    // Whole-number division: a box 1000 wide grows by 100 on each side, one narrower than 10 not
    // at all.
    m_box.Inflate(m_box.GetWidth() / 10, m_box.GetHeight() / 10);

    if (CQTMapMgr* const map = GetMap()) {
        m_longitudeScale = map->GetMeanLatitudeCos(static_cast<float>(m_box.minY), static_cast<float>(m_box.maxY));
        map->SetLongitudeFactor(m_longitudeScale);
    } else {
        m_longitudeScale = ::GetLongitudeScale(std::abs(m_box.GetCenter().y) / kMapUnitsPerDegree);
    }

    const CPathSegmentArray& segments = m_path.GetPathSegments();
    // Link 0 ends the route, so its next turn tells the final segment. It may lie one past the
    // end: with 40 segments, 40 becomes 39. The length is stored because links are dropped later.
    const auto last = m_links->empty() ? segments.size() : static_cast<size_t>(m_links->front().nextTurn);
    m_length = segments.empty() ? 0 : segments[std::min(last, segments.size() - 1)].distanceFromStart;
    BuildLinkWaypointCuts();
}

void CRouteGeometry::Clear() {
    // Box, scale and length keep their last values; links and cuts are gone.
    m_links = nullptr;
    m_copy = {};
    m_cuts.clear();
}

void CRouteGeometry::CopyPathLinks() {
    // Too late once the calculation runs, since the array may be changing. The cuts stay valid, as
    // the copy has the same indices.
    if (!m_links || m_path.IsComputing()) return;
    m_copy = m_path.GetPathLinks();
    m_links = &m_copy;
}

std::span<const TLinkPathData> CRouteGeometry::GetPathLinks() const {
    // The copy stays readable during a calculation. Callers must check an index against the size,
    // which can drop to 0 here.
    if (!m_links || (m_links != &m_copy && m_path.IsComputing())) return {};
    return *m_links;
}

// A leg that stays on one road has two links of it. The first one tells both cuts and the second one none; they change
// places, so that it is the last link of the leg that is drawn.
void CRouteGeometry::BuildLinkWaypointCuts() {
    // Counts down in the order of travel, so the cut of link i + 1 is already stored when link i
    // may need it.
    for (auto i = static_cast<uint32_t>(m_links->size()); i-- > 0;) {
        TLinkWaypoints cut = m_path.GetLinkWaypoints(i);
        if (cut.start.segment == TLinkWaypoints::kNone && cut.end.segment == TLinkWaypoints::kNone) continue;
        for (TLinkWaypoints::TCut* side : {&cut.start, &cut.end}) {
            if (side->IsSet()) side->point = m_path.ToAbsolute(side->point);
        }
        if (cut.start.segment != TLinkWaypoints::kNotApplicable && cut.end.segment != TLinkWaypoints::kNotApplicable) {
            m_cuts[i] = cut;
        } else if (const auto before = m_cuts.find(i + 1); before != m_cuts.end()) {
            // If link 5 holds both cuts and link 4 says not applicable, link 4 now gets both and
            // link 5 the mark, which makes IsLinkCutValid reject it.
            m_cuts[i] = std::exchange(before->second, cut);
        }
    }
}

const TLinkWaypoints* CRouteGeometry::GetLinkWaypointCut(uint32_t link) const {
    const auto at = m_cuts.find(link);
    return at == m_cuts.end() ? nullptr : &at->second;
}

bool CRouteGeometry::IsLinkCutValid(uint32_t link) const {
    const TLinkWaypoints* const cut = GetLinkWaypointCut(link);
    return !cut || cut->IsApplicable();
}

// --- Their points

bool CRouteGeometry::IsTileThere(uint32_t link) const {
    CQTMapMgr* const map = GetMap();
    return map && link < GetPathLinks().size() && map->GetTile(GetPathLinks()[link].link.tile).HasData();
}

std::optional<TRouteLinkPoints> CRouteGeometry::LoadRouteLink_Offbrd(const TLinkPathData& link) {
    CQTMapMgr* const map = GetMap();
    if (!map || !map->GetTile(link.link.tile).HasData()) return TRouteLinkPoints();
    if (!m_file) m_file.reset(new C3DFile(m_mapId));
    // The map for this id may have been replaced since the last call, so the file is bound again
    // when its reader differs.
    if (m_file->GetReader() != map) m_file->Init(map, nullptr);

    const IReader::TReadMapError error = m_file->ReadLinkDraw(link.link, kRLT_POINTS, m_record);
    // Treated like a missing tile: success without points, unlike a damaged record, which gives no
    // result at all.
    if (error == IReader::NotThere) return TRouteLinkPoints();
    if (error != IReader::Success) {
        Z48_LOG(Error, "ReadLinkRouteData: failed to read record from offset(%i)", link.link.record);
        return std::nullopt;
    }
    // Converted in place, as the returned span looks into m_record; the next load overwrites it.
    for (vec2i& point : m_record.points) point = m_file->ToAbsolute(point);
    return TRouteLinkPoints{m_record.points, (m_record.traits & TRoadTraits::NoThroughTraffic) != 0};
}

std::optional<TRouteLinkPoints> CRouteGeometry::GetRouteLinkPoints(uint32_t link) {
    const std::span<const TLinkPathData> links = GetPathLinks();
    if (!Z48_ASSERT_AS(link < links.size(), "iRouteLinkID < (int32)pPathLink->size()")) {
        Z48_LOG(Error, "Invalid path segment index = %d should be smaller than %d", link,
                static_cast<int32_t>(links.size()));
        return std::nullopt;
    }
    const std::optional<TRouteLinkPoints> points = LoadRouteLink_Offbrd(links[link]);
    Z48_LOG_UNLESS(points, "loading of the route points %d failed!", link);
    return points;
}

bool CRouteGeometry::CutToUsedLine(uint32_t link, std::span<const vec2i> points, TUsedLine& line) const {
    const TLinkWaypoints* const found = GetLinkWaypointCut(link);
    const auto [start, end] = found ? *found : TLinkWaypoints();
    const auto segments = static_cast<int32_t>(points.size()) - 1;
    const int32_t first = start.IsSet() ? start.segment : 0, last = end.IsSet() ? end.segment : segments - 1;
    // Also turns away roads with fewer than two points: with one point there are 0 segments, and
    // last becomes -1, below first.
    if (first < 0 || last < first || last >= segments) return false;

    z48std::vector<vec2i>& kept = line.points;
    // Segments 2 to 4 need points 2 to 5, hence the end at last + 2.
    kept.assign(points.begin() + first, points.begin() + last + 2);
    line.firstSegment = first;
    line.entry = line.exit = std::nullopt;
    // A foot on the next corner would leave a first piece of no length, so that piece goes and the
    // segment number moves on. Two points must remain. No fine foot is needed, as the corner lies
    // on the road.
    if (start.IsSet() && start.point == kept[1] && kept.size() > 2) {
        kept.erase(kept.begin());
        ++line.firstSegment;
    } else if (start.IsSet()) {
        kept.front() = start.point;
        line.entry = GetFineFoot(start, points);
    }
    if (end.IsSet() && end.point == kept[kept.size() - 2] && kept.size() > 2) {
        kept.pop_back();
    } else if (end.IsSet()) {
        kept.back() = end.point;
        line.exit = GetFineFoot(end, points);
    }
    // Comes last because cuts and segments count in the order of the road. The number of the first
    // segment isn't touched.
    if (GetPathLinks()[link].IsAgainstLink()) {
        std::ranges::reverse(kept);
        std::swap(line.entry, line.exit);
    }
    return true;
}

void CRouteGeometry::MakeStraightLine(uint32_t link, TUsedLine& line) const {
    const std::span<const TLinkPathData> links = GetPathLinks();
    const TLinkWaypoints* const found = GetLinkWaypointCut(link);
    auto [entry, exit] = found ? *found : TLinkWaypoints();
    if (links[link].IsAgainstLink()) std::swap(entry, exit);
    // A link ends where the next one toward the destination, link - 1, begins. Link 0 has none, so
    // without an exit it shrinks to its own first point.
    line.points.assign({entry.IsSet() ? entry.point : links[link].firstPoint,
                        exit.IsSet() ? exit.point : links[link > 0 ? link - 1 : 0].firstPoint});
    line.firstSegment = 0;
    line.entry = line.exit = std::nullopt;
}

void CRouteGeometry::GetRoutePoints(z48std::vector<vec2i>& points, uint32_t from, uint32_t to) {
    Z48_LOG_UNLESS(GetMap(), "Error getting the map manager for the route map %d", m_mapId);
    points.clear();
    TUsedLine line;
    // The signed counter can reach -1 and end the loop when `from` is 0; an unsigned one would
    // wrap.
    for (int64_t link = std::min<size_t>(to, GetPathLinks().size()); link >= from; --link) {
        AppendRoutePoints(static_cast<uint32_t>(link), line, points);
    }
}

void CRouteGeometry::AppendRoutePoints(uint32_t link, TUsedLine& line, z48std::vector<vec2i>& points) {
    const std::optional<TRouteLinkPoints> road = GetRouteLinkPoints(link);
    // A tile that hasn't arrived leaves a gap in the line as well, not just a damaged record.
    if (!Z48_LOG_UNLESS(road && !road->points.empty(), "Could not read link points for index %d", link)) return;
    if (!IsLinkCutValid(link)) return;
    const TLinkWaypoints* const cut = GetLinkWaypointCut(link);
    const bool hasWaypoint = GetPathLinks()[link].waypoint != TWaypointMatchData::kNoNumber;
    if ((hasWaypoint && !cut) || !CutToUsedLine(link, road->points, line)) {
        Z48_LOG(Error, "Error fetching waypoint details when processing link %d", link);
        return;
    }
    // The first point of a link is the last one of the link before it.
    const bool beginsLeg = link + 1 == GetPathLinks().size() || (cut && cut->start.IsSet() && cut->end.IsSet());
    // After a link that ended at A, the points A, B, C add just B and C. Where a leg begins, A is
    // kept.
    for (const vec2i& point : std::span(line.points).subspan(beginsLeg ? 0 : 1)) {
        if (points.empty() || points.back() != point) points.push_back(point);
    }
}

// --- Their tiles

bool CRouteGeometry::PreloadRouteTiles() const {
    constexpr int64_t kMostMetres = 3000;
    CQTMapMgr* const map = GetMap();
    const std::span<const TLinkPathData> links = GetPathLinks();
    if (!map || !m_scene.IsOnline() || links.empty()) return false;

    z48std::vector<TTileId> missing;
    // True also for a tile that is already listed, so the answer tells whether it is missing, not
    // whether it was added.
    const auto addIfMissing = [&](TTileId tile) {
        if (!tile.IsValid() || map->GetTile(tile).state != CQTMapLoader::ETileState::NotArrived) return false;
        if (std::ranges::find(missing, tile) == missing.end()) missing.push_back(tile);
        return true;
    };
    const auto add = [&](TTileId tile) {
        if (addIfMissing(tile) && tile.GetLevel() > 0) addIfMissing(tile.GetParent());
    };
    int64_t metres = 0;
    // Starts at the vehicle's end. The sum is tested before a link is added: with 1200, 1500 and
    // 900 metres the third still counts, as 2700 is within 3000.
    for (auto link = links.rbegin(); link != links.rend() && metres <= kMostMetres; ++link) {
        add(link->link.tile);
        metres += link->distance;
    }
    // Waypoints are asked for at any distance, but are read from the engine, so not while it
    // calculates.
    if (!m_path.IsComputing()) {
        const IWaypointsEng& waypoints = m_path.GetWaypoints();
        for (int32_t i = 0; i < waypoints.GetCount(); ++i) add(waypoints.GetWaypoint(i)->match.link.tile);
    }
    map->RequestTiles(missing);
    // Means that the server could be asked, even if nothing was missing.
    return true;
}
