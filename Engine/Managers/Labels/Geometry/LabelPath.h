// Lines on the screen as texts follow them: a start, and steps that each have a direction and a length.
//
// Places and lengths are pixels with fractions, y growing downward.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

// The pixel that a place lies in. One that falls short of a whole number by a rounding error counts as that number.
inline vec2i ToPixel(const vec2d& place) {
    constexpr double kRoundingError = 1e-6;
    return {z48Saturate<int32_t>(std::floor(place.x + kRoundingError)),
            z48Saturate<int32_t>(std::floor(place.y + kRoundingError))};
}

// The way from one point to another. All of it is zero when they are the same.
struct TSegmentDir {
    vec2d unit;
    double length = 0;

    static TSegmentDir Exact(const vec2d& from, const vec2d& to);
    // The length is a whole number and a few percent off; the direction makes up for that, so the way ends at `to`.
    static TSegmentDir Octagonal(const vec2i& from, const vec2i& to);

    vec2d GetWay() const { return unit * length; }
    // Toward the top of a text that is written in this direction.
    vec2d GetUp() const { return {unit.y, -unit.x}; }
    bool operator==(const TSegmentDir&) const = default;
};

// Of a direction's x: such a line reads as well one way as the other.
inline constexpr double kNearlyVertical = 0.1;
// Whether a text in this direction reads from left to right or, on a line that is nearly vertical, up the screen.
inline bool IsReadable(const vec2d& direction) {
    return std::abs(direction.x) > kNearlyVertical ? direction.x > 0 : direction.y <= 0;
}

struct TSegment {
    vec2d start;
    TSegmentDir dir;

    vec2d GetEnd() const { return start + dir.GetWay(); }
};

class TLabelPath {
public:
    // Without steps. The memory stays.
    void Reset(const vec2d& start);
    // Octagonal steps from point to point.
    void Assign(std::span<const vec2i> polyline);
    // What lies between two distances along another path, as far as that goes.
    void ExtractSubPath(const TLabelPath& path, double from, double to);

    void Append(const TSegmentDir& step);
    // Other steps in place of `count` of them.
    void Replace(size_t first, size_t count, std::span<const TSegmentDir> steps);
    // The same line from its other end.
    void Reverse();
    void MoveBy(const vec2d& way) { m_start += way; }

    const vec2d& GetStart() const { return m_start; }
    std::span<const TSegmentDir> GetSteps() const { return m_steps; }
    double GetLength() const { return m_length; }
    // A distance that is not on the path gives its end.
    vec2i PointAt(double distance) const;
    // The direction from its start to its end, of the length 1.
    vec2d AverageDirection() const;

private:
    vec2d GetEnd() const;

    vec2d m_start;
    z48std::vector<TSegmentDir> m_steps;
    double m_length = 0;
};

// Both measure with octagonal lengths.
double PolylineLength(std::span<const vec2i> polyline);
vec2i PointAtDistance(std::span<const vec2i> polyline, double distance);
