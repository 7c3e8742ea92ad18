#include "Engine/Managers/Scene/LookAheadArea.h"

#include "Platform/Geometry/LocalProjection.h"

TLookAheadArea BuildLookAheadArea(const vec2i& place, int32_t size, float headingCosine, float headingSine) {
    const double wider = 1 / GetClampedLatitudeCos(place.y);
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
