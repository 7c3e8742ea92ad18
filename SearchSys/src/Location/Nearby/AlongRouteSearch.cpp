/*
 * Walks the route link by link and gathers the points of interest in a corridor around each link.
 * For each link, SearchLink cuts the line to the part that is travelled, ReadRecords collects and
 * filters the points near it, MergeHeldBack adds those still open from before, and TakeRecords
 * sorts them into found and held back. m_travelled carries the length up to the link in hand, so
 * links must be handled in the order of travel. AddResults finally orders the found points by
 * their place along the route and cuts the list.
 */
#include "SearchSys/src/Location/Nearby/AlongRouteSearch.h"

#include <algorithm>
#include <tuple>

#include "Platform/Core/Log.h"
#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Location/Nearby/NearestTiles.h"

void CAlongRouteSearch::SearchPOIAlongRoute() {
    CSearchResults& results = m_context.results;
    if (!Search()) {
        // A failed search leaves no partial list, but progress and hint are still brought to their
        // final state.
        results.Clear();
        Z48_LOG_UNLESS(m_context.IsInvalidInput(), "SearchPOIAlongRoute(): try-catch: Location searching failed!");
    }
    m_context.status.nResultState = 0;
    m_context.progress.ReportProgress(100);
    m_context.SetHint(results.GetItemCount() > 0);
}

bool CAlongRouteSearch::Search() {
    if (m_route.empty() || m_context.input.maxDistance < 0) return m_context.Fail(TAlgErrors::InvalidSearch);
    m_context.progress.ReportProgress(10);
    for (size_t i = 0; i < m_route.size() && !IsComplete(); ++i) {
        if (!m_context.GoesOn() || !SearchLink(m_route[i])) return false;
        // Progress runs from 10 to 100; after 2 of 4 links it is 55.
        m_context.progress.ReportProgress(static_cast<int32_t>(10 + 90 * (i + 1) / m_route.size()));
    }
    // No further link can come nearer, so the held back points are settled now. The old records
    // are already taken and must not compete again, and -1 equals no place along the route, so
    // everything goes to m_found.
    m_records.clear();
    MergeHeldBack();
    TakeRecords(-1);

    if (m_found.size() >= m_context.input.maxResults && m_context.input.maxResults >= CSearchContext::kTooMany)
        m_context.status.nHint = TAlgErrors::TooManyFound;
    return AddResults();
}

bool CAlongRouteSearch::IsComplete() const {
    // Even when no results are asked for, the walk goes on until a first point is found or the
    // route ends.
    return m_found.size() >= std::max<size_t>(m_context.input.maxResults, 1);
}

bool CAlongRouteSearch::SearchLink(const TLinkAhead& link) {
    const IReader::TReadMapError error = m_context.map.GetLinkDrawPoints(link.link, m_points);
    if (error == IReader::NotThere) {
        // Without points the link can't be searched, but its length still counts, or all later
        // distances would be too short.
        m_travelled += m_context.FromMetres(link.length);
        return true;
    }
    if (error != IReader::Success || !FitLinkPoints(link)) return m_context.Fail(TAlgErrors::SearchFailed);
    if (m_points.size() < 2 || (m_points.size() == 2 && m_points[0] == m_points[1])) return true;

    // What serves a motorway or a main road lies further from it.
    constexpr uint8_t kFirstMinorClass = 2;
    // A limit of 500 becomes 1000 for road classes 0 and 1 and stays 500 from class 2 on. The
    // wider type keeps the doubling from overflowing before the limit is applied.
    const int64_t metres = int64_t{m_context.input.maxDistance} * (link.roadClass < kFirstMinorClass ? 2 : 1);
    const auto corridor = static_cast<int32_t>(std::min<int64_t>(metres, CSearchContext::kMaxPoiDistance));
    if (!ReadRecords(m_context.FromMetres(corridor))) return false;
    MergeHeldBack();
    // ReadRecords needs the length up to the start of the link and TakeRecords that up to its end,
    // so the link is added between them.
    m_travelled += m_lengths.back();
    TakeRecords(m_travelled);
    return true;
}

// Leaves the points that the route runs over, in the order of travel.
bool CAlongRouteSearch::FitLinkPoints(const TLinkAhead& link) {
    const auto segments = static_cast<int32_t>(m_points.size()) - 1;
    const int32_t first = link.start ? link.start->segment : 0, last = link.end ? link.end->segment : segments - 1;
    if (segments < 1) return true;
    // Segments are numbered from 0, so 5 points have the segments 0 to 3.
    if (first < 0 || last >= segments || first > last) return false;
    // Cutting the end first keeps the index valid. With 5 points, a start in segment 1 and an end
    // in segment 2, points 0 to 3 remain, then 1 to 3, and the outer two are replaced by the exact
    // places.
    m_points.resize(last + 2);
    m_points.erase(m_points.begin(), m_points.begin() + first);
    if (link.start) m_points.front() = link.start->place;
    if (link.end) m_points.back() = link.end->place;
    // Segment numbers follow the link's own direction, so the turn has to come last.
    if (link.isAgainstLink) std::ranges::reverse(m_points);
    return true;
}

