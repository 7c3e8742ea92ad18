// The part of the map that the camera sees: a convex trapezium on the ground, a little wider than the screen. All
// points are in map units. Its x may lie beyond the date line.
#pragma once

#include <array>
#include <span>

#include "Platform/Geometry/Envelope.h"

class C3DCamera;

// A line on the ground with a direction. What lies on the line is not to its right, and nothing is to the right of a
// line whose ends are the same.
struct TGroundEdge {
    vec2i from;
    vec2i to;

    bool HasOnRight(const vec2i& point) const {
        return (int64_t{to.x} - from.x) * (int64_t{point.y} - from.y) <
               (int64_t{to.y} - from.y) * (int64_t{point.x} - from.x);
    }
    // All of it: even the corner that lies farthest to the left.
    bool HasOnRight(const recti& rect) const {
        return HasOnRight(vec2i(to.y > from.y ? rect.minX : rect.maxX, to.x > from.x ? rect.maxY : rect.minY));
    }
};

class CVisibleArea {
public:
    // As the viewer has them. They run counter-clockwise, so the area lies to the left of its edges.
    enum ECorner : size_t { NearRight, FarRight, FarLeft, NearLeft };

    // For the camera as of its last update. A tilted view is cut off above the row `horizonLimit`, unless that is 0.
    // False when there is no trapezium; GetGroundPointCount tells how many corners there were.
    bool Compute(const C3DCamera& camera, int32_t horizonLimit);
    size_t GetGroundPointCount() const { return m_groundPoints; }
    // False before the first computation, and when the camera sees only the sky: then nothing is visible.
    bool IsValid() const { return m_valid; }

    // Whether rectangles on the other side of the date line count as well.
    void SetWrapping(bool wraps) { m_wraps = wraps; }

    // The corners, and the first one again.
    const std::array<vec2i, 5>& GetTrapezium() const { return m_corners; }
    const recti& GetBox() const { return m_box; }
    // The box of what lies between the poles, and no farther than twice round the world.
    recti GetClippedBox() const;
    // The near edge, a little nearer and three times as long, from right to left.
    TGroundEdge GetNearLine() const;

    // The trapezium, and the ground between it and the camera, where things may stand that rise into the view. Closed.
    std::span<const vec2i> GetActivePolygon() const;
    const recti& GetActiveBox() const { return m_hasApex ? m_apexBox : m_box; }

    bool IsRectVisible(recti rect) const;
    bool IsPointVisible(const vec2i& point) const;
    bool IsRectInside(const recti& rect) const;
    bool IsSegmentVisible(const vec2i& a, const vec2i& b) const;
    bool IsRectTouchingArea(const recti& rect) const;  // the active polygon

    // Moves the rectangle once round the world when it is that far from the range. Answers by how much.
    static int32_t ShiftRectForWrap(recti& rect, const recti& range);

private:
    void FindCornersInSky(const C3DCamera& camera);
    void FindApex(const C3DCamera& camera);
    void CutAtRow(const C3DCamera& camera, int32_t row);
    void Widen();

    std::array<vec2i, 5> m_corners;
    recti m_box;
    std::array<vec2i, 6> m_withApex;  // the corners, the point below the camera, the first corner
    recti m_apexBox;
    size_t m_groundPoints = 0;
    bool m_valid = false;
    bool m_hasApex = false;
    bool m_fillsBox = false;  // straight down and north up
    bool m_wraps = false;
};
