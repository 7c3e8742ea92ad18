// A view of the map in which everything is near and visible, unless a test says otherwise.
#pragma once

#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/MapView.h"

class TestMapView : public IMapView {
public:
    explicit TestMapView(CRenderer* renderer = nullptr) : m_renderer(renderer) {
        offsets.SetLongitudeScale(1);
        offsets.SetWidths(2, 2);
    }

    bool IsRectVisible(const recti& box) const override { return visible.Intersects(box); }
    bool IsRectFar(const recti& box) const override { return box.minY >= farFrom; }
    TOutlineForm GetOutlineForm(const recti&) const override { return {}; }
    bool IsRoadClassVisible(size_t roadClass) const override { return roadClass <= lastClass; }
    bool IsWorldView() const override { return worldView; }
    bool IsLinkInWorldView(const CLink&, size_t roadClass) const override { return roadClass == 0; }

    float GetCameraAltitude() const override { return altitude; }
    float GetScaleAtRow(int32_t) const override { return 100; }
    CLineOffsets& GetLineOffsets() override { return offsets; }
    z48std::vector<vec2i>& GetOutlineBuffer() override { return m_outline; }
    CRenderer& GetRenderer() override { return *m_renderer; }

    recti visible{-18000000, -9000000, 18000000, 9000000};
    int32_t farFrom = INT32_MAX;  // northward
    size_t lastClass = SIZE_MAX;
    bool worldView = false;
    float altitude = 1000;
    CLineOffsets offsets;

private:
    CRenderer* m_renderer;
    z48std::vector<vec2i> m_outline;
};
