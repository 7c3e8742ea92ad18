// Reads a real place from a table, which may be packed with gzip.
//
// It is UTF-8, one record a line, its columns parted by tabs; "-" is nothing, and "#" begins a comment. A place is
// "longitude,latitude" in 1/100000 degree. Ids count the records of their kind from 0, and a record comes after those
// that it names.
//
//     region    name  country  german  french  south-west  north-east           country: ISO 3166 alpha-3, its names
//               The first one of any name is what most people read: it should be that of the place. Countries also have
//               their English names, for whoever has chosen that language.
//     district  id  level  parent  name  french  postcode  centre               the first is the root, with a postcode
//     street    id  district  name  french  number
//     junction  id  place
//     link      id  street  class  way  traits  speed  from  to  left  right  places
//               traits: of tunnel, roundabout, slip-road, toll, with commas; left, right: "1-9" or "1-8,mixed"
//     sign      link  to-link  exit  road  destination
//     turn      from-link  to-link  junction                                    a forbidden one
//     area      type  name  french  height  places
//     point     type  category  name  french  place  district  street  house  phone  web
//
// Levels, classes, ways and types are named as in SampleRegion.h. The links of the region are not those of the table
// one for one: see FinishRoads.
#pragma once

#include <optional>
#include <string>

#include "sample/map/SampleRegion.h"

// Nothing for a table that can't be read or does not hang together; the text then tells the line.
std::optional<SampleRegion> LoadRegion(const std::string& path, std::string* error = nullptr);
