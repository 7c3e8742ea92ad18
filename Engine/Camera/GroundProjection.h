// From places on the ground to pixels in whole numbers: fast enough for every vertex of the map.
//
// Both coordinates of a pixel are quotients of terms that are linear in the place. For a camera that looks straight
// down the divisor is the same everywhere; the terms are then scaled so that it becomes a power of two.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Matrix4.h"
#include "Platform/Geometry/Vector2.h"

class CGroundProjection {
public:
    // The matrix takes places relative to the eye, in 1/32 map units. offset moves the pixels down, in halves of the
    // screen.
    void Build(const z48PMatrix4<float>& matrix, const vec2i& screen, double offset, const vec2i& eye);

    // For a place in 1/32 map units. What is behind the camera lands somewhere.
    vec2i Project(int64_t x, int64_t z) const {
        x -= m_eye.x;
        z -= m_eye.y;
        if (m_shift > 0) return {Halve(m_column.At(x, z) >> m_shift), Halve(m_row.At(x, z) >> m_shift)};
        int64_t depth = m_depth.At(x, z);
        if (depth == 0) depth = 1;
        return {Halve(z48Divide(m_column.At(x, z), depth)), Halve(z48Divide(m_row.At(x, z), depth))};
    }

private:
    struct TTerm {
        int64_t x = 0;
        int64_t z = 0;
        int64_t constant = 0;

        // Far outside the world it wraps.
        int64_t At(int64_t placeX, int64_t placeZ) const { return x * placeX + z * placeZ + constant; }
    };
    static TTerm MakeTerm(double x, double z, double constant);

    // Quotients are twice the pixel, so that it can be rounded.
    static int32_t Halve(int64_t twice) { return z48Saturate<int32_t>((twice >> 1) + (twice & 1)); }

    vec2i m_eye;
    TTerm m_column;
    TTerm m_row;
    TTerm m_depth;
    int32_t m_shift = 0;  // 0 while the depth varies
};
