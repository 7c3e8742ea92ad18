/*
 * Turns links into one list of points in the order of travel, and finds places in it again.
 * PopulateBuffer adds a link as a street that either joins the last chain or begins another; a
 * repeated link only gets one more entry for the same points. Since links arrive with falling
 * numbers, the streets stay sorted, which the search in FindStreet needs. Lookups answer with
 * indices within a chain, because the spline is computed from one chain at a time.
 */
#include "SearchSys/src/Navigation/Spline/RoutePoints.h"

#include <algorithm>

#include "Platform/Core/Log.h"

namespace {

// The same point has the same id whenever it is collected: the last one of a link is the first one of the next.
int32_t MakePointId(uint32_t pathLink, uint32_t point, uint32_t count) {
    constexpr uint32_t kPerLink = 100000;
    // Link 7 with four points gives 700000, 699999, 699998 and then 600000, with which link 6
    // begins. Link 0 has no next one, so its last point just counts on downwards.
    const bool isNextLink = point + 1 == count && pathLink != 0;
    return static_cast<int32_t>(isNextLink ? kPerLink * (pathLink - 1) : kPerLink * pathLink - point);
}

}  // namespace

void CRoutePoints::Clear() {
    m_points.clear();
    m_streets.clear();
    m_chainStarts.clear();
    m_lastShape = TShape();
}

bool CRoutePoints::CheckDuplicateLink(const TLink& link) {
    if (m_streets.empty() || TShape(link.points) != m_lastShape) return false;
    TGeometryStreet street = m_streets.back();
    if (street.road != link.road || street.isReversed != link.isReversed) return false;
    // The copy takes the new number, so that a link following the repeat can still join the chain.
    street.pathLink = link.pathLink;
    m_streets.push_back(street);
    return true;
}

void CRoutePoints::SkipLink(const TLink& link) {
    // Set first, so that the shapes compare equal in CheckDuplicateLink and only road and
    // direction decide.
    m_lastShape = TShape(link.points);
    CheckDuplicateLink(link);
}

bool CRoutePoints::PopulateBuffer(const TLink& link) {
    if (CheckDuplicateLink(link)) return false;
    m_lastShape = TShape(link.points);

    const auto count = static_cast<uint32_t>(link.points.size());
    const auto getPoint = [&](uint32_t i) { return link.points[link.isReversed ? count - 1 - i : i]; };
    const bool continues =
        !m_streets.empty() && m_streets.back().pathLink == link.pathLink + 1 && m_points.back().position == getPoint(0);
    TGeometryStreet street{.start = static_cast<uint32_t>(m_points.size()),
                           .pathLink = link.pathLink,
                           .road = link.road,
                           .isReversed = link.isReversed};
    if (continues) {
        // The shared point is stored once: after a street of points 0 to 3 the next one starts at
        // 3, and only its second point and those behind it are added.
        --street.start;
        street.chain = m_streets.back().chain;
    } else {
        street.chain = GetChainCount();
        m_chainStarts.push_back(static_cast<uint32_t>(m_streets.size()));
    }
    for (uint32_t i = continues ? 1 : 0; i < count; ++i) {
        m_points.push_back({getPoint(i), MakePointId(link.pathLink, i, count)});
    }
    street.end = static_cast<uint32_t>(m_points.size());
    m_streets.push_back(street);
    return true;
}

std::span<const TRSPPoint> CRoutePoints::GetChainPts(uint32_t chain) const {
    if (chain >= GetChainCount()) return {};
    const uint32_t start = GetChainStart(chain);
    const size_t end = chain + 1 < GetChainCount() ? GetChainStart(chain + 1) : m_points.size();
    return std::span(m_points).subspan(start, end - start);
}

const TGeometryStreet* CRoutePoints::FindStreet(uint32_t pathLink) const {
    const auto street = std::ranges::lower_bound(m_streets, pathLink, std::greater(), &TGeometryStreet::pathLink);
    return street != m_streets.end() && street->pathLink == pathLink ? &*street : nullptr;
}

std::optional<CRoutePoints::TPlace> CRoutePoints::GetChainSegment(const TLinkMapMatchInfo& match) const {
    const TGeometryStreet* const street = FindStreet(match.pathLink);
    if (!street) {
        Z48_LOG(Error, "GetChainSegment() ! mmi.nPathLinkID(%i) not found!", match.pathLink);
        return std::nullopt;
    }
    const uint32_t count = street->end - street->start;
    // A negative number becomes a huge one here and fails the check below.
    const auto segment = static_cast<uint32_t>(match.routeSegment);
    if (segment >= count - 1) {
        Z48_LOG(Error, "GetChainSegment() ! nRouteStreetSegment(%i) >= nStreetPts(%i) not found!", segment, count);
        return std::nullopt;
    }
    // Segments of a reversed street count from the other end: with five points, segment 0 of the
    // link is the last of four, 5 - 2 - 0 = 3.
    return TPlace{street->chain,
                  street->start - GetChainStart(street->chain) + (street->isReversed ? count - 2 - segment : segment)};
}

std::optional<CRoutePoints::TRun> CRoutePoints::GetRun(uint32_t pathLink, uint32_t chain) const {
    const TGeometryStreet* const street = FindStreet(pathLink);
    if (!street || street->chain != chain) return std::nullopt;
    const uint32_t start = GetChainStart(chain);
    return TRun{street->start - start, street->end - 1 - start};
}
