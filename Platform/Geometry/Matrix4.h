// The 4x4 matrix: transforms and projections of space.
//
// Translations stand in the last column and the projection in the last row. Every operation that builds or applies a
// transform can also work on the transpose of this layout, the element order that OpenGL calls column-major. Applying
// a transform always puts it before what the matrix did so far: after m.Translate(t) a point is moved by t first.
#pragma once

#include <cmath>
#include <numbers>

#include "Platform/Geometry/Matrix3.h"
#include "Platform/Geometry/Vector4.h"

template <class T>
class z48PMatrix4 : public z48PMatrixOps<z48PMatrix4<T>, z48PVector4<T>, T, 4> {
public:
    static constexpr std::string_view kSource = Z48_SOURCE;

    using z48PMatrixOps<z48PMatrix4, z48PVector4<T>, T, 4>::z48PMatrixOps;
    using z48PMatrixOps<z48PMatrix4, z48PVector4<T>, T, 4>::Set;

    constexpr z48PMatrix4() = default;
    // The block becomes the upper left one of the identity.
    constexpr explicit z48PMatrix4(const z48PMatrix3<T>& block) { Set(block); }
    constexpr void Set(const z48PMatrix3<T>& block) {
        this->SetIdentity();
        for (size_t r = 0; r < 3; ++r)
            for (size_t c = 0; c < 3; ++c) (*this)(r, c) = block(r, c);
    }
    static constexpr z48PMatrix4 Diagonal(T x, T y, T z, T w) {
        return {x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, w};
    }

    // A point under a transform that may hold a projection. The point must not lie in the plane of the eye.
    constexpr z48PVector3<T> TransformPoint(const z48PVector3<T>& point) const {
        const z48PVector4<T> p = *this * z48PVector4<T>(point, 1);
        return {z48Divide(p.x, p.w), z48Divide(p.y, p.w), z48Divide(p.z, p.w)};
    }

    constexpr void SetOrtho(T left, T right, T bottom, T top, T near, T far, bool transposed = false) {
        const T width = right - left, height = top - bottom, depth = far - near;
        *this = Diagonal(z48Divide<T>(2, width), z48Divide<T>(2, height), z48Divide<T>(-2, depth), 1);
        (*this)(0, 3) = z48Divide<T>(-(right + left), width);
        (*this)(1, 3) = z48Divide<T>(-(top + bottom), height);
        (*this)(2, 3) = z48Divide<T>(-(far + near), depth);
        if (transposed) this->Transpose();
    }
    constexpr void SetFrustum(T left, T right, T bottom, T top, T near, T far, bool transposed = false) {
        const T width = right - left, height = top - bottom, depth = far - near;
        *this = Diagonal(z48Divide<T>(2 * near, width), z48Divide<T>(2 * near, height),
                         z48Divide<T>(-(far + near), depth), 0);
        (*this)(0, 2) = z48Divide<T>(right + left, width);
        (*this)(1, 2) = z48Divide<T>(top + bottom, height);
        (*this)(2, 3) = z48Divide<T>(-2 * far * near, depth);
        (*this)(3, 2) = -1;
        if (transposed) this->Transpose();
    }
    // From the angles, in degrees, between the line of sight and the four sides.
    void SetPerspectiveAngles(T top, T bottom, T right, T left, T near, T far, bool transposed = false) {
        SetFrustum(-near * Tangent(left), near * Tangent(right), -near * Tangent(bottom), near * Tangent(top), near,
                   far, transposed);
    }
    // From the vertical field of view, in degrees, and the width in heights.
    void SetPerspective(T verticalAngle, T aspect, T near, T far, bool transposed = false) {
        const T top = near * Tangent(verticalAngle / 2.0), right = top * aspect;
        SetFrustum(-right, right, -top, top, near, far, transposed);
    }

    constexpr void Translate(const z48PVector3<T>& offset, bool transposed = false) {
        z48PMatrix4 translation;
        translation.SetColumn(3, z48PVector4<T>(offset, 1));
        Apply(translation, transposed);
    }
    constexpr void Scale(const z48PVector3<T>& factors, bool transposed = false) {
        Apply(Diagonal(factors.x, factors.y, factors.z, 1), transposed);
    }
    // By a unit quaternion; defined in Platform/Geometry/Quaternion.h.
    constexpr void Rotate(const z48PQuaternion<T>& rotation, bool transposed = false);

