#include "Engine/MapRes/Route/RoutePieces.h"

#include <algorithm>

#include "Engine/MapRes/Link.h"
#include "Platform/Geometry/Polyline2D.h"

void CRoutePieces::Update(uint32_t currentLink, const vec2i& vehicle, int32_t lookAhead) {
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    if (currentLink >= links.size()) return;
    m_pieces.erase(m_pieces.begin(), std::ranges::find(m_pieces, currentLink, &TRoutePiece::link));
    for (TRoutePiece& piece : m_pieces) {
        if (piece.isPending && m_route.IsTileThere(piece.link)) Load(piece);
    }
    if (m_pieces.empty()) Append(currentLink);
    m_metresBehind = GetMetresTo(m_pieces.front(), vehicle);
    m_pieces.front().length = z48Saturate<int32_t>(links[currentLink].linkLength - m_metresBehind);

    int64_t metres = 0;
    for (const TRoutePiece& piece : m_pieces) metres += piece.length;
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
    piece.isPending = road && road->points.empty();
    if (!road || piece.isPending) {
        piece.points.assign({links[piece.link].firstPoint, links[piece.link > 0 ? piece.link - 1 : 0].firstPoint});
        return;
    }
    piece.points.assign(road->points.begin(), road->points.end());
    if (links[piece.link].IsAgainstLink()) std::ranges::reverse(piece.points);
}

// The points tell the share, the map tells how long the link is.
double CRoutePieces::GetMetresTo(const TRoutePiece& piece, const vec2i& place) const {
    const auto measure = [&](const vec2i& from, const vec2i& to) {
        return vec2d((to.x - from.x) * m_route.GetLongitudeScale(), to.y - from.y).GetLength();
    };
    size_t segment = 0;
    const vec2i foot = z48PGeometry2D::GetNearestPointOnPolyline<int32_t>(piece.points, place, &segment);
    double before = 0, whole = 0;
    for (size_t i = 0; i + 1 < piece.points.size(); ++i) {
        if (i == segment) before = whole + measure(piece.points[i], foot);
        whole += measure(piece.points[i], piece.points[i + 1]);
    }
    return whole > 0 ? m_route.GetPathLinks()[piece.link].linkLength * std::min(before / whole, 1.0) : 0;
}

std::optional<int32_t> CRoutePieces::GetDistanceAlongRoute(const vec2i& place, int32_t tolerance) const {
    const std::span<const TLinkPathData> links = m_route.GetPathLinks();
    std::optional<int32_t> metres;
    double metresBefore = 0;
    for (const TRoutePiece& piece : m_pieces) {
        if (piece.link < links.size() && links[piece.link].box.Contains(place, tolerance)) {
            const vec2i foot = z48PGeometry2D::GetNearestPointOnPolyline<int32_t>(piece.points, place);
            if (const int32_t distance = foot.GetDistance(place); distance < tolerance) {
                tolerance = distance;
                const double behind = &piece == &m_pieces.front() ? m_metresBehind : 0;
                metres = z48Saturate<int32_t>(metresBefore + std::max(GetMetresTo(piece, place) - behind, 0.0));
            }
        }
        metresBefore += piece.length;
    }
    return metres;
}

recti CRoutePieces::GetCorridor(z48std::vector<vec2i>& outline) {
    constexpr float kHalfWidth = 100;
    m_line.clear();
    for (const TRoutePiece& piece : m_pieces) {
        if (!m_line.empty()) m_line.pop_back();
        m_line.insert(m_line.end(), piece.points.begin(), piece.points.end());
    }
    m_line.erase(std::unique(m_line.begin(), m_line.end()), m_line.end());
    CLink::ComputeMrgnPointsDontShift(m_line, kHalfWidth, static_cast<float>(m_route.GetLongitudeScale()), outline);
    recti box;
    box.SetFromPoints(outline);
    return box;
}
