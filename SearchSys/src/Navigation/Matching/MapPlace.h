// Between the degrees of fixes and the places of a map.
#pragma once

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/3DFile.h"

// Map-relative.
inline vec2d GetPlace(const Z48::TAdvancedLocation& fix, const C3DFile& map) {
    const vec2d& origin = map.GetDistances().GetOrigin();
    // Latitude grows northwards but y southwards, so y is taken from the origin while x is counted
    // from it. SetPlace undoes both, and the two must change together.
    return {fix.longitude * kMapUnitsPerDegree - origin.x, origin.y - fix.latitude * kMapUnitsPerDegree};
}
inline vec2i GetRoundedPlace(const Z48::TAdvancedLocation& fix, const C3DFile& map) {
    // Rounded only after the origin is off, so at most half a map unit is lost on either axis.
    const vec2d place = GetPlace(fix, map);
    return {z48Round<int32_t>(place.x), z48Round<int32_t>(place.y)};
}
inline void SetPlace(Z48::TAdvancedLocation& fix, const vec2d& place, const C3DFile& map) {
    const vec2d& origin = map.GetDistances().GetOrigin();
    fix.longitude = (origin.x + place.x) / kMapUnitsPerDegree;
    fix.latitude = (origin.y - place.y) / kMapUnitsPerDegree;
}
