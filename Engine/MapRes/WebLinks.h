// What a place of the map tells about itself elsewhere.
#pragma once

#include <cstdint>

#include "Platform/Text/StringBaseW.h"

// The number of a weather station as the text that weather services know.
void MakeWeatherStationCode(uint64_t number, z48PWStringBase& code);
// Turns the name of a place into the address of its article. The site is the address that all articles begin with.
void MakeEncyclopediaLink(z48PWStringBase& name, z48PWTextRef site);
