// Conversions that saturate and divisions that survive zero. The processor's own forms differ between machines (an
// out-of-range float becomes the smallest integer on one and the largest on another) and may end the process.
#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <utility>

// The nearest value of the type To: fractions are cut toward zero, what is too large or too small becomes the limit,
// and what is not a number becomes 0.
template <std::integral To, std::floating_point From>
constexpr To z48Saturate(From value) {
    using Limits = std::numeric_limits<To>;
    if (value != value) return 0;
    // max() may round up in From, so the upper limit is tested against the first value beyond it.
    constexpr From beyond = static_cast<From>(Limits::max() / 2 + 1) * 2;
    if (value >= beyond) return Limits::max();
    if (value <= static_cast<From>(Limits::min())) return Limits::min();
    return static_cast<To>(value);
}

template <std::integral To, std::integral From>
constexpr To z48Saturate(From value) {
    using Limits = std::numeric_limits<To>;
    if (std::cmp_greater(value, Limits::max())) return Limits::max();
    if (std::cmp_less(value, Limits::min())) return Limits::min();
    return static_cast<To>(value);
}

// Rounded half away from zero, then as z48Saturate.
template <std::integral To, std::floating_point From>
constexpr To z48Round(From value) {
    return z48Saturate<To>(value > 0 ? value + From(0.5) : value - From(0.5));
}

// a / b, or the given answer when b is 0. The one quotient that does not fit (smallest / -1) wraps.
template <std::integral T>
constexpr T z48Divide(T a, T b, T whenZero = 0) {
    if (b == 0) return whenZero;
    if constexpr (std::signed_integral<T>) {
        if (b == T(-1)) return static_cast<T>(T(0) - a);
    }
    return static_cast<T>(a / b);
}

// For code that serves integers and floating-point numbers alike: the latter have an answer for zero themselves.
template <std::floating_point T>
constexpr T z48Divide(T a, T b) {
    return a / b;
}
