// The vector of three components: points, directions and sizes in space.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/Geometry/VectorOps.h"

template <class T>
class z48PMatrix3;
template <class T>
class z48PQuaternion;

template <class T>
class z48PVector3 : public z48PVectorOps<z48PVector3<T>, T> {
public:
    T x = 0;
    T y = 0;
    T z = 0;

    constexpr z48PVector3() = default;
    constexpr z48PVector3(T newX, T newY, T newZ) : x(newX), y(newY), z(newZ) {}
    constexpr explicit z48PVector3(std::span<const T, 3> v) : z48PVector3(v[0], v[1], v[2]) {}
    // From a vector over another number type, as z48Convert does it.
    template <class U>
    requires(!std::same_as<T, U>) explicit constexpr z48PVector3(const z48PVector3<U>& v)
        : z48PVector3(z48Convert<T>(v.x), z48Convert<T>(v.y), z48Convert<T>(v.z)) {}

    static constexpr z48PVector3 Zero() { return {}; }
    static constexpr z48PVector3 UnitX() { return {1, 0, 0}; }
    static constexpr z48PVector3 UnitY() { return {0, 1, 0}; }
    static constexpr z48PVector3 UnitZ() { return {0, 0, 1}; }
    static constexpr z48PVector3 One() { return {1, 1, 1}; }

    constexpr void Set(T newX, T newY, T newZ) { *this = {newX, newY, newZ}; }
    constexpr std::array<T, 3> ToArray() const { return {x, y, z}; }

    constexpr void Add(const z48PVector3& v) { *this += v; }
    constexpr void Add(T dx, T dy, T dz) { *this += z48PVector3(dx, dy, dz); }

    constexpr z48PProduct<T> Dot(const z48PVector3& v) const {
        const z48PProduct<T> px = x, py = y, pz = z;
        return px * v.x + py * v.y + pz * v.z;
    }
    // Right-handed: x cross y is z.
    constexpr z48PVector3 Cross(const z48PVector3& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }

    constexpr z48PProduct<T> SquaredLength() const { return Dot(*this); }
    T Length() const { return this->Measure(); }
    constexpr z48PProduct<T> SquaredDistance(const z48PVector3& v) const { return (*this - v).SquaredLength(); }
    T Distance(const z48PVector3& v) const { return (*this - v).Length(); }

    // Turned by a unit quaternion; defined in Platform/Geometry/Quaternion.h.
    constexpr void Rotate(const z48PQuaternion<T>& rotation);
    // The product with a matrix: this vector as a row before it, or as a column behind it. Defined in
    // Platform/Geometry/Matrix3.h.
    constexpr void Transform(const z48PMatrix3<T>& matrix, bool asRow);

    template <class F, class... V>
    static constexpr z48PVector3 Each(F f, const V&... v) {
        return {f(v.x...), f(v.y...), f(v.z...)};
    }
    template <class F, class... V>
    static constexpr bool All(F f, const V&... v) {
        return f(v.x...) && f(v.y...) && f(v.z...);
    }
    static void ReportZeroDivisor(EZeroDivisor divisor) {
        if (divisor == EZeroDivisor::Scalar) Z48_ASSERT_AS(false, "Scalar != (T)0");
        Z48_ASSERT_AS(false, "false");
    }
};

using vec3 = z48PVector3<float>;
using vec3i = z48PVector3<int32_t>;
using vec3d = z48PVector3<double>;
