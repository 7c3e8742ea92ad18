// How fingers and held buttons move a view: a gesture is here from the first touch until the map has come to rest. The
// map service tells what the user does, and the view's controller moves the camera.
//
// Each view has one of these. It must be the active view when the user moves it. Pixels are those of the view, levels
// those of the controller. Engine thread only.
#pragma once

#include <array>

#include "Engine/Managers/Scene/DragHistory.h"

class CMapController;
class CSceneMgr;
class CSceneView;

// What goes on for as long as the user holds a control, each in one of its modes.
enum class EViewAction {
    Zoom,    // see EZoomMode
    Move,    // the controller's four directions
    Camera,  // its eight ways to tilt and turn
};
enum EZoomMode : int32_t { eZoomIn = 0, eZoomOut = 1, eZoomByFingers = 2 };

class CViewGestures {
public:
    CViewGestures(CSceneMgr& scene, CSceneView& view) : m_scene(scene), m_view(view) {}

    // --- One finger. Steps are ignored while an action or an animation moves the view.

    // With `glides` the map glides on when the finger leaves in motion.
    void StartDrag(bool glides);
    void MoveMapBy(const vec2i& offset);
    // The place under the one pixel comes under the other.
    void DragMap(const vec2i& from, const vec2i& to);
    void EndDrag();

    // --- Two fingers, until their zoom action is ended

    void StartPinch();
    void Pinch(const vec2i& firstBefore, const vec2i& secondBefore, const vec2i& first, const vec2i& second,
               bool rotate);

    // --- Taps. A duration of 0 ms jumps.

    void SetZoomLevel(int32_t level, bool animate);
    void SetZoomLevelAt(const vec2i& pixel, int32_t level, int32_t duration);
    void Rotate(const vec2i& pixel, int32_t degrees, int32_t duration);

    // --- Held buttons. The beginning of one action ends the others.

    void StartAction(EViewAction kind, int32_t mode);
    void StopAction(EViewAction kind);
    // In every frame: actions that were ended too early count down, the others move the view by a step.
    void ApplyMotionRequests();
    // While the view flies to its first place it counts as being zoomed.
    void KeepFingersAway(bool on) { GetAction(EViewAction::Zoom) = {.active = on}; }

    // --- What the user does just now

    bool IsDragged() const { return m_isDragged; }
    bool IsActive(EViewAction kind) const { return m_actions[static_cast<size_t>(kind)].active; }
    bool IsAnyActive() const;
    bool IsPinched() const;
    bool HasFingers() const { return m_isDragged || IsPinched(); }
    // Fingers move the map too fast for details to be seen.
    bool IsFast() const { return m_history.GetSpeed() >= GetFastSpeed(); }

    // The wish of the last drag, which outlasts the surface.
    bool GlidesAfterDrag() const { return m_glides; }
    void SetGlidesAfterDrag(bool glides) { m_glides = glides; }

private:
    struct TAction {
        bool active = false;
        // Frames until it ends. An action that is ended before it has moved anything goes on for a few, so that a short
        // tap has an effect.
        int32_t countdown = 0;
        int32_t mode = 0;
        bool isOfCameraButton = false;  // which spins the globe
    };

    CMapController& GetController() const;
    TAction& GetAction(EViewAction kind) { return m_actions[static_cast<size_t>(kind)]; }
    bool IsAnimating() const;

    bool BeginStep(const vec2i& offset);
    void MoveBy(const vec2i& offset);
    void EndStep(const vec2i& place, const vec2i& pixel);

    void Begin(EViewAction kind, int32_t mode);
    void End(EViewAction kind);
    bool IsPossible(EViewAction kind, int32_t mode) const;
    bool IsAtZoomLimit(int32_t mode) const;
    bool CountDown(TAction& action);
    void StepZoom();

    void OnZoomLevelSet();
    int32_t GetFastSpeed() const;

    CSceneMgr& m_scene;
    CSceneView& m_view;
    std::array<TAction, 3> m_actions;  // by their kind
    bool m_isDragged = false;
    bool m_glides = false;
    CDragHistory m_history;
};
