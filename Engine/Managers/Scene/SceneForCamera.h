// The scene as the controller of one view sees it.
#pragma once

#include "Engine/Camera/MapControllerScene.h"
#include "Platform/Core/Z48MemMgr.h"

class CSceneMgr;
class CSceneView;

// What concerns the scene as a whole is done only while the view is the active one.
class CSceneForCamera final : public z48PHeapObject, public IMapControllerScene {
public:
    // Both are kept as references: the scene and the view have to outlive this object, and it
    // serves the same view for its whole life.
    CSceneForCamera(CSceneMgr& scene, CSceneView& view) : m_scene(scene), m_view(view) {}

private:
    // The overrides are private, so callers reach them through IMapControllerScene and not through
    // this class.
    int32_t GetVerticalDpi() const override;
    const CMapBaseValues* GetMapBaseValues() const override;
    std::optional<vec2i> GetCursor() const override;
    bool IsFirstPerson() const override;
    void RequestFullUpdate() override;
    void LoadTiles() override;
    // Gives an index in the list of installed maps, not a map id. It is negative when no map was
    // selected.
    int32_t SelectCurrentMapForView() override;
    void SetFullDetail(bool full) override;
    void ShiftLabels(const vec2i& pixels) override;

    void SetGlobeMode(EGlobeMode mode) override;
    bool IsGlobeShown() const override;
    bool Was2DBeforeGlobe() const override;
    std::optional<vec2i> FindPlaceOnGlobe(const vec2i& pixel, const vec2i& centre) override;

    TZoomRange GetZoomRange() const override;
    bool IsFollowingPosition() const override;
    bool IsAutoZoomOn() const override;
    TVehicleMotion GetVehicleMotion() const override;
    void StartFollowingPosition(int32_t level) override;

    void OnScreenSizeChanged() override;
    void OnViewChanged() override;
    void OnSkyChanged() override;
    void OnZoomLevelChanged() override;
    void OnAnimationStarted() override;
    void OnAnimationEnded(bool completed) override;

    bool IsActive() const;
    // Gives a map id, which SelectCurrentMapForView() still has to turn into an index. Empty when
    // no route decides the map.
    std::optional<uint32_t> FindMapOfRoute() const;

    CSceneMgr& m_scene;
    CSceneView& m_view;
};
