// The vehicle as the map has it: the arrow stands where it is, and the views that follow it go along.
// Engine thread only.
#pragma once

#include "Engine/Camera/MapControllerScene.h"
#include "Engine/Managers/Position/NavigationArrow.h"

class CSceneView;
class IViewOwner;

class CVehicleOnMap : public z48PHeapObject {
public:
    explicit CVehicleOnMap(CSceneMgr& scene) : m_scene(scene), m_arrow(scene) {}

    CNavigationArrow& GetArrow() { return m_arrow; }

    // For each position that differs from the last one. The distance is how far ahead the driver is to see: the
    // automatic zoom shows so many metres.
    void MoveTo(const CNavigationArrow::TFix& fix, float viewDistance);
    // The position is lost. The vehicle is shown where the phone last knew it.
    void Remove() { m_motion.hasUsableSpeed = false; }
    // At each tick, for the active view: asks for a frame when the arrow no longer looks as it does there.
    void UpdateView(CSceneView& view);
    // In the update of the scene.
    void PrepareFrame();
    // For the camera of the view. One that doesn't turn with the vehicle keeps the heading that it has.
    TVehicleMotion GetMotion(const CSceneView& view) const;

    // Brings it into view, at a level as the controller counts them, or at -1 from as high as suits its speed.
    void CenterOnVehicle(CSceneView& view, bool animate, int32_t level) const;
    // By the icon mode of a view: whether its map is to turn with the vehicle, and whether the phone's compass tells
    // where that points.
    static bool TurnsWithVehicle(const IViewOwner& owner);
    static bool TurnsWithCompass(const IViewOwner& owner);

private:
    void ShowLastKnown();
    bool IsInMap(const vec2i& place) const;
    void ComeCloser(CSceneView& view) const;

    CSceneMgr& m_scene;
    CNavigationArrow m_arrow;
    TVehicleMotion m_motion;  // usable while the position is
    bool m_hasHeading = false;
};
