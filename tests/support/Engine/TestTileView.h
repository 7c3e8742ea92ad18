// A flat view at rest that wants the finest tiles of the sample map, unless a test says otherwise.
#pragma once

#include "Engine/QTMap/TileView.h"
#include "sample/map/SampleMap.h"

struct TestTileView : ITileView {
    uint32_t GetTileLevel() const override { return level; }
    bool IsPointInView(const vec2i&) const override { return true; }
    bool IsRectBeyondBand(uint32_t levels, const recti& rect) const override {
        return levels == 1 && rect.minY >= farFrom;
    }
    bool IsRectBeyondNear(const recti&) const override { return false; }
    bool IsPointBeyondNear(const vec2i&) const override { return false; }
    bool CanRequestTiles() const override { return isStill; }
    bool IsPaced() const override { return isPaced; }
    bool ShowsBuildings() const override { return false; }
    bool MayPreloadMinorRoads() const override { return isStill; }
    bool IsTileInUse(uint32_t, TTileId) const override { return isInUse; }

    uint32_t level = SampleMap::kFinestLevel;
    int32_t farFrom = INT32_MAX;
    bool isStill = true;
    bool isPaced = false;
    bool isInUse = false;  // by another view
};
