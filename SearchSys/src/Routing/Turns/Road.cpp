#include "SearchSys/src/Routing/Turns/Road.h"

#include <algorithm>

#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

// Metres. Map units are about one, so over less than a few a direction means little.
constexpr int32_t kShortestSight = 5;
constexpr int32_t kShortPiece = 20;

}  // namespace

void CRoadShape::Assign(std::span<const vec2i> points, bool reversed) {
    m_points.assign(points.begin(), points.end());
    if (reversed) std::ranges::reverse(m_points);
    m_points.erase(std::unique(m_points.begin(), m_points.end()), m_points.end());
    if (m_points.size() == 1) m_points.push_back(m_points.front());
    m_length = m_distances->GetApproxPathLengthM(m_points);
}

int32_t CRoadShape::GetLastPieceLength() const {
    return m_distances->GetApproxDistM(m_points[m_points.size() - 2], GetLast());
}

vec2i CRoadShape::GetPlace(double metres, bool fromEnd) const {
    const double percent = std::max(std::round(metres / std::max(m_length, 1) * 100), 1.0);
    if (m_points.size() < 3 || percent >= 100) return fromEnd ? GetFirst() : GetLast();
    return CHelperFunctions::GetPointFromPercent(*m_distances, m_points, fromEnd ? 100 - percent : percent);
}

vec2i CRoadShape::GetFarPlaceBeforeEnd() const {
    return GetPlace(GetLastPieceLength() < kShortPiece ? 80 : 30, true);
}

double CRoadShape::GetNearBearing() const {
    const auto isFarEnough = [&](const vec2i& to) {
        return m_distances->GetApproxDistM(GetFirst(), to) >= kShortestSight;
    };
    return GetBearing(GetFirst(), *std::find_if(m_points.begin() + 1, m_points.end() - 1, isFarEnough));
}

double CRoadShape::GetBearingOver(double metres) const {
    const vec2i place = GetPlace(metres, false);
    // A small loop is back where it began.
    return place == GetFirst() ? GetNearBearing() : GetBearing(GetFirst(), place);
}

// A swerve is a short piece that is a little askew to the long one beside it. Short pieces in a row are a curve.
bool CRoadShape::EndsWithSwerve(bool isCarriageway) const {
    const vec2i &end = GetLast(), &corner = m_points.end()[-2], &further = m_points.end()[-3];
    const int32_t piece = m_distances->GetApproxDistM(end, corner),
                  beside = m_distances->GetApproxDistM(corner, further);
    if (piece < kShortestSight) return beside >= kShortestSight;
    return isCarriageway && piece < kShortPiece && beside >= kShortPiece &&
           std::abs(GetTurnAngle(GetBearing(end, corner), GetBearing(corner, further))) < 45;
}

TBearings CRoadShape::GetStart(bool isCarriageway) const {
    const bool swerves = isCarriageway && m_points.size() > 2 &&
                         m_distances->GetApproxDistM(GetFarPlaceBeforeEnd(), GetLast()) < kShortPiece;
    return {GetNearBearing(), swerves ? GetBearing(m_points[1], m_points[2]) : GetBearingOver(60)};
}

TBearings CRoadShape::GetEnd(bool isCarriageway) const {
    const size_t count = m_points.size();
    if (count > 2 && EndsWithSwerve(isCarriageway)) {
        const double before = GetBearing(m_points[count - 3], m_points[count - 2]);
        return {before, before};
    }
    const auto isFarEnough = [&](const vec2i& from) {
        return m_distances->GetApproxDistM(from, GetLast()) >= kShortestSight;
    };
    const double near = GetBearing(*std::find_if(m_points.rbegin() + 1, m_points.rend() - 1, isFarEnough), GetLast());
    const vec2i place = GetFarPlaceBeforeEnd();
    return {near, place == GetLast() ? near : GetBearing(place, GetLast())};
}
