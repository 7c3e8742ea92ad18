// Cuts segments, polylines and polygons to a box or to a convex polygon. See Geometry2D.h for what holds for every
// kind.
//
// Nothing here allocates: results go into arrays of the caller. One that turns out too short is reported, and then
// nothing remains of the shape.
#pragma once

#include "Platform/Geometry/Intersection2D.h"
#include "Platform/Geometry/Polygon2D.h"

namespace z48PGeometry2D {

// Fills an array of the caller from its start.
template <class T>
class TPointWriter {
public:
    explicit TPointWriter(std::span<z48PVec2<T>> array) : m_array(array) {}

    void Add(const z48PVec2<T>& p) {
        if (m_count < m_array.size()) m_array[m_count] = p;
        ++m_count;
    }
    // Repeats the first point at the end, unless it stands there.
    void Close() {
        if (m_count > 0 && m_count <= m_array.size() && m_array[m_count - 1] != m_array[0]) Add(m_array[0]);
    }
    bool IsEmpty() const { return m_count == 0; }
    // What was written; nothing when it did not fit.
    std::span<const z48PVec2<T>> Get() const {
        return Z48_ASSERT(m_count <= m_array.size()) ? m_array.first(m_count) : m_array.first(0);
    }

private:
    std::span<z48PVec2<T>> m_array;
    size_t m_count = 0;
};

// ---- Segments and polylines

enum class ESegmentClip : int32_t { Inside, Clipped, Outside };

// Moves the ends onto the border. An end on the border does not count as inside, and a segment that only touches the
// box is outside.
template <class T>
ESegmentClip ClipSegmentToRect(const z48PEnvelope<T>& rect, z48PVec2<T>& a, z48PVec2<T>& b) {
    z48PVec2<T> crossings[2];
    bool insideA, insideB;
    const int32_t count = GetSegmentRectIntersections(rect, a, b, crossings, insideA, insideB);
    if (insideA && insideB) return ESegmentClip::Inside;
    if (!insideA && !insideB) {
        if (count < 2) return ESegmentClip::Outside;
        a = crossings[0];
        b = crossings[1];
        return ESegmentClip::Clipped;
    }
    z48PVec2<T>& outside = insideA ? b : a;
    if (Z48_ASSERT_AS(count > 0, "nIVecs")) {
        outside = crossings[0];
    } else {
        outside.Max(rect.GetMin());
        outside.Min(rect.GetMax());
    }
    return ESegmentClip::Clipped;
}

// Answers the next visible piece of a polyline. The cursor is 0 before the first piece and -1 after the last one, which
// may be empty. A piece has no more points than the polyline.
template <class T>
std::span<const z48PVec2<T>> ClipPolylineToRect(TPoints<T> points, int32_t& cursor, TPointArray<T> out,
                                                const z48PEnvelope<T>& rect) {
    TPointWriter<T> piece(out);
    const auto last = static_cast<int32_t>(points.size()) - 1;
    bool ended = false;
    while (!ended && cursor >= 0 && cursor < last) {
        z48PVec2<T> a = points[cursor], b = points[++cursor];
        if (ClipSegmentToRect(rect, a, b) == ESegmentClip::Outside) continue;
        if (piece.IsEmpty()) piece.Add(a);
        piece.Add(b);
        ended = !(b > rect.GetMin() && b < rect.GetMax());
    }
    if (cursor >= last) cursor = -1;
    return piece.Get();
}

// ---- Polygons

// What is to be clipped: a closed polygon, which repeats its first point at the end, or else a polyline, whose visible
// pieces come out joined along the border. Results are of the same kind.
template <class T>
struct TClipShape {
    std::span<const z48PVec2<T>> points;
    z48PEnvelope<T> box;  // of the points
    bool closed;
};

// Two arrays that take the results of the cuts in turn.
template <class T>
struct TClipBuffers {
    std::span<z48PVec2<T>> a, b;
};

// The most points that one cut leaves of a shape, and what is enough in practice for several.
constexpr size_t GetOneAndHalfCount(size_t count) {
    return count + count / 2;
}
constexpr size_t GetDoubleCount(size_t count) {
    return 2 * count;
}

// The side of a line that a cut leaves. Keeps tells which points stay; Cut writes where an edge with one such end meets
// the line.

template <class T>
struct TBoxSide {
    T z48PVec2<T>::*axis;
    bool upper;
    T limit;

    bool Keeps(const z48PVec2<T>& p) const { return upper ? p.*axis <= limit : p.*axis >= limit; }
    void Cut(const z48PVec2<T>& from, const z48PVec2<T>& to, TPointWriter<T>& out) const {
        const double start = from.*axis;
        z48PVec2<T> crossing = GetPointAtFraction(from, to, limit - start, to.*axis - start);
        crossing.*axis = limit;
        out.Add(crossing);
    }
};

template <class T>
struct THalfPlane {
    z48PVec2<T> vec1, vec2;
    ELineSide removed;

