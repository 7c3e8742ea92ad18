/*
 * Turns the samples and errors of an elevation tile into a compact bit stream and back. PackDeltas
 * writes the first sample in 16 bits and then the steps between neighbours, each as a 3-bit class
 * and a magnitude with its sign; PackRLE writes errors as compact numbers. Both use ForEachRun to
 * gather equal numbers but mark a run differently: class 0 for steps, the value 32767 for errors.
 * The total count is not stored, so a reader must pass a span of the size that was written.
 */
#include "Engine/MapRes/WorldMap/Data/ElvPacker.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <iterator>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"

namespace {

// Only the writers use this limit; the readers accept shorter runs too.
constexpr size_t kShortestRun = 4;

// The bits that the magnitudes of each class have. Class 0 announces a run.
constexpr uint32_t kClassBits = 3;
// The entries must rise, because the writer searches them with lower_bound. The widest class, 13
// bits, sets the largest step to 8191.
constexpr uint32_t kMagnitudeBits[1 << kClassBits] = {0, 1, 2, 3, 4, 6, 9, 13};
constexpr uint32_t kRunClass = 0;

// What the log says of a run that goes on beyond the samples.
constexpr char kRunFits[] = "((i+j-1) >=0) && ((i+j-1) < nSize) && ((i+j)>=0) && ((i+j) < nSize)";

// Announces a run among the error values.
constexpr uint16_t kRunValue = 32767;

// Calls write(value, count) for each run of equal numbers and write(value, 1) for each number of a shorter one. The
// numbers are value(0) to value(count - 1).
template <class Value, class Write>
bool ForEachRun(size_t count, Value value, Write write) {
    for (size_t i = 0; i < count;) {
        size_t end = i + 1;
        while (end < count && value(end) == value(i)) ++end;
        // Six equal numbers make one call with count 6, three make three calls with count 1.
        const size_t step = end - i >= kShortestRun ? end - i : 1;
        for (; i < end; i += step) {
            if (!write(value(i), step)) return false;
        }
    }
    return true;
}

bool ReadClass(uint32_t& valueClass, z48PBitStream& in) {
    valueClass = 0;
    return in.ReadBits(&valueClass, kClassBits);
}

bool ReadValue(int16_t& value, uint32_t valueClass, z48PBitStream& in) {
    uint32_t code = 0;
    if (!in.ReadBits(&code, kMagnitudeBits[valueClass] + 1)) return false;
    const auto magnitude = static_cast<int16_t>(code >> 1);
    value = code & 1 ? -magnitude : magnitude;
    return true;
}

}  // namespace

bool CElvPacker::WriteBitStreamVal(int16_t value, z48PBitStream& out) {
    const auto magnitude = static_cast<uint32_t>(std::abs(value));
    // At least 1 bit, so that a step of 0 gets class 1 and not class 0, which announces a run. A
    // step of -5 needs 3 bits: class 3, then 5 << 1 | 1 = 11 in 4 bits.
    const uint32_t bits = std::max<uint32_t>(std::bit_width(magnitude), 1);
    const auto valueClass = static_cast<uint32_t>(
        std::lower_bound(std::begin(kMagnitudeBits), std::end(kMagnitudeBits), bits) - kMagnitudeBits);
    if (valueClass == std::size(kMagnitudeBits)) {
        Z48_LOG(Error, "Elevation packer: Invalid mapping bits index");
        return false;
    }
    const uint32_t code = magnitude << 1 | (value < 0);
    return out.WriteBits(&valueClass, kClassBits) && out.WriteBits(&code, kMagnitudeBits[valueClass] + 1);
}

bool CElvPacker::ReadBitStreamVal(int16_t& value, z48PBitStream& in) {
    uint32_t valueClass;
    if (!ReadClass(valueClass, in)) return false;
    // The step of a run is read through here as well, so a run inside a run is refused.
    if (valueClass == kRunClass) {
        Z48_LOG(Error, "Elevation unpacker: Invalid header");
        return false;
    }
    return ReadValue(value, valueClass, in);
}

bool CElvPacker::PackDeltas(std::span<const int16_t> samples, z48PBitStream& out) const {
    if (samples.empty() || !out.WriteBits(&samples[0], 16)) return false;
    const auto delta = [&](size_t i) { return static_cast<int16_t>(samples[i + 1] - samples[i]); };
    const auto write = [&](int16_t value, size_t count) {
        if (count > 1 && !(out.WriteBits(&kRunClass, kClassBits) &&
                           out.WriteCompactInt32(static_cast<uint32_t>(count), m_longCounts))) {
            return false;
        }
        return WriteBitStreamVal(value, out);
    };
    // Samples 100, 101, 102, 103, 104, 104 become 100, a run of four steps of 1, and a single step
    // of 0.
    return ForEachRun(samples.size() - 1, delta, write) && out.Flush();
}

bool CElvPacker::UnpackDeltas(std::span<int16_t> samples, z48PBitStream& in) {
    if (samples.empty() || !in.ReadBits(&samples[0], 16)) return false;
    for (size_t i = 1; i < samples.size();) {
        uint32_t valueClass, run = 1;
        int16_t delta;
        if (!ReadClass(valueClass, in)) return false;
        if (valueClass == kRunClass) {
            if (!in.ReadCompactInt32(run, false) || !ReadBitStreamVal(delta, in)) return false;
            // Checked before the samples are filled: a longer run would write past their end, and
            // one of 0 would bring the loop no further.
            if (!Z48_ASSERT_AS(run > 0, "nValues > 0") || !Z48_ASSERT_AS(run <= samples.size() - i, kRunFits))
                return false;
        } else if (!ReadValue(delta, valueClass, in)) {
            return false;
        }
        for (; run > 0; --run, ++i) samples[i] = static_cast<int16_t>(samples[i - 1] + delta);
    }
    return true;
}

bool CElvPacker::PackRLE(std::span<const int16_t> values, z48PBitStream& out) {
    const auto write = [&](int16_t value, size_t count) {
        // The marker cannot be a value itself, as the reader would take it for a run. The values
        // 7, 7, 7, 7, 7, 9 are written as 32767, 5, 7, 9.
        if (value < 0 || value == kRunValue) return false;
        if (count > 1 &&
            !(out.WriteCompactInt16(kRunValue, false) && out.WriteCompactInt16(static_cast<uint32_t>(count), false))) {
            return false;
        }
        return out.WriteCompactInt16(static_cast<uint16_t>(value), false);
    };
    return ForEachRun(
               values.size(), [&](size_t i) { return values[i]; }, write) &&
           out.Flush();
}

bool CElvPacker::UnpackRLE(std::span<int16_t> values, z48PBitStream& in) {
    for (size_t i = 0; i < values.size();) {
        uint16_t value, run = 1;
        if (!in.ReadCompactInt16(value, false)) return false;
        if (value == kRunValue && !(in.ReadCompactInt16(run, false) && in.ReadCompactInt16(value, false))) return false;
        // Keeps a damaged count from filling beyond the end of the values.
        if (run > values.size() - i) return false;
        std::fill_n(&values[i], run, static_cast<int16_t>(value));
        i += run;
    }
    return true;
}
