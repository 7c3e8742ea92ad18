/*
 * Reads the index of a tile's buildings into four quarters, then culls or frees what they hold.
 * Freeing clears the flags along with the lists, so that NeedsLoad asks for them again.
 */
#include "Engine/MapRes/Buildings/BuildingNodeData.h"

#include "Platform/IO/CompactInt.h"

void TBuildingSubtile::UnloadShapes() {
    // Swapping with an empty vector gives the memory back, which clear() would not.
    z48std::vector<CBuildingShape>().swap(shapes);
    hasShapes = false;
}

void TBuildingSubtile::Release() {
    UnloadShapes();
    decltype(models)().swap(models);
    hasModels = false;
}

bool TBuildingNodeData::ReadIndex(std::span<const uint8_t> bytes, const recti& tile) {
    z48PByteCursor from(bytes);
    uint64_t offset = DecodeCompactInt(from);
    for (TBuildingSubtile& quarter : quarters) {
        quarter.size = DecodeCompactInt(from);
        quarter.count = quarter.size > 0 ? DecodeCompactInt(from) : 0;
    }
    // An index of 9 bytes that begins with 0 puts the first quarter at 9; if that has 100 bytes,
    // the second is at 109.
    offset += from.Position();
    const int32_t half = tile.GetWidth() / 2;
    const int32_t x[] = {tile.minX, tile.minX + half, tile.maxX}, y[] = {tile.minY, tile.minY + half, tile.maxY};
    for (size_t i = 0; i < quarters.size(); ++i) {
        // The lowest bit of i picks east, the next one north: 2 is the north-west.
        quarters[i].envelope = {x[i % 2], y[i / 2], x[i % 2 + 1], y[i / 2 + 1]};
        quarters[i].offset = offset;
        offset += quarters[i].size;
        if (!from.Ok()) quarters[i].size = 0;
    }
    return from.Ok();
}

void TBuildingNodeData::CullSubtiles(const TBuildingSight& sight) {
    for (TBuildingSubtile& quarter : quarters) {
        for (const auto& model : quarter.models) model->Cull(sight);
        for (CBuildingShape& shape : quarter.shapes) shape.Cull(sight);
    }
}
