// The picture of one square of the earth, in which every country has its colour.
#pragma once

#include <string>
#include <vector>

#include "sample/card/RingCutter.h"

class LandPicture {
public:
    static constexpr uint32_t kSide = 256;  // pixels

    // The square by its south-west corner and its side.
    LandPicture(const vec2i& corner, int32_t side) : m_corner(corner), m_scale(side / double{kSide}) {}

    // What is painted already stays.
    void Paint(const TRing& area, uint32_t colour);
    std::string PackJpeg() const;

private:
    vec2i m_corner;
    double m_scale;                                                         // map units in a pixel
    std::vector<uint32_t> m_pixels = std::vector<uint32_t>(kSide * kSide);  // the northern row first; 0 at sea
};
