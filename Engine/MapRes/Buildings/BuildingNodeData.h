// The buildings of a tile, in four quarters that are loaded as they come into view.
//
//     cu32 where the first quarter begins, counted from the end of this index
//     for each quarter: cu32 bytes, and unless that is 0: cu32 buildings
//     the quarters, one behind the other
//
// Engine thread only.
#pragma once

#include <array>

#include "Engine/MapRes/Buildings/BuildingModel.h"
#include "Engine/MapRes/Buildings/BuildingShape.h"

struct TBuildingSubtile {
    recti envelope;
    uint64_t offset = 0;  // in the tile's buildings
    uint32_t size = 0;    // 0 when it has none
    uint32_t count = 0;

    // The models come first. The shapes are the bulk, and there only while they are shown.
    bool hasModels = false;
    bool hasShapes = false;
    z48std::vector<std::unique_ptr<CBuildingModel>> models;
    z48std::vector<CBuildingShape> shapes;

    bool NeedsLoad(bool showsShapes) const { return size > 0 && (!hasModels || (showsShapes && !hasShapes)); }
    void UnloadShapes();
    void Release();
};

struct TBuildingNodeData : z48PHeapObject {
    static constexpr size_t kLongestIndex = 36;

    // False, without buildings, when the bytes end early.
    [[nodiscard]] bool ReadIndex(std::span<const uint8_t> bytes, const recti& tile);
    void CullSubtiles(const TBuildingSight& sight);

    // South-west, south-east, north-west, north-east.
    std::array<TBuildingSubtile, 4> quarters;
};
