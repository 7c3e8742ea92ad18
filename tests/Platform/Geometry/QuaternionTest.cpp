/*
 * Tests quaternions as rotations: direction of turn, order of products, conversion to matrices,
 * angles and axes, and interpolation. Turn builds rotations from degrees, RandomRotation supplies
 * arbitrary ones, and Difference compares two rotations without regard to sign. Many checks go
 * there and back, so they test a pair of conversions against each other, while the fixed cases pin
 * down the conventions that such a round trip cannot reveal.
 */
#include "Platform/Geometry/Quaternion.h"

#include <gtest/gtest.h>

#include <random>

using quat = z48PQuaternion<float>;
using quatd = z48PQuaternion<double>;

// As with the matrices, this compiles the ordinary members for integers too, although no test runs
// on an integer quaternion.
template class z48PQuaternion<int32_t>;
template class z48PQuaternion<float>;
template class z48PQuaternion<double>;

namespace {

constexpr double kDegree = std::numbers::pi / 180;

template <class T>
z48PQuaternion<T> Turn(double degrees, const z48PVector3<T>& axis) {
    z48PQuaternion<T> turn;
    // SetFromAxisAngle takes radians and the tests speak in degrees. The axis is passed on as it
    // is, so callers give unit vectors.
    turn.SetFromAxisAngle(degrees * kDegree, axis);
    return turn;
}

quatd RandomRotation(std::mt19937& random) {
    std::normal_distribution<double> part;
    // Four independent normal values have no preferred direction, so after normalising the
    // rotations are spread evenly.
    z48PVector4<double> v(part(random), part(random), part(random), part(random));
    v.Normalize();
    return quatd(v.ToArray());
}

// How far two rotations are apart; q and -q are the same one.
double Difference(const quatd& a, const quatd& b) {
    // For unit quaternions the dot product is the cosine of half the angle between them, so 0
    // means equal and 90 degrees apart gives about 0.293. The measure grows with the square of the
    // angle: a bound of 1e-14 still admits about 3e-7 radians.
    return 1 - std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
}

}  // namespace

TEST(Quaternion, TurnsCounterClockwise) {
    EXPECT_LT(Turn<double>(90, vec3d::UnitZ()).RotateVector(vec3d::UnitX()).Distance(vec3d::UnitY()), 1e-15);
    const quatd heading = Turn<double>(90, vec3d::UnitY()), pitch = Turn<double>(90, vec3d::UnitX());
    // The right one turns first.
    EXPECT_LT((heading * pitch).RotateVector(vec3d::UnitY()).Distance(vec3d::UnitX()), 1e-15);
    // The pitch takes z to -y, and the heading turns about y and leaves it there.
    EXPECT_LT((heading * pitch).GetZAxis().Distance(-vec3d::UnitY()), 1e-15);
}

TEST(Quaternion, AngleAndAxis) {
    double angle = 1;
    vec3d axis;
    // No rotation has no axis of its own, so z is reported with angle 0. The angle starts at 1 to
    // show that it is written.
    quatd().GetAxisAngle(angle, axis);
    EXPECT_EQ(angle, 0);
    EXPECT_EQ(axis, vec3d::UnitZ());
    Turn<double>(130, vec3d(0.6, 0, -0.8)).GetAxisAngle(angle, axis);
    EXPECT_NEAR(angle, 130 * kDegree, 1e-14);
    EXPECT_LT(axis.Distance({0.6, 0, -0.8}), 1e-15);
}

TEST(Quaternion, MatricesGoThereAndBack) {
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
        const quatd q = RandomRotation(random);
        for (const bool transposed : {false, true}) {
            quatd back;
            back.SetFromRotationMatrix(q.GetRotationMatrix(transposed), transposed);
            // The sign of a quaternion is lost in a matrix, so the result may come back negated,
            // which Difference ignores.
            EXPECT_LT(Difference(q, back), 1e-14);
            back.SetFromMatrix4(q.GetMatrix4(transposed), transposed);
            EXPECT_LT(Difference(q, back), 1e-14);
        }
        EXPECT_LT(q.GetAxes()[1].Distance(q.RotateVector(vec3d::UnitY())), 1e-14);
        // The transposed axes belong to the opposite rotation: its third axis is the vector that q
        // turns onto z.
        EXPECT_LT(q.RotateVector(q.GetAxes(true)[2]).Distance(vec3d::UnitZ()), 1e-14);
    }
}

