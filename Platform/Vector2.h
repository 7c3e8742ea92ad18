// The point and vector of the plane, over every number type that the engine computes with.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <type_traits>

#include "Platform/Assert.h"
#include "Platform/Fixed.h"
#include "Platform/Math.h"

// What a product of two coordinates is kept in. Map points lie up to 36 million units apart: their products need 64
// bits.
template <class T>
using z48PProduct = std::conditional_t<std::integral<T>, int64_t, T>;

template <class T>
struct z48PVec2 {
    T x{};
    T y{};

    constexpr z48PVec2() = default;
    constexpr z48PVec2(T newX, T newY) : x(newX), y(newY) {}
    // From a vector over another number type, as z48Convert does it.
    template <class U>
    requires(!std::same_as<T, U>) explicit constexpr z48PVec2(const z48PVec2<U>& v)
        : x(z48Convert<T>(v.x)), y(z48Convert<T>(v.y)) {}

    static constexpr z48PVec2 Zero() { return {}; }
    static constexpr z48PVec2 UnitX() { return {T(1), T(0)}; }
    static constexpr z48PVec2 UnitY() { return {T(0), T(1)}; }
    static constexpr z48PVec2 One() { return {T(1), T(1)}; }

    constexpr void Set(T newX, T newY) { *this = {newX, newY}; }
    constexpr void Set(const z48PVec2& v) { *this = v; }

    constexpr bool operator==(const z48PVec2&) const = default;
    // Smaller or larger in both components. Two vectors can be neither, so this does not sort.
    constexpr bool operator<(const z48PVec2& v) const { return x < v.x && y < v.y; }
    constexpr bool operator>(const z48PVec2& v) const { return x > v.x && y > v.y; }

    constexpr z48PVec2 operator-() const { return {static_cast<T>(-x), static_cast<T>(-y)}; }
    constexpr z48PVec2 operator+(const z48PVec2& v) const { return {static_cast<T>(x + v.x), static_cast<T>(y + v.y)}; }
    constexpr z48PVec2 operator-(const z48PVec2& v) const { return {static_cast<T>(x - v.x), static_cast<T>(y - v.y)}; }
    constexpr z48PVec2 operator*(const z48PVec2& v) const { return {static_cast<T>(x * v.x), static_cast<T>(y * v.y)}; }
    // A zero component is reported; an integer quotient is 0 then.
    constexpr z48PVec2 operator/(const z48PVec2& v) const {
        Z48_ASSERT_AS(v.x != T(0) && v.y != T(0), "vec.x != 0 && vec.y != 0");
        return {Quotient(x, v.x), Quotient(y, v.y)};
    }
    constexpr z48PVec2 operator+(T s) const { return *this + z48PVec2(s, s); }
    constexpr z48PVec2 operator-(T s) const { return *this - z48PVec2(s, s); }
    constexpr z48PVec2 operator*(T s) const { return *this * z48PVec2(s, s); }
    constexpr z48PVec2 operator/(T s) const {
        Z48_ASSERT_AS(s != T(0), "Scalar");
        return {Quotient(x, s), Quotient(y, s)};
    }
    constexpr z48PVec2& operator+=(const z48PVec2& v) { return *this = *this + v; }
    constexpr z48PVec2& operator-=(const z48PVec2& v) { return *this = *this - v; }
    constexpr z48PVec2& operator*=(const z48PVec2& v) { return *this = *this * v; }
    constexpr z48PVec2& operator/=(const z48PVec2& v) { return *this = *this / v; }
    constexpr z48PVec2& operator+=(T s) { return *this = *this + s; }
    constexpr z48PVec2& operator-=(T s) { return *this = *this - s; }
    constexpr z48PVec2& operator*=(T s) { return *this = *this * s; }
    constexpr z48PVec2& operator/=(T s) { return *this = *this / s; }
    constexpr void Scale(T s) { *this *= s; }

