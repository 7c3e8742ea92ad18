/*
 * Keeps the buildings of one tile in step with the view: the index is read once, then quarters are
 * loaded as they come into view and released as they leave it. The dataset fetches its bytes
 * through Read, as the index does.
 */
#include "Engine/QTMap/TileBuildings.h"

#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Data/MapDB.h"

CBuildingDataset::ELoad CTileBuildings::Load(const CBuildingDataset& dataset, const TBuildingSight& sight) {
    CBuildingDataset::ELoad worst = m_hasIndex ? CBuildingDataset::ELoad::Done : ReadIndex();
    for (TBuildingSubtile& quarter : m_data.quarters) {
        if (quarter.NeedsLoad(sight.showsShapes) && sight.controller.IsRectTouchingArea(quarter.envelope)) {
            // A failed quarter does not stop the others; max relies on ELoad being ordered from
            // best to worst.
            worst = std::max(worst, dataset.LoadNodeData(*this, quarter, sight.showsShapes));
        }
    }
    return worst;
}

CBuildingDataset::ELoad CTileBuildings::ReadIndex() {
    using enum CBuildingDataset::ELoad;
    uint8_t bytes[TBuildingNodeData::kLongestIndex];
    const std::optional<size_t> size = Read(0, bytes);
    if (!size) return NotNow;
    // Set before parsing, so a damaged index is not read again. Only a failed read is repeated.
    m_hasIndex = true;
    return m_data.ReadIndex({bytes, *size}, m_rect) ? Done : Damaged;
}

void CTileBuildings::ReleaseUnseen(const TBuildingSight& sight) {
    for (TBuildingSubtile& quarter : m_data.quarters) {
        if (!sight.controller.IsRectTouchingArea(quarter.envelope)) quarter.Release();
        if (!sight.showsShapes) quarter.UnloadShapes();
    }
}

// Buildings that were added behind their tile have no size of their own: they end with it.
std::optional<size_t> CTileBuildings::Read(uint64_t offset, std::span<uint8_t> to) const {
    const uint64_t size = m_section.size > 0 ? m_section.size : UINT32_MAX - m_section.offset;
    if (offset >= size) return 0;
    const auto place = static_cast<uint32_t>(m_section.offset + offset);
    // With offset 1000 and size 300, reading 100 bytes at 250 starts at 1250 and is cut to 50.
    const int32_t read = m_map.ReadMapData_Offbrd(m_tile, place, to.first(std::min<uint64_t>(to.size(), size - offset)),
                                                  TMapDataTypes::Tile);
    if (read > 0) return read;
    // Nothing is also what lies behind the end.
    const bool isBeyond = read == CMapDB::kNotArrived && m_section.size == 0 && m_map.IsTileCached(m_tile);
    return isBeyond ? std::optional<size_t>(0) : std::nullopt;
}
