// What the matrices of three and of four rows have in common. Elements lie row by row; vectors are columns, so that
// the product M * v transforms v, and A * B transforms by B first.
//
// M is the matrix itself, V the vector that fits it, N the number of rows.
#pragma once

#include <array>
#include <concepts>
#include <span>

#include "Platform/Core/Assert.h"
#include "Platform/Geometry/Fixed.h"

// Stores an N x N matrix as one flat array and gives the derived class M its arithmetic, with M
// passed in as a template argument so that results come back as M and not as this base.
// Element-wise operators run through one shared loop, while rows, columns and vector products go
// through V's ToArray and its constructor from an array. Results are built in a fresh matrix or
// array before anything is assigned, so an operand may also be the target. M must derive from this
// class with itself as the argument, because the casts to M rest on that.
template <class M, class V, class T, size_t N>
class z48PMatrixOps {
public:
    // A new matrix is the identity.
    constexpr z48PMatrixOps() { SetIdentity(); }
    constexpr explicit z48PMatrixOps(std::span<const T, N * N> elements) { Set(elements); }
    // Takes exactly N * N values, row by row: 9 for N = 3, 16 for N = 4. The cast lets integer
    // literals such as 0 and 1 fill a matrix of another number type.
    template <std::convertible_to<T>... E>
    requires(sizeof...(E) == N * N) constexpr z48PMatrixOps(E... elements) : m_elements{static_cast<T>(elements)...} {}

    static constexpr M Identity() { return M(); }
    static constexpr M Zero() {
        // Starts as the identity, so the ones on the diagonal have to be overwritten.
        M zero;
        zero.Fill(0);
        return zero;
    }

    constexpr void Set(std::span<const T, N * N> elements) {
        for (size_t i = 0; i < N * N; ++i) m_elements[i] = elements[i];
    }
    constexpr void Fill(T value) { m_elements.fill(value); }
    constexpr void SetZero() { Fill(0); }
    constexpr void SetIdentity() {
        // Diagonal elements lie N + 1 apart: for N = 3 these are the indices 0, 4 and 8.
        for (size_t i = 0; i < N * N; ++i) m_elements[i] = i % (N + 1) == 0 ? T(1) : T(0);
    }

    // Row and element access are unchecked; the rows follow each other, so that [0] is the whole matrix.
    constexpr T* operator[](size_t row) { return m_elements.data() + N * row; }
    constexpr const T* operator[](size_t row) const { return m_elements.data() + N * row; }
    constexpr T& operator()(size_t row, size_t column) { return m_elements[N * row + column]; }
    constexpr const T& operator()(size_t row, size_t column) const { return m_elements[N * row + column]; }

    // An index that does not exist is logged; it reads as zeros and writes nothing.
    constexpr V GetRow(size_t row) const { return IsRow(row) ? Gather(N * row, 1) : V(); }
    // A column starts at its own index and steps a whole row at a time: for N = 4, column 3 reads
    // the elements 3, 7, 11 and 15.
    constexpr V GetColumn(size_t column) const { return IsColumn(column) ? Gather(column, N) : V(); }
    constexpr void SetRow(size_t row, const V& v) {
        if (IsRow(row)) Scatter(v, N * row, 1);
    }
    constexpr void SetColumn(size_t column, const V& v) {
        if (IsColumn(column)) Scatter(v, column, N);
    }

    // Exact, without tolerance: results that differ only by rounding are unequal.
    friend constexpr bool operator==(const M& a, const M& b) { return a.m_elements == b.m_elements; }

