// The engine: it owns the scene and all that works for it, and gives the beat. A timer ticks every few milliseconds,
// and each tick runs one frame: server, positions, guidance, the view, drawing.
//
// Engine thread only, but for the start, which may run in the background.
#pragma once

#include <memory>

#include "Platform/Timers.h"

class CCommonSettingsImpl;
class CSceneMgr;

namespace z48Api {
class CServicesManager;
}

class CEngine final : public z48PHeapObject, private z48PTimerObserver {
public:
    // Makes the engine in its owner's hands, because its parts look for it there while they are set up. A failure
    // leaves the owner without one.
    static bool Create(std::unique_ptr<CEngine>& engine, z48Api::CServicesManager& owner);
    explicit CEngine(z48Api::CServicesManager& owner);
    ~CEngine() override;

    CCommonSettingsImpl& GetCommonSettings() const { return *m_settings; }
    z48Api::CServicesManager& GetOwner() const { return m_owner; }
    CSceneMgr& GetSceneMgr() const { return *m_scene; }

    // Whether all files are there without which nothing can be drawn.
    static bool AllResourcesAvailable();
    // Whether any of them lies on the storage card.
    static bool AnyResourcePresent();

    bool StartAutoUpdateMode();
    void StopAutoUpdateMode();
    // One frame. False when drawing has failed.
    bool Update(bool fromTimer);
    // While locked no frame runs: whoever calls the host from within a frame may be called back. Locks count.
    void SetUpdateLock(bool lock);
    bool IsUpdateUnlocked() const { return m_updateLocks == 0; }

    // The fonts lie on the storage card, too: they go before it and come back with it.
    void ReleaseFonts();
    void RestoreFonts();
    // The switches of the engine have changed.
    void ApplyServiceOptions();

private:
    bool Init();
    bool InitGps();
    bool CreateRenderer();
    bool CreateLabelMgr();
    void SelectWorldMapLevel();
    bool CreateServerClient();
    void TimerEvent() override;

    z48Api::CServicesManager& m_owner;
    std::unique_ptr<CCommonSettingsImpl> m_settings;
    std::unique_ptr<CSceneMgr> m_scene;
    int32_t m_updateLocks = 0;
    z48PTimer m_updateTimer;
};
