// What all requests to the content store share: the store itself, Java's tasks, and the requests that are under way.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Api/ContentStore.h"
#include "Engine/Api/OnlineServices.h"
#include "native/Jni/JNIBundle.h"
#include "native/Store/StoreTasks.h"

class JNIEngine;
class StoreProgressListener;

class StoreSession {
public:
    StoreSession(JNIEngine& engine, z48Api::IOnlineServicesManager& services);
    // Nobody hears anything more.
    ~StoreSession();
    StoreSession(const StoreSession&) = delete;

    JNIEngine& GetEngine() const { return m_engine; }
    z48Api::IOnlineServicesManager& GetServices() const { return m_services; }
    z48Api::IContentStore& GetContentStore() const { return m_services.GetStoreSessionInterface(); }
    z48Api::IContentStoreCatalog& GetCatalog() const { return GetContentStore().GetCatalog(); }
    StoreTasks& GetTasks() { return m_tasks; }

    // The bundle of Java's latest action on an item, which also has the options of a download.
    const JNIBundle& GetAction() const { return m_action; }
    void SetAction(jobject bundle) { m_action = JNIBundle(bundle); }

    // The requests of all others end with it.
    void CloseContentStore();

    // The store calls a listener until its request has ended.
    void Hold(std::shared_ptr<StoreProgressListener> listener) { m_atWork.push_back(std::move(listener)); }
    void LetGo(const std::shared_ptr<StoreProgressListener>& listener);
    bool HasOthersAtWork(const StoreProgressListener& listener) const;
    bool IsOpeningStore() const;
    // Java's tasks wait for the latest.
    void GiveWayTo(const StoreProgressListener* next);

    // The store does one thing at a time beside the downloads. A listener that it has refused begins anew when those
    // before it have been answered. False when there are none: it is somebody else who uses the store.
    bool WaitForTurn(const std::shared_ptr<StoreProgressListener>& listener);
    void StartWaiting();
    // It hears KCancelled. False when it doesn't wait.
    bool EndWaiting(const StoreProgressListener& listener);

private:
    bool IsAsked() const;

    JNIEngine& m_engine;
    z48Api::IOnlineServicesManager& m_services;
    StoreTasks m_tasks;
    JNIBundle m_action{nullptr};
    std::vector<std::shared_ptr<StoreProgressListener>> m_atWork;  // once for each request
    std::vector<std::shared_ptr<StoreProgressListener>> m_waiting;
};
