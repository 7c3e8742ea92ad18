#include "Engine/MapRes/WorldMap/WorldMap.h"

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Platform/Core/Unbuilt.h"

CWorldMap::CWorldMap(IWorldMapScene& scene) : m_scene(scene), m_data(std::make_unique<CWorldData>(scene)) {}

CWorldMap::~CWorldMap() = default;

bool CWorldMap::Init() {
    m_labelLanguage = m_scene.GetLanguage();
    return m_data && m_data->Init() && InitGlobe();
}

void CWorldMap::SelectLevel() {
    // A tilted view reaches further, and would need too many small squares from the same height.
    constexpr double kTilted = 0.6;
    if (!m_scene.GetView()) return;
    const TWorldSight sight = m_scene.GetSight();
    if (sight.height <= sight.finestLevelUpTo * (sight.isTopDown ? 1 : kTilted)) {
        m_data->SetLevel(0);
    } else {
        m_data->SetLevel(sight.height >= sight.coarsestLevelFrom ? 2 : 1);
    }
}

bool CWorldMap::SetGlobe(bool on) {
    m_scene.ClearLabels();
    if (on == IsGlobeShown()) return true;
    SetGlobeActive(on);
    if (on) RebuildGlobeLabels();
    return true;
}

bool CWorldMap::Update(bool& complete) {
    complete = true;
    const bool isOtherLanguage = TakeLanguage();
    if (IsGlobeShown()) {
        if (isOtherLanguage) RebuildGlobeLabels();
        return UpdateGlobe();
    }
    if (!m_scene.GetView()) return true;
    const TWorldSight sight = m_scene.GetSight();
    if (!CullSatelliteSquares(sight.bounds, complete)) return false;
    m_data->Culling(sight);
    return true;
}

bool CWorldMap::TakeLanguage() {
    constexpr int32_t kFullMatch = 12;
    const TLanguageCode language = m_scene.GetLanguage();
    if (TLanguageCode::MatchScore(language, m_labelLanguage) >= kFullMatch) return false;
    m_labelLanguage = language;
    return true;
}

bool CWorldMap::Render() {
    if (IsGlobeShown()) return RenderGlobe();
    if (!RenderSatelliteSquares()) return false;
    m_data->Render();
    return true;
}

void CWorldMap::AddLabels() {
    IsGlobeShown() ? AddGlobeLabels() : m_data->AddLabels();
}

void CWorldMap::Reset() {
    m_data->ReleaseAll();
    ReleaseSatelliteSquares();
}

int32_t CWorldMap::FindMapForCountryAt(bool useCurrentPosition) {
    if (IsGlobeShown()) return -1;
    const std::optional<vec2i> place = m_scene.GetPlaceOfInterest(useCurrentPosition);
    if (!place || m_scene.IsPositionInCurrentMap(*place)) return -1;
    const int32_t country = m_data->GetCountryAtPoint(*place, 0);
    return country < 0 ? -1 : m_scene.FindMapForCountry(static_cast<uint8_t>(country));
}

// ---- The globe

bool CWorldMap::InitGlobe() {
    Z48_UNBUILT(true);
}
bool CWorldMap::LateInit() {
    Z48_UNBUILT(true);
}
bool CWorldMap::IsGlobeShown() const {
    Z48_UNBUILT(false);
}
void CWorldMap::SetGlobeActive(bool) {
    Z48_UNBUILT();
}
bool CWorldMap::UpdateGlobe() {
    Z48_UNBUILT(true);
}
bool CWorldMap::RenderGlobe() {
    Z48_UNBUILT(true);
}
void CWorldMap::AddGlobeLabels() {
    Z48_UNBUILT();
}
bool CWorldMap::RebuildGlobeLabels() {
    Z48_UNBUILT(true);
}

// ---- Satellite pictures

bool CWorldMap::IsSatelliteShown() const {
    Z48_UNBUILT(false);
}
bool CWorldMap::CullSatelliteSquares(const recti&, bool&) {
    Z48_UNBUILT(true);
}
bool CWorldMap::RenderSatelliteSquares() {
    Z48_UNBUILT(true);
}
void CWorldMap::ReleaseSatelliteSquares() {
    Z48_UNBUILT();
}
