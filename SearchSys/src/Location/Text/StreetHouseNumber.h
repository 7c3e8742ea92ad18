// Which house of a street that is known by the points of its houses a text means.
#pragma once

#include "Engine/QTMap/Data/Reader.h"
#include "SearchSys/src/Common/MapRecords.h"

struct THouseOfStreet {
    vec2i position;
    z48PWString prefix;  // "<12> "; empty for the street as a whole
};

// That with the number, or else the next one if it is no more than 50 away; the street itself for a text without
// number. False when there is no such house, or when the text names another section or lane. In a text that the rules
// for Han script have parted, these are no tokens of their own.
bool FindStreetHouseNumber(IReader& reader, const TLocRecord& street, std::span<const TLocationSearchToken> tokens,
                           bool isParted, THouseOfStreet& house);
