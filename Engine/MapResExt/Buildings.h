// The buildings of the current map, as an extension of it. They are loaded and culled with their tiles; this draws
// them.
//
// Engine thread only.
#pragma once

#include "Engine/Graphics/RenderTypes.h"
#include "Engine/MapRes/MapResExt.h"

class CBuildingDataset;
class CBuildingRenderer;
class CQTMapMgr;

struct TBuildingLook {
    vec2i place;  // whose sun shines on them
    TRgba color = 0;
    uint8_t alpha = 255;
    bool hasOutlines = false;
};

class IBuildingScene {
public:
    virtual CQTMapMgr* GetShownMap() const = 0;
    virtual bool IsBuildingLayerVisible() const = 0;
    virtual bool IsViewMoving() const = 0;
    // Makes the view ready for them.
    virtual TBuildingLook PrepareBuildings() = 0;
    virtual CBuildingRenderer& GetBuildingRenderer() const = 0;

protected:
    ~IBuildingScene() = default;
};

class CBuildings final : public CMapResExt {
public:
    CBuildings(IMapResExtScene& scene, IBuildingScene& buildings)
        : CMapResExt(scene, Buildings, u"Buildings"), m_view(buildings) {}

    bool Init() override { return true; }
    // That of the current map, or null. Its categories are added to those of earlier ones.
    void SetCurrentDataset(const CBuildingDataset* dataset);

    // It follows its layer.
    bool UpdateVisibility(float altitude) override;
    bool Draw() override;
    // The graphics context has been lost.
    void ResetTextures();
    // The tiles own the buildings.
    void Reset(bool) override {}

    using CMapResExt::GetCategoryCount;
    uint32_t GetCategoryCount(ECategories which) const override;

private:
    std::unique_ptr<CMapResExtCategory> CreateCategory(int32_t id, z48PWTextRef name, float maxAltitude) override;

    IBuildingScene& m_view;
    const CBuildingDataset* m_dataset = nullptr;
};
