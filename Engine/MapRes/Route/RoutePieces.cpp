/*
 * Keeps the stretch of the route from the vehicle's link to a distance ahead as a row of pieces,
 * and finds places and slow roads along it. Link indices fall toward the destination, so each
 * piece added has the index below the one before it. Update has to follow the vehicle, because the
 * searches count their metres from the pieces and from m_metresBehind that it leaves.
 */
#include "Engine/MapRes/Route/RoutePieces.h"

#include <algorithm>
#include <utility>

#include "Engine/MapRes/Link.h"
#include "Platform/Geometry/Polyline2D.h"

void CRoutePieces::Update(uint32_t currentLink, const vec2i& vehicle, int32_t lookAhead) {
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    if (currentLink >= links.size()) return;
    // Drops the pieces that have been passed. If none belongs to the current link, for instance
    // after a jump, all go and the row starts anew.
    m_pieces.erase(m_pieces.begin(), std::ranges::find(m_pieces, currentLink, &TRoutePiece::link));
    for (TRoutePiece& piece : m_pieces) {
        if (piece.isPending && m_route.IsTileThere(piece.link)) Load(piece);
    }
    if (m_pieces.empty()) Append(currentLink);
    // Measured after the loading above, since a piece that has just received its road has another
    // shape.
    m_metresBehind = FindFoot(m_pieces.front(), vehicle).metres;
    m_pieces.front().length = z48Saturate<int32_t>(links[currentLink].linkLength - m_metresBehind);

    int64_t metres = 0;
    for (const TRoutePiece& piece : m_pieces) metres += piece.length;
    // With 1000 to look ahead, 300 left on the first link and 500 and 400 on the next two, the sum
    // goes from 300 to 800 to 1200 and stops. Link 0 is the last of the route.
    while (metres < lookAhead && m_pieces.back().link > 0) {
        Append(m_pieces.back().link - 1);
        metres += m_pieces.back().length;
    }
}

void CRoutePieces::Append(uint32_t link) {
    TRoutePiece piece;
    piece.link = link;
    piece.length = m_route.GetPathLinks()[link].linkLength;
    Load(piece);
    m_pieces.push_back(std::move(piece));
}

void CRoutePieces::Load(TRoutePiece& piece) {
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    const std::optional<TRouteLinkPoints> road = m_route.GetRouteLinkPoints(piece.link);
    // Empty points mean a tile that may still arrive, so Update tries again; no result at all is
    // final, and the straight line stays.
    piece.isPending = road && road->points.empty();
    if (!road || piece.isPending) {
        piece.points.assign({links[piece.link].firstPoint, links[piece.link > 0 ? piece.link - 1 : 0].firstPoint});
        return;
    }
    piece.points.assign(road->points.begin(), road->points.end());
    // Pieces run in the direction of travel, on which the directions and metres of FindFoot
    // depend.
    if (links[piece.link].IsAgainstLink()) std::ranges::reverse(piece.points);
}

// The points tell the share, the map tells how long the link is.
CRoutePieces::TFoot CRoutePieces::FindFoot(const TRoutePiece& piece, const vec2i& place) const {
    const auto measure = [&](const vec2i& from, const vec2i& to) {
        return vec2d((to.x - from.x) * m_route.GetLongitudeScale(), to.y - from.y).GetLength();
    };
    size_t segment = 0;
    TFoot foot;
    foot.point = z48PGeometry2D::GetNearestPointOnPolyline<int32_t>(piece.points, place, &segment);
    if (segment + 1 < piece.points.size()) foot.direction = piece.points[segment + 1] - piece.points[segment];
    double before = 0, whole = 0;
    for (size_t i = 0; i + 1 < piece.points.size(); ++i) {
        if (i == segment) before = whole + measure(piece.points[i], foot.point);
        whole += measure(piece.points[i], piece.points[i + 1]);
    }
    // A foot 20 along a line of 50 lies 80 metres into a link of 200. Rounding of the foot can
    // bring the share above 1, hence the bound.
    if (whole > 0) foot.metres = m_route.GetPathLinks()[piece.link].linkLength * std::min(before / whole, 1.0);
    return foot;
}

