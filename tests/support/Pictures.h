// Small offscreens out of bytes, and the bytes of offscreens.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "Platform/Image/Offscreen.h"

constexpr auto kRGB = z48POffscreen::clrTypeRGB;
constexpr auto kBGR = z48POffscreen::clrTypeBGR;

using Bytes = std::vector<uint8_t>;

// The cast checks nothing, so the number has to be a value of the enumeration.
inline z48POffscreen::PColorDepth Depth(int32_t bits) {
    return static_cast<z48POffscreen::PColorDepth>(bits);
}

inline z48POffscreen MakePicture(int32_t depth, int32_t width, z48POffscreen::PColorTypes type, const Bytes& bytes,
                                 int32_t height = 1) {
    z48POffscreen offscreen(width, height, Depth(depth), z48POffscreen::typeMemory, type, 1);
    // A wrong size fails the test but doesn't end it, so the copy below takes the smaller of both
    // sizes and overruns neither buffer.
    EXPECT_EQ(offscreen.GetInfo().GetSize(), bytes.size());
    std::memcpy(offscreen.GetBits(), bytes.data(), std::min(bytes.size(), offscreen.GetInfo().GetSize()));
    return offscreen;
}

// Without what pads the rows.
inline Bytes GetBytes(const z48POffscreen& offscreen) {
    const z48POffscreenLock lock(offscreen);
    Bytes bytes;
    for (int32_t y = 0; y < offscreen.GetHeight(); ++y) {
        const uint8_t* row = offscreen.GetRow(y);
        // Appends only the byte width of each row: two rows of 6 bytes give 12, however far apart
        // the rows lie in memory.
        bytes.insert(bytes.end(), row, row + offscreen.GetInfo().GetByteWidth());
    }
    return bytes;
}
