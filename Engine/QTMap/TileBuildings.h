// The buildings of a tile of an open map: those quarters that a view shows are in memory. Engine thread only.
#pragma once

#include "Engine/MapRes/Buildings/BuildingDataset.h"
#include "Engine/QTMap/Data/TileHeader.h"

class CMapDB;

class CTileBuildings final : public z48PHeapObject, public IBuildingBytes {
public:
    CTileBuildings(CMapDB& map, const TTileHeader& header, const recti& rect)
        : m_map(map), m_tile(header.id), m_section(header.buildings), m_rect(rect) {}

    // Whether these are the buildings that the tile has now.
    bool AreThoseOf(const TTileHeader& header) const { return header.buildings.offset == m_section.offset; }

    // Loads the quarters that have come into view, and answers the worst that happened in that.
    CBuildingDataset::ELoad Load(const CBuildingDataset& dataset, const TBuildingSight& sight);
    void ReleaseUnseen(const TBuildingSight& sight);
    TBuildingNodeData& GetData() { return m_data; }

    std::optional<size_t> Read(uint64_t offset, std::span<uint8_t> to) const override;

private:
    CBuildingDataset::ELoad ReadIndex();

    CMapDB& m_map;
    const TTileId m_tile;
    const TTileSection m_section;
    const recti m_rect;
    bool m_hasIndex = false;
    TBuildingNodeData m_data;
};
