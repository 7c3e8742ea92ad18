// Which satellite squares one view shows.
//
// Most are of the view's level. Far away in a tilted view squares of the next two coarser levels take their place, and
// below each square that is missing lies the finest of its ancestors that is there. Coarser ones are drawn first.
#pragma once

#include <algorithm>
#include <memory>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"
#include "Platform/Core/Z48Std.h"

class CSatSquareData;

struct TSatSquare {
    enum class ERole : uint8_t { Unseen, Regular, Distant, Fallback };

    TSatSquareId id;
    ERole role = ERole::Unseen;
    int32_t shift = 0;                          // eastward, into a copy of the earth beyond the date line
    uint16_t edgeLevels = 0;                    // see z48PElevationMesh::SelectLevels
    std::shared_ptr<CSatSquareData> data = {};  // null while it is missing
};

// It must go before the renderer does, which holds the textures of its squares.
struct TSatelliteView {
    static constexpr int32_t kNoLevel = -1;

    // The square, or where it belongs.
    auto FindPlace(TSatSquareId id) { return std::ranges::lower_bound(squares, id, {}, &TSatSquare::id); }
    TSatSquare* Find(TSatSquareId id) {
        const auto at = FindPlace(id);
        return at != squares.end() && at->id == id ? &*at : nullptr;
    }

    bool isUser = false;  // counts among those for whom the files are open
    int32_t level = kNoLevel;
    bool isLowered = false;              // the level is coarser than it should be, while an animation runs
    bool hasContent = false;             // there is enough to be shown in place of the map's ground
    z48std::vector<TSatSquare> squares;  // by their id
};
