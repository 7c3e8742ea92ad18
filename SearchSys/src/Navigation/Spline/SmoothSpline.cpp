#include "SearchSys/src/Navigation/Spline/SmoothSpline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Platform/Core/Assert.h"
#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"

void CSmoothSpline::BuildInput(std::span<const TRSPPoint> points, const CWGS84Utils& distances) {
    constexpr double kLeastDistance = 0.1;
    m_knots.clear();
    m_originX = points[0].position.x;
    m_xScale = distances.GetLatitudeFactor();
    vec2d last;
    for (uint32_t i = 0; i < points.size(); ++i) {
        const vec2d position(points[i].position);
        TKnot knot{.place = {(position.x - m_originX) * m_xScale, position.y}, .point = i, .nId = points[i].nId};
        if (i > 0) {
            const double distance = distances.GetApproxDistMFromWGS84D(last, position);
            if (!Z48_ASSERT_AS(distance >= kLeastDistance, "0")) continue;
            m_knots.back().length = distance;
            knot.t = m_knots.back().t + distance;
        }
        m_knots.push_back(knot);
        last = position;
    }
}

bool CSmoothSpline::ComputeCoefficients() {
    const auto fit = [this](auto getValue, z48std::vector<CCubicSmoothing::TPiece>& pieces) {
        m_samples.clear();
        for (const TKnot& knot : m_knots) m_samples.push_back({knot.t, getValue(knot), knot.tolerance});
        return m_smoothing.Fit(m_samples, static_cast<double>(m_samples.size()), pieces);
    };
    return fit([](const TKnot& knot) { return knot.place.x; }, m_x) &&
           fit([](const TKnot& knot) { return knot.place.y; }, m_y);
}

bool CSmoothSpline::Refine() {
    constexpr double kMostStraying = 0.5;
    m_refined.clear();
    for (size_t i = 0; i + 1 < m_knots.size(); ++i) {
        const TKnot &a = m_knots[i], &b = m_knots[i + 1];
        m_refined.push_back(a);
        double farthest = 0, farthestAt = a.t;
        for (double t = a.t; t < b.t; t += 1) {
            const double straying = z48PGeometry2D::GetSquaredDistanceToSegment(a.place, b.place, GetPlaneValue(i, t));
            if (straying <= farthest) continue;
            farthest = straying;
            farthestAt = t;
        }
        if (farthest <= kMostStraying * kMostStraying) continue;

        const double part = (farthestAt - a.t) / (b.t - a.t);
        TKnot knot = a;
        knot.t = farthestAt;
        knot.place = a.place + (b.place - a.place) * part;
        knot.tolerance = a.tolerance + (b.tolerance - a.tolerance) * part;
        const bool isApart = knot.place.GetSquaredDistance(a.place) > a.tolerance * a.tolerance &&
                             knot.place.GetSquaredDistance(b.place) > b.tolerance * b.tolerance;
        if (isApart) m_refined.push_back(knot);
    }
    m_refined.push_back(m_knots.back());
    const bool hasGrown = m_refined.size() > m_knots.size();
    m_knots.swap(m_refined);
    return hasGrown;
}

bool CSmoothSpline::ComputeSpline(std::span<const TRSPPoint> points, const CWGS84Utils& distances) {
    constexpr int32_t kMostRounds = 50;
    const std::optional<TAnchor> anchor = GetAnchor();
    m_position.reset();
    m_knots.clear();
    if (points.size() < 2) return false;
    BuildInput(points, distances);
    bool isComputed = HasCurve() && ComputeCoefficients();
    for (int32_t round = 0; isComputed && m_knots.size() > 2 && Refine(); ++round) {
        isComputed = round < kMostRounds && ComputeCoefficients();
    }
    if (!isComputed) {
        m_knots.clear();
        return false;
    }
    RestorePosition(anchor);
    return true;
}

std::optional<CSmoothSpline::TAnchor> CSmoothSpline::GetAnchor() const {
    if (!m_position || !HasCurve()) return std::nullopt;
    const TKnot& knot = m_knots[FindFirstKnot(m_knots[FindPiece(*m_position)].point)];
    return TAnchor{knot.nId, *m_position - knot.t};
}

