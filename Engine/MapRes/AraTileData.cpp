#include "Engine/MapRes/AraTileData.h"

#include "Platform/Unbuilt.h"

bool CAraTileData::Load(CMapDB&, const TTileContext&, z48PByteCursor) {
    Z48_UNBUILT(true);
}

bool CAraTileData::IsPointInArea(uint32_t, const vec2i&) const {
    Z48_UNBUILT(false);
}

bool CAraTileData::Culling(CSceneMgr&, bool) {
    Z48_UNBUILT(true);
}

void CAraTileData::ReleaseNames() {
    Z48_UNBUILT();
}
