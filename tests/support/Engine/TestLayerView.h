// A view by day and at rest whose zoom levels each halve the altitude, unless a test says otherwise.
#pragma once

#include <cmath>
#include <set>

#include "Engine/Layers/LayerView.h"

// Gives layers a view whose state is a set of public fields, and counts what they report back.
// Altitude and zoom level are tied by powers of two: altitude 1 is level 121, and each doubling
// takes one level off. GoTo sets the altitude from a level, and the conversion back then yields
// that same level.
class TestLayerView : public ILayerView {
public:
    bool IsNight() const override { return night; }
    CLayer::EViewMode GetViewMode() const override { return mode; }
    bool IsFollowingPosition() const override { return following; }
    float GetCameraAltitude() const override { return altitude; }
    int32_t GetZoomLevelForAltitude(float of) const override {
        // An altitude of 0 stands for the current one. Others are rounded to the nearest level: 4
        // gives 119, and so does 3, from 119.4. The altitude used must be above 0 for the
        // logarithm.
        return static_cast<int32_t>(std::lround(121 - std::log2(of == 0 ? altitude : of)));
    }
    float GetAltitudeOfZoomLevel(int32_t level) const override { return std::ldexp(1.0f, 121 - level); }
    float GetPixelsPerMm() const override { return 4; }
    int32_t GetVerticalDpi() const override { return 254; }
    float GetBottomScreenScale() const override { return scale; }
    float GetMapUnitsPerPixel() const override { return 100; }
    bool IsPoiTypeShown(uint32_t type) const override { return poiTypes.count(type) != 0; }
    z48PFontRenderer* GetFontRenderer() const override { return font; }
    void RequestRedraw() override { ++redraws; }
    void OnStyleChanged(bool otherLabels) override {
        ++styleChanges;
        // Adds 1 for true and 0 for false, so labelChanges counts those style changes that also
        // affect labels.
        labelChanges += otherLabels;
    }
    void OnLevelsChanged() override { ++levelChanges; }

    // The altitude of a zoom level.
    void GoTo(int32_t level) { altitude = GetAltitudeOfZoomLevel(level); }

    bool night = false;
    CLayer::EViewMode mode = CLayer::eStill;
    bool following = false;
    float altitude = 1;
    float scale = 1;
    std::set<uint32_t> poiTypes;
    z48PFontRenderer* font = nullptr;
    int redraws = 0;
    int styleChanges = 0;
    int labelChanges = 0;
    int levelChanges = 0;
};
