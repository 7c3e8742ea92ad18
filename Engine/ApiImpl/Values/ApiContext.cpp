#include "Engine/ApiImpl/Values/ApiContext.h"

#include <atomic>
#include <memory>
#include <new>

#include "Engine/Api/ApiCallLogger.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "SearchSys/src/Common/SearchSys.h"

using z48Platform::ESubsystem;

namespace {

struct z48ApiContext : z48PHeapObject {
    z48Api::CServicesManager* servicesManager = nullptr;
    z48EngineError error;
    std::atomic<bool> landmarkLoadFlag = false;
    z48ObjectPool<z48PWString> wideStrings;
};

// Hands the finished lines of the log to the host.
class z48PApiLogSink final : public z48PLogSink {
public:
    explicit z48PApiLogSink(z48Api::IApiCallLogger* logger) : m_logger(logger) {}

    void Write(ELogLevel level, const char* text, uint32_t length) override {
        if (m_logger) m_logger->EngineLog(level, text, length);
    }
    ELogLevel GetLevel(ELogLevel, std::string_view) override {
        return m_logger ? m_logger->GetLogLevel() : ELogLevel::Info;
    }

private:
    z48Api::IApiCallLogger* m_logger;
};

z48ApiContext* GetApiContext() {
    return static_cast<z48ApiContext*>(z48Platform::GetSubsystemSlot(ESubsystem::Api));
}

}  // namespace

bool z48IsApiContextReady() {
    return GetApiContext() != nullptr;
}

z48Api::CServicesManager* z48GetServicesManager() {
    const z48ApiContext* context = GetApiContext();
    return context ? context->servicesManager : nullptr;
}

z48Api::Icon::Service* z48GetIconService() {
    const z48Api::CServicesManager* manager = z48GetServicesManager();
    return manager ? manager->GetIconService() : nullptr;
}

CJSRServer* z48GetJSRServer() {
    const z48Api::CServicesManager* manager = z48GetServicesManager();
    return manager ? manager->GetJSRServer() : nullptr;
}

CEngine* z48GetEngine() {
    const z48Api::CServicesManager* manager = z48GetServicesManager();
    return manager ? manager->GetEngine() : nullptr;
}

CSceneMgr* z48GetSceneMgr() {
    CEngine* engine = z48GetEngine();
    return engine ? &engine->GetSceneMgr() : nullptr;
}

CStringResourceManager* z48GetStringResourceManager() {
    CSceneMgr* scene = z48GetSceneMgr();
    return scene ? &scene->GetStringResources() : nullptr;
}

CRenderer* z48GetRenderer() {
    const CEngine* engine = z48GetEngine();
    return engine ? engine->GetRenderer() : nullptr;
}

CLabelMgr* z48GetLabelMgr() {
    const CSceneMgr* scene = z48GetSceneMgr();
    return scene ? scene->GetLabelMgr() : nullptr;
}

CQTMapMgr* z48GetCurrentMap() {
    const CSceneMgr* scene = z48GetSceneMgr();
    return scene ? scene->GetCurrentMap() : nullptr;
}

CMapService* z48GetActiveMapService() {
    const CJSRServer* server = z48GetJSRServer();
    return server ? server->GetActiveMapService() : nullptr;
}

z48EngineError& z48GetEngineError() {
    return GetApiContext()->error;
}

z48Api::EApiResult z48GetLastErrorCode() {
    z48PSystem* system = z48Platform::GetSystem();
    if (!system || !system->IsStorageFull()) return z48Api::KIoError;
    system->SetStorageFull(false);
    return z48Api::KStorageFull;
}

bool z48GetLandmarkLoadFlag() {
    const z48ApiContext* context = GetApiContext();
    return context && context->landmarkLoadFlag;
}

void z48SetLandmarkLoadFlag(bool set) {
    if (z48ApiContext* context = GetApiContext()) context->landmarkLoadFlag = set;
}

z48ObjectPool<z48PWString>& z48GetWStringPool() {
    return GetApiContext()->wideStrings;
}

bool z48ApiImpl::InitPlatformForApi(z48Api::IApiCallLogger* logger) {
    if (!z48Platform::Init()) return false;
    if (z48IsApiContextReady()) return true;
    z48Platform::SetSubsystemSlot(ESubsystem::Api, new z48ApiContext);
    if (z48IsApiContextReady() && CSearchSys::Create()) {
        try {
            z48Platform::GetLog()->SetSink(std::make_unique<z48PApiLogSink>(logger));
            return true;
        } catch (const std::bad_alloc&) {
        }
    }
    DonePlatformForApi();
    return false;
}

void z48ApiImpl::DonePlatformForApi() {
    delete GetApiContext();
    z48Platform::SetSubsystemSlot(ESubsystem::Api, nullptr);
    CSearchSys::Destroy();
    z48Platform::Done();
}

void z48ApiImpl::SetServicesManager(z48Api::CServicesManager* manager) {
    GetApiContext()->servicesManager = manager;
}
