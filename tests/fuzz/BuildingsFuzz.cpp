// A map's section about its buildings, and the buildings of a tile, whatever their bytes. Whoever draws them relies on
// their indices.
#include <cstdlib>

#include "Engine/MapRes/Buildings/BuildingDataset.h"
#include "tests/support/Engine/BuildingBytes.h"

namespace {

// Aborts on a shape or model whose indices lead outside its own points or corners.
void CheckQuarter(TBuildingSubtile& quarter) {
    for (CBuildingShape& shape : quarter.shapes) {
        // A shape whose geometry cannot be prepared has been refused and has nothing to check.
        if (!shape.PrepareGeometry()) continue;
        for (const TBuildingPart& part : shape.GetParts()) {
            if (part.indices.size() % 2 != 0 || part.indices.size() < part.GetWallIndexCount()) std::abort();
            // Indices stay below twice the number of points: with 4 points, 7 passes and 8 aborts.
            if (!part.points.empty() && std::ranges::max(part.indices) >= 2 * part.points.size()) std::abort();
        }
    }
    for (const auto& model : quarter.models) {
        const C3DMesh& mesh = model->GetMesh();
        if (mesh.positions.size() != mesh.texCoords.size()) std::abort();
        for (const C3DFace& face : mesh.faces) {
            // A face is a run of corners. As both lists have the same length by the check above,
            // this bound covers the texture coordinates too.
            if (face.firstCorner + face.cornerCount > mesh.positions.size()) std::abort();
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // A static is initialised once, so the platform is started on the first input and not again.
    [[maybe_unused]] static const bool isStarted = (z48Platform::Init(), true);
    const BuildingBytes tile({data, size});
    if (CBuildingDataset section; section.Load(tile.bytes)) section.SelectLanguage(TLanguageCode::FromString("eng"));

    const CBuildingDataset dataset;
    TBuildingNodeData node;
    if (!node.ReadIndex(tile.bytes, {0, 0, 1024, 1024})) return 0;
    for (TBuildingSubtile& quarter : node.quarters) {
        // The second pass asks for the shapes on top of what the first loaded. A failed load is
        // fine, but what it leaves behind must still pass CheckQuarter.
        for (const bool withShapes : {false, true}) {
            if (quarter.NeedsLoad(withShapes)) static_cast<void>(dataset.LoadNodeData(tile, quarter, withShapes));
        }
        CheckQuarter(quarter);
    }
    return 0;
}
