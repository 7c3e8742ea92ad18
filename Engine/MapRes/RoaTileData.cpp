#include "Engine/MapRes/RoaTileData.h"

#include "Platform/Unbuilt.h"

bool CRoaTileData::LoadDetailedLevelStreets(CMapDB&, const TTileContext&, z48PByteCursor, TClasses) {
    Z48_UNBUILT(true);
}

bool CRoaTileData::LoadUpperLevelsStreets(CMapDB&, const TTileContext&, z48PByteCursor, TClasses) {
    Z48_UNBUILT(true);
}

bool CRoaTileData::Culling(CSceneMgr&, bool, ETileRelation) {
    Z48_UNBUILT(true);
}

void CRoaTileData::ReleaseRoadClassObjects() {
    Z48_UNBUILT();
}
