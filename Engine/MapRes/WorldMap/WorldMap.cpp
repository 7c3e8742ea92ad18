/*
 * Passes updating, drawing and labels on to the globe while that is active, and otherwise to the
 * flat map with its satellite pictures. The capitals on the globe come from the flat map's
 * database and are read through m_reading, which spaces out the tries. m_labelLanguage holds the
 * language in which they were read, so a change of the scene's language makes Update read them
 * again.
 */
#include "Engine/MapRes/WorldMap/WorldMap.h"

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldData.h"

CWorldMap::CWorldMap(IWorldMapScene& scene, ISatelliteScene& satelliteScene)
    : m_scene(scene),
      m_data(std::make_unique<CWorldData>(scene)),
      m_globe(std::make_unique<CWorldSphere>(scene)),
      m_satellite(std::make_unique<CSatelliteData>(satelliteScene)) {}

CWorldMap::~CWorldMap() = default;

bool CWorldMap::Init() {
    m_labelLanguage = m_scene.GetLanguage();
    // The globe is not initialised when the flat map has found no database.
    return m_data->Init() && m_globe->Init();
}

void CWorldMap::ReleaseView(TWorldView& view) {
    m_globe->ReleaseUse(view);
    m_satellite->ReleaseView(view.satellite);
}

void CWorldMap::SelectLevel() {
    // A tilted view reaches further, and would need too many small squares from the same height.
    constexpr double kTilted = 0.6;
    if (!m_scene.GetView()) return;
    const TWorldSight sight = m_scene.GetSight();
    // With finestLevelUpTo at 1000, a height of 800 gets the finest level when looking straight
    // down. In a tilted view the limit falls to 600, so the same height gets a coarser one.
    if (sight.height <= sight.finestLevelUpTo * (sight.isTopDown ? 1 : kTilted)) {
        m_data->SetLevel(0);
    } else {
        m_data->SetLevel(sight.height >= sight.coarsestLevelFrom ? 2 : 1);
    }
}

bool CWorldMap::SetGlobe(bool on) {
    // Labels are cleared even if the globe is already in the wanted state.
    m_scene.ClearLabels();
    if (on == IsGlobeShown()) return true;
    m_globe->SetActive(on);
    if (on) RebuildGlobeLabels();
    return true;
}

bool CWorldMap::IsGlobeShown() const {
    return m_globe->IsActive();
}

bool CWorldMap::IsSatelliteShown() const {
    return !IsGlobeShown() && m_satellite->IsShown();
}

// Labels that are shown have their own copies of the names, and get the new ones with the next collection. Capitals
// that can't be read just now come later on, and none of the others waits for them.
bool CWorldMap::RebuildGlobeLabels() {
    // Emptied first, so that HasCapitals stays false while a try is pending and Update reads again
    // when it is due.
    m_labelLanguage = {};
    z48std::vector<TWorldLabel> capitals;
    const bool isRead = m_reading.Try([&] { return m_data->ReadAllCities(capitals); }, z48PRetry::kSecond);
    // A partial list is shown as well, but an empty one from a failed reading leaves the earlier
    // capitals in place.
    if (isRead || !capitals.empty()) m_globe->SetCapitals(std::move(capitals));
    if (!m_reading.IsPending()) m_labelLanguage = m_scene.GetLanguage();
    return isRead;
}

bool CWorldMap::Update(bool& complete) {
    complete = true;
    if (IsGlobeShown()) {
        if (!HasCapitals() && m_reading.IsDue()) RebuildGlobeLabels();
        return m_globe->Update();
    }
    if (!m_scene.GetView()) return true;
    const TWorldSight sight = m_scene.GetSight();
    // Only the satellite pictures can report that something is still to come; the flat map loads
    // its squares within Culling.
    m_satellite->Culling(sight.bounds, complete);
    m_data->Culling(sight);
    return true;
}

bool CWorldMap::HasCapitals() const {
    constexpr int32_t kFullMatch = 12;
    return TLanguageCode::MatchScore(m_scene.GetLanguage(), m_labelLanguage) >= kFullMatch;
}

bool CWorldMap::Render() {
    if (IsGlobeShown()) return m_globe->Render();
    // The pictures go first, because the flat map draws its borders over them.
    m_satellite->Render();
    m_data->Render();
    return true;
}

void CWorldMap::AddLabels() {
    IsGlobeShown() ? m_globe->AddLabels() : m_data->AddLabels();
}

void CWorldMap::Reset() {
    m_data->ReleaseAll();
    m_satellite->ReloadSquares(false);
}

int32_t CWorldMap::FindMapForCountryAt(bool useCurrentPosition) {
    if (IsGlobeShown()) return -1;
    const std::optional<vec2i> place = m_scene.GetPlaceOfInterest(useCurrentPosition);
    return !place || m_scene.IsPositionInCurrentMap(*place) ? -1 : m_scene.FindMapAt(*place);
}