// Also measures the line.
recti CAlongRouteSearch::GetPolylineRect(int32_t radius) {
    const C3DFile& map = m_context.map;
    const CWGS84Utils& plane = map.GetDistances();
    // One entry for each point, beginning with 0; the last one is the length of the whole line.
    m_lengths = {0};
    for (size_t i = 1; i < m_points.size(); ++i) {
        m_lengths.push_back(m_lengths.back() + z48PGeometry2D::GetDistance(plane.ConvertMapToMeters(m_points[i - 1]),
                                                                           plane.ConvertMapToMeters(m_points[i])));
    }
    recti box;
    box.SetFromPoints(m_points);
    return {map.GetSearchBox(box.GetMin(), radius).GetMin(), map.GetSearchBox(box.GetMax(), radius).GetMax()};
}

bool CAlongRouteSearch::ReadRecords(int32_t radius) {
    C3DFile& map = m_context.map;
    // GetPolylineRect also fills m_lengths, which the line below refers to, so this call must come
    // first.
    if (!m_context.reader.CollectVisibleTiles(map.ToAbsolute(GetPolylineRect(radius)), {.parentLevel = false})) {
        Z48_LOG(Error, "SearchPOIAlongRoute(): GetVisibleTiles() failed!");
        return false;
    }
    const std::span<const TTileId> tiles = m_context.reader.GetVisibleTiles();
    if (tiles.empty()) return m_context.Fail(TAlgErrors::InvalidSearch);

    const vec2i reach = map.GetDistances().ConvertMetersToMap(vec2i(radius, radius));
    const TPoiSearchLinkData line{m_points, m_lengths, radius, std::max(reach.x, reach.y) + 1, m_travelled};
    m_records.clear();
    for (const TTileId tile : tiles) {
        if (!m_context.GoesOn()) return false;
        if (map.GetTilePOIsAlongLink(tile, line, CNearestTiles::kMostRecords, m_records)) continue;
        Z48_LOG(Error, "SearchPOIAlongRoute(): GetTilePOIs(%i) failed", tile.GetWord());
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    // HasWords stands last because it may have to read a text.
    std::erase_if(m_records, [&](const TPoiStructLink& poi) {
        return !LocationKind::IsPoi(poi.type) || !m_wanted.Wants(poi.category) ||
               poi.category == TLocationData::kStreetCategory || !HasWords(poi);
    });
    return true;
}

// Many links come by the same points, and to read a text takes long.
bool CAlongRouteSearch::HasWords(const TPoiStructLink& poi) {
    constexpr size_t kMostKnown = 200'000;  // of a rare name on a long way
    if (m_words.IsEmpty()) return true;
    // Forgetting the answers costs only time, as they are worked out again when needed.
    if (m_haveWords.size() >= kMostKnown) m_haveWords.clear();
    const auto [known, isNew] = m_haveWords.try_emplace({poi.gridTile, poi.nodePosition});
    if (isNew) known->second = m_words.AreAllIn(MakeText(poi));
    return known->second;
}

// Those that this link comes no nearer to join its records.
void CAlongRouteSearch::MergeHeldBack() {
    for (const TPoiStructLink& poi : m_records) {
        const auto held = m_heldBack.find({poi.gridTile, poi.nodePosition});
        // When the distances are equal the record of the new link wins. A point held back at 80 is
        // dropped for one at 60, but kept beside one at 95, and KeepNearest settles the rest.
        if (held != m_heldBack.end() && poi.distance <= held->second.distance) m_heldBack.erase(held);
    }
    for (const auto& [id, poi] : m_heldBack) m_records.push_back(poi);
    m_heldBack.clear();
}

void CAlongRouteSearch::TakeRecords(int32_t endOfLink) {
    for (const TPoiStructLink& poi : m_records) {
        // A place exactly at the end of the link means that the point may lie beyond it. If the
        // link ends at 1200, a record at 1200 waits for the next link and one at 1150 is final for
        // this one.
        if (poi.along == endOfLink) {
            KeepNearest(m_heldBack, poi);
        } else {
            KeepNearest(m_found, poi);
        }
    }
}

void CAlongRouteSearch::KeepNearest(TPois& pois, const TPoiStructLink& poi) {
    const auto [known, isNew] = pois.try_emplace({poi.gridTile, poi.nodePosition}, poi);
    // On equal distances the record that came first stays.
    if (!isNew && poi.distance < known->second.distance) known->second = poi;
}

z48PWString CAlongRouteSearch::MakeText(const TPoiStructLink& poi) {
    z48PWString text(poi.leftSide ? u"<< " : u">> ");
    m_texts.SetPOIStrings(poi, text, poi.gridTile);
    return text;
}

bool CAlongRouteSearch::AddResults() {
    z48std::vector<const TPoiStructLink*> pois;
    for (const auto& [id, poi] : m_found) pois.push_back(&poi);
    std::ranges::sort(pois, {}, [](const TPoiStructLink* poi) {
        // Tile and node settle ties, so the order is the same each time.
        return std::tuple(poi->along, poi->distance, poi->gridTile, poi->nodePosition);
    });
    // A link's records are all taken together, so more than wanted may be there. Cutting after the
    // sort drops those furthest along the route.
    pois.resize(std::min<size_t>(pois.size(), m_context.input.maxResults));
    for (const TPoiStructLink* const poi : pois) {
        TLocationData item = MakeTileResult(m_context.map, *poi);
        item.SetName(MakeText(*poi));
        item.distance = m_context.ToMetres(poi->along);
        if (!m_context.AddItem(item)) return false;
    }
    return true;
}