    // The inverse of a rotation followed by a translation. The last row stays.
    constexpr z48PMatrix4 GetInverseRigid() const {
        const z48PMatrix3<T> turnedBack = z48PMatrix3<T>(*this).GetTransposed();
        const z48PVector4<T> offset = this->GetColumn(3);
        z48PMatrix4 inverse(turnedBack);
        inverse.SetColumn(3, z48PVector4<T>(-(turnedBack * z48PVector3<T>(offset.x, offset.y, offset.z))));
        inverse.SetRow(3, this->GetRow(3));
        return inverse;
    }
    constexpr void InvertRigid() { *this = GetInverseRigid(); }

    // False, logged, and with the matrix unchanged, when it has no inverse: when elimination meets a column without an
    // element of at least epsilon.
    constexpr bool Invert(T epsilon) { return GetInverse(*this, epsilon); }
    constexpr bool GetInverse(z48PMatrix4& inverse, T epsilon) const;

    constexpr T GetDeterminant() const {
        T sum = 0;
        for (size_t c = 0; c < 4; ++c) {
            const T part = (*this)(0, c) * GetMinor(0, c).GetDeterminant();
            sum += c % 2 == 0 ? part : -part;
        }
        return sum;
    }
    // What is left without that row and column.
    constexpr z48PMatrix3<T> GetMinor(size_t row, size_t column) const {
        z48PMatrix3<T> minor;
        for (size_t r = 0; r < 3; ++r)
            for (size_t c = 0; c < 3; ++c) minor(r, c) = (*this)(r + (r >= row), c + (c >= column));
        return minor;
    }

    constexpr void AddScaledRow(size_t row, size_t added, T factor) {
        for (size_t c = 0; c < 4; ++c) (*this)(row, c) += factor * (*this)(added, c);
    }
    constexpr void SwapRows(size_t first, size_t second) {
        for (size_t c = 0; c < 4; ++c) std::swap((*this)(first, c), (*this)(second, c));
    }

private:
    constexpr void Apply(const z48PMatrix4& transform, bool transposed) {
        *this = transposed ? transform.GetTransposed() * *this : *this * transform;
    }
    static T Tangent(double degrees) { return z48Convert<T>(std::tan(degrees * (std::numbers::pi / 180))); }
};

// Gauss-Jordan elimination on the matrix and, beside it, on the identity.
template <class T>
constexpr bool z48PMatrix4<T>::GetInverse(z48PMatrix4& inverse, T epsilon) const {
    z48PMatrix4 left = *this, right;
    for (size_t c = 0; c < 4; ++c) {
        size_t pivot = c;
        const auto isPivot = [&](T element) {
            return element != T(0) && (element < T(0) ? -element : element) >= epsilon;
        };
        while (pivot < 4 && !isPivot(left(pivot, c))) ++pivot;
        if (!Z48_ASSERT_AS(pivot < 4, "false")) return false;
        left.SwapRows(pivot, c);
        right.SwapRows(pivot, c);

        const T divisor = left(c, c);
        for (size_t k = 0; k < 4; ++k) {
            left(c, k) = z48Divide(left(c, k), divisor);
            right(c, k) = z48Divide(right(c, k), divisor);
        }
        for (size_t r = 0; r < 4; ++r) {
            if (r == c) continue;
            const T factor = -left(r, c);
            left.AddScaledRow(r, c, factor);
            right.AddScaledRow(r, c, factor);
        }
    }
    inverse = right;
    return true;
}

template <class T>
constexpr z48PMatrix3<T>::z48PMatrix3(const z48PMatrix4<T>& matrix) {
    for (size_t r = 0; r < 3; ++r)
        for (size_t c = 0; c < 3; ++c) (*this)(r, c) = matrix(r, c);
}

template <class T>
constexpr void z48PVector4<T>::Transform(const z48PMatrix4<T>& matrix, bool asRow) {
    *this = asRow ? *this * matrix : matrix * *this;
}
