/*
 * Turns a camera matrix into integer terms with 24 fractional bits, depth first, since a constant
 * depth decides how the column and row terms are scaled before Project divides them.
 */
#include "Engine/Camera/GroundProjection.h"

#include <bit>
#include <cmath>

CGroundProjection::TTerm CGroundProjection::MakeTerm(double x, double z, double constant) {
    constexpr double kOne = 1 << 24;
    return {z48Round<int64_t>(x * kOne), z48Round<int64_t>(z * kOne), z48Round<int64_t>(constant * kOne)};
}

void CGroundProjection::Build(const z48PMatrix4<float>& matrix, const vec2i& screen, double offset, const vec2i& eye) {
    // Of a row of the matrix added to a multiple of the last one, for places at height 0.
    const auto makeTerm = [&](double factor, size_t row, double rowFactor, double lastFactor) {
        const auto element = [&](size_t column) {
            return factor * (rowFactor * matrix(row, column) + lastFactor * matrix(3, column));
        };
        return MakeTerm(element(0), element(2), element(3));
    };
    m_eye = eye;
    m_depth = makeTerm(1, 3, 1, 0);
    m_shift = 0;
    double scale = 1;
    if (m_depth.x == 0 && m_depth.z == 0 && std::abs(m_depth.constant) > 1) {
        // Rounds the divisor up to a power of two and carries its sign in the scale: a constant of
        // -5 gives shift 3 and scale -1.6, and n * -1.6 / 8 equals n / -5.
        m_shift = std::bit_width(static_cast<uint64_t>(std::abs(m_depth.constant)) - 1);
        scale = std::ldexp(1.0, m_shift) / static_cast<double>(m_depth.constant);
    }
    m_column = makeTerm(screen.x * scale, 0, -1, 1);
    m_row = makeTerm(screen.y * scale, 1, 1, offset);
}
