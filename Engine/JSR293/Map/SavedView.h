// What a map service remembers of its view while it has no surface. The next surface may have another size.
#pragma once

#include <cstdint>

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"

class CMapService;

// Both operations need the service attached and active.
class CSavedView {
public:
    explicit CSavedView(CMapService& service);
    void Restore(CMapService& service) const;

private:
    z48ApiImpl::CCoordinatesImpl m_place;  // under the cursor
    vec2i m_cursorPercent;                 // of the surface's width and height
    bool m_isCursorVisible;
    int32_t m_zoomLevel;
    bool m_is3D;
    int32_t m_viewAngle;
    float m_heading;
    uint32_t m_mapId;
    int32_t m_satelliteMode;
    bool m_glidesAfterDrag;
};
