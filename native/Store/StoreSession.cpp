/*
 * Keeps the requests to the store in two lists: those that the store is working on, and those that
 * it has refused and that wait for their turn. Hold and LetGo frame a running request, while
 * WaitForTurn queues a refused one and StartWaiting starts the oldest anew. The lists share
 * ownership of the listeners. Whether the store is busy or opening is read from the listeners' own
 * flags each time, so there is no second state to keep in step.
 */
#include "native/Store/StoreSession.h"

#include <algorithm>
#include <utility>

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Store/StoreProgressListener.h"

StoreSession::StoreSession(JNIEngine& engine, z48Api::IOnlineServicesManager& services)
    : m_engine(engine), m_services(services), m_tasks(engine.GetCallbacks()) {}

StoreSession::~StoreSession() {
    // The lists still hold the listeners here, as members go after this body.
    GetContentStore().CloseContentStore();
}

void StoreSession::CloseContentStore() {
    BRIDGE_LOG("CloseContentStore");
    // The store tells nothing more to whoever opens it.
    const auto opening = std::stable_partition(m_atWork.begin(), m_atWork.end(),
                                               [](const auto& listener) { return !listener->IsOpeningStore(); });
    // Both lists are rid of these requests before anybody hears of it, as a listener may make a
    // new request from inside NotifyComplete and so change them.
    auto unheard = std::exchange(m_waiting, {});
    unheard.insert(unheard.end(), opening, m_atWork.end());
    m_atWork.erase(opening, m_atWork.end());
    GetContentStore().CloseContentStore();
    for (const auto& listener : unheard) listener->NotifyComplete(z48Api::KCancelled, nullptr);
}

void StoreSession::LetGo(const std::shared_ptr<StoreProgressListener>& listener) {
    const auto held = std::find(m_atWork.begin(), m_atWork.end(), listener);
    // One entry goes for each call. A listener that has made its next request already is in the
    // list twice and has to stay there once.
    if (held != m_atWork.end()) m_atWork.erase(held);
}

bool StoreSession::HasOthersAtWork(const StoreProgressListener& listener) const {
    return std::any_of(m_atWork.begin(), m_atWork.end(), [&](const auto& other) { return other.get() != &listener; });
}

bool StoreSession::IsOpeningStore() const {
    return std::any_of(m_atWork.begin(), m_atWork.end(),
                       [](const auto& listener) { return listener->IsOpeningStore(); });
}

void StoreSession::GiveWayTo(const StoreProgressListener* next) {
    for (const auto* const listeners : {&m_atWork, &m_waiting}) {
        for (const auto& listener : *listeners) {
            if (listener.get() != next) listener->GiveWayTo(next);
        }
    }
    // Those that still bring content keep their place in the queue. Requests at work stay listed
    // even when abandoned, until they are let go.
    std::erase_if(m_waiting, [](const auto& listener) { return listener->IsAbandoned(); });
}

// --- One after the other

bool StoreSession::IsAsked() const {
    return std::any_of(m_atWork.begin(), m_atWork.end(),
                       [](const auto& listener) { return listener->IsOpeningStore() || !listener->IsTransferring(); });
}

bool StoreSession::WaitForTurn(const std::shared_ptr<StoreProgressListener>& listener) {
    if (!IsAsked()) return false;
    m_waiting.push_back(listener);
    return true;
}

void StoreSession::StartWaiting() {
    // Asked again after each start, which may have made the store busy. A listener that is refused
    // once more gets back into the queue only while IsAsked holds, and that ends this loop too.
    while (!m_waiting.empty() && !IsAsked()) {
        const auto next = m_waiting.front();
        m_waiting.erase(m_waiting.begin());
        next->Start();
    }
}

bool StoreSession::EndWaiting(const StoreProgressListener& listener) {
    const auto found = std::find_if(m_waiting.begin(), m_waiting.end(),
                                    [&](const auto& waiting) { return waiting.get() == &listener; });
    if (found == m_waiting.end()) return false;
    // A pointer of its own, since the list may have held the last one and the listener is still to
    // be called.
    const auto ended = *found;
    m_waiting.erase(found);
    ended->NotifyComplete(z48Api::KCancelled, nullptr);
    return true;
}
