#include "Engine/MapRes/NodTileData.h"

#include "Platform/Unbuilt.h"

bool CNodTileData::Load(CMapDB&, const TTileContext&, z48PByteCursor) {
    Z48_UNBUILT(true);
}

bool CNodTileData::Culling(CSceneMgr&, bool, ETileRelation) {
    Z48_UNBUILT(true);
}

bool CNodTileData::CullingPOIs(CSceneMgr&, bool, ETileRelation) {
    Z48_UNBUILT(true);
}

void CNodTileData::ClearNames() {
    Z48_UNBUILT();
}
