// What route calculation, positioning and the search have in common: places along lines, and names as the map keeps
// them.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/StringBaseW.h"
#include "Platform/Vector2.h"

class CWGS84Utils;

class CHelperFunctions {
public:
    // In metres.
    static int32_t GetLineLength(const CWGS84Utils& distances, std::span<const vec2i> points);
    // The place behind that part of a line's length. Receives the segment on which it lies.
    static vec2i GetPointFromPercent(const CWGS84Utils& distances, std::span<const vec2i> points, double percent,
                                     int32_t* segment = nullptr);

    // The name of a link is a list of items behind commas. A road number begins with its kind, a digit:
    // "1A9,Seestrasse" becomes "A9, Seestrasse". Answers how many numbers there are, -1 for an empty name.
    static int32_t _ProcessLinkName(z48PWStringBase& name);
    // Takes away the items before the first one that does not begin with such a digit, and then a leading '0'.
    static void NormalizeHouseNumber(z48PWStringBase& text);
    // Brings the one of several names (behind semicolons, before a "[") to the front that begins with the key.
    static void MoveNameToFront(z48PWStringBase& names, z48PWTextRef key);
};
