// The axis-aligned box that everything is culled, loaded, searched and drawn against.
//
// Four zeros mean "no box yet": Union and the Extend operations start from what they are given then. That makes the box
// of the one point (0, 0) an empty one. Most operations expect min <= max on both axes, which nothing enforces.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "Platform/Geometry/Vector2.h"

// Where a point lies on a box. The first nine are handles that a point can be near to.
enum class EEnvelopePos : int32_t {
    MinXMinY,
    MinXMaxY,
    MaxXMaxY,
    MaxXMinY,
    MinXMidY,
    MidXMaxY,
    MaxXMidY,
    MidXMinY,
    Center,
    Inside,
    Outside,
};

enum class EAxis : uint8_t { X, Y };

template <class T>
struct z48PEnvelope {
    using Point = z48PVec2<T>;
    using Edge = std::pair<Point, Point>;
    using Area = std::conditional_t<std::integral<T>, int64_t, double>;

    T minX{};
    T minY{};
    T maxX{};
    T maxY{};

    constexpr z48PEnvelope() = default;
    constexpr z48PEnvelope(T newMinX, T newMinY, T newMaxX, T newMaxY, bool normalize = false)
        : minX(newMinX), minY(newMinY), maxX(newMaxX), maxY(newMaxY) {
        if (normalize) Normalize();
    }
    // Any two opposite corners.
    constexpr z48PEnvelope(const Point& a, const Point& b) : z48PEnvelope(a.x, a.y, b.x, b.y, true) {}
    constexpr z48PEnvelope(const Point& center, T halfWidth, T halfHeight) { SetCenter(center, halfWidth, halfHeight); }
    // From a box over another number type, as z48Convert does it.
    template <class U>
    requires(!std::same_as<T, U>) explicit constexpr z48PEnvelope(const z48PEnvelope<U>& box)
        : minX(z48Convert<T>(box.minX)),
          minY(z48Convert<T>(box.minY)),
          maxX(z48Convert<T>(box.maxX)),
          maxY(z48Convert<T>(box.maxY)) {}

    constexpr void Set(T newMinX, T newMinY, T newMaxX, T newMaxY, bool normalize = false) {
        *this = {newMinX, newMinY, newMaxX, newMaxY, normalize};
    }
    constexpr void Set(const z48PEnvelope& box) { *this = box; }
    // As they are given, not normalised.
    constexpr void SetCorners(const Point& min, const Point& max) { *this = {min.x, min.y, max.x, max.y}; }
    constexpr void SetCenter(const Point& center, T halfWidth, T halfHeight) {
        const Point half(halfWidth, halfHeight);
        SetCorners(center - half, center + half);
    }
    constexpr void Reset() { *this = {}; }
    constexpr void Normalize() {
        if (minX > maxX) std::swap(minX, maxX);
        if (minY > maxY) std::swap(minY, maxY);
    }

    constexpr bool operator==(const z48PEnvelope&) const = default;

    constexpr z48PEnvelope operator+(const z48PEnvelope& box) const {
        return FromCorners(GetMin() + box.GetMin(), GetMax() + box.GetMax());
    }
    constexpr z48PEnvelope operator-(const z48PEnvelope& box) const {
        return FromCorners(GetMin() - box.GetMin(), GetMax() - box.GetMax());
    }
    constexpr z48PEnvelope operator+(const Point& by) const { return FromCorners(GetMin() + by, GetMax() + by); }
    constexpr z48PEnvelope operator-(const Point& by) const { return FromCorners(GetMin() - by, GetMax() - by); }
    constexpr z48PEnvelope& operator+=(const z48PEnvelope& box) { return *this = *this + box; }
    constexpr z48PEnvelope& operator-=(const z48PEnvelope& box) { return *this = *this - box; }
    constexpr z48PEnvelope& operator+=(const Point& by) { return *this = *this + by; }
    constexpr z48PEnvelope& operator-=(const Point& by) { return *this = *this - by; }

    constexpr void Offset(T dx, T dy) { *this += Point(dx, dy); }
    constexpr void Inflate(T dx, T dy) { SetCorners(GetMin() - Point(dx, dy), GetMax() + Point(dx, dy)); }
    constexpr void Deflate(T dx, T dy) { SetCorners(GetMin() + Point(dx, dy), GetMax() - Point(dx, dy)); }
    // By a margin of its own on each side.
    constexpr void Deflate(const z48PEnvelope& margins) {
        SetCorners(GetMin() + margins.GetMin(), GetMax() - margins.GetMax());
    }
    constexpr void MoveTo(T x, T y) { SetCorners({x, y}, Point(x, y) + GetSize()); }
    constexpr void MoveToY(T y) { *this = {minX, y, maxX, static_cast<T>(y + GetHeight())}; }

