// The point and vector of the plane, over every number type that the engine computes with.
#pragma once

#include "Platform/Geometry/Math.h"
#include "Platform/Geometry/VectorOps.h"

template <class T>
class z48PVec2 : public z48PVectorOps<z48PVec2<T>, T> {
public:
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

    constexpr z48PProduct<T> Dot(const z48PVec2& v) const { return Product(x, v.x) + Product(y, v.y); }
    // Positive when v points to the left of this vector, y growing upward.
    constexpr z48PProduct<T> Cross(const z48PVec2& v) const { return Product(x, v.y) - Product(y, v.x); }
    constexpr z48PProduct<T> GetSquaredLength() const { return Dot(*this); }
    constexpr z48PProduct<T> GetSquaredDistance(const z48PVec2& v) const {
        const auto dx = x - v.x, dy = y - v.y;
        return Product(dx, dx) + Product(dy, dy);
    }

    // Exact; for integers cut toward zero.
    T GetLength() const { return this->Measure(); }
    T GetDistance(const z48PVec2& v) const {
        const auto dx = static_cast<double>(x - v.x), dy = static_cast<double>(y - v.y);
        return z48Convert<T>(std::sqrt(dx * dx + dy * dy));
    }
    // Good to five digits; for an integer that may be one less than the exact length.
    constexpr T GetLengthFast() const { return LengthFast(x, y); }
    constexpr T GetDistanceFast(const z48PVec2& v) const { return LengthFast(x - v.x, y - v.y); }

    // An integer vector keeps a length of 1 and otherwise becomes zero.
    constexpr void NormalizeFast() {
        const auto fx = static_cast<float>(x), fy = static_cast<float>(y);
        this->Scale(z48Convert<T>(z48PMath<float>::InvSqrt(fx * fx + fy * fy)));
    }

    template <class F, class... V>
    static constexpr z48PVec2 Each(F f, const V&... v) {
        return {static_cast<T>(f(v.x...)), static_cast<T>(f(v.y...))};
    }
    template <class F, class... V>
    static constexpr bool All(F f, const V&... v) {
        return f(v.x...) && f(v.y...);
    }
    static void ReportZeroDivisor(EZeroDivisor divisor) {
        Z48_ASSERT_AS(false, divisor == EZeroDivisor::Component ? "vec.x != 0 && vec.y != 0" : "Scalar");
    }

private:
    // Of coordinates or their differences, which an unsigned number does not hold.
    template <class U>
    static constexpr z48PProduct<T> Product(U a, U b) {
        return static_cast<z48PProduct<T>>(a) * static_cast<z48PProduct<T>>(b);
    }
    template <class U>
    static constexpr T LengthFast(U dx, U dy) {
        const auto fx = static_cast<float>(dx), fy = static_cast<float>(dy);
        return z48Convert<T>(z48PMath<float>::Length(fx, fy));
    }
};

// A map point: x is the longitude and y the latitude in degrees times 100000, y growing northward.
using vec2i = z48PVec2<int32_t>;
using vec2d = z48PVec2<double>;

static_assert(sizeof(vec2i) == 8 && std::is_trivially_copyable_v<vec2i>, "stored as it stands");
