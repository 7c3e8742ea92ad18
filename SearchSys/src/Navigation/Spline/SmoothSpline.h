// The route near the vehicle as a smooth curve, and a position that moves along it.
//
// The curve is told by metres from its beginning, places in map units. The position stays where it is on the road when
// the curve is computed anew, as long as the road is still part of it. Engine thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "Platform/Geometry/Vector2.h"
#include "SearchSys/src/Navigation/Spline/CubicSmoothing.h"

class CWGS84Utils;

// A point of the route. Its id is the same whenever the route is collected anew.
struct TRSPPoint {
    vec2i position;  // map-relative
    int32_t nId = 0;
};

class CSmoothSpline {
public:
    static constexpr uint32_t kLastPoint = UINT32_MAX;

    // A place between two of the points that the curve was computed for.
    struct TSegmentPlace {
        uint32_t segment = 0;  // the index of its first point
        double fraction = 0;
    };
    struct TPlace {
        vec2d point;
        double heading = 0;  // degrees clockwise from north, 0 to 360
    };

    // False, with no curve, when the points allow none.
    bool ComputeSpline(std::span<const TRSPPoint> points, const CWGS84Utils& distances);

    bool HasPosition() const { return m_position.has_value(); }
    void ClearPosition() { m_position.reset(); }
    bool MatchPointOnSpline(const TSegmentPlace& place);
    std::optional<TSegmentPlace> PositionToSegment() const;
    // In metres from the position; 0 when there is none or no such place.
    double GetDistanceTo(const TSegmentPlace& place) const;

    std::optional<TPlace> GetCurrentPoint() const { return MoveOnSpline(0, true); }
    // So many metres from the position. Beyond its ends the curve goes on as it ended, if that is allowed.
    std::optional<TPlace> MoveOnSpline(double metres, bool allowOutside) const;
    // Moves the position as well; not beyond the ends.
    std::optional<TPlace> Advance(double metres);

    // A point for each metre between two of the points. A limit that is less than the length cuts the far end off, a
    // negative one the near end.
    static constexpr double kNoLimit = std::numeric_limits<double>::max();
    bool ExportSmoothGPSPoints(z48std::vector<vec2d>& points, uint32_t from, uint32_t to, double limit) const;

private:
    // Points that lie too close together share one knot. Where the curve would cut a corner, knots are added in
    // between; they belong to the point before them.
    struct TKnot {
        double t = 0;  // metres from the first one, along the straight lines
        vec2d place;   // in the local plane
        double tolerance = 0.5;
        double length = 0;  // up to the next point
        uint32_t point = 0;
        int32_t nId = 0;
    };
    // Somewhere on the road: metres behind a point that is known by its id.
    struct TAnchor {
        int32_t nId = 0;
        double metres = 0;
    };

    void BuildInput(std::span<const TRSPPoint> points, const CWGS84Utils& distances);
    bool ComputeCoefficients();
    // Whether the curve has to be computed again.
    bool Refine();
    std::optional<TAnchor> GetAnchor() const;
    void RestorePosition(const std::optional<TAnchor>& anchor);

    double GetLength() const { return m_knots.back().t; }
    bool HasCurve() const { return m_knots.size() >= 2; }
    size_t FindPiece(double t) const;
    size_t FindFirstKnot(uint32_t point) const;
    std::optional<double> Locate(const TSegmentPlace& place) const;
    vec2d GetPlaneValue(size_t piece, double t) const;
    vec2d ToMap(const vec2d& inPlane) const { return {m_originX + inPlane.x / m_xScale, inPlane.y}; }
    TPlace Evaluate(double t) const;

    // x is counted from the first point and shortened, so that both axes have the same scale.
    double m_originX = 0;
    double m_xScale = 1;
    z48std::vector<TKnot> m_knots;
    z48std::vector<CCubicSmoothing::TPiece> m_x, m_y;
    std::optional<double> m_position;

    // Reused for each curve.
    CCubicSmoothing m_smoothing;
    z48std::vector<CCubicSmoothing::TSample> m_samples;
    z48std::vector<TKnot> m_refined;
};
