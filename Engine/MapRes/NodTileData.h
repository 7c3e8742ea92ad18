// The points of one tile, by type: places, symbols, points of interest, articles and weather stations.
//
// Loaded on the thread that loads the tile, everything else on the engine thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/MapRes/TilePayload.h"
#include "Platform/DString.h"
#include "Platform/Z48Std.h"

class CMapDB;
class CSceneMgr;

class CNodData {
public:
    static constexpr size_t kMaxNames = 3;

    vec2i position;
    bool visible = false;
    uint8_t kind = UINT8_MAX;  // the category of a point of interest, 'u' an article, 'n' a weather station
    uint8_t subKind = 0;
    uint8_t nameCount = 0;
    std::array<uint32_t, kMaxNames> names{};  // positions in the strings of the string tile
    uint32_t adminArea = UINT32_MAX;          // position in its administrative section
    uint64_t stationCode = 0;
    TTileId stringTile;
};

class CNodTileData : public z48PHeapObject {
public:
    static constexpr uint32_t kTypes = 15;

    bool Load(CMapDB& map, const TTileContext& tile, z48PByteCursor section);

    std::span<CNodData> GetNodes(uint32_t type) { return m_nodes[type]; }

    bool Culling(CSceneMgr& scene, bool tileInView, ETileRelation relation);
    // The points of interest only.
    bool CullingPOIs(CSceneMgr& scene, bool tileInView, ETileRelation relation);
    void ClearNames();

private:
    std::array<z48std::vector<CNodData>, kTypes> m_nodes;
};
