/*
 * Checks the 3x3 and 4x4 matrix templates against hand-worked integer cases and against algebraic
 * laws on random matrices. The explicit instantiations build the templates for three element
 * types, and the tests then run on values. Two helpers serve the random tests: one fills a matrix
 * from a seeded generator, the other reduces two matrices to their largest element difference for
 * comparison with a tolerance. The generators have fixed seeds, so a failure repeats on the same
 * standard library.
 */
#include "Platform/Geometry/Matrix4.h"

#include <gtest/gtest.h>

#include <random>

#include "Platform/Geometry/Quaternion.h"

using mat3 = z48PMatrix3<float>;
using mat3i = z48PMatrix3<int32_t>;
using mat3d = z48PMatrix3<double>;
using mat4 = z48PMatrix4<float>;
using mat4d = z48PMatrix4<double>;

// Explicit instantiation compiles the ordinary members of the template for this element type,
// including those no test calls, so a member that does not compile for integers stops the build.
template class z48PMatrix3<int32_t>;
template class z48PMatrix3<float>;
template class z48PMatrix3<double>;
template class z48PMatrix4<int32_t>;
template class z48PMatrix4<float>;
template class z48PMatrix4<double>;

namespace {

template <class M>
double LargestDifference(const M& a, const M& b) {
    // M must hold nothing but its elements in one unbroken block, because the count comes from the
    // object's size and the index runs on from the first row through the whole matrix.
    const M difference = a - b;
    double largest = 0;
    const size_t count = sizeof(M) / sizeof(difference[0][0]);
    for (size_t i = 0; i < count; ++i) largest = std::max(largest, std::abs(static_cast<double>(difference[0][i])));
    return largest;
}

template <class M>
M RandomMatrix(std::mt19937& random) {
    // M must have double elements, since the count divides by sizeof(double): a mat4d gives 128 /
    // 8 = 16, while a float matrix of 64 bytes would be filled only halfway.
    std::uniform_real_distribution<double> element(-1, 1);
    M matrix;
    for (size_t i = 0; i < sizeof(M) / sizeof(double); ++i) matrix[0][i] = element(random);
    return matrix;
}

}  // namespace

TEST(Matrix3, ProductTakesTheRightOneFirst) {
    const mat3i a(1, 2, 0, 0, 1, 0, 0, 0, 1), b(1, 0, 0, 3, 1, 0, 0, 0, 1);
    // The constructor takes its values row by row, so the first element of the product is 1 * 1 +
    // 2 * 3 = 7.
    EXPECT_EQ(a * b, mat3i(7, 2, 0, 3, 1, 0, 0, 0, 1));
    EXPECT_EQ(a * (b * vec3i(5, 6, 7)), (a * b) * vec3i(5, 6, 7));
    // A vector on the left counts as a row: both sides give (5, 2 * 5 + 6, 7) = (5, 16, 7).
    EXPECT_EQ(vec3i(5, 6, 7) * a, a.GetTransposed() * vec3i(5, 6, 7));
    mat3i inPlace = a;
    inPlace *= b;
    EXPECT_EQ(inPlace, a * b);
}

TEST(Matrix3, Inverse) {
    mat3 inverse;
    EXPECT_TRUE(mat3(2, 0, 0, 0, 4, 0, 0, 0, 8).GetInverse(inverse, 0));
    EXPECT_EQ(inverse, mat3(0.5, 0, 0, 0, 0.25, 0, 0, 0, 0.125));

    // The second row is twice the first, so the determinant is zero. Invert must report that and
    // leave the matrix as it was.
    mat3 dependent(1, 2, 3, 2, 4, 6, 0, 0, 1);
    EXPECT_FALSE(dependent.Invert(0));
    EXPECT_EQ(dependent, mat3(1, 2, 3, 2, 4, 6, 0, 0, 1));

    // The determinant is 8, so inversion succeeds, but each 0.5 on the diagonal becomes 0 in an
    // integer. Success therefore does not promise a usable integer inverse.
    mat3i half(2, 0, 0, 0, 2, 0, 0, 0, 2);
    EXPECT_TRUE(half.Invert(0));
    EXPECT_EQ(half, mat3i::Zero());

    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        const auto matrix = RandomMatrix<mat3d>(random);
        mat3d other;
        // Matrices that are nearly singular are refused at this tolerance and skipped, because
        // rounding errors grow in their inverses and would break the tight bound below.
        if (matrix.GetInverse(other, 0.01)) {
            EXPECT_LT(LargestDifference(matrix * other, mat3d::Identity()), 1e-11);
        }
    }
}

TEST(Matrix3, IndexesBeyondTheMatrixAreHarmless) {
    // A default matrix is the identity, which the comparison below depends on. Writes to row 3 or
    // column 100 must change nothing, and reading row 3 gives a default vector.
    mat3 matrix;
    matrix.SetRow(3, {7, 7, 7});
    matrix.SetColumn(100, {7, 7, 7});
    EXPECT_EQ(matrix, mat3::Identity());
    EXPECT_EQ(matrix.GetRow(3), vec3());
}

