// How do the pixels of a map service's surface lie to those of the engine?
#include <numbers>

#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Scene/SceneView.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"

using z48Api::TRect;

vec2i CMapService::TransformPoint(const vec2i& point, bool inverse) const {
    if (!IsAttached()) return point;
    const vec2i& size = GetView().size;
    switch (static_cast<TSurfaceOrientation>(GetScreenOrientation())) {
        case TSurfaceOrientation::Quarter:
            return inverse ? vec2i(size.y - point.y, point.x) : vec2i(point.y, size.y - point.x);
        case TSurfaceOrientation::Half:
            return size - point;
        case TSurfaceOrientation::ThreeQuarters:
            return inverse ? vec2i(point.y, size.x - point.x) : vec2i(size.x - point.y, point.x);
        default:
            return point;
    }
}

recti CMapService::TransformRectToScreen(const TRect& rect, bool inverse) const {
    const vec2i first = TransformPoint({rect.x, rect.y}, inverse);
    const vec2i second = TransformPoint({rect.x + rect.width, rect.y + rect.height}, inverse);
    return {first.x, first.y, second.x, second.y};
}

// On a turned screen the stored box has a negative side.
TRect CMapService::GetFeatureRect(uint32_t feature) const {
    const TRect stored = m_features.Get(feature);
    recti box(stored.x, stored.y, stored.x + stored.width, stored.y + stored.height);
    box.Normalize();
    return {box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY};
}

TRect CMapService::TransformRect(const TRect& rect, bool inverse) const {
    const recti box = TransformRectToScreen(rect, inverse);
    return {box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY};
}

double CMapService::RotateHeadingForSurface(double heading) const {
    using std::numbers::pi;
    heading += static_cast<int32_t>(m_surfaceOrientation) * pi / 2;
    return heading >= 2 * pi ? heading - 2 * pi : heading;
}

vec2i CMapService::GeoToScreen(double latitude, double longitude) const {
    if (!IsAttached()) return {};
    const TRenderStateSwitch active(*this);
    const vec2i place(z48Saturate<int32_t>(longitude * kMapUnitsPerDegree),
                      z48Saturate<int32_t>(latitude * kMapUnitsPerDegree));
    return GetController().GetCamera().WorldToScreen(place);
}
