/*
 * Compares the project's own trigonometry, roots, matrix inverse, angle formats and ellipsoid
 * distances with the standard library or known results. The real-valued functions run for float
 * and double at two precisions, and the fixed-point ones work on integers that hold 65536 times
 * the value. Each error bound belongs to one function, so replacing an approximation means
 * checking its bound again. Special inputs such as zero, poles and the smallest integer follow the
 * broad sweeps.
 */
#include "Platform/Geometry/Math.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/Vector3.h"

namespace {

template <class T>
class MathTrig : public testing::Test {};
using RealTypes = testing::Types<float, double>;
TYPED_TEST_SUITE(MathTrig, RealTypes);

// Every function over the whole range that it folds, against the library.
TYPED_TEST(MathTrig, FollowsTheLibraryAllAround) {
    using Math = z48PMath<TypeParam>;
    const std::pair<ETrigPrecision, double> precisions[] = {{ETrigPrecision::Low, 2e-4}, {ETrigPrecision::High, 2e-6}};
    for (const auto& [precision, error] : precisions) {
        // The range goes past a full turn, 6.28, on both sides, so the folding of angles is tested
        // as well.
        for (double angle = -7; angle <= 7; angle += 0.01) {
            // The library is given this already rounded value too, so rounding to float is not
            // counted as an error of the function.
            const auto x = static_cast<TypeParam>(angle);
            EXPECT_NEAR(Math::Sin(x, precision), std::sin(x), error) << x;
            EXPECT_NEAR(Math::Cos(x, precision), std::cos(x), 6 * error) << x;
            const double tangent = std::tan(x);
            // The tangent's slope is 1 + tan^2, so the same error in the angle grows by that
            // factor near the poles.
            EXPECT_NEAR(Math::Tan(x, precision), tangent, 5 * error * (1 + tangent * tangent)) << x;
            EXPECT_NEAR(Math::ATan(x, precision), std::atan(x), error) << x;
            // The inputs come from the library, so the bounds below measure the inverse functions
            // alone.
            const TypeParam y = Math::Sin(x, ETrigPrecision::Library), run = Math::Cos(x, ETrigPrecision::Library);
            EXPECT_NEAR(Math::ATan2(y, run, precision), std::atan2(y, run), error) << x;
            // The arc sine and arc cosine have one bound for both precisions.
            EXPECT_NEAR(Math::ASin(y, precision), std::asin(y), 1e-4) << x;
            EXPECT_NEAR(Math::ACos(run, precision), std::acos(run), 1e-4) << x;
        }
    }
}

}  // namespace

TEST(FixedTrig, FollowsTheLibraryAllAround) {
    // Turns a real value into fixed point: 0.5 becomes 32768.
    const auto fixed = [](double v) { return z48Round<int32_t>(v * 65536); };
    for (double x = -20; x <= 20; x += 0.01) {
        EXPECT_NEAR(z48PFixedTrig::Sin(fixed(x)), std::sin(x) * 65536, 20) << x;
        EXPECT_NEAR(z48PFixedTrig::Cos(fixed(x)), std::cos(x) * 65536, 85) << x;
        EXPECT_NEAR(z48PFixedTrig::ATan(fixed(x)), std::atan(x) * 65536, 6) << x;
        const double s = std::sin(x), c = std::cos(x);
        EXPECT_NEAR(z48PFixedTrig::ATan2(fixed(s), fixed(c)), std::atan2(s, c) * 65536, 7) << x;
        EXPECT_NEAR(z48PFixedTrig::ASin(fixed(s)), std::asin(s) * 65536, 300) << x;
        const double slope = s / c;
        EXPECT_NEAR(static_cast<double>(z48PFixedTrig::Tan(fixed(x))), slope * 65536, 80 * (1 + slope * slope)) << x;
    }
    // 411775 is a full turn, 2 pi * 65536 rounded. Whole turns must fold away exactly, not just
    // closely.
    EXPECT_EQ(z48PFixedTrig::Sin(411775 + 100), z48PFixedTrig::Sin(100));
    EXPECT_EQ(z48PFixedTrig::Cos(2 * 411775 + 1), z48PFixedTrig::Cos(1));
    EXPECT_EQ(z48PFixedTrig::ATan2(0, -5), 205887);
    EXPECT_EQ(z48PFixedTrig::ATan2(-5, 0), -102944);
    EXPECT_EQ(z48PFixedTrig::ATan2(0, 0), 0);
    // The smallest integer has no positive counterpart in 32 bits, so taking its absolute value
    // there would overflow. The answer is an eighth of a turn less a half turn.
    EXPECT_EQ(z48PFixedTrig::ATan2(INT32_MIN, INT32_MIN), 51472 - 205887);
    // 70000 is more than 1, which is 65536, and is treated as 1.
    EXPECT_EQ(z48PFixedTrig::ACos(70000), 0);
    // At a quarter turn the tangent has no finite value; a fixed large one is returned, and it
    // needs 64 bits.
    EXPECT_EQ(z48PFixedTrig::Tan(102944), int64_t{1} << 32);
}