    constexpr Point GetMin() const { return {minX, minY}; }
    constexpr Point GetMinXMaxY() const { return {minX, maxY}; }
    constexpr Point GetMaxXMinY() const { return {maxX, minY}; }
    constexpr Point GetMax() const { return {maxX, maxY}; }
    constexpr Point GetMidXMinY() const { return {Middle(minX, maxX), minY}; }
    constexpr Point GetMidXMaxY() const { return {Middle(minX, maxX), maxY}; }
    constexpr Point GetMinXMidY() const { return {minX, Middle(minY, maxY)}; }
    constexpr Point GetMaxXMidY() const { return {maxX, Middle(minY, maxY)}; }
    constexpr Point GetCenter() const { return {Middle(minX, maxX), Middle(minY, maxY)}; }
    // Round the box from the minimum, up first; (0, 0) for an index beyond 3.
    constexpr Point GetCorner(int32_t index) const {
        return index >= 0 && index < 4 ? GetPositionPoint(static_cast<EEnvelopePos>(index)) : Point();
    }

    constexpr Edge GetEdgeMinX() const { return {GetMin(), GetMinXMaxY()}; }
    constexpr Edge GetEdgeMaxY() const { return {GetMinXMaxY(), GetMax()}; }
    constexpr Edge GetEdgeMaxX() const { return {GetMaxXMinY(), GetMax()}; }
    constexpr Edge GetEdgeMinY() const { return {GetMin(), GetMaxXMinY()}; }
    constexpr Edge GetFallingDiagonal() const { return {GetMinXMaxY(), GetMaxXMinY()}; }
    constexpr Edge GetRisingDiagonal() const { return {GetMin(), GetMax()}; }

    constexpr T GetWidth() const { return Distance(minX, maxX); }
    constexpr T GetHeight() const { return Distance(minY, maxY); }
    constexpr Point GetSize() const { return {GetWidth(), GetHeight()}; }
    // Negative when exactly one axis is inverted.
    constexpr Area GetArea() const { return static_cast<Area>(maxX - minX) * static_cast<Area>(maxY - minY); }
    // Writes a closed ring with perSide points between the corners: 4 * perSide + 5 points, first along the min y edge.
    constexpr void GetBorderPoints(std::span<Point> points, int32_t perSide) const;

    // The lower edges belong to the box, the upper ones do not.
    constexpr bool Contains(T x, T y) const { return minX <= x && x < maxX && minY <= y && y < maxY; }
    constexpr bool Contains(const Point& p) const { return Contains(p.x, p.y); }
    constexpr bool Contains(const Point& p, T tolerance) const {
        return minX - tolerance <= p.x && p.x < maxX + tolerance && minY - tolerance <= p.y && p.y < maxY + tolerance;
    }
    // All edges belong to the box.
    constexpr bool Contains(const z48PEnvelope& box) const {
        return maxX >= box.maxX && minX <= box.minX && maxY >= box.maxY && minY <= box.minY;
    }
    // Boxes that only touch intersect and are disjoint at the same time.
    constexpr bool Intersects(const z48PEnvelope& box) const {
        return maxX >= box.minX && box.maxX >= minX && maxY >= box.minY && box.maxY >= minY;
    }
    constexpr bool IsDisjoint(const z48PEnvelope& box) const {
        return minX >= box.maxX || minY >= box.maxY || maxX <= box.minX || maxY <= box.minY;
    }
    constexpr bool FitsIn(T width, T height) const { return maxX - minX <= width && maxY - minY <= height; }
    constexpr bool IsEmpty() const { return *this == z48PEnvelope(); }
    constexpr bool IsValid() const { return !IsEmpty(); }
    constexpr bool IsPoint() const { return minX == maxX && minY == maxY; }
    constexpr bool IsLine() const { return (minX == maxX) != (minY == maxY); }
    constexpr bool IsDegenerate() const { return minX == maxX || minY == maxY; }

