// The package with which a map is opened, and the info record of a region file. Whatever opens can be asked for tiles.
#include "Engine/QTMap/Data/InitMapData.h"
#include "Engine/QTMap/QTMapLoader.h"
#include "Platform/IO/MemStream.h"
#include "tests/fuzz/FuzzScene.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CZ48MapInfo info;
    for (const bool full : {false, true}) info.LoadFromBuffer({data, size}, full);

    FuzzMapScene scene;
    CFileCaches caches;
    CQTMapLoader map(scene, caches);
    CInitMapData package;
    z48PBinMem stream(data, static_cast<uint32_t>(size));
    if (!package.Load(stream) || !map.InitLoader_Offbrd(1, package)) return 0;
    const vec2i place = map.GetMapRect().GetCenter();
    for (uint32_t level = 0; level <= map.GetDepth(); ++level) {
        const TTileId tile = map.GetTileIdAt(place, level);
        if (tile.IsValid() && !map.CQTMap::GetTileRect(tile).Contains(place)) std::abort();
    }
    map.CollectVisibleTiles({place, place}, {.request = true});
    return 0;
}