TEST(Math, WholeNumberHelpers) {
    // Zero stays zero and a power of two stays itself; other values go up, as 33 to 64.
    for (const auto& [x, power] : {std::pair(0, 0), {1, 1}, {2, 2}, {33, 64}, {64, 64}, {(1 << 30) - 1, 1 << 30}}) {
        EXPECT_EQ(z48PMath<int32_t>::NextPowerOfTwo(x), power);
    }
    // The logarithm is cut down: 512 <= 1000 < 1024 gives 9.
    EXPECT_EQ(z48PMath<int32_t>::Log2(1000), 9);
    for (int32_t i = 0; i < 31; ++i) EXPECT_EQ(z48PMath<int32_t>::Log2(1 << i), i);
    for (int i = 0; i < 1000; ++i) {
        const int32_t random = z48PMath<int32_t>::RandomRange(-5, 5);
        EXPECT_LE(std::abs(random), 5);
    }
}

TEST(Math, SinesAndCosinesOfOtherAngles) {
    using Math = z48PMath<double>;
    constexpr double kError = 1e-15;
    // Half angles and complements follow from one value only up to sign. Both angles lie in the
    // first quarter turn, where the positive root is right.
    const double a = 0.7, b = 0.4, sinA = std::sin(a), cosA = std::cos(a), sinB = std::sin(b), cosB = std::cos(b);
    EXPECT_NEAR(Math::HalfAngleSin(cosA), std::sin(a / 2), kError);
    EXPECT_NEAR(Math::HalfAngleCos(cosA), std::cos(a / 2), kError);
    EXPECT_NEAR(Math::Complement(sinA), cosA, kError);
    EXPECT_NEAR(Math::DoubleAngleSin(sinA, cosA), std::sin(2 * a), kError);
    // This one starts from the sine, the next from the cosine; swapping the two gives the wrong
    // sign.
    EXPECT_NEAR(Math::DoubleAngleCos(sinA), std::cos(2 * a), kError);
    EXPECT_NEAR(Math::DoubleAngleCosFromCos(cosA), std::cos(2 * a), kError);
    EXPECT_NEAR(Math::SumSin(sinA, cosA, sinB, cosB), std::sin(a + b), kError);
    EXPECT_NEAR(Math::DiffSin(sinA, cosA, sinB, cosB), std::sin(a - b), kError);
    EXPECT_NEAR(Math::SumCos(sinA, cosA, sinB, cosB), std::cos(a + b), kError);
    EXPECT_NEAR(Math::DiffCos(sinA, cosA, sinB, cosB), std::cos(a - b), kError);
}

