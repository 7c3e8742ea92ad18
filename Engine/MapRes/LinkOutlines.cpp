// The areas as which lines are drawn.
#include <cmath>

#include "Engine/MapRes/Link.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

using TSides = CLineOffsets::TSides;

// A quotient that may be 0 counts as 1.
float Invert(float scale) {
    return scale > 0 ? 1 / scale : 1;
}

// Where the edges lie at a point between two segments, from the point to the edge on the right.
vec2i GetCorner(const vec2i& before, const vec2i& at, const vec2i& behind, float width, float longitudeScale) {
    const auto getWay = [&](const vec2i& from, const vec2i& to) {
        // East-west differences are shrunk to true proportions first, as angles would be wrong
        // otherwise. Two equal points give a null vector instead of a division by 0.
        const vec2d way((to.x - from.x) * static_cast<double>(longitudeScale), to.y - from.y);
        const double length = way.GetLength();
        return length > 0 ? way * (1 / length) : vec2d();
    };
    const vec2d in = getWay(before, at), out = getWay(at, behind);
    constexpr double kStraight = 1e-6;
    // The cross product of two unit vectors: 0 when the line goes straight on, 1 or -1 at a right
    // angle.
    double sine = in.y * out.x - in.x * out.y;
    vec2d offset = vec2d(out.y, -out.x) * width;
    if (std::abs(sine) >= kStraight) {
        // Corners that would reach too far are cut.
        constexpr double kSharp = 0.765366, kLongest = 0.7071059942245483;
        // The sum of both ways is shorter than 0.765366 when the line turns by more than 135
        // degrees. The sine would then go towards 0 and the corner towards infinity; held at
        // 0.7071, it stays below 2.83 widths.
        if ((in + out).GetLength() < kSharp) sine = std::copysign(kLongest, sine);
        // Where the edges of both segments meet. For in (1, 0), out (0, 1) and width 10 the sine
        // is -1 and the offset (10, -10): 10 away from either segment.
        offset = (out - in) * (width / sine);
    }
    // Back from true proportions to map units, so x alone is divided by the scale.
    return {z48Round<int32_t>(offset.x * Invert(longitudeScale)), z48Round<int32_t>(offset.y)};
}

}  // namespace

bool CLink::ComputeMrgnPoints(const CLineOffsets& offsets, CLineOffsets::EWidth width, const TOutlineForm& form,
                              std::span<const vec2i> line, TOutline& outline) {
    outline.clear();
    if (line.size() < 2) return false;
    const bool isStraight = form.detail == ELineDetail::Straight;
    // Far away, lines have no outline.
    if (isStraight && width == CLineOffsets::Second) return true;
    // Decides which side leads in each pair, and whether the line gets a tip at its beginning. A
    // reversed form has a tip at its last point only.
    const bool rightFirst = form.detail == ELineDetail::Full && !form.reversed;
    const auto add = [&](const vec2i& right, const vec2i& left) {
        outline.insert(outline.end(), {rightFirst ? right : left, rightFirst ? left : right});
    };

    const vec2i &first = line.front(), &last = line.back();
    const TSides begin = offsets.GetRoadSidePoints(width, first, isStraight ? last : line[1]);
    if (rightFirst) outline.push_back(begin.end);
    add(begin.right, begin.left);

    // Directions and joins are looked up in the scene's tables. Each segment's direction is
    // carried on to the next point, so it is looked up once.
    uint32_t direction = offsets.GetDirection(line[1] - first);
    for (size_t i = 1; i + 1 < line.size() && !isStraight; ++i) {
        const uint32_t next = offsets.GetDirection(line[i + 1] - line[i]);
        const CLineOffsets::TJoin join = offsets.GetJoinOffset(width, direction, next);
        // The offsets are in fine units, so the point must be too before they are added.
        const vec2i point = line[i] * kFineUnits;
        add(point + join.offset, point - join.offset);
        // Some bends need two pairs; the strip then goes round the corner in two steps.
        if (join.hasSecond) add(point + join.second, point - join.second);
        direction = next;
    }

    // Looking back, left and right have changed places.
    const TSides end =
        offsets.GetRoadSidePoints(width, last, isStraight && !form.reversed ? first : line[line.size() - 2]);
    add(end.left, end.right);
    if (rightFirst || form.reversed) outline.push_back(end.end);
    return true;
}

