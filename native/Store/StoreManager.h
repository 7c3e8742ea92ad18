// Browses the content store for Java, downloads and deletes maps, voices and other content, and has the traffic events.
// Engine thread only.
//
// Each command comes with a task of Java's, to which the answers go.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "native/Store/StoreSession.h"
#include "native/Store/TrafficService.h"

class DownloadProgressListener;
class OpenCatalogTypeProgressListener;
class OpenContentStoreProgressListener;

class StoreManager {
public:
    // Without services there is no store and no traffic, and commands do nothing.
    StoreManager(JNIEngine& engine, z48Api::IOnlineServicesManager* services);
    ~StoreManager();

    // All of a catalogue, by its type. Three more numbers open the store, and cancel the opening or the browsing.
    void OpenCatalog(int32_t type, jobject task);
    // The store's own commands.
    void DoCommand(jobject bundle, jobject task);
    // What can be done with an item. False when there is no such item or action.
    bool ItemAction(jobject bundle, jobject task);
    // What is installed.
    void GetItemList(int32_t kind, int32_t detail, jobject task);

    // At each position of the phone.
    void TriggerTrafficUpdate(double latitude, double longitude) {
        m_trafficService.TriggerAutomaticUpdate(latitude, longitude, false, false);
    }
    CTrafficService& GetTrafficService() { return m_trafficService; }
    int32_t getNumTrafficEventList() const;
    // Hands the event to Java. False when there is no such one.
    bool getTrafficEvent(int32_t index) const;

private:
    template <class Kind, class... Arguments>
    std::weak_ptr<Kind> Run(Arguments&&... arguments);
    void OpenStore();
    int32_t CancelOpening();
    std::shared_ptr<DownloadProgressListener> FindDownload(int64_t id) const;
    void StopDownload(int32_t type, int64_t id, jobject task);
    bool DoItemAction(const JNIBundle& action, int32_t type, jobject task);
    bool DoExtrasItemAction(const JNIBundle& action, int32_t type, jobject task);
    const z48Api::ILandmarkList* GetTrafficEvents() const;

    JNIEngine& m_engine;
    std::optional<StoreSession> m_session;  // when the engine has a store
    std::weak_ptr<OpenContentStoreProgressListener> m_opening;
    std::weak_ptr<OpenCatalogTypeProgressListener> m_browse;
    std::vector<std::weak_ptr<DownloadProgressListener>> m_downloads;  // the latest one last
    z48Api::ITraffic* const m_traffic;                                 // or null
    CTrafficService m_trafficService;
};
