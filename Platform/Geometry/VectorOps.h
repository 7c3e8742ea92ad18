// What the vectors of two, three and four components have in common. Everything works component by component in the
// component's own type: integers wrap, and quotients are cut toward zero.
//
// A vector V over the components T supplies
//     Each(f, a, b...)      the vector of f(a.x, b.x...), f(a.y, b.y...) and so on
//     All(f, a, b...)       whether f holds for every component
//     Dot(b)                the sum of the products, as a z48PProduct
//     ReportZeroDivisor(d)  logs a division by zero
#pragma once

#include <algorithm>
#include <cmath>

#include "Platform/Core/Assert.h"
#include "Platform/Geometry/Fixed.h"

// In `vector / 0`, in `vector /= 0`, and as a component of another vector.
enum class EZeroDivisor : uint8_t { Scalar, ScalarInPlace, Component };

template <class V, class T>
class z48PVectorOps {
public:
    friend constexpr bool operator==(const V& a, const V& b) {
        return V::All([](T p, T q) { return p == q; }, a, b);
    }
    // Smaller, or larger, in every component: two vectors may well be neither.
    friend constexpr bool operator<(const V& a, const V& b) {
        return V::All([](T p, T q) { return p < q; }, a, b);
    }
    friend constexpr bool operator>(const V& a, const V& b) { return b < a; }

    friend constexpr V operator+(const V& a, const V& b) {
        return V::Each([](T p, T q) { return p + q; }, a, b);
    }
    friend constexpr V operator-(const V& a, const V& b) {
        return V::Each([](T p, T q) { return p - q; }, a, b);
    }
    friend constexpr V operator*(const V& a, const V& b) {
        return V::Each([](T p, T q) { return p * q; }, a, b);
    }
    friend constexpr V operator+(const V& a, T s) {
        return V::Each([s](T p) { return p + s; }, a);
    }
    friend constexpr V operator-(const V& a, T s) {
        return V::Each([s](T p) { return p - s; }, a);
    }
    friend constexpr V operator*(const V& a, T s) {
        return V::Each([s](T p) { return p * s; }, a);
    }
    friend constexpr V operator-(const V& a) {
        return V::Each([](T p) { return -p; }, a);
    }

    constexpr V& operator+=(const V& b) { return Self() = Self() + b; }
    constexpr V& operator-=(const V& b) { return Self() = Self() - b; }
    constexpr V& operator*=(const V& b) { return Self() = Self() * b; }
    constexpr V& operator+=(T s) { return Self() = Self() + s; }
    constexpr V& operator-=(T s) { return Self() = Self() - s; }
    constexpr V& operator*=(T s) { return Self() = Self() * s; }

    // A zero divisor is logged. The quotient is then the zero vector; the form in place changes nothing.
    friend constexpr V operator/(const V& a, T s) {
        return Check(s != T(0), EZeroDivisor::Scalar) ? Quotient(a, s) : V();
    }
    friend constexpr V operator/(const V& a, const V& b) {
        return Check(HasNoZero(b), EZeroDivisor::Component) ? Quotient(a, b) : V();
    }
    constexpr V& operator/=(T s) {
        if (Check(s != T(0), EZeroDivisor::ScalarInPlace)) Self() = Quotient(Self(), s);
        return Self();
    }
    constexpr V& operator/=(const V& b) {
        if (Check(HasNoZero(b), EZeroDivisor::Component)) Self() = Quotient(Self(), b);
        return Self();
    }

    constexpr void Scale(T s) { Self() *= s; }

    // A vector without length keeps its value when it is normalised, or given a length or a limit.
    void Normalize() {
        if (const T length = Measure(); length != T(0)) Self() = Quotient(Self(), length);
    }
    void SetLength(T wanted) { Resize(Measure(), wanted); }
    void ClampMaxLength(T limit) {
        if (const T length = Measure(); length > limit) Resize(length, limit);
    }
    void ClampMinLength(T limit) {
        if (const T length = Measure(); length < limit) Resize(length, limit);
    }

    constexpr void Abs() {
        Self() = V::Each([](T p) { return p < T(0) ? -p : p; }, Self());
    }
    // To [-limit, limit]; unsigned components are only capped.
    constexpr void Clamp(T limit) { Clamp(Opposite(limit), limit); }
    constexpr void Clamp(T low, T high) {
        Self() = V::Each([low, high](T p) { return Limited(p, low, high); }, Self());
    }
    constexpr void Clamp(const V& limits) {
        Self() = V::Each([](T p, T limit) { return Limited(p, Opposite(limit), limit); }, Self(), limits);
    }
    // The larger, or smaller, of each pair of components.
    constexpr void Max(const V& b) {
        Self() = V::Each([](T p, T q) { return std::max(p, q); }, Self(), b);
    }
    constexpr void Min(const V& b) {
        Self() = V::Each([](T p, T q) { return std::min(p, q); }, Self(), b);
    }

protected:
    // The length, with the root taken in double.
    T Measure() const { return z48Convert<T>(std::sqrt(static_cast<double>(Self().Dot(Self())))); }

private:
    constexpr V& Self() { return static_cast<V&>(*this); }
    constexpr const V& Self() const { return static_cast<const V&>(*this); }

    // The factor is formed in the component type, so an integer vector is scaled by a whole number.
    void Resize(T length, T wanted) {
        if (length != T(0)) Self() *= z48Divide(wanted, length);
    }
    static constexpr bool Check(bool isValid, EZeroDivisor divisor) {
        if (!isValid) [[unlikely]]
            V::ReportZeroDivisor(divisor);
        return isValid;
    }
    static constexpr T Opposite(T limit) {
        if constexpr (std::unsigned_integral<T>) {
            return 0;
        } else {
            return -limit;
        }
    }
    static constexpr bool HasNoZero(const V& b) {
        return V::All([](T p) { return p != T(0); }, b);
    }
    static constexpr V Quotient(const V& a, T s) {
        return V::Each([s](T p) { return z48Divide(p, s); }, a);
    }
    static constexpr V Quotient(const V& a, const V& b) {
        return V::Each([](T p, T q) { return z48Divide(p, q); }, a, b);
    }
    // Unlike std::clamp, defined for limits that stand the wrong way round.
    static constexpr T Limited(T p, T low, T high) { return p < low ? low : p > high ? high : p; }
};
