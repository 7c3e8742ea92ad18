// The vector of four components: points and directions in homogeneous coordinates.
#pragma once

#include <array>
#include <span>

#include "Platform/Geometry/Vector3.h"

template <class T>
class z48PMatrix4;

template <class T>
class z48PVector4 : public z48PVectorOps<z48PVector4<T>, T> {
public:
    T x = 0;
    T y = 0;
    T z = 0;
    T w = 0;

    constexpr z48PVector4() = default;
    constexpr z48PVector4(T newX, T newY, T newZ, T newW) : x(newX), y(newY), z(newZ), w(newW) {}
    constexpr explicit z48PVector4(std::span<const T, 4> v) : z48PVector4(v[0], v[1], v[2], v[3]) {}
    // A direction has w = 0, a point w = 1.
    constexpr explicit z48PVector4(const z48PVector3<T>& v, T newW = 0) : z48PVector4(v.x, v.y, v.z, newW) {}

    static constexpr z48PVector4 Zero() { return {}; }
    static constexpr z48PVector4 UnitX() { return {1, 0, 0, 0}; }
    static constexpr z48PVector4 UnitY() { return {0, 1, 0, 0}; }
    static constexpr z48PVector4 UnitZ() { return {0, 0, 1, 0}; }
    static constexpr z48PVector4 UnitW() { return {0, 0, 0, 1}; }
    static constexpr z48PVector4 One() { return {1, 1, 1, 1}; }

    constexpr void Set(T newX, T newY, T newZ, T newW) { *this = {newX, newY, newZ, newW}; }
    constexpr void Set(const z48PVector3<T>& v) { *this = z48PVector4(v); }
    constexpr std::array<T, 4> ToArray() const { return {x, y, z, w}; }

    constexpr void Add(T dx, T dy, T dz, T dw) { *this += z48PVector4(dx, dy, dz, dw); }

    constexpr z48PProduct<T> Dot(const z48PVector4& v) const {
        const z48PProduct<T> px = x, py = y, pz = z, pw = w;
        return px * v.x + py * v.y + pz * v.z + pw * v.w;
    }
    // The cross product in space, a direction; w takes no part.
    constexpr z48PVector4 Cross(const z48PVector4& v) const {
        return z48PVector4(z48PVector3<T>(x, y, z).Cross({v.x, v.y, v.z}));
    }
    constexpr z48PProduct<T> GetSquaredLength() const { return Dot(*this); }
    T GetLength() const { return this->Measure(); }

    // Turned by a unit quaternion; w stays. Defined in Platform/Geometry/Quaternion.h.
    constexpr void Rotate(const z48PQuaternion<T>& rotation);
    // The product with a matrix: this vector as a row before it, or as a column behind it. Defined in
    // Platform/Geometry/Matrix4.h.
    constexpr void Transform(const z48PMatrix4<T>& matrix, bool asRow);

    template <class F, class... V>
    static constexpr z48PVector4 Each(F f, const V&... v) {
        return {f(v.x...), f(v.y...), f(v.z...), f(v.w...)};
    }
    template <class F, class... V>
    static constexpr bool All(F f, const V&... v) {
        return f(v.x...) && f(v.y...) && f(v.z...) && f(v.w...);
    }
    static void ReportZeroDivisor(EZeroDivisor) { Z48_ASSERT_AS(false, "false"); }
};
