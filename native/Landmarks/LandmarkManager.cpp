/*
 * Owns the three groups of the application's places, and listens to the engine's store manager for
 * stores that come and go. The constructor shows the three stores, takes in the camera stores and
 * green pins that exist already, and only then starts listening. After that the events keep
 * m_cameraStores current and pass news of cameras to the map filters and the routing alarms. The
 * loss of one of its own stores only sets a flag, which JNIEngine::TakeCardBack reads to build a
 * new manager.
 */
#include "native/Landmarks/LandmarkManager.h"

#include <algorithm>

#include "native/JNIEngine.h"
#include "native/Landmarks/OpenStore.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Routing/RoutingManager.h"

using namespace z48Api;

LandmarkManager::LandmarkManager(JNIEngine& engine)
    : m_engine(engine),
      m_stores(*engine.GetServicesManager().GetLandmarkStoreManager()),
      m_indicatorPins(engine),
      m_greenPins(engine),
      m_wendmarks(engine) {
    m_indicatorPins.GetStore().Show();
    m_greenPins.GetStore().Show();
    m_wendmarks.GetStore().Show();
    getBuildinLandmarkStoreID();
    // Pins from earlier runs have to be listed before the first addGreenPin, or they would not
    // count towards its limit.
    m_greenPins.createGreenPinArray();
    LogStoreIds();
    // If the constructor threw after this, the destructor would not run, and the store manager
    // would keep a pointer to a dead object.
    m_stores.AddListener(this);  // last: nothing may throw after it
}

LandmarkManager::~LandmarkManager() {
    // Runs before the members are destroyed, so no event reaches a manager that is half gone.
    m_stores.RemoveListener(this);
}

void LandmarkManager::getBuildinLandmarkStoreID() {
    // Takes the stores that exist now; later ones arrive through LandmarkStoreCreated.
    m_cameraStores = GetStoreId(m_stores, ILandmarkStoreManager::ESafetyCameras);
}

void LandmarkManager::LogStoreIds() const {
    const std::pair<const char*, int32_t> stores[] = {
        {"MapPOI", GetMapPoiStoreId()},
        {"Traffic", GetTrafficStoreId()},
        {"SafetyCamera", m_cameraStores.empty() ? -1 : m_cameraStores.back()},
        {"Wendmark", GetWendmarkStoreId()},
        {"GreenPin", GetGreenPinStoreId()},
        {"IndicatorPin", GetIndicatorPinStoreId()},
    };
    for (const auto& [name, id] : stores) {
        BRIDGE_LOG("LandmarkManager::getBuildinLandmarkStoreID(), %sStoreID=(%d)", name, id);
    }
    for (int i = 0; const int32_t id : m_cameraStores) {
        BRIDGE_LOG("LandmarkManager::getBuildinLandmarkStoreID(), #(%d): SafetyCameraStoreID=(%d)", i++, id);
    }
}

bool LandmarkManager::HoldsCameras(int32_t storeId) const {
    return m_stores.GetLandmarkStoreType(storeId) == ILandmarkStoreManager::ESafetyCameras;
}

// --- What the stores tell

void LandmarkManager::LogEvent(const char* event, int32_t storeId, int32_t id) {
    BRIDGE_LOG("LandmarkManager::%s() (%d) (%d)", event, storeId, id);
}

void LandmarkManager::LandmarkStoreCreated(int32_t storeId) {
    BRIDGE_LOG("LandmarkManager::LandmarkStoreCreated() (%d)", storeId);
    if (!HoldsCameras(storeId)) return;
    BRIDGE_LOG("LandmarkManager::LandmarkStoreCreated() create safety camera landmarkStoreId(%d)", storeId);
    // A store that is listed already is not added again, and the map and the alarms hear nothing
    // of it.
    if (std::ranges::count(m_cameraStores, storeId) > 0) {
        BRIDGE_LOG("LandmarkManager::LandmarkStoreCreated() create safety camera landmarkStoreId(%d) duplicate",
                   storeId);
    } else {
        m_cameraStores.push_back(storeId);
        ShowNewCameras();
    }
}

// The driver has asked for cameras before there were these.
void LandmarkManager::ShowNewCameras() const {
    // A store can appear while the engine is still without its managers, and then there is nobody
    // to tell.
    if (!m_engine.HasManagers()) return;
    m_engine.GetMapRenderManager().GetFilters().OnNewCameras();
    m_engine.GetRoutingManager().GetAlarms().OnNewCameras();
}

void LandmarkManager::LandmarkStoreRemoved(int32_t storeId) {
    BRIDGE_LOG("LandmarkManager::LandmarkStoreRemoved() (%d)", storeId);
    const auto ownStores = {GetIndicatorPinStoreId(), GetGreenPinStoreId(), GetWendmarkStoreId()};
    // Only noted here, because replacing the manager now would destroy it within its own callback.
    if (std::ranges::count(ownStores, storeId) > 0) m_hasLostStores = true;
    if (!HoldsCameras(storeId)) return;
    const auto found = std::ranges::find(m_cameraStores, storeId);
    // A camera store that was never listed needs no further work.
    if (found == m_cameraStores.end()) return;
    BRIDGE_LOG("LandmarkManager::LandmarkStoreRemoved() remove safety camera item(%d) landmarkStoreId(%d)",
               static_cast<int>(found - m_cameraStores.begin()), storeId);
    m_cameraStores.erase(found);
}
