// The areas of one tile, by type: water, parks, built-up land, and the borders between countries.
//
// Loaded on the thread that loads the tile, everything else on the engine thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/MapRes/NameReading.h"
#include "Engine/MapRes/PointStore.h"
#include "Engine/MapRes/TilePayload.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

class CMapBaseValues;
class CMapDB;
class CRenderer;
class IMapView;

// What filled areas and borders have in common. Their points belong to the tile.
class CAraData {
public:
    static constexpr uint32_t kNoName = UINT32_MAX;

    bool visible = false;
    uint32_t nameId = kNoName;  // position of the name in the strings of its tile
    TTileId nameTile;
    std::span<const vec2i> points;
    recti envelope;  // with the place of the name

    // In the language of the user, empty when there is none. It is read once and kept.
    z48PWTextRef GetName(CMapDB& map);
    void ReleaseName();

private:
    CNameReading m_naming;
    z48PWString m_name;
};

// A filled area. Its last point repeats the first one.
class CSMPAraData : public CAraData {
public:
    // Three indices into the points for each one. The map need not tell them: they are made when the area is first
    // seen.
    std::span<const uint16_t> triangles;

    void Culling(IMapView& view, bool tileInView);
    bool Render(IMapView& view) const;

private:
    void Tesselate(CRenderer& renderer);

    bool m_isTesselated = false;  // which may have left none
    z48std::vector<uint16_t> m_ownTriangles;
};

// A line, such as a border or a railway.
class CBORAraData : public CAraData {
public:
    void Culling(const IMapView& view, uint32_t type, bool tileInView);
    bool Render(IMapView& view, uint32_t type) const;
    // Of railways that are visible; see ComputeStippleLineSegments.
    std::span<const vec2i> GetDashes() const { return m_dashes; }

    // Cuts the line into dashes as long as the gaps between them. Each is a pair of points, and so is each part of one
    // that goes round a corner. The period is told in map units, the dashes in 1/32 of them. False when there are none.
    static bool ComputeStippleLineSegments(std::span<const vec2i> points, float period, z48std::vector<vec2i>& dashes);

private:
    z48std::vector<vec2i> m_dashes;
    float m_period = 0;  // of the dashes
};

class CAraTileData : public z48PHeapObject {
public:
    static constexpr uint32_t kAREA_NUM_TYPES = 15;
    static constexpr bool IsBorder(uint32_t type) { return type == 10 || type == 11 || type == 12 || type == 14; }

    // To be called once. False when the section is damaged; the areas that could be read are there then.
    bool Load(const CMapBaseValues& map, const TTileContext& tile, z48PByteCursor section);

    // Of a type that has such ones, see IsBorder.
    std::span<CSMPAraData> GetAreas(uint32_t type) {
        return std::span(m_areas).subspan(m_parts[type].begin, m_parts[type].count);
    }
    std::span<const CSMPAraData> GetAreas(uint32_t type) const {
        return std::span(m_areas).subspan(m_parts[type].begin, m_parts[type].count);
    }
    std::span<CBORAraData> GetBorders(uint32_t type) {
        return std::span(m_borders).subspan(m_parts[type].begin, m_parts[type].count);
    }

    bool IsPointInArea(uint32_t type, const vec2i& point) const;

    // Marks the visible areas.
    void Culling(IMapView& view, bool tileInView);
    void ReleaseNames();

private:
    struct TPart {
        uint32_t begin = 0;
        uint32_t count = 0;
    };

    z48std::vector<CSMPAraData> m_areas;
    z48std::vector<CBORAraData> m_borders;
    std::array<TPart, kAREA_NUM_TYPES> m_parts;  // of the one or the other, by type
    CPointStore m_points;
    TListStore<uint16_t> m_triangles;
};
