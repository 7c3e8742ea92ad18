// The signposts of a manoeuvre.
//
// A segment keeps them as one text, a line for each, with four fields behind tabs: exit numbers, road number,
// destination, and the kind of the road number. That is a digit from 1 to 8, or 9 until the route has met the road.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

// Each text once, in the order of their units.
struct TSignTexts {
    z48std::set<z48PWString> voices;
    z48std::set<z48PWString> exits;
    z48std::map<z48PWString, uint8_t> roadNumbers;  // whose kind is known, with it
    z48std::set<z48PWString> destinations;

    // "(12) [A7, E45] Nord"
    z48PWString ToLine() const;
};

// Of TPathSegment::signVoice and ::sign.
TSignTexts GetSegmentTexts(z48PWTextRef signVoice, z48PWTextRef sign);

void AddSignLine(z48PWString& sign, z48PWTextRef exits, z48PWTextRef roadNumber, z48PWTextRef destination);
// In the lines with that road number, told by its hash, where its kind is not known yet.
void PatchRoadNumberType(z48PWString& sign, uint32_t roadNumberHash, uint8_t kind);
