/*
 * Replaces the angle functions by lookups in evenly spaced tables. BuildTables has to run first,
 * as the constructor only fixes the mask and the size. Answer then folds an argument into a
 * position from 0 to 1, using symmetry and period, and Lookup turns that into an entry or a blend
 * of two neighbours. The arctangent of two arguments has no table of its own and goes through that
 * of the plain arctangent.
 */
#include "Platform/Geometry/TrigEmulator.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kATanEnd = 100;  // where the arctangent's table ends
constexpr int32_t kATanSteps = 2000;

double PartOfTurn(double x) {
    return std::fmod(std::abs(x), 2 * kPi) / (2 * kPi);
}
// The outermost entries hold a full quarter turn, so that interpolated arguments of 100 and beyond
// end at exactly pi / 2 and not at the arctangent of 100.
double ATanEntry(double x) {
    return std::abs(x) < kATanEnd ? std::atan(x) : std::copysign(kPi / 2, x);
}

}  // namespace

// A table holds the function at even steps from the first argument to the last one, both included.
struct CTrigEmulator::TTableForm {
    uint32_t mask;
    double (*function)(double);
    double first, last;
};

// Indexed by EKind, so the rows must keep its order, which differs from that of the mask bits.
const CTrigEmulator::TTableForm CTrigEmulator::kForms[] = {
    {tableSin, std::sin, 0, 2 * kPi}, {tableCos, std::cos, 0, 2 * kPi}, {tableASin, std::asin, -1, 1},
    {tableACos, std::acos, -1, 1},    {tableTan, std::tan, 0, kPi / 2}, {tableATan, ATanEntry, -kATanEnd, kATanEnd},
};

// A size of 1000 becomes 720, and anything below 360 becomes 360.
CTrigEmulator::CTrigEmulator(uint32_t tables, int32_t size) : m_mask(tables), m_size(std::max(size / 360, 1) * 360) {}

CTrigEmulator::~CTrigEmulator() {
    FILE* file = std::fopen("trigonometry_output.txt", "w");
    if (!file) return;
    std::fprintf(file,
                 "Destroying CTrigEmulator object"
                 "No of sinuses: %d"
                 "No of cosines: %d"
                 "No of arcsinuses: %d"
                 "No of arccosines: %d"
                 "No of tangent: %d"
                 "No of arctangent: %d"
                 "No of arctangent2: %d",
                 m_calls[kindSin], m_calls[kindCos], m_calls[kindASin], m_calls[kindACos], m_calls[kindTan],
                 m_calls[kindATan], m_calls[kindATan2]);
    std::fclose(file);
}

bool CTrigEmulator::BuildTables() {
    for (size_t kind = 0; kind < m_tables.size(); ++kind) {
        const TTableForm& form = kForms[kind];
        // One bit of a kind's mask is enough to have its table built.
        if (!(m_mask & form.mask)) continue;
        const int32_t steps = kind == kindATan ? kATanSteps : m_size;
        if (!z48std::TryResize(m_tables[kind], static_cast<size_t>(steps) + 1)) return false;
        for (int32_t i = 0; i <= steps; ++i) {
            m_tables[kind][i] = form.function(form.first + (form.last - form.first) * i / steps);
        }
    }
    return true;
}

double CTrigEmulator::Lookup(EKind kind, double position, bool interpolate) const {
    const z48std::vector<double>& table = m_tables[kind];
    if (table.empty()) return 0;
    if (!(position >= 0 && position <= 1)) return kNoAnswer;
    const size_t steps = table.size() - 1;
    position *= static_cast<double>(steps);
    // Position 1 would otherwise make i the last entry and i + 1 run past the end. With 360 steps
    // it gives i = 359 and a share of 1, which interpolates to the last entry.
    const size_t i = std::min(static_cast<size_t>(position), steps - 1);
    return interpolate ? std::lerp(table[i], table[i + 1], position - static_cast<double>(i)) : table[i];
}

double CTrigEmulator::Answer(EKind kind, double x, bool interpolate) {
    ++m_calls[kind];
    switch (kind) {
        case kindSin:
            return std::copysign(1, x) * Lookup(kind, PartOfTurn(x), interpolate);
        case kindCos:
            return Lookup(kind, PartOfTurn(x), interpolate);
        case kindTan: {
            // The tangent repeats every half turn and is odd, so the table needs only a quarter
            // turn. 3 pi / 4 folds to -pi / 4, is looked up at 0.5 and gets its minus sign back.
            // With a size of 360 a step is a quarter degree, so the last 2.25 degrees go to
            // std::tan.
            const double fromZero = std::remainder(x, kPi);
            const double position = std::abs(fromZero) / (kPi / 2);
            // The last steps before the pole are too steep for a table.
            if ((1 - position) * m_size <= 9) return std::tan(x);
            return std::copysign(1, fromZero) * Lookup(kind, position, interpolate);
        }
        case kindATan:
            return Lookup(kind, std::clamp((x / kATanEnd + 1) / 2, 0.0, 1.0), interpolate);
        default:
            return Lookup(kind, (x + 1) / 2, interpolate);
    }
}

double CTrigEmulator::AnswerATan2(double y, double x, bool interpolate) {
    double angle = y == 0 ? 0 : std::copysign(kPi / 2, y);
    if (x != 0) {
        angle = Answer(kindATan, y / x, interpolate);
        --m_calls[kindATan];  // it counts as one call of its own kind
        // The quotient loses the quadrant: for y = 1 and x = -1 it yields -pi / 4, and adding pi
        // gives 3 pi / 4.
        if (x < 0) angle += y < 0 ? -kPi : kPi;
    }
    ++m_calls[kindATan2];
    return angle;
}
