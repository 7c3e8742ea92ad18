// The maps on the device, as the scene has them: the folder of downloaded tiles and the list of installed maps, with
// what both ask of the engine around them.
#pragma once

#include "Engine/MapRes/ListInstalledMaps.h"

class CSceneMgr;

class CSceneMaps final : public z48PHeapObject, private IOnlineMode, private IInstalledMapsOwner {
public:
    explicit CSceneMaps(CSceneMgr& scene) : m_scene(scene), m_folder(*this) {}

    // The folder is counted when the engine goes online.
    bool FindFolder();
    bool CreateList();
    bool LoadList() { return m_list->Reload(true); }

    CTempTilesFolder& GetTilesFolder() override { return m_folder; }
    CInstalledMapsList* GetList() const { return m_list.get(); }

private:
    // From the common settings, which the host may not have made yet.
    bool IsConnectionAllowed() const override;
    int64_t GetTilesLimit() const override;
    bool MayDeleteTiles() const override;
    void EndOnlineMode() override;
    void NotifyOnlineModeFailed(TFailure reason) override;

    z48PMutex& GetSceneLock() override;
    bool DrainCommands() override;
    const char16_t* FindString(int32_t id) const override;
    int64_t GetCurrentMapId() const override;
    bool SetViewMap(uint32_t mapId) override;
    void CloseMap(uint32_t mapId) override;
    bool ReopenServerMaps() override;
    void UpdateMapServicesView() override;
    void RefreshInstalledItems() override;
    bool IsOnline() const override;
    void CloseSession(bool readMapsAgain) override;
    bool AskOnlineModeAction(TAction action, std::span<const char* const> countries) override;
    int32_t GetCountryAt(const vec2i& position, int32_t tolerance) const override;
    int32_t GetNearestCountry(const vec2i& position, int32_t& distance) const override;

    CSceneMgr& m_scene;
    CTempTilesFolder m_folder;
    std::unique_ptr<CInstalledMapsList> m_list;
};
