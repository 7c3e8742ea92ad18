// The buildings of the active view: how it looks at them, and what they ask of the engine. Engine thread only.
#pragma once

#include "Engine/MapRes/Buildings/3DEntity.h"
#include "Engine/MapResExt/Buildings.h"

class CSceneMgr;

class CSceneBuildings final : public IBuildingScene {
public:
    explicit CSceneBuildings(CSceneMgr& scene) : m_scene(scene) {}

    // Only while a view is active.
    TBuildingSight GetSight() const;

    CQTMapMgr* GetShownMap() const override;
    bool IsBuildingLayerVisible() const override;
    bool IsViewMoving() const override;
    TBuildingLook PrepareBuildings() override;
    CBuildingRenderer& GetBuildingRenderer() const override;

private:
    CSceneMgr& m_scene;
};
