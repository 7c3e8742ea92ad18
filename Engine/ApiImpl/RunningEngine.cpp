/*
 * Keeps the one pointer to the services manager and finds the other single objects from it, each
 * getter going one step further and passing a null on. It also starts and ends the platform, the
 * API context and the search system that the manager needs around it. While these run, the log
 * writes through a sink to the host's logger.
 */
#include "Engine/ApiImpl/RunningEngine.h"

#include <memory>
#include <new>

#include "Engine/Api/ApiCallLogger.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "SearchSys/src/Common/SearchSys.h"

namespace {

// Only noted here, never deleted: whoever sets it has to set it back to null before the manager
// goes.
z48Api::CServicesManager* servicesManager = nullptr;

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
    // Not owned and may be null; the host's logger has to live as long as the sink.
    z48Api::IApiCallLogger* m_logger;
};

}  // namespace

z48Api::CServicesManager* z48GetServicesManager() {
    return servicesManager;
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

CRenderer* z48GetRenderer() {
    const CEngine* engine = z48GetEngine();
    return engine ? engine->GetRenderer() : nullptr;
}

CQTMapMgr* z48GetCurrentMap() {
    const CSceneMgr* scene = z48GetSceneMgr();
    return scene ? scene->GetCurrentMap() : nullptr;
}

bool z48ApiImpl::InitPlatformForApi(z48Api::IApiCallLogger* logger) {
    if (!z48Platform::Init()) return false;
    // A repeated start ends here, so the sink keeps its first logger and the new one is not used.
    if (z48IsApiContextReady()) return true;
    try {
        z48CreateApiContext();
        CSearchSys::Create();
        z48Platform::GetLog()->SetSink(std::make_unique<z48PApiLogSink>(logger));
        return true;
    } catch (const std::bad_alloc&) {
    }
    // Reached only when memory ran out. Any of the steps may have failed, so both destroy calls
    // must cope with something that was never made.
    DonePlatformForApi();
    return false;
}

void z48ApiImpl::DonePlatformForApi() {
    z48DestroyApiContext();
    CSearchSys::Destroy();
    z48Platform::Done();
}

void z48ApiImpl::SetServicesManager(z48Api::CServicesManager* manager) {
    servicesManager = manager;
}
