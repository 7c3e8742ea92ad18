// A name along a bending line is drawn in straight pieces: what fits on one segment, and single letters at the bends.
#pragma once

#include <array>
#include <string_view>

#include "Engine/Managers/Labels/Geometry/LabelPath.h"

// The corners of a band along a segment, which reaches so far to either side of it.
inline std::array<vec2i, 4> GetBandCorners(const TSegment& segment, double halfWidth) {
    const vec2d up = segment.dir.GetUp() * halfWidth, end = segment.GetEnd();
    return {ToPixel(segment.start + up), ToPixel(end + up), ToPixel(end - up), ToPixel(segment.start - up)};
}

// One such piece. It owns no text, so that placing and keeping it takes no memory: the letters are a part of the text
// of its label.
struct TGlyphRun {
    uint32_t first = 0;
    uint32_t count = 0;
    TSegment line;  // through the middle of the letters, as long as they are wide
    bool isShaped = false;

    std::u16string_view GetLetters(std::u16string_view text) const { return text.substr(first, count); }
};
