/*
 * Fits a smoothing cubic spline: the smoothest curve whose squared distances from the samples,
 * each measured in its tolerance, add up to about an allowed sum. SetUp checks the samples and
 * prepares what doesn't depend on the smoothing. Solve then finds the curve for one value of p,
 * and GetStraying tells how far that one strays. Fit repeats these two until the sum is met, and
 * writes the coefficients. All of them share m_rows, so SetUp has to come first and the samples
 * must stay the same throughout.
 */
#include "SearchSys/src/Navigation/Spline/CubicSmoothing.h"

#include <cmath>

#include "Platform/Core/Assert.h"

namespace {

constexpr double kLeast = 1e-6;  // of an interval and of a tolerance

double Square(double x) {
    return x * x;
}

}  // namespace

// False when t doesn't rise by more than kLeast from sample to sample, or a tolerance isn't above
// it. Both are divided by or scaled with later on. All samples are checked before it gives up, so
// that each bad one is reported.
bool CCubicSmoothing::SetUp(std::span<const TSample> samples) {
    const size_t count = samples.size();
    m_rows.assign(count, {});
    bool isSound = true;
    for (size_t i = 0; i + 1 < count; ++i) {
        m_rows[i].h = samples[i + 1].t - samples[i].t;
        isSound &= Z48_ASSERT_AS(m_rows[i].h > kLeast, i == 0 ? "v[0][3] > 1E-6" : "v[i][3]>1E-6");
    }
    for (size_t i = 0; i < count; ++i) {
        isSound &= Z48_ASSERT_AS(samples[i].tolerance > kLeast, i == 0           ? "dx[0]>1E-6"
                                                                : i + 1 == count ? "dx[npm1]>1E-6"
                                                                                 : "dx[i]>1E-6");
    }
    if (!isSound) return false;

    // Each inner sample weighs on the kinks at itself and at its neighbours.
    std::array<double, 3> before{}, beforeThat{};
    for (size_t i = 1; i + 1 < count; ++i) {
        const double h0 = m_rows[i - 1].h, h1 = m_rows[i].h;
        const std::array<double, 3> q = {samples[i - 1].tolerance / h0, -samples[i].tolerance * (1 / h0 + 1 / h1),
                                         samples[i + 1].tolerance / h1};
        // The matrix is symmetric with five bands, so a row keeps its diagonal and the two entries
        // to the right. These are known one and two samples later, hence the writes to earlier
        // rows.
        m_rows[i].straying[0] = Square(q[0]) + Square(q[1]) + Square(q[2]);
        if (i >= 2) m_rows[i - 1].straying[1] = before[1] * q[0] + before[2] * q[1];
        if (i >= 3) m_rows[i - 2].straying[2] = beforeThat[2] * q[0];
        beforeThat = before;
        before = q;
        // The change of slope at the sample: values 0, 1, 0 at t = 0, 1, 2 give -1 - 1 = -2.
        m_rows[i].kink =
            (samples[i + 1].value - samples[i].value) / h1 - (samples[i].value - samples[i - 1].value) / h0;
    }
    return true;
}

// p runs from 0, for the straight line that fits best, to 1, for a curve through all samples.
void CCubicSmoothing::Solve(double p) {
    const size_t last = m_rows.size() - 1;
    for (size_t i = 1; i < last; ++i) {
        TRow& row = m_rows[i];
        const double smoothness = 6 * (1 - p);
        row.system = {smoothness * row.straying[0] + 2 * p * (m_rows[i - 1].h + row.h),
                      smoothness * row.straying[1] + p * row.h, smoothness * row.straying[2]};
    }
    // Factors the system, and solves it forward in the same sweep.
    for (size_t i = 1; i < last; ++i) {
        TRow& row = m_rows[i];
        row.u = row.kink;
        // The rows above already hold the quotients here, not the entries, since each row is
        // divided at the end of its turn.
        if (i >= 2) row.u -= m_rows[i - 1].system[1] * m_rows[i - 1].u;
        if (i >= 3) row.u -= m_rows[i - 2].system[2] * m_rows[i - 2].u;
        const auto [diagonal, beside, beyond] = row.system;
        if (i + 1 < last) {
            m_rows[i + 1].system[0] -= beside / diagonal * beside;
            m_rows[i + 1].system[1] -= beside / diagonal * beyond;
        }
        if (i + 2 < last) m_rows[i + 2].system[0] -= beyond / diagonal * beyond;
        row.system[1] = beside / diagonal;
        row.system[2] = beyond / diagonal;
    }
    // The curve doesn't bend at its two ends.
    m_rows[0].u = m_rows[last].u = 0;
    // Runs backwards, because each row needs the finished u of the two behind it.
    for (size_t i = last - 1; i >= 1; --i) {
        TRow& row = m_rows[i];
        row.u = row.u / row.system[0] - (i + 1 < last ? m_rows[i + 1].u * row.system[1] : 0) -
                (i + 2 < last ? m_rows[i + 2].u * row.system[2] : 0);
    }
    double slope = 0;
    for (size_t i = 0; i < last; ++i) {
        const double next = (m_rows[i + 1].u - m_rows[i].u) / m_rows[i].h;
        m_rows[i].qu = next - slope;
        slope = next;
    }
    m_rows[last].qu = -slope;
}

