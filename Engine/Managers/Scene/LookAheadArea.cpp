#include "Engine/Managers/Scene/LookAheadArea.h"

#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"

TLookAheadArea BuildLookAheadArea(const vec2i& place, int32_t size, float headingCosine, float headingSine) {
    const vec2d degree = GetMetresPerDegree(place.y / kMapUnitsPerDegree);
    const double wider = degree.y / degree.x;
    const auto toMap = [&](double east, double north) {
        return vec2i(z48Round<int32_t>(east * size * wider), z48Round<int32_t>(north * size));
    };
    const vec2i ahead = place + toMap(headingSine, headingCosine);
    const vec2i farRight = toMap(headingCosine, -headingSine), nearRight = toMap(headingCosine / 4, -headingSine / 4);

    TLookAheadArea area;
    area.points = {place + nearRight, place - nearRight, ahead - farRight, ahead + farRight, place + nearRight};
    area.envelope.SetFromPoints(area.points);
    return area;
}