TEST(Matrix4, InverseAndDeterminantOfRandomMatrices) {
    std::mt19937 random(2);
    for (int i = 0; i < 200; ++i) {
        const auto a = RandomMatrix<mat4d>(random), b = RandomMatrix<mat4d>(random);
        // The determinant of a product equals the product of the determinants, which tests
        // multiplication and determinant together without known values.
        EXPECT_NEAR((a * b).GetDeterminant(), a.GetDeterminant() * b.GetDeterminant(), 1e-12);
        mat4d inverse;
        if (std::abs(a.GetDeterminant()) > 0.01 && a.GetInverse(inverse, 1e-3)) {
            EXPECT_LT(LargestDifference(a * inverse, mat4d::Identity()), 1e-8);
        }
    }
    EXPECT_FALSE(mat4::Zero().Invert(0));
    // Exchanging x and y is its own inverse. The zero in the top left corner catches an
    // elimination that divides by the first diagonal element without exchanging rows.
    mat4 exchanged(0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
    EXPECT_TRUE(exchanged.Invert(1e-5f));
    EXPECT_EQ(exchanged, mat4(0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1));
    EXPECT_FALSE(z48PMatrix4<int32_t>::Zero().Invert(0));
}

TEST(Matrix4, RigidInverseIsTheInverse) {
    z48PQuaternion<double> turn;
    // The axis has length 1 (0.36 + 0.64) and the angle is in radians. Only a turn and a shift go
    // into the matrix, as the rigid inverse holds for no scaling.
    turn.SetFromAxisAngle(0.7, vec3d(0.6, 0, 0.8));
    mat4d matrix;
    matrix.Translate({3, -4, 5});
    matrix.Rotate(turn);
    EXPECT_LT(LargestDifference(matrix * matrix.GetInverseRigid(), mat4d::Identity()), 1e-14);
}

TEST(Matrix4, WhatIsAppliedLastMovesThePointFirst) {
    mat4 matrix;
    matrix.Translate({1, 2, 3});
    EXPECT_EQ(matrix.GetColumn(3), z48PVector4<float>(1, 2, 3, 1));
    matrix.Scale({4, 5, 6});
    // The point is scaled to (4, 5, 6) and then shifted to (5, 7, 9). In the other order the
    // result would be (8, 15, 24).
    EXPECT_EQ(matrix.TransformPoint({1, 1, 1}), vec3(5, 7, 9));
}

// Whatever is built or applied in the transposed layout is the transpose of the same step in the other one.
TEST(Matrix4, TransposedLayout) {
    z48PQuaternion<double> turn;
    turn.SetFromAxisAngle(1.1, vec3d(0, 0.6, 0.8));
    const auto steps = [&](mat4d& m, bool transposed, int step) {
        switch (step) {
            case 0:
                return m.Translate({1, 2, 3}, transposed);
            case 1:
                return m.Scale({2, 3, 4}, transposed);
            case 2:
                return m.Rotate(turn, transposed);
            case 3:
                return m.SetOrtho(-1, 2, -3, 4, 1, 10, transposed);
            case 4:
                return m.SetFrustum(-1, 2, -3, 4, 1, 10, transposed);
            case 5:
                return m.SetPerspectiveAngles(10, 20, 30, 40, 1, 10, transposed);
            default:
                return m.SetPerspective(60, 1.5, 1, 10, transposed);
        }
    };
    std::mt19937 random(3);
    for (int step = 0; step < 7; ++step) {
        // Both matrices start from the same random values, one transposed, so a step that builds
        // on earlier contents is compared as well as one that replaces them.
        auto matrix = RandomMatrix<mat4d>(random), transposed = matrix.GetTransposed();
        steps(matrix, false, step);
        steps(transposed, true, step);
        EXPECT_LT(LargestDifference(matrix, transposed.GetTransposed()), 1e-14) << "step " << step;
    }
}

// The corners of the visible volume become the corners of the cube from -1 to 1.
TEST(Matrix4, ProjectionsMapTheVolumeToTheCube) {
    const auto near = [](const vec3d& a, const vec3d& b) { return a.Distance(b) < 1e-12; };
    mat4d ortho, frustum;
    ortho.SetOrtho(-1, 2, -3, 4, 1, 10);
    frustum.SetFrustum(-1, 2, -3, 4, 1, 10);
    EXPECT_TRUE(near(ortho.TransformPoint({-1, -3, -1}), {-1, -1, -1}));
    // The view looks along negative z, so the far plane at distance 10 lies at z = -10 and maps to
    // 1.
    EXPECT_TRUE(near(ortho.TransformPoint({2, 4, -10}), {1, 1, 1}));
    EXPECT_TRUE(near(frustum.TransformPoint({-1, -3, -1}), {-1, -1, -1}));
    // The frustum widens with distance: the near corner (2, 4) at distance 1 becomes (20, 40) at
    // distance 10, and the division by w brings it back to (1, 1, 1).
    EXPECT_TRUE(near(frustum.TransformPoint({20, 40, -10}), {1, 1, 1}));

    mat4d angles, sides;
    angles.SetPerspectiveAngles(30, 20, 37, 45, 1, 100);
    const auto tangent = [](double degrees) { return std::tan(degrees * std::numbers::pi / 180); };
    // The angles come in the order up, down, right, left, in degrees, while SetFrustum takes left,
    // right, bottom, top. With the near plane at 1 each side is just the tangent of its angle.
    sides.SetFrustum(-tangent(45), tangent(37), -tangent(20), tangent(30), 1, 100);
    EXPECT_LT(LargestDifference(angles, sides), 1e-14);
    angles.SetPerspective(60, 2, 1, 100);
    // 60 is the full vertical angle, so each half is 30 degrees, and the aspect ratio 2 doubles
    // the width.
    sides.SetFrustum(-2 * tangent(30), 2 * tangent(30), -tangent(30), tangent(30), 1, 100);
    EXPECT_LT(LargestDifference(angles, sides), 1e-14);
}