    constexpr z48PProduct<T> Dot(const z48PVec2& v) const { return Product(x, v.x) + Product(y, v.y); }
    // Positive when v points to the left of this vector, y growing upward.
    constexpr z48PProduct<T> Cross(const z48PVec2& v) const { return Product(x, v.y) - Product(y, v.x); }
    constexpr z48PProduct<T> GetSquaredLength() const { return Dot(*this); }
    constexpr z48PProduct<T> GetSquaredDistance(const z48PVec2& v) const {
        const auto dx = x - v.x, dy = y - v.y;
        return Product(dx, dx) + Product(dy, dy);
    }

    constexpr void Abs() { *this = {x < T(0) ? static_cast<T>(-x) : x, y < T(0) ? static_cast<T>(-y) : y}; }
    constexpr void Max(const z48PVec2& v) { *this = {std::max(x, v.x), std::max(y, v.y)}; }
    constexpr void Min(const z48PVec2& v) { *this = {std::min(x, v.x), std::min(y, v.y)}; }
    constexpr void Clamp(T low, T high) { *this = {Clamped(x, low, high), Clamped(y, low, high)}; }
    // To [-limit, limit]; unsigned components are only capped.
    constexpr void Clamp(T limit) { Clamp(z48PVec2(limit, limit)); }
    constexpr void Clamp(const z48PVec2& limit) {
        *this = {Clamped(x, Lowest(limit.x), limit.x), Clamped(y, Lowest(limit.y), limit.y)};
    }

    // The exact length, cut toward zero for integers.
    T GetDistance(const z48PVec2& v) const { return Length(x - v.x, y - v.y); }
    T GetLength() const { return Length(x, y); }
    // Good to five digits; for an integer that may be one less than the exact length.
    constexpr T GetDistanceFast(const z48PVec2& v) const { return LengthFast(x - v.x, y - v.y); }
    constexpr T GetLengthFast() const { return LengthFast(x, y); }

    // To length 1. A zero vector stays zero.
    void Normalize() {
        const T length = GetLength();
        if (length != T(0)) *this /= length;
    }
    constexpr void NormalizeFast() {
        const auto fx = static_cast<float>(x), fy = static_cast<float>(y);
        Scale(z48Convert<T>(z48PMath<float>::InvSqrt(fx * fx + fy * fy)));
    }

    // To the given length, or only when it is longer or shorter than that. The factor is a T: an integer vector can
    // only be stretched by whole multiples, and becomes zero when it is to be shortened. A zero vector stays zero.
    void SetLength(T length) {
        const T current = GetLength();
        if (current != T(0)) Scale(Quotient(length, current));
    }
    void ClampMaxLength(T length) {
        if (GetLength() > length) SetLength(length);
    }
    void ClampMinLength(T length) {
        if (GetLength() < length) SetLength(length);
    }

private:
    template <class U>
    static constexpr z48PProduct<T> Product(U a, U b) {
        return static_cast<z48PProduct<T>>(a) * static_cast<z48PProduct<T>>(b);
    }
    static constexpr T Quotient(T a, T b) {
        if constexpr (std::integral<T>) {
            return z48Divide(a, b);
        } else {
            return a / b;
        }
    }
    static constexpr T Clamped(T value, T low, T high) { return value < low ? low : value > high ? high : value; }
    static constexpr T Lowest(T limit) {
        if constexpr (std::unsigned_integral<T>) {
            return 0;
        } else {
            return -limit;
        }
    }
    template <class U>
    static T Length(U dx, U dy) {
        const auto fx = static_cast<double>(dx), fy = static_cast<double>(dy);
        return z48Convert<T>(std::sqrt(fx * fx + fy * fy));
    }
    template <class U>
    static constexpr T LengthFast(U dx, U dy) {
        const auto fx = static_cast<float>(dx), fy = static_cast<float>(dy);
        const float square = fx * fx + fy * fy;
        return z48Convert<T>(square * z48PMath<float>::InvSqrt(square));
    }
};

// A map point: x is the longitude and y the latitude in degrees times 100000, y growing northward.
using vec2i = z48PVec2<int32_t>;
using vec2d = z48PVec2<double>;

static_assert(sizeof(vec2i) == 8 && std::is_trivially_copyable_v<vec2i>, "stored as it stands");