void CSmoothSpline::RestorePosition(const std::optional<TAnchor>& anchor) {
    if (!anchor) return;
    const auto end = m_knots.end() - 1;  // no road lies behind the last one
    const auto knot = std::find_if(m_knots.begin(), end, [&](const TKnot& other) { return other.nId == anchor->nId; });
    if (knot != end) m_position = std::min(knot->t + anchor->metres, GetLength());
}

size_t CSmoothSpline::FindPiece(double t) const {
    const auto next = std::upper_bound(m_knots.begin() + 1, m_knots.end() - 1, t,
                                       [](double value, const TKnot& knot) { return value < knot.t; });
    return static_cast<size_t>(next - m_knots.begin()) - 1;
}

size_t CSmoothSpline::FindFirstKnot(uint32_t point) const {
    return static_cast<size_t>(std::ranges::lower_bound(m_knots, point, {}, &TKnot::point) - m_knots.begin());
}

std::optional<double> CSmoothSpline::Locate(const TSegmentPlace& place) const {
    if (!HasCurve() || m_knots.back().point <= place.segment || !(place.fraction >= 0 && place.fraction <= 1)) {
        return std::nullopt;
    }
    const TKnot& knot = m_knots[FindFirstKnot(place.segment)];
    if (!Z48_ASSERT_AS(knot.point == place.segment, "0")) return std::nullopt;
    return knot.t + place.fraction * knot.length;
}

bool CSmoothSpline::MatchPointOnSpline(const TSegmentPlace& place) {
    const std::optional<double> t = Locate(place);
    if (t) m_position = t;
    return t.has_value();
}

std::optional<CSmoothSpline::TSegmentPlace> CSmoothSpline::PositionToSegment() const {
    const std::optional<TAnchor> anchor = GetAnchor();
    if (!anchor) return std::nullopt;
    const TKnot& knot = m_knots[FindFirstKnot(m_knots[FindPiece(*m_position)].point)];
    return TSegmentPlace{knot.point, std::min(anchor->metres / knot.length, 1.0)};
}

double CSmoothSpline::GetDistanceTo(const TSegmentPlace& place) const {
    const std::optional<double> t = m_position ? Locate(place) : std::nullopt;
    return t ? *t - *m_position : 0;
}

vec2d CSmoothSpline::GetPlaneValue(size_t piece, double t) const {
    const double h = t - m_knots[piece].t;
    return {m_x[piece].GetValue(h), m_y[piece].GetValue(h)};
}

CSmoothSpline::TPlace CSmoothSpline::Evaluate(double t) const {
    const size_t piece = FindPiece(t);
    const double h = t - m_knots[piece].t;
    const double heading = std::atan2(m_x[piece].GetSlope(h), -m_y[piece].GetSlope(h)) * 180 / std::numbers::pi;
    return {ToMap(GetPlaneValue(piece, t)), heading < 0 ? heading + 360 : heading};
}

std::optional<CSmoothSpline::TPlace> CSmoothSpline::MoveOnSpline(double metres, bool allowOutside) const {
    if (!m_position || !HasCurve()) return std::nullopt;
    const double t = *m_position + metres;
    if (!allowOutside && !(t >= 0 && t <= GetLength())) return std::nullopt;
    return Evaluate(t);
}

std::optional<CSmoothSpline::TPlace> CSmoothSpline::Advance(double metres) {
    const std::optional<TPlace> place = MoveOnSpline(metres, false);
    if (place) *m_position += metres;
    return place;
}

bool CSmoothSpline::ExportSmoothGPSPoints(z48std::vector<vec2d>& points, uint32_t from, uint32_t to,
                                          double limit) const {
    if (!HasCurve()) return false;
    to = std::min(to, m_knots.back().point);
    if (from >= to) return false;
    points.clear();
    const size_t first = FindFirstKnot(from), last = FindFirstKnot(to);
    if (m_knots[first].point != from || m_knots[last].point != to) return false;

    double t = m_knots[first].t, end = m_knots[last].t;
    const bool isCut = limit >= 0 && end - t > limit;
    if (isCut) {
        end = t + limit;
    } else if (limit < 0 && end - t > -limit) {
        t = end + limit;
    }
    for (size_t piece = FindPiece(t); t < end; t += 1) {
        while (piece + 1 < last && t >= m_knots[piece + 1].t) ++piece;
        points.push_back(ToMap(GetPlaneValue(piece, t)));
    }
    if (!isCut) points.push_back(ToMap({m_x[last].c[0], m_y[last].c[0]}));
    return true;
}
