// The world map, as the scene has it: with what it asks of the engine around it.
#pragma once

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteScene.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"

// Puts the world map into the scene: CSceneWorld owns a CWorldMap and is at the same time the
// scene that this map asks. Code outside reaches the map through GetMap, and the map's questions
// come back through the overrides, which are private like the two bases. Calls therefore run into
// m_map and from there back into this object.
class CSceneMgr;
class IOpenGLStatus;

class CSceneWorld final : public z48PHeapObject, private IWorldMapScene, private ISatelliteScene {
public:
    // The map gets this object twice, for its two private bases, while the object is still being
    // built. By then m_scene is set, as it is declared before m_map, but m_watched is not.
    explicit CSceneWorld(CSceneMgr& scene) : m_scene(scene), m_map(*this, *this) {}
    ~CSceneWorld();

    // Once there is a renderer.
    void WatchContext();
    void OnCurrentMapChanged();

    CWorldMap& GetMap() { return m_map; }

private:
    bool IsCountryShown(uint8_t country) const override;
    bool IsCountryInstalled(uint8_t country, int32_t mapId) const override;
    float GetDotsPerInch() const override;
    vec2i MapToScreen(const vec2i& point) const override;
    vec2i ScreenToMap(const vec2i& pixel) const override;

    TWorldView* GetView() const override;
    TWorldSight GetSight() const override;
    TGlobeSight GetGlobeSight() const override;
    TWorldStyle GetStyle() const override;
    bool IsPointVisible(const vec2i& point) const override;
    CRenderer& GetRenderer() const override;
    // Answered by the map itself and not by the scene, so CWorldMap::IsSatelliteShown must not ask
    // this override in turn, or the two would call each other without end.
    bool IsSatelliteShown() const override { return m_map.IsSatelliteShown(); }

    const CZ48MapInfo* GetCurrentMapInfo() const override;
    std::span<const uint8_t> GetCurrentMapOverlay() const override;
    bool AreMapAreasShown() const override;
    std::optional<vec2i> GetPlaceOfInterest(bool usersPosition) const override;
    bool IsPositionInCurrentMap(const vec2i& position) const override;
    int32_t FindMapAt(const vec2i& position) const override;

    TLanguageCode GetLanguage() const override;
    void AddLabel(const TWorldLabel& label) override;
    void RemoveWorldLabels() override;
    void ClearLabels() override;

    TSatelliteView* GetSatelliteView() const override;
    int32_t GetSatelliteMode() const override;
    const CMapController& GetController() const override;
    CTempTilesFolder& GetTilesFolder() const override;
    bool IsOnline() const override;
    bool CanRequestSquares() const override;
    bool SendSatelliteRequest(std::span<const TSatSquareId> squares) override;
    void EndSatelliteReply() override;

    std::array<IOpenGLStatus*, 3> GetContextObservers() const;

    CSceneMgr& m_scene;
    CWorldMap m_map;
    CRenderer* m_watched = nullptr;
};
