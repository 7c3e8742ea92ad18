// The engine: it owns the scene and all that works for it, and gives the beat. A timer ticks every few milliseconds,
// and each tick runs one frame: server, positions, guidance, the view, drawing.
//
// Engine thread only, but for the start, which may run in the background.
#pragma once

#include <atomic>
#include <memory>

#include "Engine/Api/Types.h"
#include "Engine/Managers/EngineOwner.h"
#include "Engine/Managers/FramePacer.h"
#include "Engine/Managers/Scene/TrafficRefresh.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Engine/Utils/Server/OnlineState.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/WalkList.h"
#include "Platform/Time/Timers.h"

class CEngineForServer;
class COffboardComm;
class CGpsSys;
class CRenderer;
class CResourceUpdate;
class CSceneMgr;
class CSceneView;
class IViewOwner;

// Hears what comes from the map server.
class IEngineListener {
public:
    // The package of a map, or that there is none.
    virtual void OnServerData(uint32_t mapId, int32_t status) = 0;
    virtual void OnTileReceived(uint32_t mapId, TTileId tile, int32_t status) = 0;
    virtual void OnOnlineStateChanged(bool isLive) = 0;

protected:
    ~IEngineListener() = default;
};

class CEngine final : public z48PHeapObject, private z48PTimerObserver {
public:
    // --- Start and end (Engine.cpp)

    // Makes the engine in its owner's hands, because its parts look for it there while they are set up. A failure
    // leaves the owner without one.
    static bool Create(std::unique_ptr<CEngine>& engine, IEngineOwner& owner);
    explicit CEngine(IEngineOwner& owner);
    ~CEngine() override;

    IEngineSettings& GetCommonSettings() const { return *m_settings; }
    IEngineOwner& GetOwner() const { return m_owner; }
    CGpsSys& GetGpsSys() const { return *m_gps; }
    CSceneMgr& GetSceneMgr() const { return *m_scene; }
    // Null until the start has made it.
    CRenderer* GetRenderer() const { return m_renderer.get(); }

    // Whether all files are there without which nothing can be drawn.
    static bool AllResourcesAvailable();
    // Whether any of them lies on the storage card.
    static bool AnyResourcePresent();
    // The fonts lie on the storage card, too: they go before it and come back with it. False when none were held.
    bool ReleaseFonts();
    void RestoreFonts();

    // The switches of the engine have changed.
    void ApplyServiceOptions();
    // The host's surfaces keep their picture: with several views only those are drawn that have changed.
    bool KeepsFrames() const { return m_keepsFrames; }

    // --- The frame (EngineFrame.cpp)

    bool StartAutoUpdateMode();
    void StopAutoUpdateMode();
    // One frame. The timer's frames serve the views in turn and are paced; any other draws the active view at once.
    // False when memory has run out.
    bool Update(bool fromTimer);
    // On any thread. What was being loaded or drawn may have been left half done: the next frame begins afresh.
    void OnMemoryRefused() { m_wasMemoryRefused = m_mayMapsLackParts = true; }
    // While locked no frame runs: whoever calls the host from within a frame may be called back. Locks count.
    void SetUpdateLock(bool lock);
    bool IsUpdateUnlocked() const { return m_updateLocks == 0; }
    // Holds the lock until the answer goes out of scope.
    [[nodiscard]] auto LockUpdates() {
        SetUpdateLock(true);
        return z48PScopeExit([this] { SetUpdateLock(false); });
    }

    // --- Views of the map (EngineViews.cpp). What doesn't name a view concerns the active one.

    // The view is not active yet.
    std::unique_ptr<CSceneView> CreateViewState(IViewOwner& owner, const z48Api::TScreenSize& size);
    // Engine, scene and renderer work for this view from now on, with that map of those that are open; 0 for none.
    void ActivateViewState(CSceneView& view, uint32_t mapId);
    // No view is active afterwards.
    void DetachView();
    // Frames draw it from now on, or no more.
    void StartView(bool withStartUpAnimation);
    void ResetRedraw();
    // The size is turned with the screen.
    void ResizeView(const z48Api::TRect& viewport);
    // Glides and rotations end where they are, other animations where they were going.
    void FinishAnimation();

    // How opaque the ground and the sky are drawn, so that something may show through them.
    uint8_t GetFadeLevel() const { return m_fadeLevel; }
    void SetFadeLevel(uint8_t level) { m_fadeLevel = level; }

    // --- The map server (EngineOnline.cpp)

    using EOnlineState = ::EOnlineState;
    EOnlineState GetOnlineState() const { return m_onlineState; }
    bool IsOnline() const { return m_onlineState == EOnlineState::Online; }
    // Null until the start has made it.
    COffboardComm* GetOffboardComm() const { return m_server.get(); }
    void SetOnlineState(EOnlineState state);
    void GoOffline();
    // Fetches the full world map and globe where smaller ones stand in for them. Once: what has failed is not tried
    // again.
    void StartResourceUpdate();
    void OnTrafficRefreshEvent(CTrafficRefresh::EEvent event) { m_trafficRefresh.OnEvent(event); }

    // Listeners may come and go while they are told. False when memory runs out.
    bool AddListener(IEngineListener& listener) { return m_listeners.Add(&listener); }
    void RemoveListener(IEngineListener& listener) { m_listeners.Remove(&listener); }
    void NotifyServerData(uint32_t mapId, int32_t status);
    void NotifyTileReceived(uint32_t mapId, TTileId tile, int32_t status);

private:
    // Steps of the start
    bool Init();
    void InitGps();
    void CreateRenderer();
    bool CreateLabelMgr();
    void CreateServerClient();
    static bool LoadTables();

    void FlyIn(CSceneView& view);

    // Steps of a frame
    void TimerEvent() override;
    void RunFrame(bool fromTimer);
    void BeginPacing();
    void RecoverFromRefusedMemory(bool mayDraw);
    bool UpdateView(CSceneView& view, bool fromTimer);
    bool SwitchDetail(const CSceneView& view);
    void DrawFrame(CSceneView& view, bool isComplete);
    void AdvanceStartUp(CSceneView& view);
    void StepNavigation();
    void UpdateGps(bool isViewUpToDate);

    // EngineOnline.cpp
    void StepServer();
    void RefreshTraffic();
    bool IsServerConnected() const;
    void NotifyOnlineState();
    void TellServerObservers(bool isLive);
    template <class TCall>
    void TellListeners(TCall call);

    IEngineOwner& m_owner;
    std::unique_ptr<IEngineSettings> m_settings;
    std::unique_ptr<CGpsSys> m_gps;
    std::unique_ptr<CEngineForServer> m_forServer;
    std::unique_ptr<COffboardComm> m_server;  // the scene looks for it until the end
    std::unique_ptr<CRenderer> m_renderer;    // outlives the scene, whose parts give their textures back to it
    std::unique_ptr<CSceneMgr> m_scene;
    bool m_keepsFrames = false;

    uint8_t m_fadeLevel = 255;
    int32_t m_updateLocks = 0;
    std::atomic<bool> m_wasMemoryRefused = false;
    std::atomic<bool> m_mayMapsLackParts = false;
    CFramePacer m_pacer;
    z48PTimer m_updateTimer;

    std::unique_ptr<CResourceUpdate> m_resourceUpdate;
    std::atomic<EOnlineState> m_onlineState = EOnlineState::Offline;  // workers read it
    CTrafficRefresh m_trafficRefresh;
    z48PWalkList<IEngineListener> m_listeners;
};