    friend constexpr M operator+(const M& a, const M& b) {
        return Each([](T p, T q) { return p + q; }, a, b);
    }
    friend constexpr M operator-(const M& a, const M& b) {
        return Each([](T p, T q) { return p - q; }, a, b);
    }
    // Adds s to all N * N elements, not just to the diagonal.
    friend constexpr M operator+(const M& a, T s) {
        return Each([s](T p) { return p + s; }, a);
    }
    friend constexpr M operator-(const M& a, T s) {
        return Each([s](T p) { return p - s; }, a);
    }
    friend constexpr M operator*(const M& a, T s) {
        return Each([s](T p) { return p * s; }, a);
    }
    friend constexpr M operator-(const M& a) {
        return Each([](T p) { return -p; }, a);
    }
    friend constexpr M operator*(const M& a, const M& b) {
        M product;
        for (size_t r = 0; r < N; ++r) {
            for (size_t c = 0; c < N; ++c) {
                // Starting from the first term leaves k to run from 1; the identity that product
                // began with is overwritten completely.
                T sum = a(r, 0) * b(0, c);
                for (size_t k = 1; k < N; ++k) sum += a(r, k) * b(k, c);
                product(r, c) = sum;
            }
        }
        return product;
    }
    friend constexpr V operator*(const M& a, const V& v) {
        const std::array<T, N> in = v.ToArray();
        std::array<T, N> out{};
        for (size_t r = 0; r < N; ++r)
            for (size_t c = 0; c < N; ++c) out[r] += a(r, c) * in[c];
        return V(out);
    }
    // The vector as a row.
    friend constexpr V operator*(const V& v, const M& a) {
        const std::array<T, N> in = v.ToArray();
        std::array<T, N> out{};
        for (size_t r = 0; r < N; ++r)
            for (size_t c = 0; c < N; ++c) out[c] += in[r] * a(r, c);
        return V(out);
    }
    // Takes v as a row, unlike Transform below, which takes it as a column; the two agree for
    // symmetric matrices but not in general.
    friend constexpr V& operator*=(V& v, const M& a) { return v = v * a; }

    constexpr M& operator+=(const M& b) { return Self() = Self() + b; }
    constexpr M& operator-=(const M& b) { return Self() = Self() - b; }
    // Multiplies on the right, so b acts on a column vector before what the matrix held so far.
    constexpr M& operator*=(const M& b) { return Self() = Self() * b; }
    constexpr M& operator+=(T s) { return Self() = Self() + s; }
    constexpr M& operator-=(T s) { return Self() = Self() - s; }
    constexpr M& operator*=(T s) { return Self() = Self() * s; }

    constexpr void Transform(V& v) const { v = Self() * v; }

    constexpr M GetTransposed() const {
        M transposed;
        for (size_t r = 0; r < N; ++r)
            for (size_t c = 0; c < N; ++c) transposed(c, r) = (*this)(r, c);
        return transposed;
    }
    // Goes through a second matrix, since writing (c, r) in place would destroy an element that is
    // still to be read.
    constexpr void Transpose() { Self() = GetTransposed(); }

private:
    constexpr M& Self() { return static_cast<M&>(*this); }
    constexpr const M& Self() const { return static_cast<const M&>(*this); }

    static constexpr bool IsRow(size_t row) {
        // The result decides whether the caller touches the elements at all. The index is
        // unsigned, so a negative value passed in turns into a huge one and fails too.
        return z48PAssert(row < N, N == 3 ? "iRow < 3" : "iRow < 4", M::kSource, __LINE__);
    }
    static constexpr bool IsColumn(size_t column) {
        return z48PAssert(column < N, N == 3 ? "iCol < 3" : "iCol < 4", M::kSource, __LINE__);
    }

    // Does not check its arguments: first and step must keep all N reads inside the array, which
    // the callers ensure by testing the index first.
    constexpr V Gather(size_t first, size_t step) const {
        std::array<T, N> line{};
        for (size_t i = 0; i < N; ++i) line[i] = m_elements[first + i * step];
        return V(line);
    }
    constexpr void Scatter(const V& v, size_t first, size_t step) {
        const std::array<T, N> line = v.ToArray();
        for (size_t i = 0; i < N; ++i) m_elements[first + i * step] = line[i];
    }

    // Calls f once per index with the elements at that place from each matrix, so the same loop
    // serves negation with one matrix and addition with two.
    template <class F, class... Ms>
    static constexpr M Each(F f, const Ms&... m) {
        M result;
        for (size_t i = 0; i < N * N; ++i) result.m_elements[i] = f(m.m_elements[i]...);
        return result;
    }

    // Has no initial value of its own, so each constructor has to fill it. Element (r, c) is at N
    // * r + c, which the row pointers and Set from a span also rely on.
    std::array<T, N * N> m_elements;
};