// Leaves out the factor (1 - p) squared, which is 1 / (1 + q) squared; Fit divides by it. After
// Solve(0) it is 1.
double CCubicSmoothing::GetStraying(std::span<const TSample> samples) const {
    double sum = 0;
    for (size_t i = 0; i < samples.size(); ++i) sum += Square(m_rows[i].qu * samples[i].tolerance);
    return 36 * sum;
}

// Once pieces has been resized, a false result leaves it unfinished, so it must not be used then.
bool CCubicSmoothing::Fit(std::span<const TSample> samples, double allowedSum, z48std::vector<TPiece>& pieces) {
    const size_t count = samples.size();
    if (count < 2 || !SetUp(samples)) return false;
    pieces.assign(count, {});
    if (count == 2) {
        pieces[0].c = {samples[0].value, (samples[1].value - samples[0].value) / m_rows[0].h};
        pieces[1].c[0] = samples[1].value;
        return true;
    }

    // The curve strays by the allowed sum for one p, which is found by a secant search over q = p / (1 - p).
    constexpr int32_t kMostSteps = 100;
    constexpr double kPrecision = 0.01;
    Solve(0);
    double straying = GetStraying(samples);
    double q = 0;
    // If the straight line is already near enough, q stays 0 and the line is the result.
    if (straying > allowedSum) {
        double bending = 0;
        for (size_t i = 1; i < count; ++i) {
            const double u0 = m_rows[i - 1].u, u1 = m_rows[i].u;
            bending += m_rows[i - 1].h * (u0 * (u0 + u1) + u1 * u1);
        }
        const double wanted = 1 / std::sqrt(allowedSum);
        double reached = 1 / std::sqrt(straying), previous = 0, previouslyReached = reached;
        // A first guess, which the loop corrects. Values 0, 1, 0 at t = 0, 1, 2 with tolerances of
        // 1 stray by 2/3; for an allowed sum of 1/6 the guess is 18, and the next step gives 9,
        // which fits.
        q = -(reached - wanted) * straying / (6 * bending * reached);
        for (int32_t step = 0;; ++step) {
            // An allowed sum of 0 makes wanted infinite and q with it, so a curve through all
            // samples can't be had this way.
            if (step == kMostSteps || !std::isfinite(q)) return false;
            Solve(q / (1 + q));
            straying = GetStraying(samples) / Square(1 + q);
            if (std::abs(straying - allowedSum) <= kPrecision * allowedSum) break;
            reached = 1 / std::sqrt(straying);
            const double next = q - (q - previous) * (reached - wanted) / (reached - previouslyReached);
            previous = q;
            previouslyReached = reached;
            q = next;
        }
    }

    const double p = q / (1 + q);
    for (size_t i = 0; i < count; ++i) {
        // The coefficients are the value and the derivatives at the sample, not yet divided by 2
        // and 6. In the example above, the middle one gets 2/3 and a second derivative of -1.5.
        pieces[i].c[0] = samples[i].value - 6 / (1 + q) * Square(samples[i].tolerance) * m_rows[i].qu;
        pieces[i].c[2] = 6 * p * m_rows[i].u;
        if (!std::isfinite(pieces[i].c[0]) || !std::isfinite(pieces[i].c[2])) return false;
    }
    // Needs a loop of its own, as it reads c[0] and c[2] of the next piece. The last piece keeps 0
    // for c[1] and c[3].
    for (size_t i = 0; i + 1 < count; ++i) {
        auto& c = pieces[i].c;
        const double h = m_rows[i].h;
        c[3] = (pieces[i + 1].c[2] - c[2]) / h;
        c[1] = (pieces[i + 1].c[0] - c[0]) / h - (c[2] + c[3] * h / 3) * h / 2;
    }
    return true;
}
