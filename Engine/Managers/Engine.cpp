#include "Engine/Managers/Engine.h"

#include <algorithm>
#include <cinttypes>
#include <iterator>

#include "Engine/ApiImpl/ApiContext.h"
#include "Engine/ApiImpl/CommonSettingsImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/Managers/SceneMgr.h"
#include "Platform/Assert.h"
#include "Platform/FileUtils.h"
#include "Platform/Log.h"
#include "Platform/System.h"
#include "Platform/Unbuilt.h"

namespace {

constexpr uint32_t kUpdatePeriodMs = 5;

constexpr const char16_t* kResources[] = {
    u"Data/Res/atm_128.stx", u"Data/Res/earth*.stx", u"Data/Res/Fonts.chf",
    u"Data/Res/Font.sys",    u"Data/Res/Icon.db",    u"Data/Res/WWM*.mmd",
};

}  // namespace

bool CEngine::Create(std::unique_ptr<CEngine>& engine, z48Api::CServicesManager& owner) {
    engine.reset(new CEngine(owner));
    if (engine && engine->m_settings && engine->Init()) return true;
    engine.reset();
    return false;
}

CEngine::CEngine(z48Api::CServicesManager& owner)
    : m_owner(owner), m_settings(new CCommonSettingsImpl(*this)), m_scene(new CSceneMgr(*this)) {
    m_updateTimer.AddObserver(this);
}

CEngine::~CEngine() = default;

// The owner hears how far it is.
bool CEngine::Init() {
    Z48_LOG(Info, "Init engine started: free system memory %" PRIu64, z48PSystem::GetFreeMemory());
    if (!Z48_LOG_UNLESS(InitGps(), "Gps module init failed!")) return false;
    m_owner.SetProgress(21);
    if (!Z48_LOG_UNLESS(m_scene && m_scene->Init(), "Scene manager init failed!")) return false;
    m_owner.SetProgress(30);
    if (!Z48_LOG_UNLESS(CreateRenderer(), "Memory allocation failed!")) return false;
    ApplyServiceOptions();
    if (!Z48_LOG_UNLESS(CreateLabelMgr(), "Memory allocation failed for LabelMgr!")) return false;
    m_owner.SetProgress(40);
    m_owner.SetProgress(70);
    SelectWorldMapLevel();
    if (!Z48_LOG_UNLESS(CreateServerClient(), "Error entering offboard mode")) return false;
    Z48_LOG(Info, "Init engine ended: free system memory %" PRIu64, z48PSystem::GetFreeMemory());
    return StartAutoUpdateMode();
}

bool CEngine::InitGps() {
    Z48_UNBUILT(true);
}
bool CEngine::CreateRenderer() {
    Z48_UNBUILT(true);
}
bool CEngine::CreateLabelMgr() {
    Z48_UNBUILT(true);
}
void CEngine::SelectWorldMapLevel() {
    Z48_UNBUILT();
}
bool CEngine::CreateServerClient() {
    Z48_UNBUILT(true);
}

void CEngine::ReleaseFonts() {
    Z48_UNBUILT();
}
void CEngine::RestoreFonts() {
    Z48_UNBUILT();
}
void CEngine::ApplyServiceOptions() {
    Z48_UNBUILT();
}

bool CEngine::AllResourcesAvailable() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Primary);
    for (const char16_t* resource : kResources) {
        z48PWString path = folder + resource;
        if (z48PSystem::FindFirstFile(path)) continue;
        Z48_LOG(Fatal, "Engine resource not found: %s", z48PAString(resource).c_str());
        return false;
    }
    return true;
}

bool CEngine::AnyResourcePresent() {
    z48PWString folder;
    if (z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary) != z48PSystem::Secondary) return false;
    return std::any_of(std::begin(kResources), std::end(kResources),
                       [&](const char16_t* resource) { return z48PFileUtils::GetFileSize(folder + resource) >= 0; });
}

bool CEngine::StartAutoUpdateMode() {
    return m_updateTimer.IsRunning() ||
           Z48_LOG_UNLESS(m_updateTimer.Start(kUpdatePeriodMs, true, false), "Cannot start engine auto-update timer!");
}

void CEngine::StopAutoUpdateMode() {
    m_updateTimer.Stop();
}

void CEngine::TimerEvent() {
    if (m_owner.GetInitState() != z48Api::CServicesManager::EInitState::Ready) return;
    const z48EngineError& error = z48GetEngineError();
    if (error.StopsFrames()) {
        Z48_LOG(Error, "Error = %s", z48PAString(error.GetMessage()).c_str());
    } else {
        Z48_LOG_UNLESS(Update(true), "Engine update failed!");
    }
}

bool CEngine::Update(bool /*fromTimer*/) {
    Z48_UNBUILT(true);
}

void CEngine::SetUpdateLock(bool lock) {
    if (lock) {
        ++m_updateLocks;
    } else if (Z48_ASSERT(m_updateLocks > 0)) {
        --m_updateLocks;
    }
}
