// Places on the map are integers: x is the longitude and y the latitude, both in map units.
#pragma once

constexpr double kMapUnitsPerDegree = 100000;
