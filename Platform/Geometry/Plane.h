// An oriented plane in space: a point p lies on it when normal * p + d is 0, and on the positive side, into which the
// normal points, when that sum is positive.
#pragma once

#include "Platform/Geometry/Vector3.h"

template <class T>
struct z48PPlane {
    z48PVector3<T> normal;
    T d = 0;

    constexpr z48PPlane() = default;
    constexpr z48PPlane(T x, T y, T z, T newD) : normal(x, y, z), d(newD) {}
    constexpr z48PPlane(const z48PVector3<T>& newNormal, T newD) : normal(newNormal), d(newD) {}
    // Through the point. The normal is taken as it is.
    constexpr z48PPlane(const z48PVector3<T>& newNormal, const z48PVector3<T>& point)
        : normal(newNormal), d(static_cast<T>(-newNormal.Dot(point))) {}
    z48PPlane(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& c) { SetFromPoints(a, b, c); }

    constexpr void Set(T x, T y, T z, T newD) { *this = {x, y, z, newD}; }
    // Seen from the positive side, the points run counter-clockwise. Points on one line give no plane: every distance
    // from it is 0.
    void SetFromPoints(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& c) {
        z48PVector3<T> upright = (b - a).Cross(c - a);
        upright.Normalize();
        *this = {upright, a};
    }

    // Makes the distances true ones. A plane without normal stays as it is.
    void Normalize() {
        const T length = normal.Length();
        if (length == T(0)) return;
        normal /= length;
        d = z48Divide(d, length);
    }

    // In lengths of the normal; negative behind the plane.
    constexpr z48PProduct<T> GetDistance(const z48PVector3<T>& point) const { return normal.Dot(point) + d; }
};
