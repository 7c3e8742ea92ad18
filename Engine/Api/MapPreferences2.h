// The look of a view in detail: the vehicle, fading, labels of places, light and sky.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// Icons are copied.
class IMapPreferences2 {
public:
    static constexpr int32_t kExtensionId = 20091118;  // MAP_CUSTOMIZATION_FEATURE_ID

    virtual ~IMapPreferences2() = default;

    // Where the centre of the view is drawn.
    virtual void SetCenterScreenPoint(const TScreenPoint& point) = 0;
    virtual TScreenPoint GetCenterScreenPoint() const = 0;
    // KOutOfRange outside 0 to 104.
    virtual EApiResult SetZoomRangeMin(int32_t level) = 0;
    virtual int32_t GetZoomRangeMin() const = 0;
    virtual EApiResult SetZoomRangeMax(int32_t level) = 0;
    virtual int32_t GetZoomRangeMax() const = 0;

    // The vehicle. Mode 0 hides it, 1 and 2 show it.
    virtual void SetPositionMarkerMode(int32_t mode) = 0;
    virtual int32_t GetPositionMarkerMode() const = 0;
    virtual void SetPositionMarkerIcons(std::span<const IIcon* const, 8> icons) = 0;
    virtual void SetPositionIconSize(const TScreenSize& size) = 0;
    virtual TScreenSize GetPositionIconSize() const = 0;
    virtual void SetAccuracyCircleVisible(bool visible) = 0;
    virtual bool IsAccuracyCircleVisible() const = 0;

    virtual void SetCursorIcon(const IIcon& icon, const TScreenPoint& size) = 0;
    virtual void SetCompassIcons(const IIcon& rose, const IIcon& needle) = 0;

    // Shades the map across the screen, each kind in the direction from a to b: there bright colours are darker and all
    // others lighter.
    virtual void SetFadeEnabled(bool on) = 0;
    virtual void SetAreaFadeLine(const TScreenPoint& a, const TScreenPoint& b) = 0;
    virtual void SetRoadFadeLine(const TScreenPoint& a, const TScreenPoint& b) = 0;
    virtual void SetBuildingFadeLine(const TScreenPoint& a, const TScreenPoint& b) = 0;
    // Kept with the view, which does not use them.
    virtual void SetFadeGradient(bool on, const TScreenPoint& from, const TScreenPoint& to) = 0;
    virtual EApiResult SetTransparency(int32_t nearPercent, int32_t farPercent) = 0;
    virtual void GetTransparency(int32_t& nearPercent, int32_t& farPercent) const = 0;

    virtual void SetSceneLight(bool on, int32_t mode) = 0;
    virtual void SetSceneLightTime(const ITime& time) = 0;
    virtual const ITime& GetSceneLightTime() = 0;
    virtual void SetSkyEnabled(bool on) = 0;
    virtual void SetSkyBandColors(TRgba day, TRgba night) = 0;

    // Places: the corner of the icon at which the label stands, its font and background.
    enum class EPoiLabelSide : int32_t { TopRight = 0, TopLeft = 1, BottomRight = 2, BottomLeft = 3 };
    virtual void SetPoiLabelSide(EPoiLabelSide side) = 0;
    virtual void SetPoiLabelFont(int32_t size, TRgba colour) = 0;
    virtual void SetPoiLabelBackground(const IIcon& icon) = 0;
    virtual void SetHighlightedPoiLabelFont(int32_t size, TRgba colour) = 0;
    virtual void SetHighlightedPoiLabelBackground(const IIcon& icon) = 0;

    // Position 0 is the left, 2 the right end of the bar, all others its middle.
    virtual void SetScaleBarTextStyle(int32_t fontSize, int32_t position) = 0;
    // Of the four levels of traffic events.
    virtual TRgba GetRoadBlockColor(int32_t level) const = 0;
    virtual void SetRoadBlockColor(int32_t level, TRgba colour) = 0;
};

}  // namespace z48Api
