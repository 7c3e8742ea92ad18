// An ordinary building: ground plans, each raised to a height of its own.
//
//     cs32 unused   cu16 parts
//     for each part:   cu16 points   if any: cu32 x, y from the origin, then cs16 steps to the others   cu16 height
//     for each part:   cu16 count   so many cu16 points, three for each triangle of the roof
#pragma once

#include "Engine/Graphics/BuildingGeometry.h"
#include "Engine/MapRes/Buildings/3DEntity.h"
#include "Platform/IO/ByteCursor.h"

class CBuildingShape : public C3DEntity {
public:
    [[nodiscard]] EBuildingRecord Load(z48PByteCursor& from, const vec2i& origin);
    static void Skip(z48PByteCursor& from);

    void Cull(const TBuildingSight& sight);
    // Builds the strips, once. False without memory; the next call goes on from there.
    [[nodiscard]] bool PrepareGeometry();
    // Their points count from the envelope's lowest corner. One of less than two points has none.
    std::span<const TBuildingPart> GetParts() const { return m_parts; }

private:
    bool PlaceParts(std::span<const z48PVec2<int64_t>> starts);

    z48std::vector<TBuildingPart> m_parts;
    uint16_t m_preparedParts = 0;
};
