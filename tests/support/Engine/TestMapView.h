// A view of the map in which everything is near and visible, unless a test says otherwise.
#pragma once

#include <vector>

#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/MapView.h"

// Each answer comes from a public field that a test may change at any moment, and the next call
// sees the change, as nothing is cached.
class TestMapView : public IMapView {
public:
    // GetRenderer dereferences this pointer, so a test whose code reaches the renderer must pass
    // one; the default null serves those that never draw.
    explicit TestMapView(CRenderer* renderer = nullptr) : m_renderer(renderer) {
        offsets.SetLongitudeScale(1);
        offsets.SetWidths(2, 2);
    }

    bool IsRectVisible(const recti& box) const override { return visible.Intersects(box); }
    // The lower edge decides: with farFrom at 500, a box from 500 to 900 is far, but one from 499
    // to 900 is still near.
    bool IsRectFar(const recti& box) const override { return box.minY >= farFrom; }
    TOutlineForm GetOutlineForm(const recti&) const override { return {}; }
    bool IsRoadClassVisible(size_t roadClass) const override { return roadClass <= lastClass; }
    bool IsWorldView() const override { return worldView; }
    bool IsLinkInWorldView(const CLink&, size_t roadClass) const override { return roadClass == 0; }

    bool IsAreaTypeVisible(uint32_t type) const override { return type != hiddenType; }
    bool IsCategoryVisible(uint32_t type, uint8_t category) const override {
        // A hidden type hides its points whatever their category. The category widens to int
        // before the comparison, so the default of -1 equals none of 0 to 255 and hides nothing.
        return type != hiddenType && category != hiddenCategory;
    }
    bool IsPointVisible(const vec2i& point, bool) const override { return visible.Contains(point); }
    bool IsNearShownRoute(const vec2i& point) const override { return point.x < route; }
    z48PWTextRef GetPoiFilter() const override { return poiFilter; }
    float GetBorderWidth(uint32_t) const override { return 2; }
    float GetDashLength() const override { return dashLength; }

    float GetCameraAltitude() const override { return altitude; }
    float GetScaleAtRow(int32_t) const override { return 100; }
    CLineOffsets& GetLineOffsets() override { return offsets; }
    // The same buffer comes back on every call and isn't emptied here, so earlier points stay
    // until the caller clears them.
    z48std::vector<vec2i>& GetOutlineBuffer() override { return m_outline; }
    CRenderer& GetRenderer() override { return *m_renderer; }
    TRouteStyle GetRouteStyle() const override { return {1, 2, 10, 2}; }
    void KeepLabelsAway(const recti& box) override { withoutLabels.push_back(box); }
    void DrawIcon(int32_t, const recti&) override {}

    // Rectangles and points are both tested against this box, so shrinking it hides either kind.
    recti visible{-18000000, -9000000, 18000000, 9000000};
    int32_t farFrom = INT32_MAX;  // northward
    size_t lastClass = SIZE_MAX;
    uint32_t hiddenType = UINT32_MAX;  // of areas and of points
    int32_t hiddenCategory = -1;       // of points
    int32_t route = INT32_MAX;         // what lies west of it is near
    z48PWTextRef poiFilter = u"";
    float dashLength = 10;
    bool worldView = false;
    float altitude = 1000;
    CLineOffsets offsets;
    std::vector<recti> withoutLabels;

private:
    CRenderer* m_renderer;
    z48std::vector<vec2i> m_outline;
};