TEST(Math, FastRoots) {
    EXPECT_NEAR(z48PMath<float>::InvSqrt(4), 0.5, 1e-5);
    EXPECT_NEAR(z48PMath<float>::Length(3, 4), 5, 1e-4);
    // Zero is checked apart because its inverse root is not finite.
    EXPECT_EQ(z48PMath<float>::Sqrt(0), 0);
}

TEST(Math, InverseOfAMatrix) {
    float matrix[] = {2, 1, 0, 1, 4, 1, 0, 1, 3};
    // The inverse overwrites its input, so a copy is kept for the product, which must be the unit
    // matrix.
    const float original[] = {2, 1, 0, 1, 4, 1, 0, 1, 3};
    ASSERT_TRUE(z48PMath<float>::InvertMatrix(matrix, 3));
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            float sum = 0;
            for (int k = 0; k < 3; ++k) sum += matrix[3 * row + k] * original[3 * k + column];
            EXPECT_NEAR(sum, row == column, 1e-6);
        }
    }
    // This matrix is its own inverse, yet the zero in its first diagonal place makes the call
    // fail. False therefore does not prove that no inverse exists.
    int32_t noPivot[] = {0, 1, 1, 0};
    EXPECT_FALSE(z48PMath<int32_t>::InvertMatrix(noPivot, 2));
}

TEST(Math, DegreesMinutesSeconds) {
    const struct {
        double value, degrees, minutes, seconds;
    } cases[] = {{10.5, 10, 30, 0}, {48.2083 + 1e-9, 48, 12, 29}, {-0.25, -1, 45, 0}, {13, 13, 0, 0}};
    for (const auto& c : cases) {
        double degrees, minutes, seconds;
        z48PMath<double>::ToDegMinSec(c.value, degrees, minutes, seconds);
        EXPECT_EQ(std::tuple(degrees, minutes, seconds), std::tuple(c.degrees, c.minutes, c.seconds)) << c.value;
    }
    // Whatever the value, no part may be negative or run over.
    for (int i = 0; i < 3600; ++i) {
        double degrees, minutes, seconds;
        z48PMath<double>::ToDegMinSec(i / 3600.0, degrees, minutes, seconds);
        EXPECT_TRUE(minutes >= 0 && minutes < 60 && seconds >= 0 && seconds < 60) << i;
    }
}

TEST(Math, SphericalAndBack) {
    const z48PVector3<double> v(3, -4, 12);
    double heading, elevation, radius;
    z48PMath<double>::CartesianToSpherical(v, heading, elevation, radius);
    EXPECT_DOUBLE_EQ(radius, 13);
    // The heading is taken from x and the negated z; y goes into the elevation.
    EXPECT_DOUBLE_EQ(heading, std::atan2(-12, 3));
    z48PVector3<double> back;
    // The library precision is needed here, since the approximations err by far more than 1e-12.
    z48PMath<double>::SphericalToCartesian(heading, elevation, radius, back, ETrigPrecision::Library);
    EXPECT_LT((back - v).Length(), 1e-12);
}

TEST(Math, WaysOnTheEllipsoid) {
    const struct {
        double latitude1, longitude1, latitude2, longitude2, azimuth, distance;
    } cases[] = {
        {0, 0, 1, 0, 0, 110574.39}, {0, 0, 0, 1, 90, 110946.26},       {52, 13, 52.1, 13.1, 31.58, 13067.07},
        {48, 11, 48, 11, 0, 0},     {90, 0, -90, 0, 180, 20003931.46}, {0, 179.5, 0, -179.5, 90, 110946.26},
    };
    for (const auto& c : cases) {
        double azimuth, distance;
        z48PMath<double>::GeodesicDistAzimuth(c.latitude1, c.longitude1, c.latitude2, c.longitude2, azimuth, distance);
        EXPECT_NEAR(azimuth, c.azimuth, 0.01) << c.latitude1 << ' ' << c.longitude1;
        EXPECT_NEAR(distance, c.distance, 0.01) << c.latitude1 << ' ' << c.longitude1;
    }
}
