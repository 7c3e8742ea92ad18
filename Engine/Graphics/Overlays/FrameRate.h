// The text over a map that tells how many of its frames are drawn in a second.
#pragma once

#include "Platform/Geometry/Vector2.h"
#include "Platform/Time/Chronometer.h"

class CRenderer;

class CFrameRate {
public:
    // In pixels, for any rate up to a thousand.
    static vec2i GetSize(CRenderer& renderer);

    // Counts the frame that it is drawn in. The rate changes once a second, so that it can be read.
    void Draw(CRenderer& renderer, const vec2i& corner);

private:
    z48PChronometer m_period;
    int32_t m_frames = 0;
    double m_rate = 0;
};
