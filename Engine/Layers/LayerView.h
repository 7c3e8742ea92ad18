// What the layers ask of the view that they are drawn in. The scene implements it.
#pragma once

#include "Engine/Layers/Layer.h"

class z48PFontRenderer;

class ILayerView {
public:
    virtual ~ILayerView() = default;

    // The map's colours are those of the night, or the world map shows the night.
    virtual bool IsNight() const = 0;
    virtual CLayer::EViewMode GetViewMode() const = 0;
    // The view stays with the vehicle.
    virtual bool IsFollowingPosition() const = 0;

    virtual float GetCameraAltitude() const = 0;
    // Levels run from 17 to 121, the ground. Beyond the last one its altitude counts.
    virtual int32_t GetZoomLevelForAltitude(float altitude) const = 0;
    virtual float GetAltitudeOfZoomLevel(int32_t level) const = 0;

    virtual float GetPixelsPerMm() const = 0;
    virtual int32_t GetVerticalDpi() const = 0;      // 0 when not known
    virtual float GetBottomScreenScale() const = 0;  // how large things are at the lower edge
    virtual float GetMapUnitsPerPixel() const = 0;

    // By the categories that the user has chosen.
    virtual bool IsPoiTypeShown(uint32_t type) const = 0;

    // That of the names on the map. Null before it is loaded.
    virtual z48PFontRenderer* GetFontRenderer() const = 0;

    virtual void RequestRedraw() = 0;
    // Colours or widths have changed: what is drawn is to be drawn anew. Other labels are needed after another scheme.
    virtual void OnStyleChanged(bool otherLabels) = 0;
    // Levels have changed: calls CLayerMgr::UpdateVisibility and tells whoever else shows things by the altitude.
    virtual void OnLevelsChanged() = 0;
};
