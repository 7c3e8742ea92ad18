// Which buildings lie in which quarter of which tile?
#include <algorithm>

#include "sample/map/SampleMap.h"
#include "sample/map/writers/BuildingRecords.h"

// A building belongs to the quarter that its middle lies in.
void WriteBuildings(SampleMap& map) {
    constexpr double kUsualHeight = 9, kGreatestHeight = 1000;
    constexpr double kStoredShare = 0.68;  // the engine draws them half as high again
    struct Quarter {
        uint32_t count = 0;
        std::string bytes;
    };
    std::map<TTileId, std::array<Quarter, 4>> tiles;
    const vec2i origin = map.region.area.GetMin();
    for (const SampleArea& area : map.region.areas) {
        // Fewer than three points enclose no ground, so such an outline is left out.
        if (area.type != SampleArea::Building || area.outline.size() < 3) continue;
        recti box;
        box.SetFromPoints(area.outline);
        // Only buildings wholly inside the region pass, so no corner that is told from the origin
        // lies before it.
        if (!map.region.area.Contains(box)) continue;
        const TTileId tile = map.GetTileAt(box.GetCenter(), map.region.finestLevel);
        // The middle's way into the tile, divided by half a tile, gives 0 or 1 on each axis. A
        // middle at three quarters in x and one quarter in y gives 1 + 2 * 0, so quarter 1; the
        // index stays within 0 to 3.
        const vec2i half = (box.GetCenter() - map.GetTileRect(tile).GetMin()) / (SampleRegion::kTileSize / 2);
        Quarter& quarter = tiles[tile][half.x + 2 * half.y];
        // A height of zero or less counts as unknown and becomes 9, which is stored as 6, from
        // 6.12 rounded. A known height of 0.4 is raised to 1.
        const double height = area.height > 0 ? std::clamp(area.height, 1.0, kGreatestHeight) : kUsualHeight;
        ++quarter.count;
        quarter.bytes += area.name.german == u"Stadtkirche"
                             ? WriteChurchRecord(box, origin)
                             : WriteShapeRecord(area.outline, z48Round<uint32_t>(height * kStoredShare), origin);
    }
    for (const auto& [tile, quarters] : tiles) {
        ByteWriter to;
        to.WriteCompact(0);
        for (const Quarter& quarter : quarters) {
            // An empty quarter takes a size of 0 and no count. All four sizes come before the
            // first record, so where a quarter's records begin follows from the sizes ahead of it.
            to.WriteCompact(static_cast<uint32_t>(quarter.bytes.size()));
            if (quarter.count > 0) to.WriteCompact(quarter.count);
        }
        for (const Quarter& quarter : quarters) to.WriteBytes(quarter.bytes);
        map.tiles[tile].buildings = to.bytes;
    }
}

std::string WriteBuildingSection(const SampleRegion& region) {
    constexpr size_t kEmptyTexts = 27;  // a table without symbols, terminators and words
    ByteWriter to;
    to.Write<uint32_t>(0);
    for (const int32_t edge : {region.area.minX, region.area.minY, region.area.maxX, region.area.maxY}) {
        to.Write<int32_t>(edge);
    }
    to.Write<uint32_t>(2).WriteBytes("deufra").WriteBytes(std::string(kEmptyTexts, 0));
    return to.WriteCompact(kHouseCategory).WriteCompact(kChurchCategory).bytes;
}
