// The world map, as the scene has it: with what it asks of the engine around it.
#pragma once

#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/MapRes/WorldMap/WorldMapScene.h"

class CSceneMgr;

class CSceneWorld final : public z48PHeapObject, private IWorldMapScene {
public:
    explicit CSceneWorld(CSceneMgr& scene) : m_scene(scene), m_map(*this) {}

    CWorldMap& GetMap() { return m_map; }

private:
    bool IsCountryShown(uint8_t country) const override;
    bool IsCountryInstalled(uint8_t country, int32_t mapId) const override;
    float GetDotsPerInch() const override;
    vec2i MapToScreen(const vec2i& point) const override;
    vec2i ScreenToMap(const vec2i& pixel) const override;

    CSceneMgr& m_scene;
    CWorldMap m_map;
};
