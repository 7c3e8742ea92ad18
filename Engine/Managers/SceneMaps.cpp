/*
 * Connects the handling of installed maps with the scene and the engine around it. FindFolder and
 * CreateList prepare the folder and the list, which gets this object to put its questions to. The
 * user's settings are fetched anew for each question, so changes count at once, and where there
 * are none the answer is the cautious one: no connection, no space, no deletion.
 */
#include "Engine/Managers/SceneMaps.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/SceneMgr.h"
#include "Platform/FileUtils.h"
#include "Platform/System.h"
#include "Platform/Unbuilt.h"

bool CSceneMaps::FindFolder() {
    m_folder.SetPath();
    // An empty path ends the test first, so no folder is created for it.
    return !m_folder.GetPath().IsEmpty() && z48PFileUtils::CreateFolder(m_folder.GetPath());
}

bool CSceneMaps::CreateList() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    // A list that exists already is destroyed by the reset, so pointers into it must not be kept.
    m_list.reset(new CInstalledMapsList(*this, folder + u"Data/Maps/"));
    return m_list != nullptr;
}

// What the user has set.

bool CSceneMaps::IsConnectionAllowed() const {
    const z48Api::ICommonSettings* settings = m_scene.GetEngine().GetOwner().GetCommonSettings();
    return settings && settings->GetAllowConnection();
}

int64_t CSceneMaps::GetTilesLimit() const {
    constexpr int64_t kKilobyte = 1024;
    const z48Api::ICommonSettings* settings = m_scene.GetEngine().GetOwner().GetCommonSettings();
    // The setting counts kilobytes, the result bytes: 2048 becomes 2097152. The 64-bit constant
    // keeps large limits from overflowing, as 3000000 already gives 3072000000.
    return settings ? settings->GetTilesMaxSpace() * kKilobyte : 0;
}

bool CSceneMaps::MayDeleteTiles() const {
    const z48Api::ICommonSettings* settings = m_scene.GetEngine().GetOwner().GetCommonSettings();
    return settings && settings->GetTilesAutoCleanup();
}

void CSceneMaps::EndOnlineMode() {
    // Clears the user's own permission, the one that IsConnectionAllowed reads, and not just a
    // state of this object.
    if (z48Api::ICommonSettings* settings = m_scene.GetEngine().GetOwner().GetCommonSettings()) {
        settings->SetAllowConnection(false);
    }
}

void CSceneMaps::NotifyOnlineModeFailed(TFailure) {
    Z48_UNBUILT();
}

// What the rest of the scene and the engine do.

z48PMutex& CSceneMaps::GetSceneLock() {
    // The scene's own mutex, so whoever locks it here also holds off the rest of the scene.
    return m_scene.GetMutex();
}
const char16_t* CSceneMaps::FindString(int32_t id) const {
    return m_scene.GetStringResources().FindString(id);
}
bool CSceneMaps::DrainCommands() {
    Z48_UNBUILT(true);
}
int64_t CSceneMaps::GetCurrentMapId() const {
    Z48_UNBUILT(-1);
}
bool CSceneMaps::SetViewMap(uint32_t) {
    Z48_UNBUILT(false);
}
void CSceneMaps::CloseMap(uint32_t) {
    Z48_UNBUILT();
}
bool CSceneMaps::ReopenServerMaps() {
    Z48_UNBUILT(true);
}
void CSceneMaps::UpdateMapServicesView() {
    Z48_UNBUILT();
}
void CSceneMaps::RefreshInstalledItems() {
    Z48_UNBUILT();
}
bool CSceneMaps::IsOnline() const {
    Z48_UNBUILT(false);
}
void CSceneMaps::CloseSession(bool) {
    Z48_UNBUILT();
}
bool CSceneMaps::AskOnlineModeAction(TAction, std::span<const char* const>) {
    Z48_UNBUILT(false);
}
int32_t CSceneMaps::GetCountryAt(const vec2i&, int32_t) const {
    Z48_UNBUILT(-1);
}
int32_t CSceneMaps::GetNearestCountry(const vec2i&, int32_t&) const {
    Z48_UNBUILT(-1);
}
