// The look of one view of the map in detail.
//
// How the map is shaded and fades may be set without a rendering area, and outlasts it: each new controller gets it.
// Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/Icon.h"
#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Engine/Camera/ScreenShading.h"

class CMapService;

class CMapLookPreferences final : public z48Api::IMapPreferences2 {
    using TScreenPoint = z48Api::TScreenPoint;

public:
    struct TIconRelease {
        void operator()(z48Api::IIcon* icon) const { icon->Release(); }
    };
    // A size of -1 and no background stand for the usual ones.
    struct TPoiLabelStyle {
        int32_t fontSize = -1;
        z48Api::TRgba colour = 0xFF000000;
        std::unique_ptr<z48Api::IIcon, TIconRelease> background;
    };
    struct TScaleBarTextStyle {
        int32_t fontSize;
        int32_t position;
    };

    explicit CMapLookPreferences(CMapService& service);

    // --- For the map service and for those who draw

    // At the end of attaching a rendering area.
    void ApplyPendingPreferences();
    EPoiLabelSide GetPoiLabelSide() const { return m_poiLabelSide; }
    const TPoiLabelStyle& GetPoiLabelStyle(bool highlighted) const {
        return highlighted ? m_highlightedPoiLabel : m_poiLabel;
    }
    const std::optional<TScaleBarTextStyle>& GetScaleBarTextStyle() const { return m_scaleBarText; }

    // --- For the host

    void SetCenterScreenPoint(const TScreenPoint& point) override;
    TScreenPoint GetCenterScreenPoint() const override;
    z48Api::EApiResult SetZoomRangeMin(int32_t level) override { return SetZoomLimit(m_zoomRangeMin, level); }
    int32_t GetZoomRangeMin() const override { return m_zoomRangeMin; }
    z48Api::EApiResult SetZoomRangeMax(int32_t level) override { return SetZoomLimit(m_zoomRangeMax, level); }
    int32_t GetZoomRangeMax() const override { return m_zoomRangeMax; }

    void SetPositionMarkerMode(int32_t mode) override;
    int32_t GetPositionMarkerMode() const override;
    void SetPositionMarkerIcons(std::span<const z48Api::IIcon* const, 8> icons) override;
    void SetPositionIconSize(const z48Api::TScreenSize& size) override;
    z48Api::TScreenSize GetPositionIconSize() const override;
    void SetAccuracyCircleVisible(bool visible) override;
    bool IsAccuracyCircleVisible() const override;
    void SetCursorIcon(const z48Api::IIcon& icon, const TScreenPoint& size) override;
    void SetCompassIcons(const z48Api::IIcon& rose, const z48Api::IIcon& needle) override;

    void SetFadeEnabled(bool on) override;
    void SetAreaFadeLine(const TScreenPoint& a, const TScreenPoint& b) override;
    void SetRoadFadeLine(const TScreenPoint& a, const TScreenPoint& b) override;
    void SetBuildingFadeLine(const TScreenPoint& a, const TScreenPoint& b) override;
    void SetFadeGradient(bool on, const TScreenPoint& from, const TScreenPoint& to) override;
    z48Api::EApiResult SetTransparency(int32_t nearPercent, int32_t farPercent) override;
    void GetTransparency(int32_t& nearPercent, int32_t& farPercent) const override;

    void SetSceneLight(bool on, int32_t mode) override;
    void SetSceneLightTime(const z48Api::ITime& time) override;
    const z48Api::ITime& GetSceneLightTime() override;
    void SetSkyEnabled(bool on) override;
    void SetSkyBandColors(z48Api::TRgba day, z48Api::TRgba night) override;

    void SetPoiLabelSide(EPoiLabelSide side) override;
    void SetPoiLabelFont(int32_t size, z48Api::TRgba colour) override;
    void SetPoiLabelBackground(const z48Api::IIcon& icon) override;
    void SetHighlightedPoiLabelFont(int32_t size, z48Api::TRgba colour) override;
    void SetHighlightedPoiLabelBackground(const z48Api::IIcon& icon) override;

    void SetScaleBarTextStyle(int32_t fontSize, int32_t position) override;
    z48Api::TRgba GetRoadBlockColor(int32_t level) const override;
    void SetRoadBlockColor(int32_t level, z48Api::TRgba colour) override;

private:
    using TLine = CScreenShading::TLine;

    // As the host has given it, in the axes of the surface. What it has not given stays as a new controller has it.
    struct TFade {
        std::optional<bool> isShadingOn;
        std::optional<TLine> areas;
        std::optional<TLine> roads;
        std::optional<TLine> buildings;
        std::optional<bool> isGradientOn;
        std::optional<TLine> gradient;
        std::optional<CScreenShading::TTransparency> transparency;
    };

    struct TSkyBands {
        z48Api::TRgba day;
        z48Api::TRgba night;
    };

    static z48Api::EApiResult SetZoomLimit(int32_t& limit, int32_t level);
    // Those that stand on the map still look as they did.
    void PlaceLabelsAnew();

    CMapService& m_service;
    int32_t m_zoomRangeMin = 0;
    int32_t m_zoomRangeMax;
    TFade m_fade;
    std::optional<TSkyBands> m_skyBands;
    z48ApiImpl::CTimeImpl m_lightTime;

    EPoiLabelSide m_poiLabelSide = EPoiLabelSide::TopRight;
    TPoiLabelStyle m_poiLabel;
    TPoiLabelStyle m_highlightedPoiLabel;
    std::optional<TScaleBarTextStyle> m_scaleBarText;
};
