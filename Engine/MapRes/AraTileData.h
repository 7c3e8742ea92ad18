// The areas of one tile, by type: water, parks, built-up land, and the borders between countries.
//
// Loaded on the thread that loads the tile, everything else on the engine thread.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "Engine/MapRes/TilePayload.h"
#include "Platform/DString.h"
#include "Platform/Z48Std.h"

class CMapDB;
class CSceneMgr;

class CAraData : public z48PHeapObject {
public:
    virtual ~CAraData() = default;

    bool visible = false;
    uint32_t nameId = UINT32_MAX;  // position of the name in the tile's strings
    z48std::vector<vec2i> points;  // of a filled area the last one repeats the first
    recti envelope;

    virtual bool Culling(CSceneMgr& scene, uint32_t type, bool tileInView) = 0;
    virtual bool Render(CSceneMgr& scene, uint32_t type) = 0;
};

class CAraTileData : public z48PHeapObject {
public:
    static constexpr uint32_t kAREA_NUM_TYPES = 15;
    static constexpr bool IsBorder(uint32_t type) { return type == 10 || type == 11 || type == 12 || type == 14; }

    bool Load(CMapDB& map, const TTileContext& tile, z48PByteCursor section);

    std::span<const std::unique_ptr<CAraData>> GetAreas(uint32_t type) const { return m_areas[type]; }
    bool IsPointInArea(uint32_t type, const vec2i& point) const;

    bool Culling(CSceneMgr& scene, bool tileInView);
    void ReleaseNames();

private:
    std::array<z48std::vector<std::unique_ptr<CAraData>>, kAREA_NUM_TYPES> m_areas;
};
