/*
 * Builds a triangle strip along both sides of a line. Each point that differs from the one before
 * becomes a corner, shaped by the direction that leads to it and the one that leads away. Angles
 * and offsets are worked out on the ground, where lengths compare, and then scaled back to the
 * map. The two ends use their only direction twice, which makes them square.
 */
#include "Engine/Graphics/ThickLine.h"

#include <cmath>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

vec2d Normalize(const vec2d& v) {
    const double length = v.GetLength();
    return length > 0 ? v * (1 / length) : v;
}

vec2i RoundPoint(const vec2d& v) {
    return {z48Round<int32_t>(v.x), z48Round<int32_t>(v.y)};
}

// Where a part of the line leads: on the map, and on the ground, where a unit has the same length in all directions.
struct TDirection {
    vec2d map, ground;
};

TDirection GetDirection(const vec2i& from, const vec2i& to, double longitudeScale) {
    const vec2d way = vec2d(to) - vec2d(from);
    // With a scale of 0.5, a way of (10, 5) on the map is (10, 10) on the ground, a true diagonal.
    return {Normalize(way), Normalize({way.x, way.y / longitudeScale})};
}

// From the line to its left or right side at a corner, in half widths on the ground.
struct TJoin {
    vec2d offset;
    bool isBevel;
};

TJoin GetJoin(const vec2d& previous, const vec2d& next) {
    constexpr double kReversal = -0.9;
    const double cosine = previous.Dot(next);
    // Beyond a turn of about 154 degrees the two directions nearly cancel out, and their sum gives
    // no usable middle. The offset then stands square to the previous part.
    if (cosine < kReversal) return {{previous.y, -previous.x}, true};

    const vec2d middle = Normalize(previous + next);
    const double reach = std::abs(middle.Dot(previous));
    // The offset is lengthened so that the edges keep their distance from the line: a turn of 60
    // degrees has a reach of 0.866 and a length of 1.155. Below a right angle the length stays
    // under 1.42.
    if (cosine > 0) return {vec2d(middle.y, -middle.x) * (1 / reach), false};
    const double length = reach > 0.4 ? 1.3 : 1;
    return {middle * (previous.Cross(next) > 0 ? -length : length), true};
}

void AppendCorner(const vec2i& place, const TDirection& previous, const TDirection& next, const TThickPen& pen,
                  z48std::vector<vec2i>& outline) {
    const double width = pen.halfWidth;
    const TJoin join = GetJoin(previous.ground, next.ground);
    const vec2i offset = RoundPoint({width * join.offset.x, width * pen.longitudeScale * join.offset.y});
    const vec2i a = place - offset, b = place + offset;
    if (!join.isBevel) {
        outline.insert(outline.end(), {a, b});
        return;
    }
    const double bevel = 0.7 * width;
    vec2i first = RoundPoint(previous.map * bevel), second = RoundPoint(next.map * -bevel);
    if (previous.ground.Cross(next.ground) <= 0) std::swap(first, second);
    outline.insert(outline.end(), {a, b + first, b, a + second, b, a});
}

}  // namespace

void MakeThickOutline(std::span<const vec2i> points, bool fineUnits, const TThickPen& pen,
                      z48std::vector<vec2i>& outline) {
    constexpr float kLeastScale = 1e-5f;  // at the poles
    outline.clear();
    // Written this way round, the test also refuses a scale that is not a number. GetDirection
    // divides by it.
    if (points.empty() || !(pen.longitudeScale >= kLeastScale)) return;

    const auto getNextPlace = [&](size_t i) {
        // Skips repeated points, so that no direction is taken from a way of zero length.
        const vec2i& place = points[i];
        while (i < points.size() && points[i] == place) ++i;
        return i;
    };
    size_t next = getNextPlace(0);
    if (next == points.size()) return;
    TDirection previous = GetDirection(points[0], points[next], pen.longitudeScale);
    for (size_t i = 0; i < points.size(); i = next) {
        next = getNextPlace(i);
        const TDirection direction =
            next < points.size() ? GetDirection(points[i], points[next], pen.longitudeScale) : previous;
        AppendCorner(fineUnits ? points[i] : points[i] * kFineUnits, previous, direction, pen, outline);
        previous = direction;
    }
}
