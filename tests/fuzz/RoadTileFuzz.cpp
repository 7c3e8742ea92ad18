// The road sections of a tile, with codes of any kind: the code tree comes first, then how the records are laid out,
// then they.
#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/RoaTileData.h"

namespace {

// An owner that knows no other tile or region part, so the map has just the codes and records of
// the input to work with.
class CNoTiles final : public IMapDBOwner {
public:
    z48PMutex& GetSceneLock() override { return m_lock; }
    const TTileHeader* GetTileHeader(TTileId) override { return nullptr; }
    void OnTileStored(TTileId, bool) override {}
    bool FindRegionPart(TMapDataTypes, TTileId, TRegionPart&) override { return false; }
    TLanguageCode GetUserLanguage() const override { return {}; }

private:
    z48PMutex m_lock;
};

// Every point is there, and within the box.
void Visit(CRoaTileData& tile) {
    for (size_t roadClass = 0; roadClass < CRoaTileData::kClasses; ++roadClass) {
        for (const CLink& link : tile.GetLinks(roadClass)) {
            for (const vec2i& point : link.GetPoints()) {
                // A box of a single point, so that the envelope is asked whether it holds that
                // point.
                if (!link.GetEnvelope().Contains(recti(point, point))) __builtin_trap();
            }
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PByteCursor input(data, size);
    CNoTiles owner;
    CMapBaseValues values;
    // No base values are read here, so the limit is set by hand.
    values.maxShapePoints = 1000;
    CMapDB map(owner, values);
    CHuffman codes;
    z48PByteCursor tree = input;
    // The code tree is read twice from the same bytes: by codes, to move the cursor tree behind
    // it, and by map, to use it for the records.
    if (!codes.Load(tree) || !map.LoadRoadCodes(input)) return 0;

    TTileHeader header;
    header.id = {3, 4, 6};
    header.roadInfo = tree.Read<uint32_t>();
    // With all positions at 0, detailed and upper roads are read from the same bytes.
    header.strings.position = header.roads.position = header.upperRoads.position = 0;
    const TTileContext context{header, {1000, 1000, 2024, 2024}, true, 0, header};
    CRoaTileData detailed, upper;
    // Both rounds load into the same objects. 0x42 has bits 1 and 6 and 0x7FF has bits 0 to 10, so
    // the second asks for all that the first did and more.
    for (const uint32_t wanted : {0x42u, 0x7FFu}) {
        detailed.LoadDetailedLevelStreets(map, context, tree, wanted);
        upper.LoadUpperLevelsStreets(map, context, tree, wanted);
    }
    Visit(detailed);
    Visit(upper);
    return 0;
}
