// The 16.16 fixed-point number, and the one conversion between all number types that the geometry is made of.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <type_traits>

#include "Platform/Core/Numbers.h"

// A signed number with 16 fraction bits. Sums, products and quotients wrap at 32 bits; a quotient by 0 is 0.
class z48PFixed {
public:
    static constexpr int32_t kOne = 0x10000;

    constexpr z48PFixed() = default;
    // Rounds half away from zero.
    explicit constexpr z48PFixed(double value) : m_raw(z48Round<int32_t>(value * kOne)) {}
    static constexpr z48PFixed FromRaw(int32_t raw) {
        z48PFixed value;
        value.m_raw = raw;
        return value;
    }

    constexpr int32_t GetRaw() const { return m_raw; }
    explicit constexpr operator double() const { return m_raw * (1.0 / kOne); }
    explicit constexpr operator float() const { return static_cast<float>(static_cast<double>(*this)); }

    constexpr z48PFixed operator-() const { return FromRaw(-m_raw); }
    constexpr z48PFixed operator+(z48PFixed b) const { return FromRaw(m_raw + b.m_raw); }
    constexpr z48PFixed operator-(z48PFixed b) const { return FromRaw(m_raw - b.m_raw); }
    constexpr z48PFixed operator*(z48PFixed b) const {
        return FromRaw(static_cast<int32_t>((int64_t{m_raw} * b.m_raw) >> 16));
    }
    constexpr z48PFixed operator/(z48PFixed b) const {
        return FromRaw(static_cast<int32_t>(z48Divide(int64_t{m_raw} * kOne, int64_t{b.m_raw})));
    }
    constexpr z48PFixed& operator+=(z48PFixed b) { return *this = *this + b; }
    constexpr z48PFixed& operator-=(z48PFixed b) { return *this = *this - b; }
    constexpr z48PFixed& operator*=(z48PFixed b) { return *this = *this * b; }
    constexpr z48PFixed& operator/=(z48PFixed b) { return *this = *this / b; }

    constexpr auto operator<=>(const z48PFixed&) const = default;

private:
    int32_t m_raw = 0;
};

constexpr z48PFixed z48Divide(z48PFixed a, z48PFixed b) {
    return a / b;
}

// What products and squares of coordinates are kept in. Map points lie up to 36 million units apart, and the squares of
// fixed-point numbers above 181 have no room in one.
template <class T>
using z48PProduct =
    std::conditional_t<std::integral<T>, int64_t, std::conditional_t<std::same_as<T, z48PFixed>, double, T>>;

// Between any two of the number types: integers saturate and cut fractions toward zero, fixed point rounds.
template <class To, class From>
constexpr To z48Convert(From value) {
    if constexpr (std::same_as<To, From>) {
        return value;
    } else if constexpr (std::integral<To> && !std::integral<From>) {
        return z48Saturate<To>(static_cast<double>(value));
    } else if constexpr (std::integral<To>) {
        return z48Saturate<To>(value);
    } else {
        return static_cast<To>(value);
    }
}
