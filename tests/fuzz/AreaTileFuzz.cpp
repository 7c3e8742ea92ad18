// The areas of a tile, whatever its bytes. Whoever draws them relies on the corners of their triangles.
#include <algorithm>
#include <cstdlib>

#include "Engine/MapRes/AraTileData.h"
#include "Engine/MapRes/Data/MapBaseValues.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const TTileHeader header;
    const TTileContext tile = {.header = header, .rect = {0, 0, 65536, 65536}, .levelsBelow = 3, .names = header};
    CAraTileData areas;
    areas.Load(CMapBaseValues(), tile, z48PByteCursor(data, size));
    for (uint32_t type = 0; type < CAraTileData::kAREA_NUM_TYPES; ++type) {
        // Border types are skipped, as the rules below ask for closed rings cut into triangles.
        if (CAraTileData::IsBorder(type)) continue;
        for (const CSMPAraData& area : areas.GetAreas(type)) {
            // A sound area is a closed ring: a triangle takes four points, the last equal to the
            // first. The size is tested first, because front() and back() need a list that is not
            // empty.
            const bool isSound =
                area.points.size() > 3 && area.points.front() == area.points.back() &&
                std::ranges::all_of(area.triangles, [&](uint16_t i) { return i < area.points.size(); });
            if (!isSound) std::abort();
        }
        // The answer is dropped; the search only has to end.
        areas.IsPointInArea(type, {100, 100});
    }
    return 0;
}
