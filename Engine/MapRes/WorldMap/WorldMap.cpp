#include "Engine/MapRes/WorldMap/WorldMap.h"

#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Platform/Unbuilt.h"

CWorldMap::CWorldMap(IWorldMapScene& scene) : m_scene(scene), m_data(std::make_unique<CWorldData>()) {}
CWorldMap::~CWorldMap() = default;

bool CWorldMap::Init() {
    Z48_UNBUILT(true);
}
bool CWorldMap::LateInit() {
    Z48_UNBUILT(true);
}
void CWorldMap::SelectLevel() {
    Z48_UNBUILT();
}
bool CWorldMap::SetGlobe(bool) {
    Z48_UNBUILT(true);
}
bool CWorldMap::IsGlobeShown() const {
    Z48_UNBUILT(false);
}
bool CWorldMap::IsSatelliteShown() const {
    Z48_UNBUILT(false);
}
bool CWorldMap::Update(bool& complete) {
    complete = true;
    Z48_UNBUILT(true);
}
bool CWorldMap::Render() {
    Z48_UNBUILT(true);
}
void CWorldMap::AddLabels() {
    Z48_UNBUILT();
}
bool CWorldMap::RebuildGlobeLabels() {
    Z48_UNBUILT(true);
}
void CWorldMap::Reset() {
    Z48_UNBUILT();
}
int32_t CWorldMap::FindMapForCountryAt(bool) {
    Z48_UNBUILT(-1);
}
