// The 3x3 matrix: rotations, and the orientation blocks of Platform/Geometry/Matrix4.h.
#pragma once

#include "Platform/Geometry/MatrixOps.h"
#include "Platform/Geometry/Vector3.h"

template <class T>
class z48PMatrix4;

template <class T>
class z48PMatrix3 : public z48PMatrixOps<z48PMatrix3<T>, z48PVector3<T>, T, 3> {
public:
    static constexpr std::string_view kSource = Z48_SOURCE;

    using z48PMatrixOps<z48PMatrix3, z48PVector3<T>, T, 3>::z48PMatrixOps;
    using z48PMatrixOps<z48PMatrix3, z48PVector3<T>, T, 3>::Set;

    constexpr z48PMatrix3() = default;
    // The upper left block; defined in Platform/Geometry/Matrix4.h.
    constexpr explicit z48PMatrix3(const z48PMatrix4<T>& matrix);
    constexpr void Set(const z48PMatrix4<T>& matrix) { *this = z48PMatrix3(matrix); }
    // The rotation of a unit quaternion, or its transpose; defined in Platform/Geometry/Quaternion.h.
    constexpr explicit z48PMatrix3(const z48PQuaternion<T>& rotation, bool transposed = false);

    constexpr T GetDeterminant() const {
        return static_cast<T>(this->GetRow(0).Dot(this->GetRow(1).Cross(this->GetRow(2))));
    }

    // False for a matrix whose determinant is not larger than epsilon; the output is then what it would be without the
    // division by the determinant. That division runs in double: the inverse of an integer matrix is cut toward zero.
    constexpr bool GetInverse(z48PMatrix3& inverse, T epsilon) const {
        const z48PVector3<T> a = this->GetRow(0), b = this->GetRow(1), c = this->GetRow(2);
        const double determinant = GetDeterminant();
        inverse.SetColumn(0, b.Cross(c));
        inverse.SetColumn(1, c.Cross(a));
        inverse.SetColumn(2, a.Cross(b));
        if (!((determinant < 0 ? -determinant : determinant) > epsilon)) return false;
        for (size_t i = 0; i < 9; ++i) inverse[0][i] = z48Convert<T>(inverse[0][i] * (1 / determinant));
        return true;
    }
    // A matrix without inverse stays as it is.
    constexpr bool Invert(T epsilon) {
        z48PMatrix3 inverse;
        if (!GetInverse(inverse, epsilon)) return false;
        *this = inverse;
        return true;
    }
};

template <class T>
constexpr void z48PVector3<T>::Transform(const z48PMatrix3<T>& matrix, bool asRow) {
    *this = asRow ? *this * matrix : matrix * *this;
}
