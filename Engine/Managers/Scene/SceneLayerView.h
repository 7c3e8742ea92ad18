// What the layers of one view of the map ask of the scene. The view need not be the active one, nor exist yet: the host
// may change colours and levels at any time. Engine thread only.
#pragma once

#include "Engine/Layers/LayerView.h"

class CMapController;
class CSceneMgr;
class IViewOwner;

class CSceneLayerView final : public z48PHeapObject, public ILayerView {
public:
    CSceneLayerView(CSceneMgr& scene, const IViewOwner& owner) : m_scene(scene), m_owner(owner) {}

private:
    bool IsNight() const override;
    CLayer::EViewMode GetViewMode() const override;
    bool IsFollowingPosition() const override;
    float GetCameraAltitude() const override;
    int32_t GetZoomLevelForAltitude(float altitude) const override;
    float GetAltitudeOfZoomLevel(int32_t level) const override;
    float GetPixelsPerMm() const override;
    int32_t GetVerticalDpi() const override;
    float GetBottomScreenScale() const override;
    float GetMapUnitsPerPixel() const override;
    bool IsPoiTypeShown(uint32_t type) const override;
    z48PFontRenderer* GetFontRenderer() const override;
    void RequestRedraw() override;
    void OnStyleChanged(bool otherLabels) override;
    void OnLevelsChanged() override;

    // Null without a view.
    const CMapController* GetController() const;

    CSceneMgr& m_scene;
    const IViewOwner& m_owner;
};
