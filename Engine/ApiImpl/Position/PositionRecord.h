// A position as a record of a recorded track:
//
//     0   1   valid
//     1  12   longitude and latitude in ten-millionths of a degree, altitude in millimetres
//    13  12   horizontal accuracy in millimetres, vertical accuracy, course in thousandths of a degree
//    25   2   method, status
//    27   4   speed in millimetres per second
//    31   8   the satellites' time, in milliseconds since 1970; in version 1 in microseconds
//    39   2   satellites used, and how many follow
//    41       4 for each: use 1 bit, azimuth 9, elevation 7, signal 7, number 8
//
// What is not known has the largest number.
#pragma once

#include <span>

#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Platform/Geometry/Vector2.h"

namespace PositionRecord {

inline constexpr uint32_t kVersion = 2;
inline constexpr uint32_t kSmallest = 41, kUsual = 89, kLargest = 4096;

// Fills all of the record, which has at least the smallest size. Satellites that find no room are left out.
void Write(const z48Api::IPosition& position, uint32_t version, std::span<uint8_t> record);
// False when the record ends early.
bool Read(std::span<const uint8_t> record, uint32_t version, z48ApiImpl::CPositionImpl& position);
// In map units.
vec2i ReadPlace(std::span<const uint8_t> record);

}  // namespace PositionRecord