CLink::TCap CLink::ComputeCapPoints(const vec2i& p0, const vec2i& p1, float width, float longitudeScale) {
    const double wider = Invert(longitudeScale);
    vec2d way((p0.x - p1.x) * static_cast<double>(longitudeScale), p0.y - p1.y);
    // Points out of the line, as long as the width. When both points are the same it stays about
    // null, and all five points of the cap fall on p0.
    if (const double length = way.GetLength(); length > 0.0001) way = way * (width / length);
    const auto at = [&](double x, double y) { return p0 + vec2i(z48Round<int32_t>(x * wider), z48Round<int32_t>(y)); };
    // Sine and cosine of 45 degrees: the corners lie halfway between tip and sides. For p0 (0, 0),
    // p1 (-10, 0) and width 10 the tip is (10, 0), the sides are (0, -10) and (0, 10), the corners
    // (7, -7) and (7, 7).
    constexpr double kDiagonal = 0.70710677;
    return {at(way.x, way.y), at(way.y, -way.x), at(-way.y, way.x),
            at((way.x + way.y) * kDiagonal, (way.y - way.x) * kDiagonal),
            at((way.x - way.y) * kDiagonal, (way.x + way.y) * kDiagonal)};
}

bool CLink::ComputeMrgnPointsDontShift(std::span<const vec2i> line, float width, float longitudeScale,
                                       TOutline& outline) {
    outline.clear();
    if (line.size() < 2) return false;
    const TCap begin = ComputeCapPoints(line[0], line[1], width, longitudeScale);
    const TCap end = ComputeCapPoints(line.back(), line[line.size() - 2], width, longitudeScale);
    const auto getCorner = [&](size_t i) {
        return GetCorner(line[i - 1], line[i], line[i + 1], width, longitudeScale);
    };
    // Each cap looks out of the line, so the second side of the beginning and the first side of
    // the end lie on the same edge, the one to which corners are added. A line of n points gives
    // 11 + 2 * (n - 2) points.
    outline.push_back(begin.secondSide);
    for (size_t i = 1; i + 1 < line.size(); ++i) outline.push_back(line[i] + getCorner(i));
    outline.insert(outline.end(), {end.firstSide, end.firstCorner, end.tip, end.secondCorner, end.secondSide});
    // Back along the other edge. The check above keeps the start from wrapping below 0; with two
    // points the loop does nothing.
    for (size_t i = line.size() - 2; i > 0; --i) outline.push_back(line[i] - getCorner(i));
    outline.insert(outline.end(), {begin.firstSide, begin.firstCorner, begin.tip, begin.secondCorner});
    outline.push_back(outline.front());
    return true;
}

bool CLink::ComputeStrip(std::span<const vec2i> line, float width, float longitudeScale, TOutline& outline) {
    outline.clear();
    if (line.size() < 2) return false;
    const TCap begin = ComputeCapPoints(line[0], line[1], width, longitudeScale);
    const TCap end = ComputeCapPoints(line.back(), line[line.size() - 2], width, longitudeScale);
    // From the tip on in pairs, one point of either edge. The second side comes first here and the
    // first side at the end, because the caps face opposite ways; a swapped pair would twist the
    // strip.
    outline.insert(outline.end(),
                   {begin.tip, begin.secondCorner, begin.firstCorner, begin.secondSide, begin.firstSide});
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const vec2i corner = GetCorner(line[i - 1], line[i], line[i + 1], width, longitudeScale);
        outline.insert(outline.end(), {line[i] + corner, line[i] - corner});
    }
    outline.insert(outline.end(), {end.firstSide, end.secondSide, end.firstCorner, end.secondCorner, end.tip});
    return true;
}