// The place belongs to the nearest part of the route. Once that has been passed, it is ahead again only where the route
// leads back to it.
std::optional<TPlaceAhead> CRoutePieces::Find(const vec2i& place, int32_t tolerance) const {
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    std::optional<TPlaceAhead> found;
    // A tolerance of 10 accepts distances up to 9. The value shrinks with each better piece, and
    // the box test with it.
    int32_t nearest = tolerance - 1;
    double metresBefore = -m_metresBehind;  // to the start of the link
    for (const TRoutePiece& piece : m_pieces) {
        if (piece.link >= links.size()) continue;
        // The sum has to advance for pieces that are skipped below, too.
        const double metresToLink = std::exchange(metresBefore, metresBefore + links[piece.link].linkLength);
        if (!links[piece.link].box.Contains(place, nearest + 1)) continue;
        const TFoot foot = FindFoot(piece, place);
        const int32_t distance = foot.point.GetDistance(place);
        // Of equally near pieces the first one ahead stays, but one ahead may replace one that has
        // been passed.
        if (distance > nearest || (distance == nearest && found)) continue;
        nearest = distance;
        const double metres = metresToLink + foot.metres;
        // A passed place gives no result but still counts as the nearest, so that a piece farther
        // away can't claim it.
        found = metres > 0 ? std::optional(TPlaceAhead{z48Saturate<int32_t>(metres), foot.direction}) : std::nullopt;
    }
    return found;
}

// It has to begin on one of the pieces. Messages leave out short links at junctions: a gap belongs to the road, also
// when the vehicle is in it.
std::optional<int32_t> CRoutePieces::FindSlowRoad(std::span<const TTmcLink> roads) const {
    constexpr double kLongestGap = 500;  // metres
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    if (m_pieces.empty() || m_pieces.front().link >= links.size()) return std::nullopt;
    const auto isOnRoad = [&](const TLinkPathData& link) {
        return std::ranges::find(roads, link.link, &TTmcLink::link) != roads.end();
    };
    double behind = m_metresBehind;
    // Looks back toward the start: if the road appears before the gap behind the vehicle exceeds
    // the limit, the vehicle is on it already and nothing lies ahead.
    for (size_t i = m_pieces.front().link; i < links.size(); ++i) {
        if (isOnRoad(links[i])) return std::nullopt;
        if (behind > kLongestGap) break;
        if (i + 1 < links.size()) behind += links[i + 1].linkLength;
    }

    std::optional<double> begin;
    // With 120 metres of a 300 metre link behind the vehicle, the next link begins at 180.
    double metres = -m_metresBehind, end = 0;
    for (uint32_t i = m_pieces.front().link + 1; i-- > 0;) {
        const TLinkPathData& link = links[i];
        const double metresToLink = std::exchange(metres, metres + link.linkLength);
        if (isOnRoad(link)) {
            if (!begin) begin = metresToLink;
            end = metres;
        } else if (begin ? metres - end > kLongestGap : i <= m_pieces.back().link) {
            break;
        }
    }
    return begin ? std::optional(z48Saturate<int32_t>(*begin)) : std::nullopt;
}

recti CRoutePieces::GetCorridor(z48std::vector<vec2i>& outline) {
    constexpr float kHalfWidth = 100;
    m_line.clear();
    for (const TRoutePiece& piece : m_pieces) {
        // A piece starts where the one before it ends, so the joint would be there twice.
        if (!m_line.empty()) m_line.pop_back();
        m_line.insert(m_line.end(), piece.points.begin(), piece.points.end());
    }
    // Neighbours can still coincide, as in the straight line for link 0, which has the same point
    // at both ends.
    m_line.erase(std::unique(m_line.begin(), m_line.end()), m_line.end());
    CLink::ComputeMrgnPointsDontShift(m_line, kHalfWidth, static_cast<float>(m_route.GetLongitudeScale()), outline);
    recti box;
    box.SetFromPoints(outline);
    return box;
}
