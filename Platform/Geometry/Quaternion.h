// Rotations in space: (x, y, z) is the axis times the sine of half the angle, w the cosine of half the angle. All that
// turns something expects a unit quaternion. Angles are in radians, except where degrees are named.
//
// Trigonometry runs in double; the integer kind cuts each of its results toward zero.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Platform/Geometry/Matrix4.h"

template <class T>
class z48PQuaternion {
public:
    T x = 0;
    T y = 0;
    T z = 0;
    T w = 1;

    constexpr z48PQuaternion() = default;
    constexpr z48PQuaternion(T newX, T newY, T newZ, T newW) : x(newX), y(newY), z(newZ), w(newW) {}
    constexpr explicit z48PQuaternion(std::span<const T, 4> q) : z48PQuaternion(q[0], q[1], q[2], q[3]) {}
    static constexpr z48PQuaternion Identity() { return {}; }

    constexpr void Set(T newX, T newY, T newZ, T newW) { *this = {newX, newY, newZ, newW}; }
    constexpr void SetVector(const z48PVector3<T>& v) { *this = {v.x, v.y, v.z, w}; }

    constexpr bool operator==(const z48PQuaternion&) const = default;

    // Turns by b first, then by a.
    friend constexpr z48PQuaternion operator*(const z48PQuaternion& a, const z48PQuaternion& b) {
        return {a.x * b.w + a.w * b.x + a.y * b.z - a.z * b.y, a.y * b.w + a.w * b.y + a.z * b.x - a.x * b.z,
                a.z * b.w + a.w * b.z + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
    }
    friend constexpr z48PQuaternion operator*(const z48PQuaternion& a, T s) {
        return {a.x * s, a.y * s, a.z * s, a.w * s};
    }
    constexpr z48PQuaternion& operator*=(const z48PQuaternion& b) { return *this = *this * b; }
    constexpr z48PQuaternion& operator*=(T s) { return *this = *this * s; }

    // The axis has length 1.
    void SetFromAxisAngle(double angle, const z48PVector3<T>& axis);
    void GetAxisAngle(double& angle, z48PVector3<T>& axis) const;
    // By the angle about the axis, before the rotation so far.
    void Rotate(double angle, const z48PVector3<T>& axis);
    // The shortest turn that brings the direction a to the direction b.
    void SetFromTwoVectors(z48PVector3<T> a, z48PVector3<T> b);

    // The matrix R that turns columns, R * v. Its transpose holds the turned axes as rows, which is how the camera and
    // the globe keep them.
    constexpr z48PMatrix3<T> GetRotationMatrix(bool transposed) const;
    void SetFromRotationMatrix(const z48PMatrix3<T>& matrix, bool transposed);
    constexpr z48PMatrix4<T> GetMatrix4(bool transposed = false) const {
        return z48PMatrix4<T>(GetRotationMatrix(transposed));
    }
    void SetFromMatrix4(const z48PMatrix4<T>& matrix, bool transposed = false) {
        SetFromRotationMatrix(z48PMatrix3<T>(matrix), transposed);
    }

    // The turned axes.
    constexpr z48PVector3<T> GetXAxis() const { return GetRotationMatrix(true).GetRow(0); }
    constexpr z48PVector3<T> GetYAxis() const { return GetRotationMatrix(true).GetRow(1); }
    constexpr z48PVector3<T> GetZAxis() const { return GetRotationMatrix(true).GetRow(2); }
    // All three at once, or those of the opposite rotation.
    constexpr std::array<z48PVector3<T>, 3> GetAxes(bool opposite = false) const {
        const z48PMatrix3<T> rows = GetRotationMatrix(!opposite);
        return {rows.GetRow(0), rows.GetRow(1), rows.GetRow(2)};
    }

    constexpr z48PVector3<T> RotateVector(const z48PVector3<T>& v) const { return GetRotationMatrix(false) * v; }
    constexpr z48PVector4<T> TransformVector4(const z48PVector4<T>& v) const { return GetMatrix4() * v; }

    // Each angle by itself, as if the rotation were about that axis alone.
    T GetRoll() const;
    T GetPitch() const;
    T GetYaw() const;
    // The rotations about x, z and then y that make up this one, as (x, y, z) in degrees from 0 up to 360.
    z48PVector3<T> GetEulerAngles() const;

    // Between a at t = 0 and b at t = 1. A quaternion and its negative are the same rotation; `shortest` takes the one
    // of them that is nearer to b.
    static z48PQuaternion Lerp(double t, const z48PQuaternion& a, const z48PQuaternion& b, bool shortest);
    static z48PQuaternion Slerp(double t, const z48PQuaternion& a, const z48PQuaternion& b, bool shortest);
    // A smooth curve from p to q, drawn towards a and b.
    static z48PQuaternion Squad(double t, const z48PQuaternion& p, const z48PQuaternion& a, const z48PQuaternion& b,
                                const z48PQuaternion& q, bool shortest);

private:
    static double Dot(const z48PQuaternion& a, const z48PQuaternion& b) {
        return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z + double(a.w) * b.w;
    }
    static z48PQuaternion Blend(const z48PQuaternion& a, double shareOfA, const z48PQuaternion& b, double shareOfB) {
        const auto blend = [&](T p, T q) { return z48Convert<T>(p * shareOfA + q * shareOfB); };
        return {blend(a.x, b.x), blend(a.y, b.y), blend(a.z, b.z), blend(a.w, b.w)};
    }
    // The inverse functions, for arguments that rounding has carried over their limits.
    static double ArcSine(double sine) { return std::asin(std::clamp(sine, -1.0, 1.0)); }
    static double ArcCosine(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }
};

template <class T>
void z48PQuaternion<T>::SetFromAxisAngle(double angle, const z48PVector3<T>& axis) {
    const T sine = z48Convert<T>(std::sin(angle / 2));
    *this = {axis.x * sine, axis.y * sine, axis.z * sine, z48Convert<T>(std::cos(angle / 2))};
}

template <class T>
void z48PQuaternion<T>::GetAxisAngle(double& angle, z48PVector3<T>& axis) const {
    const double dx = x, dy = y, dz = z, length = std::sqrt(dx * dx + dy * dy + dz * dz);
    if (length <= 1e-6) {
        angle = 0;
        axis = z48PVector3<T>::UnitZ();
        return;
    }
    angle = 2 * ArcCosine(w);
    axis = {z48Convert<T>(dx / length), z48Convert<T>(dy / length), z48Convert<T>(dz / length)};
    axis.Normalize();
}

template <class T>
void z48PQuaternion<T>::Rotate(double angle, const z48PVector3<T>& axis) {
    z48PQuaternion turn;
    turn.SetFromAxisAngle(angle, axis);
    *this *= turn;
}

template <class T>
void z48PQuaternion<T>::SetFromTwoVectors(z48PVector3<T> a, z48PVector3<T> b) {
    a.Normalize();
    b.Normalize();
    const auto cosine = static_cast<double>(a.Dot(b));
    if (cosine >= 1) {
        *this = {};
    } else if (1 + cosine < 1e-6) {
        // Opposite directions: half a turn about any axis that stands upright on them.
        z48PVector3<T> axis =
            a.Cross(std::abs(a.x) < std::abs(a.y) ? z48PVector3<T>::UnitX() : z48PVector3<T>::UnitY());
        axis.Normalize();
        *this = {axis.x, axis.y, axis.z, 0};
    } else {
        const T root = z48Convert<T>(std::sqrt(2 * (1 + cosine)));
        const z48PVector3<T> axis = a.Cross(b) / root;
        *this = {axis.x, axis.y, axis.z, root / 2};
    }
}

template <class T>
constexpr z48PMatrix3<T> z48PQuaternion<T>::GetRotationMatrix(bool transposed) const {
    const T xx = 2 * x * x, yy = 2 * y * y, zz = 2 * z * z;
    const T xy = 2 * x * y, xz = 2 * x * z, yz = 2 * y * z;
    const T xw = 2 * x * w, yw = 2 * y * w, zw = 2 * z * w;
    z48PMatrix3<T> matrix{1 - yy - zz, xy - zw,     xz + yw,  //
                          xy + zw,     1 - xx - zz, yz - xw,  //
                          xz - yw,     yz + xw,     1 - xx - yy};
    if (transposed) matrix.Transpose();
    return matrix;
}

template <class T>
void z48PQuaternion<T>::SetFromRotationMatrix(const z48PMatrix3<T>& matrix, bool transposed) {
    const auto m = [&](size_t r, size_t c) -> double { return transposed ? matrix(c, r) : matrix(r, c); };
    const double trace = m(0, 0) + m(1, 1) + m(2, 2);
    if (trace > 0) {
        const double root = std::sqrt(trace + 1), share = 0.5 / root;
        *this = {z48Convert<T>((m(2, 1) - m(1, 2)) * share), z48Convert<T>((m(0, 2) - m(2, 0)) * share),
                 z48Convert<T>((m(1, 0) - m(0, 1)) * share), z48Convert<T>(root / 2)};
        return;
    }
    // The largest component first: the others are divided by it.
    size_t i = m(0, 0) < m(1, 1) ? 1 : 0;
    if (m(2, 2) > m(i, i)) i = 2;
    const size_t j = (i + 1) % 3, k = (j + 1) % 3;
    const double root = std::sqrt(m(i, i) - m(j, j) - m(k, k) + 1), share = 0.5 / root;
    std::array<T, 3> axis{};
    axis[i] = z48Convert<T>(root / 2);
    axis[j] = z48Convert<T>((m(j, i) + m(i, j)) * share);
    axis[k] = z48Convert<T>((m(k, i) + m(i, k)) * share);
    *this = {axis[0], axis[1], axis[2], z48Convert<T>((m(k, j) - m(j, k)) * share)};
}

template <class T>
T z48PQuaternion<T>::GetRoll() const {
    const double dx = x, dy = y, dz = z, dw = w;
    return z48Convert<T>(std::atan2(2 * (dw * dx + dy * dz), dw * dw - dx * dx - dy * dy + dz * dz));
}

template <class T>
T z48PQuaternion<T>::GetPitch() const {
    const double dx = x, dy = y, dz = z, dw = w;
    return z48Convert<T>(ArcSine(2 * (dw * dy - dx * dz)));
}

template <class T>
T z48PQuaternion<T>::GetYaw() const {
    const double dx = x, dy = y, dz = z, dw = w;
    return z48Convert<T>(std::atan2(2 * (dw * dz + dx * dy), dw * dw + dx * dx - dy * dy - dz * dz));
}

template <class T>
z48PVector3<T> z48PQuaternion<T>::GetEulerAngles() const {
    const auto degrees = [](double radians) {
        const double angle = z48Convert<T>(radians) * (180 / std::numbers::pi);
        if (std::abs(angle) < 1e-5) return T(0);
        const T positive = z48Convert<T>(angle < 0 ? angle + 360 : angle);
        return positive < T(360) ? positive : T(0);
    };
    // Near the poles, where the turned x axis points straight up or down, the rotations about x and y cannot be told
    // apart.
    constexpr T kPole = static_cast<T>(0.499);
    constexpr T kQuarterTurn = static_cast<T>(std::numbers::pi / 2);
    const double dx = x, dy = y, dz = z, dw = w;
    const double test = dx * dy + dz * dw;
    if (test > kPole) return {0, degrees(2 * std::atan2(dx, dw)), degrees(kQuarterTurn)};
    if (test < -kPole) return {0, degrees(-2 * std::atan2(dx, dw)), degrees(-kQuarterTurn)};
    return {degrees(std::atan2(2 * (dx * dw - dy * dz), 1 - 2 * dx * dx - 2 * dz * dz)),
            degrees(std::atan2(2 * (dy * dw - dx * dz), 1 - 2 * dy * dy - 2 * dz * dz)), degrees(ArcSine(2 * test))};
}

template <class T>
z48PQuaternion<T> z48PQuaternion<T>::Lerp(double t, const z48PQuaternion& a, const z48PQuaternion& b, bool shortest) {
    const double sign = shortest && Dot(a, b) < 0 ? -1 : 1;
    const z48PQuaternion blend = Blend(a, sign * (1 - t), b, t);
    z48PVector4<T> unit(blend.x, blend.y, blend.z, blend.w);
    unit.Normalize();
    return z48PQuaternion(unit.ToArray());
}

template <class T>
z48PQuaternion<T> z48PQuaternion<T>::Slerp(double t, const z48PQuaternion& a, const z48PQuaternion& b, bool shortest) {
    const double cosine = Dot(a, b), sign = shortest && cosine < 0 ? -1 : 1;
    const double angle = ArcCosine(sign * cosine), sine = std::sin(angle);
    // Too near to divide by the sine, or opposite to each other and so the same rotation.
    if (angle < 0.001 || sine < 1e-6) return Blend(a, sign, b, 0);
    return Blend(a, sign * std::sin((1 - t) * angle) / sine, b, std::sin(t * angle) / sine);
}

template <class T>
z48PQuaternion<T> z48PQuaternion<T>::Squad(double t, const z48PQuaternion& p, const z48PQuaternion& a,
                                           const z48PQuaternion& b, const z48PQuaternion& q, bool shortest) {
    return Slerp(2 * t * (1 - t), Slerp(t, p, q, shortest), Slerp(t, a, b, false), false);
}

template <class T>
constexpr z48PMatrix3<T>::z48PMatrix3(const z48PQuaternion<T>& rotation, bool transposed)
    : z48PMatrix3(rotation.GetRotationMatrix(transposed)) {}

template <class T>
constexpr void z48PVector3<T>::Rotate(const z48PQuaternion<T>& rotation) {
    *this = rotation.RotateVector(*this);
}

template <class T>
constexpr void z48PVector4<T>::Rotate(const z48PQuaternion<T>& rotation) {
    *this = rotation.TransformVector4(*this);
}

template <class T>
constexpr void z48PMatrix4<T>::Rotate(const z48PQuaternion<T>& rotation, bool transposed) {
    Apply(rotation.GetMatrix4(), transposed);
}
