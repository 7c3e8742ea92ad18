// Scalar mathematics over the number types int32_t, float and double, and the angle functions in fixed point.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

#include "Platform/Core/Numbers.h"

// How the angle functions are computed: by the library, or by polynomials good to eight or to three digits.
enum class ETrigPrecision : int32_t { Library, High, Low };

// Angles are radians. Results are formed in double and cut toward zero for int32_t, unless something else is said.
template <class T>
class z48PMath {
public:
    // About 1 / sqrt(x), good to five digits. Finite for 0, so that 0 * InvSqrt(0) is 0.
    static constexpr float InvSqrt(float x) {
        const float half = 0.5f * x;
        float y = std::bit_cast<float>(0x5F3759DF - (std::bit_cast<int32_t>(x) >> 1));
        y *= 1.5f - half * y * y;
        y *= 1.5f - half * y * y;
        return y;
    }
    static constexpr float Sqrt(float x) { return x * InvSqrt(x); }
    static constexpr float Length(float x, float y) { return Sqrt(x * x + y * y); }

    // For an integer below 1 the answer is 0.
    static T Log2(T x);
    // The smallest power of two that is not below x; 0 for 0.
    static constexpr T NextPowerOfTwo(T x) {
        uint32_t v = z48Saturate<uint32_t>(x) - 1;
        for (const int shift : {1, 2, 4, 8, 16}) v |= v >> shift;
        return static_cast<T>(v + 1);
    }
    static constexpr double DegToRad(T x) { return x / 57.29577951308232; }
    static T RandomRange(T a, T b);

    // Replaces a row-major n x n matrix by its inverse. There is no pivoting: a zero that turns up on the diagonal
    // ends it with false and leaves the matrix half changed.
    static bool InvertMatrix(T* matrix, int32_t n);

    // The heading turns from the x axis toward -z, the elevation rises from that plane toward y. A Vector has the
    // members x, y and z.
    template <class Vector>
    static void CartesianToSpherical(const Vector& v, T& heading, T& elevation, T& radius) {
        const double x = v.x, y = v.y, z = v.z;
        radius = Cut(std::sqrt(x * x + y * y + z * z));
        heading = Cut(std::atan2(-z, x));
        elevation = Cut(std::atan2(y, std::sqrt(x * x + z * z)));
    }
    template <class Vector>
    static void SphericalToCartesian(T heading, T elevation, T radius, Vector& v, ETrigPrecision precision) {
        const T level = radius * Cos(elevation, precision);
        v.x = level * Cos(heading, precision);
        v.y = radius * Sin(elevation, precision);
        v.z = -level * Sin(heading, precision);
    }

    // The way from one place to another on the WGS-84 ellipsoid, all in degrees: the azimuth at its start (-180 to 180,
    // clockwise from north) and its length in metres. One pass without iteration: up to a third of a percent short on
    // east-west ways.
    static void GeodesicDistAzimuth(T latitude1, T longitude1, T latitude2, T longitude2, T& azimuth, T& distance);

    static T Sin(T x, ETrigPrecision precision);
    static T Cos(T x, ETrigPrecision precision);
    static T Tan(T x, ETrigPrecision precision);
    static T ASin(T x, ETrigPrecision precision);
    static T ACos(T x, ETrigPrecision precision);
    static T ATan(T x, ETrigPrecision precision);
    static T ATan2(T y, T x, ETrigPrecision precision);

    static T HalfAngleSin(T cosA) { return Cut(std::sqrt((1.0 - cosA) / 2)); }
    static T HalfAngleCos(T cosA) { return Cut(std::sqrt((1.0 + cosA) / 2)); }
    // The cosine that belongs to a sine, and the other way round.
    static T Complement(T v) { return Cut(std::sqrt(1.0 - static_cast<double>(v) * v)); }
    static constexpr T DoubleAngleSin(T sinA, T cosA) { return 2 * sinA * cosA; }
    static constexpr T DoubleAngleCos(T sinA) { return 1 - 2 * sinA * sinA; }
    static constexpr T DoubleAngleCosFromCos(T cosA) { return 2 * cosA * cosA - 1; }
    static constexpr T SumSin(T sinA, T cosA, T sinB, T cosB) { return sinA * cosB + cosA * sinB; }
    static constexpr T DiffSin(T sinA, T cosA, T sinB, T cosB) { return sinA * cosB - cosA * sinB; }
    static constexpr T SumCos(T sinA, T cosA, T sinB, T cosB) { return cosA * cosB - sinA * sinB; }
    static constexpr T DiffCos(T sinA, T cosA, T sinB, T cosB) { return cosA * cosB + sinA * sinB; }

    // An angle in degrees as whole degrees, minutes and seconds; the degrees are rounded down.
    static void ToDegMinSec(T value, T& degrees, T& minutes, T& seconds);

private:
    static constexpr T Cut(double value) {
        if constexpr (std::integral<T>) {
            return z48Saturate<T>(value);
        } else {
            return static_cast<T>(value);
        }
    }
};

// The angle functions without floating point: all numbers are signed with 16 fraction bits (1.0 is 65536), good to
// three digits.
class z48PFixedTrig {
public:
    static int32_t Sin(int32_t x);
    static int32_t Cos(int32_t x);
    // 2^32, the steepest slope, at a quarter of the turn.
    static int64_t Tan(int32_t x);
    // Arguments beyond 1 count as 1.
    static int32_t ASin(int32_t x);
    static int32_t ACos(int32_t x);
    static int32_t ATan(int32_t x);
    static int32_t ATan2(int32_t y, int32_t x);
};
