// One view of the map: all that is not the same for two map services.
//
// There is one engine, one scene and one renderer. They work for one view at a time, the active one, which
// CEngine::ActivateViewState chooses. A view that is not active keeps what is asked of it until its turn comes.
//
// Operations under a heading need it to be the active one. None of them asks whether there is a view: where none is
// active, CSceneMgr::GetView answers null, and there is nothing to call them on.
//
// CEngine::CreateViewState makes it and a map service owns it. It may go at any time, but before the engine.
// Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Graphics/Overlays/FrameRate.h"
#include "Engine/Managers/Labels/LabelViewState.h"
#include "Engine/Managers/Position/NavigationArrow.h"
#include "Engine/Managers/Scene/ViewGestures.h"
#include "Engine/Managers/Scene/ViewOwner.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Engine/MapRes/WorldMap/WorldView.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

class CInfoToolMgr;
class CMapController;
class CQTMapMgr;
class CSceneForCamera;
class CSceneMgr;
class CSky;
struct TMapResExtState;
struct TRenderViewState;

// What has to be done anew before the next frame.
enum ESceneUpdate : uint32_t {
    SU_FULL = 0x1,      // what is visible is chosen again
    SU_LIGHT = 0x2,     // only what moves on the map
    SU_POSITION = 0x4,  // guidance has a new position
    SU_ALL = SU_FULL | SU_LIGHT,
};

// How much of a frame is to be drawn. The copy of a still view may stand in for the map unless it is Full.
enum class EDrawLevel : int32_t { None = 0, Full = 1, Light = 2, Overlays = 3 };

// The flight to the first place, and the turn into the tilted view that may follow it.
enum class EStartUp : int32_t { Flying, Settling, Done };

class CSceneView final : public z48PHeapObject {
public:
    CSceneView(CSceneMgr& scene, IViewOwner& newOwner, const vec2i& newSize);
    ~CSceneView();
    CSceneView(const CSceneView&) = delete;
    CSceneView& operator=(const CSceneView&) = delete;
    void Init();

    // The bits are those of ESceneUpdate.
    void RequestUpdate(uint32_t what) {
        pendingUpdates |= what;
        redraw = true;
    }
    // Of two levels that are asked for, the one that draws more holds.
    void SetDrawLevel(EDrawLevel level);
    // No action, no animation and no finger moves it.
    bool IsAtRest() const;
    bool IsSlowToDraw() const { return lastDrawMs > 100; }
    // The one that it shows also while another view is active; null without one.
    CQTMapMgr* FindMap() const;
    // Whether its last frame showed the tile.
    bool IsTileInUse(uint32_t mapId, TTileId tile) const;

    // --- Bringing it up to date (SceneViewUpdate.cpp)

    // False when something that the view shows is still to arrive. Frames of the timer are paced: each reads only so
    // much of the map, and asks for another one when there is more.
    bool Update(bool paced = false);
    // Widths and, when the altitude has changed or with force, what is shown at it.
    void OnCameraChanged(bool force);
    // Layers, extensions and weather are switched on and off for the altitude of the camera.
    void UpdateVisibility();
    // The same when the camera has come to rest, and the roads that are shown from now on are loaded.
    void RefreshForAltitude();
    void LoadRemainingRoads();
    // A map has one list of what is visible, which another view may have taken since.
    void RestoreVisibleTiles();
    // The current map, if it is to be seen from here, or only the world.
    void UpdateContentVisibility();
    void ShowContent() { SetContentShown(true); }
    void HideContent() { SetContentShown(false); }
    // For the controller, when the view passes between the globe and the map.
    void SetGlobeDetail(bool enteringGlobe);
    void SetSatelliteMode(int32_t mode);

    // --- The cursor, a pixel of the view (SceneViewCursor.cpp)

    vec2i GetScreenCentre() const;
    void SetCursorPos(const vec2i& pixel);
    // It goes to the middle with force, or when it lies outside.
    void UpdateCursor(bool force);
    void SetCursorVisible(bool visible);
    bool GetCursorWorldPos(vec2i& place, bool onGlobe) const;
    // Selects what lies under it.
    void CursorMove();

    IViewOwner& owner;
    std::unique_ptr<CMapController> controller;  // never null
    vec2i size;                                  // pixels, turned with the screen

    // --- The frame
    bool isStarted = false;
    bool redraw = false;
    uint32_t pendingUpdates = 0;
    EDrawLevel drawLevel = EDrawLevel::Full;
    EStartUp startUp = EStartUp::Done;
    int32_t lastDrawMs = 1000;
    CFrameRate frameRate;
    bool isPaced = false;     // while it is brought up to date for a frame of the timer
    bool isComplete = true;   // nothing that it shows is still to arrive
    bool hasAllTiles = true;  // of the current map, when they were last chosen

    // --- What the user does
    CViewGestures gestures;
    bool preloadsMinorRoads = false;
    bool hasZoomJumped = false;  // since the tiles were last chosen
    vec2i cursor;
    bool isCursorVisible = false;
    std::unique_ptr<CInfoToolMgr> infoTool;  // never null

    // --- What is shown
    bool isContentShown = true;  // the current map, and not only the world
    uint32_t pathsRevision = 0;  // of what was last drawn
    bool isGlobeWanted = false;
    bool wasFlatBeforeGlobe = false;
    bool isFirstPerson = false;  // through the windscreen
    int32_t satelliteMode = 0;
    float layersAltitude = 0;  // for which the layers were last switched on and off
    float layersScale = 0;
    TWorldView world;
    TArrowView arrow;
    bool awaitsVehicle = false;  // it began to follow one that was nowhere, or in no map
    TLabelViewState labels;
    std::unique_ptr<CSky> sky;                    // never null
    std::unique_ptr<TMapResExtState> extensions;  // never null

private:
    friend CSceneMgr;
    friend class CEngine;

    // Steps of an update. Those that answer tell whether their data are complete.
    bool UpdateScene();
    bool UpdateMapContent();
    bool CullCurrentMap();
    void UpdateNavigation();
    void UpdateSky();
    void SetContentShown(bool shown);
    void CentreOnVehicle();

    CSceneMgr& m_scene;
    std::unique_ptr<CSceneForCamera> m_forCamera;
    std::unique_ptr<TRenderViewState> m_rendererState;  // as it was when the view was last active
    // The map that the controller was last set up for, 0 for none. Unknown when that map has been closed since.
    std::optional<uint32_t> m_mapId = 0;
    z48std::vector<TTileId> m_tiles;  // of that map in the last frame, ascending
};
