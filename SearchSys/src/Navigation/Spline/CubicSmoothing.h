// De Boor's cubic smoothing spline: of all curves that stray from the given values by no more than is allowed in sum,
// the one that bends least ("A Practical Guide to Splines", SMOOTH with SETUPQ and CHOL1D).
#pragma once

#include <array>
#include <span>

#include "Platform/Core/Z48Std.h"

class CCubicSmoothing {
public:
    // A value at a place along the curve, and how far the curve may stray from it.
    struct TSample {
        double t = 0;
        double value = 0;
        double tolerance = 1;
    };
    // The curve behind a sample: value, and its first, second and third derivative there.
    struct TPiece {
        std::array<double, 4> c{};

        double GetValue(double h) const { return c[0] + h * (c[1] + h * (c[2] / 2 + h * c[3] / 6)); }
        double GetSlope(double h) const { return c[1] + h * (c[2] + h * c[3] / 2); }
    };

    // Receives a piece for each sample; the last one has no curve behind it. The sum is that of the squares of how far
    // the curve strays, each divided by its tolerance. False when no such curve is found. Two samples are joined by a
    // straight line.
    bool Fit(std::span<const TSample> samples, double allowedSum, z48std::vector<TPiece>& pieces);

private:
    struct TRow {
        double h = 0;  // to the next sample
        // The band of the matrix that stands for the straying, from its diagonal on, and that of the whole system,
        // which is then factored in place.
        std::array<double, 3> straying{};
        std::array<double, 3> system{};
        double kink = 0;  // of the line through the samples
        double u = 0;     // the second derivatives, up to a factor
        double qu = 0;    // what they move the sample by, up to a factor
    };

    bool SetUp(std::span<const TSample> samples);
    void Solve(double p);
    double GetStraying(std::span<const TSample> samples) const;

    z48std::vector<TRow> m_rows;  // keeps its memory from one curve to the next
};
