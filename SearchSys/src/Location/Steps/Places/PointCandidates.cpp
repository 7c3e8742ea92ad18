#include "SearchSys/src/Location/Steps/Places/PointCandidates.h"

#include <algorithm>
#include <tuple>

#include "Platform/Core/Log.h"
#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Location/Steps/StepDistance.h"

namespace {

constexpr int32_t kMetresOfARound = 1000;
constexpr int64_t kRounds = 29;
constexpr size_t kMostPointCandidates = 20000;

void LogUnreadTile(TTileId tile) {
    Z48_LOG(Error, "StepSearchByPoint : Tile at offset %i could not be read! ", tile.GetWord());
}

}  // namespace

TLinkFoot FindFootOnLink(const C3DFile& map, std::span<const vec2i> points, const vec2i& place) {
    TLinkFoot nearest;
    for (uint32_t i = 0; i + 1 < points.size(); ++i) {
        const vec2d from(map.ToAbsolute(points[i])), to(map.ToAbsolute(points[i + 1]));
        const vec2d exact = z48PGeometry2D::GetNearestPointOnSegment(from, to, vec2d(place));
        const vec2i foot(z48Round<int32_t>(exact.x), z48Round<int32_t>(exact.y));
        const int32_t distance = GetUnitsBetween(foot, place);
        if (distance < nearest.distance) nearest = {foot, distance, i};
    }
    return nearest;
}

bool CPointCandidates::Collect() {
    const TSearchInput& input = m_context.input;
    m_wantsStreets =
        m_query.mode == TPointQuery::EMode::Completion || !(input.WantsPois() || input.Has(TSearchInput::Postcodes));
    const int32_t step = m_context.FromMetres(kMetresOfARound);
    for (int64_t round = 1; round <= kRounds; ++round) {
        if (!SearchSquare(round * step)) return false;
        // No street of a later square is within reach; a node is wanted only to tell the area.
        if (!m_query.IsListing() && m_query.reach < step) {
            if (m_nearestNode || !m_list.empty() || m_query.mode == TPointQuery::EMode::Completion) break;
            m_wantsStreets = false;
        }
        if (m_isFull || HasEnough()) break;
    }
    CompactPointCandidates();
    return true;
}

bool CPointCandidates::SearchSquare(int64_t reach) {
    C3DFile& map = m_context.map;
    if (!m_rings.Grow(GetSquareAround(m_query.place, reach))) {
        Z48_LOG(Error, "StepSearchByPoint : Error by collecting visible tiles!");
        return false;
    }
    m_tiles.assign(m_rings.GetTiles().begin(), m_rings.GetTiles().end());
    map.SortTilesByDistance(map.ToMapRelative(m_query.place), m_tiles);
    for (m_tile = 0; m_tile < m_tiles.size() && !m_isFull; ++m_tile) {
        if (!m_context.GoesOn() || (m_wantsStreets && !SearchStreets(m_tiles[m_tile]))) return false;
        const bool wantsNodes = m_query.IsListing() ? !m_wantsStreets : !m_nearestNode;
        if (wantsNodes && !m_isFull && !SearchNodes(m_tiles[m_tile])) return false;
    }
    return true;
}

bool CPointCandidates::SearchStreets(TTileId tile) {
    C3DFile::CLinkWalk links(m_context.map, "StepSearchByPoint()",
                             kRLT_POINTS | kRLT_MASTERDATA | kRLT_ADDRESS | kRLT_NAMEFIELDS);
    if (links.Open(tile) == IReader::Failure) {
        LogUnreadTile(tile);
        return false;
    }
    while (links.Next()) {
        if (links.Get().namePosition != TTileSection::kNone) TakeStreet(links.Get(), links.GetNameTile());
    }
    return !links.IsBroken();
}

