// Angle functions out of tables. Counts every call by its kind and writes the counts to "trigonometry_output.txt" in
// the current folder when it goes.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>

#include "Platform/Core/Z48Std.h"

class CTrigEmulator : public z48PHeapObject {
public:
    // The bits of the mask; each of the last two kinds has four.
    enum ETables : uint32_t {
        tableSin = 1 << 0,
        tableASin = 1 << 1,
        tableCos = 1 << 2,
        tableACos = 1 << 3,
        tableTan = 1 << 4 | 1 << 6 | 1 << 8 | 1 << 10,
        tableATan = 1 << 5 | 1 << 7 | 1 << 9 | 1 << 11,
    };

    // The size is cut to whole steps per degree, one at least.
    CTrigEmulator(uint32_t tables, int32_t size);
    ~CTrigEmulator();
    CTrigEmulator(const CTrigEmulator&) = delete;
    CTrigEmulator& operator=(const CTrigEmulator&) = delete;

    // Fills the tables of the mask; an operation without its table answers 0. False when memory runs out.
    bool BuildTables();

    // Angles are radians. Without interpolation the answer is that of the table entry before the argument. What has no
    // answer gives 2147483647.
    template <std::floating_point T>
    T Sin(T x, bool interpolate) {
        return static_cast<T>(Answer(kindSin, x, interpolate));
    }
    template <std::floating_point T>
    T Cos(T x, bool interpolate) {
        return static_cast<T>(Answer(kindCos, x, interpolate));
    }
    template <std::floating_point T>
    T ASin(T x, bool interpolate) {
        return static_cast<T>(Answer(kindASin, x, interpolate));
    }
    template <std::floating_point T>
    T ACos(T x, bool interpolate) {
        return static_cast<T>(Answer(kindACos, x, interpolate));
    }
    template <std::floating_point T>
    T Tan(T x, bool interpolate) {
        return static_cast<T>(Answer(kindTan, x, interpolate));
    }
    template <std::floating_point T>
    T Cot(T x, bool interpolate) {
        const T tangent = Tan(x, interpolate);
        return tangent != 0 ? 1 / tangent : static_cast<T>(kNoAnswer);
    }
    template <std::floating_point T>
    T ATan(T x, bool interpolate) {
        return static_cast<T>(Answer(kindATan, x, interpolate));
    }
    template <std::floating_point T>
    T ATan2(T y, T x, bool interpolate) {
        return static_cast<T>(AnswerATan2(y, x, interpolate));
    }

private:
    static constexpr double kNoAnswer = 2147483647.0;
    enum EKind { kindSin, kindCos, kindASin, kindACos, kindTan, kindATan, kindATan2, kindCount };
    struct TTableForm;
    static const TTableForm kForms[];

    double Answer(EKind kind, double x, bool interpolate);
    double AnswerATan2(double y, double x, bool interpolate);
    // At a position from 0 to 1 within the table.
    double Lookup(EKind kind, double position, bool interpolate) const;

    uint32_t m_mask;
    int32_t m_size;
    std::array<z48std::vector<double>, kindATan2> m_tables;
    std::array<int32_t, kindCount> m_calls{};
};