    bool Keeps(const z48PVec2<T>& p) const { return GetPointSideOfLine(vec1, vec2, p) != removed; }
    void Cut(const z48PVec2<T>& from, const z48PVec2<T>& to, TPointWriter<T>& out) const {
        // A point on the line needs no second one beside it.
        if (GetPointSideOfLine(vec1, vec2, Keeps(from) ? from : to) == ELineSide::On) return;
        const auto start = static_cast<double>(Between(vec1, vec2).Cross(Between(vec1, from)));
        const auto end = static_cast<double>(Between(vec1, vec2).Cross(Between(vec1, to)));
        out.Add(GetPointAtFraction(from, to, start, start - end));
    }
};

// Makes one cut. The result is empty when nothing with an extent remains.
template <class T, class Side>
std::span<const z48PVec2<T>> ClipPolygonToSide(std::span<const z48PVec2<T>> points, bool closed, const Side& side,
                                               std::span<z48PVec2<T>> array) {
    if (points.empty()) return {};
    TPointWriter<T> out(array);
    z48PVec2<T> from = points[0];
    bool keptFrom = side.Keeps(from);
    if (keptFrom) out.Add(from);
    for (const z48PVec2<T>& to : points.subspan(1)) {
        const bool keptTo = side.Keeps(to);
        if (keptFrom != keptTo) side.Cut(from, to, out);
        if (keptTo) out.Add(to);
        from = to;
        keptFrom = keptTo;
    }
    if (closed) out.Close();
    const std::span<const z48PVec2<T>> result = out.Get();
    return result.size() >= (closed ? 4 : 2) ? result : result.first(0);
}

// Makes one cut after another.
template <class T>
class TPolygonClipper {
public:
    TPolygonClipper(const TClipShape<T>& shape, const TClipBuffers<T>& buffers)
        : m_points(shape.points), m_closed(shape.closed), m_next(buffers.a), m_last(buffers.b) {}

    template <class Side>
    void Clip(const Side& side) {
        m_points = ClipPolygonToSide(m_points, m_closed, side, m_next);
        std::swap(m_next, m_last);
    }
    std::span<const z48PVec2<T>> GetPoints() const { return m_points; }

private:
    std::span<const z48PVec2<T>> m_points;
    bool m_closed;
    std::span<z48PVec2<T>> m_next, m_last;
};

// Removes what lies on one side of the line. Points on the line stay, unless On is to be removed.
template <class T>
std::span<const z48PVec2<T>> ClipPolygonToHalfPlane(TPoints<T> points, bool closed, const z48PVec2<T>& vec1,
                                                    const z48PVec2<T>& vec2, ELineSide removed, TPointArray<T> out) {
    return ClipPolygonToSide<T>(points, closed, THalfPlane<T>{vec1, vec2, removed}, out);
}

// Answers the points of the shape itself when it lies in the rectangle, else points in one of the buffers:
//     ClipPolygonToRect({ring, ringBox, true}, screen, {bufferA, bufferB})
template <class T>
std::span<const z48PVec2<T>> ClipPolygonToRect(const std::type_identity_t<TClipShape<T>>& shape,
                                               const z48PEnvelope<T>& rect,
                                               const std::type_identity_t<TClipBuffers<T>>& buffers) {
    const z48PEnvelope<T>& box = shape.box;
    if (shape.points.empty() || !rect.Intersects(box)) return {};
    Z48_ASSERT_AS(!shape.closed || shape.points.front() == shape.points.back(),
                  "!bClosed || pPolygon[ 0 ] == pPolygon[ nPts - 1 ]");
    using Point = z48PVec2<T>;
    TPolygonClipper<T> clipper(shape, buffers);
    if (box.minX < rect.minX) clipper.Clip(TBoxSide<T>{&Point::x, false, rect.minX});
    if (box.maxX > rect.maxX) clipper.Clip(TBoxSide<T>{&Point::x, true, rect.maxX});
    if (box.minY < rect.minY) clipper.Clip(TBoxSide<T>{&Point::y, false, rect.minY});
    if (box.maxY > rect.maxY) clipper.Clip(TBoxSide<T>{&Point::y, true, rect.maxY});
    return clipper.GetPoints();
}

// The same with a convex polygon, which repeats its first point at the end. Removed is the side that is outside of it.
template <class T>
std::span<const z48PVec2<T>> ClipPolygonToConvexPolygon(const std::type_identity_t<TClipShape<T>>& shape,
                                                        TPoints<T> clip, const z48PEnvelope<T>& clipBox,
                                                        ELineSide removed,
                                                        const std::type_identity_t<TClipBuffers<T>>& buffers) {
    if (!clipBox.Intersects(shape.box)) return {};
    TPolygonClipper<T> clipper(shape, buffers);
    for (size_t i = 1; i < clip.size(); ++i) {
        if (clip[i - 1] == clip[i]) continue;
        const THalfPlane<T> side = {clip[i - 1], clip[i], removed};
        int32_t keptCorners = 0;
        for (int32_t corner = 0; corner < 4; ++corner) keptCorners += side.Keeps(shape.box.GetCorner(corner));
        if (keptCorners == 0) return {};
        if (keptCorners < 4) clipper.Clip(side);
    }
    return clipper.GetPoints();
}

}  // namespace z48PGeometry2D