    // What both have in common. False, with this box empty, when they do not even touch.
    constexpr bool Intersect(const z48PEnvelope& box) {
        if (!Intersects(box)) {
            Reset();
            return false;
        }
        *this = {std::max(minX, box.minX), std::max(minY, box.minY), std::min(maxX, box.maxX),
                 std::min(maxY, box.maxY)};
        return true;
    }
    constexpr void Union(const z48PEnvelope& box) {
        if (IsEmpty()) {
            *this = box;
            return;
        }
        *this = {std::min(minX, box.minX), std::min(minY, box.minY), std::max(maxX, box.maxX),
                 std::max(maxY, box.maxY)};
    }
    constexpr void ExtendByPoint(const Point& p) { Union({p.x, p.y, p.x, p.y}); }
    constexpr void ExtendByPoint(T x, T y) { ExtendByPoint(Point(x, y)); }
    // Without points both leave the box as it was.
    constexpr void SetFromPoints(std::span<const Point> points) {
        if (points.empty()) return;
        Reset();
        ExtendByPoints(points);
    }
    constexpr void ExtendByPoints(std::span<const Point> points);

    // The larger one of the distances on the two axes; 0 inside.
    constexpr T GetDistance(const Point& p) const {
        return std::max(DistanceToRange(p.x, minX, maxX), DistanceToRange(p.y, minY, maxY));
    }

    // Takes the extent that the box has on one axis away from this one and keeps the larger part that remains.
    constexpr void CutAway(const z48PEnvelope& box, EAxis axis);
    // Takes the box away and keeps the larger part that is still a box.
    constexpr void Subtract(const z48PEnvelope& box);

    // Which handle the point is near to, no further than the tolerance on either axis.
    constexpr EEnvelopePos GetPointPosition(const Point& p, T tolerance) const;
    // The same with the centre as a handle.
    EEnvelopePos ClassifyPoint(const Point& p, T tolerance) const {
        const EEnvelopePos position = GetPointPosition(p, tolerance);
        const bool central = position == EEnvelopePos::Inside && GetCenter().GetDistance(p) < tolerance;
        return central ? EEnvelopePos::Center : position;
    }
    constexpr Point GetPositionPoint(EEnvelopePos position) const;
    static constexpr EEnvelopePos GetOppositePosition(EEnvelopePos position);

private:
    static constexpr z48PEnvelope FromCorners(const Point& min, const Point& max) {
        return {min.x, min.y, max.x, max.y};
    }
    static constexpr T Middle(T a, T b) { return static_cast<T>((a + b) / T(2)); }
    static constexpr T Distance(T a, T b) { return static_cast<T>(a < b ? b - a : a - b); }
    static constexpr T DistanceToRange(T value, T a, T b) {
        const auto [low, high] = std::minmax(a, b);
        return value < low ? static_cast<T>(low - value) : value > high ? static_cast<T>(value - high) : T(0);
    }
};

template <class T>
constexpr void z48PEnvelope<T>::GetBorderPoints(std::span<Point> points, int32_t perSide) const {
    const int64_t steps = int64_t{perSide} + 1;
    if (!Z48_ASSERT(steps > 0 && static_cast<uint64_t>(4 * steps) < points.size())) return;
    const Point step(static_cast<T>(GetWidth() / static_cast<T>(steps)),
                     static_cast<T>(GetHeight() / static_cast<T>(steps)));
    const std::pair<Point, Point> sides[] = {{GetMin(), {step.x, T(0)}},
                                             {GetMaxXMinY(), {T(0), step.y}},
                                             {GetMax(), {static_cast<T>(-step.x), T(0)}},
                                             {GetMinXMaxY(), {T(0), static_cast<T>(-step.y)}}};
    size_t at = 0;
    for (auto [corner, by] : sides) {
        for (int64_t i = 0; i < steps; ++i, corner += by) points[at++] = corner;
    }
    points[at] = points[0];
}

template <class T>
constexpr void z48PEnvelope<T>::ExtendByPoints(std::span<const Point> points) {
    if (points.empty()) return;
    // Only the first point may replace an empty box; a box that is (0, 0) by its points has to grow from there.
    ExtendByPoint(points[0]);
    Point min = GetMin(), max = GetMax();
    for (const Point& p : points) {
        min.Min(p);
        max.Max(p);
    }
    SetCorners(min, max);
}

template <class T>
constexpr void z48PEnvelope<T>::CutAway(const z48PEnvelope& box, EAxis axis) {
    const bool alongX = axis == EAxis::X;
    T& low = alongX ? minX : minY;
    T& high = alongX ? maxX : maxY;
    const T cutLow = alongX ? box.minX : box.minY;
    const T cutHigh = alongX ? box.maxX : box.maxY;
    if (low >= cutLow) {
        low = std::min(high, cutHigh);
    } else if (high >= cutHigh && cutLow - low < high - cutHigh) {
        low = cutHigh;
    } else {
        high = cutLow;
    }
}

