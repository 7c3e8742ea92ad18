#include "Engine/ApiImpl/Values/ApiContext.h"

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"

namespace {

struct z48ApiContext : z48PHeapObject {
    z48EngineError error;
    z48Api::Icon::Service* icons = nullptr;
    CStringResourceManager* strings = nullptr;
};

z48ApiContext* GetApiContext() {
    return static_cast<z48ApiContext*>(z48Platform::GetSubsystemSlot(z48Platform::ESubsystem::Api));
}

}  // namespace

void z48CreateApiContext() {
    z48Platform::SetSubsystemSlot(z48Platform::ESubsystem::Api, new z48ApiContext);
}

void z48DestroyApiContext() {
    delete GetApiContext();
    z48Platform::SetSubsystemSlot(z48Platform::ESubsystem::Api, nullptr);
}

bool z48IsApiContextReady() {
    return GetApiContext() != nullptr;
}

z48Api::Icon::Service* z48GetIconService() {
    const z48ApiContext* context = GetApiContext();
    return context ? context->icons : nullptr;
}

void z48SetIconService(z48Api::Icon::Service* icons) {
    GetApiContext()->icons = icons;
}

CStringResourceManager* z48GetStringResourceManager() {
    const z48ApiContext* context = GetApiContext();
    return context ? context->strings : nullptr;
}

void z48SetStringResourceManager(CStringResourceManager* strings) {
    GetApiContext()->strings = strings;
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