void CPointCandidates::TakeStreet(TLinkAllData& link, TTileId gridTile) {
    const TLinkFoot foot = FindFootOnLink(m_context.map, link.points, m_query.place);
    if (foot.distance == INT32_MAX || (!m_query.IsListing() && foot.distance > m_query.reach)) return;
    const TPointCandidate street{.distance = foot.distance,
                                 .foot = foot.place,
                                 .gridTile = gridTile,
                                 .name = link.namePosition,
                                 .area = link.adminPosition,
                                 .link = !m_query.IsListing() && link.hasHouses ? link.link : TLinkRef(),
                                 .segment = foot.segment};
    // The links of a street mostly follow each other.
    TPointCandidate* const last = m_list.empty() ? nullptr : &m_list.back();
    if (!last || !last->IsStreet() || last->gridTile != gridTile || last->name != street.name ||
        last->area != street.area) {
        return Add(street);
    }
    if (street.distance < last->distance) *last = street;
}

bool CPointCandidates::SearchNodes(TTileId tile) {
    C3DFile::CNodeWalk nodes(m_context.map, "StepSearchByPoint");
    if (nodes.Open(tile) == IReader::Failure) {
        LogUnreadTile(tile);
        return false;
    }
    while (nodes.Next(LocationKind::kSimplePoi)) {
        const TNodeAllData& node = nodes.Get();
        if (!IsListed(node)) continue;
        const vec2i place = m_context.map.ToAbsolute(node.position);
        const TPointCandidate candidate{.kind = node.type,
                                        .category = node.category,
                                        .subCategory = node.subCategory,
                                        .distance = GetUnitsBetween(place, m_query.place),
                                        .foot = place,
                                        .gridTile = nodes.GetNameTile(),
                                        .name = node.names[0],
                                        .area = node.adminPosition,
                                        .address = node.names[node.names[2] != TTileSection::kNone ? 2 : 1]};
        if (m_query.IsListing()) {
            Add(candidate);
        } else if (!m_nearestNode || candidate.distance < m_nearestNode->distance) {
            m_nearestNode = candidate;
        }
    }
    return !nodes.IsBroken();
}

bool CPointCandidates::IsListed(const TNodeAllData& node) const {
    const TSearchInput& input = m_context.input;
    if (m_query.mode == TPointQuery::EMode::CurrentArea) return true;
    if (!m_query.IsListing() || !input.WantsPois()) return node.type == LocationKind::kPostcode;
    return LocationKind::IsPoi(node.type) && input.GetPoiFilter().Wants(node.category);
}

// A listing has seen the tiles next to the point, at least.
void CPointCandidates::Add(const TPointCandidate& candidate) {
    constexpr size_t kNearTiles = 4;
    if (m_list.size() >= kMostPointCandidates) {
        CompactPointCandidates();
        m_isFull |= m_list.size() > m_context.input.maxResults && (m_tile > kNearTiles || !m_query.IsListing());
    }
    m_list.push_back(candidate);
}

bool CPointCandidates::HasEnough() {
    constexpr size_t kManyListed = 400, kManyInReach = 10;
    const size_t wanted = m_context.input.maxResults;
    if (m_list.size() < (m_query.IsListing() ? std::max(kManyListed, 2 * wanted) : kManyInReach)) return false;
    CompactPointCandidates();
    return m_list.size() > wanted;
}

// Of the parts of a street that have their name in one tile, the nearest stays.
void CPointCandidates::CompactPointCandidates() {
    const auto getStreet = [](const TPointCandidate& of) { return std::tuple(of.gridTile, of.area, of.name); };
    if (m_query.mode != TPointQuery::EMode::CurrentArea) {
        std::ranges::sort(m_list, {}, [&](const TPointCandidate& of) { return std::pair(getStreet(of), of.distance); });
        const auto isSame = [&](const TPointCandidate& a, const TPointCandidate& b) {
            return a.IsStreet() && b.IsStreet() && getStreet(a) == getStreet(b);
        };
        m_list.erase(std::unique(m_list.begin(), m_list.end(), isSame), m_list.end());
    }
    std::ranges::sort(m_list, {}, [&](const TPointCandidate& of) { return std::pair(of.distance, getStreet(of)); });
    m_list.resize(std::min(m_list.size(), kMostPointCandidates / 2));
}