template <class T>
constexpr void z48PEnvelope<T>::Subtract(const z48PEnvelope& box) {
    if (!Intersects(box)) return;
    if (box.Contains(*this)) {
        Reset();
        return;
    }
    z48PEnvelope alongX = *this, alongY = *this;
    alongX.CutAway(box, EAxis::X);
    alongY.CutAway(box, EAxis::Y);
    *this = alongX.GetArea() > alongY.GetArea() ? alongX : alongY;
}

template <class T>
constexpr EEnvelopePos z48PEnvelope<T>::GetPointPosition(const Point& p, T tolerance) const {
    const auto near = [tolerance](T a, T b) { return (a < b ? b - a : a - b) <= tolerance; };
    const bool nearMinX = near(p.x, minX), nearMaxX = near(p.x, maxX);
    const bool nearMinY = near(p.y, minY), nearMaxY = near(p.y, maxY);
    if (nearMinX && nearMinY) return EEnvelopePos::MinXMinY;
    if (nearMinX && nearMaxY) return EEnvelopePos::MinXMaxY;
    if (nearMaxX && nearMaxY) return EEnvelopePos::MaxXMaxY;
    if (nearMaxX && nearMinY) return EEnvelopePos::MaxXMinY;
    const Point center = GetCenter();
    if (near(p.y, center.y)) {
        if (nearMinX) return EEnvelopePos::MinXMidY;
        if (nearMaxX) return EEnvelopePos::MaxXMidY;
    }
    if (near(p.x, center.x)) {
        if (nearMaxY) return EEnvelopePos::MidXMaxY;
        if (nearMinY) return EEnvelopePos::MidXMinY;
    }
    return Contains(p, tolerance) ? EEnvelopePos::Inside : EEnvelopePos::Outside;
}

template <class T>
constexpr z48PVec2<T> z48PEnvelope<T>::GetPositionPoint(EEnvelopePos position) const {
    switch (position) {
        case EEnvelopePos::MinXMinY:
            return GetMin();
        case EEnvelopePos::MinXMaxY:
            return GetMinXMaxY();
        case EEnvelopePos::MaxXMaxY:
            return GetMax();
        case EEnvelopePos::MaxXMinY:
            return GetMaxXMinY();
        case EEnvelopePos::MinXMidY:
            return GetMinXMidY();
        case EEnvelopePos::MidXMaxY:
            return GetMidXMaxY();
        case EEnvelopePos::MaxXMidY:
            return GetMaxXMidY();
        case EEnvelopePos::MidXMinY:
            return GetMidXMinY();
        case EEnvelopePos::Center:
            return GetCenter();
        case EEnvelopePos::Inside:
        case EEnvelopePos::Outside:
            break;
    }
    return {};
}

template <class T>
constexpr EEnvelopePos z48PEnvelope<T>::GetOppositePosition(EEnvelopePos position) {
    switch (position) {
        case EEnvelopePos::MinXMinY:
            return EEnvelopePos::MaxXMaxY;
        case EEnvelopePos::MinXMaxY:
            return EEnvelopePos::MaxXMinY;
        case EEnvelopePos::MaxXMaxY:
            return EEnvelopePos::MinXMinY;
        case EEnvelopePos::MaxXMinY:
            return EEnvelopePos::MinXMaxY;
        case EEnvelopePos::MinXMidY:
            return EEnvelopePos::MaxXMidY;
        case EEnvelopePos::MidXMaxY:
            return EEnvelopePos::MidXMinY;
        case EEnvelopePos::MaxXMidY:
            return EEnvelopePos::MinXMidY;
        case EEnvelopePos::MidXMinY:
            return EEnvelopePos::MidXMaxY;
        case EEnvelopePos::Inside:
            return EEnvelopePos::Outside;
        case EEnvelopePos::Outside:
            return EEnvelopePos::Inside;
        case EEnvelopePos::Center:
            break;
    }
    Z48_ASSERT_AS(false, "false");  // the centre has no opposite
    return EEnvelopePos::Outside;
}

using z48PEnvelopei = z48PEnvelope<int32_t>;
using recti = z48PEnvelopei;

static_assert(sizeof(recti) == 16 && std::is_trivially_copyable_v<recti>, "stored as it stands");
