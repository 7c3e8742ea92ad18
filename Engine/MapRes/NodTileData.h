// The points of one tile, by type: places, symbols, points of interest, articles and weather stations.
//
// Loaded on the thread that loads the tile, everything else on the engine thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/MapRes/NodData.h"
#include "Engine/MapRes/TilePayload.h"

class IMapView;

class CNodTileData : public z48PHeapObject {
public:
    static constexpr uint32_t m_nbNodeTypes = 15;
    enum EType : uint32_t {
        LastPlace = 7,  // the types up to here are places, from large to small
        Unused = 8,     // its records are passed over
        ImportantPoi = 11,
        SimplePoi = 12,
        Information = 13,  // articles and weather stations
        Counted = 14,      // has no records
    };

    // To be called once. False when the section ends within a record; the points before it are there then.
    bool Load(const TTileContext& tile, z48PByteCursor section);

    std::span<CNodData> GetNodes(uint32_t type) {
        return std::span(m_nodes).subspan(m_begins[type], m_begins[type + 1] - m_begins[type]);
    }

    // Marks the visible points. True when a weather station is among them.
    bool Culling(const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation);
    // The same for articles, weather stations and points of interest only.
    bool CullingPOIs(const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation);
    void ClearNames();

private:
    uint32_t ReadNodes(const TTileContext& tile, z48PByteCursor& section);
    bool CullType(uint32_t type, const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation);

    z48std::vector<CNodData> m_nodes;
    std::array<uint32_t, m_nbNodeTypes + 1> m_begins{};  // of the types
};
