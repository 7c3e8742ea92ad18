#pragma once

#include "Platform/Text/DString.h"

class CBaseWaypoint;
class CWorldData;

// In one line, as addresses are written in its country: "Marktgasse 4, Wallern, Schweiz". The world may be null.
// On any thread: calculations name their waypoints with it.
z48PWString GetWaypointAddressText(const CBaseWaypoint& waypoint, CWorldData* world);
