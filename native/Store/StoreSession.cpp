#include "native/Store/StoreSession.h"

#include <algorithm>

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Store/StoreProgressListener.h"

StoreSession::StoreSession(JNIEngine& engine, z48Api::IOnlineServicesManager& services)
    : m_engine(engine), m_services(services), m_tasks(engine.GetCallbacks()) {}

StoreSession::~StoreSession() {
    GetContentStore().CloseContentStore();
}

void StoreSession::CloseContentStore() {
    BRIDGE_LOG("CloseContentStore");
    std::erase_if(m_atWork, [](const auto& listener) { return listener->IsOpeningStore(); });
    GetContentStore().CloseContentStore();
}

bool StoreSession::IsTransferring() const {
    return std::any_of(m_atWork.begin(), m_atWork.end(),
                       [](const auto& listener) { return listener->IsTransferring(); });
}

void StoreSession::LetGo(const std::shared_ptr<StoreProgressListener>& listener) {
    const auto held = std::find(m_atWork.begin(), m_atWork.end(), listener);
    if (held != m_atWork.end()) m_atWork.erase(held);
}

void StoreSession::GiveWayTo(const StoreProgressListener* next) const {
    for (const auto& listener : m_atWork) {
        if (listener.get() != next) listener->GiveWayTo(next);
    }
}