TEST(Quaternion, EulerAnglesLieInOneTurn) {
    const auto expect = [](const quat& q, const vec3& angles) {
        EXPECT_LT(q.GetEulerAngles().Distance(angles), 1e-3) << angles.x << " " << angles.y << " " << angles.z;
    };
    expect(quat(), {0, 0, 0});
    expect(Turn<float>(-30, vec3::UnitX()), {330, 0, 0});
    // Here x * y + z * w is 0.5, so the z angle is 90 degrees and turns about x and y can no
    // longer be told apart. The x angle is then 0 and y takes the whole turn; the next case is the
    // same at -0.5.
    expect(quat(0.5, 0.5, 0.5, 0.5), {0, 90, 90});
    expect(quat(0.5, -0.5, 0.5, -0.5), {0, 90, 270});
    // Just below zero, a whole turn rounds up to 360, which is 0.
    EXPECT_LT(quat(-1.1e-7f, 0, 0, 1).GetEulerAngles().x, 360);
}

TEST(Quaternion, EachAngleByItself) {
    // The single angles are in radians, unlike GetEulerAngles, which gives degrees.
    EXPECT_NEAR(Turn<double>(30, vec3d::UnitX()).GetRoll(), 30 * kDegree, 1e-15);
    EXPECT_NEAR(Turn<double>(30, vec3d::UnitY()).GetPitch(), 30 * kDegree, 1e-15);
    EXPECT_NEAR(Turn<double>(130, vec3d::UnitZ()).GetYaw(), 130 * kDegree, 1e-15);
}

TEST(Quaternion, EulerAnglesMakeUpTheRotation) {
    std::mt19937 random(4);
    for (int i = 0; i < 500; ++i) {
        const quatd q = RandomRotation(random);
        const vec3d angles = q.GetEulerAngles();
        // Near the poles, from a z angle of about 86 degrees, the x and y angles are poorly
        // determined, so these rotations are left out of the tight comparison.
        if (std::abs(q.x * q.y + q.z * q.w) > 0.499) continue;
        // The order is part of the convention: x turns first, then z, then y.
        EXPECT_LT(Difference(q, Turn<double>(angles.y, vec3d::UnitY()) * Turn<double>(angles.z, vec3d::UnitZ()) *
                                    Turn<double>(angles.x, vec3d::UnitX())),
                  1e-14);
    }
}

TEST(Quaternion, BetweenTwoDirections) {
    std::mt19937 random(2);
    std::uniform_real_distribution<double> part(-1, 1);
    for (int i = 0; i < 500; ++i) {
        vec3d a(part(random), part(random), part(random)), b(part(random), part(random), part(random));
        // Every tenth pair points in opposite directions, where the cross product vanishes and any
        // perpendicular axis will do. The factor 2 also shows that the lengths need not match.
        if (i % 10 == 0) b = a * -2.0;
        quatd turn;
        turn.SetFromTwoVectors(a, b);
        a.Normalize();
        b.Normalize();
        EXPECT_LT(turn.RotateVector(a).Distance(b), 1e-12);
    }
}

TEST(Quaternion, Interpolation) {
    const quatd a = Turn<double>(20, vec3d::UnitX()), b = Turn<double>(80, vec3d::UnitX());
    // A quarter of the way from 20 to 80 degrees is 35.
    EXPECT_LT(Difference(quatd::Slerp(0.25, a, b, false), Turn<double>(35, vec3d::UnitX())), 1e-15);
    // Negating b leaves its rotation alone but puts it on the far side. With the flag set,
    // interpolation still takes the short way.
    EXPECT_LT(Difference(quatd::Slerp(0.25, a, b * -1.0, true), Turn<double>(35, vec3d::UnitX())), 1e-15);
    EXPECT_LT(Difference(quatd::Lerp(0.5, a, b * -1.0, true), Turn<double>(50, vec3d::UnitX())), 1e-15);
    // The long way round: 300 degrees.
    EXPECT_LT(Difference(quatd::Slerp(0.5, a, b * -1.0, false), Turn<double>(-130, vec3d::UnitX())), 1e-15);
    for (const double t : {0.0, 0.3, 1.0}) {
        EXPECT_EQ(quatd::Slerp(t, a, a, false), a);
        EXPECT_LT(Difference(quatd::Slerp(t, a, a * -1.0, true), a), 1e-15);
        // From a to -a the sine of the angle between them is zero, so the usual weights would
        // divide by zero. The result must still be a.
        EXPECT_LT(Difference(quatd::Slerp(t, a, a * -1.0, false), a), 1e-15);
    }
    EXPECT_LT(Difference(quatd::Squad(0, a, b, a, b, true), a), 1e-15);
    EXPECT_LT(Difference(quatd::Squad(1, a, b, a, b, true), b), 1e-15);
}
