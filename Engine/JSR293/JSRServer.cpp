/*
 * Steps queued commands from a timer, lets the rendering map services take turns and spreads
 * changes among the views. A command waits in m_queue, moves to m_command when its turn comes, and
 * stays there until a step reports something other than Running. In the same way m_next chooses
 * among the rendering services, while m_active is the one that holds the engine. Stop takes all
 * this down again, beginning with the timer that drives it.
 */
#include "Engine/JSR293/JSRServer.h"

#include <algorithm>
#include <new>

#include "Engine/ApiImpl/Position/PositionService.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/JSR293/Navigation/WaypointAddress.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Thread.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"

bool CJSRServer::Init() {
    constexpr uint32_t kPeriodMs = 5;
    if (!Z48_LOG_UNLESS(m_client.Init(), "JSR server: error init API client")) return false;
    CSceneMgr& scene = m_engine.GetSceneMgr();
    // A failure here is only logged and the start goes on, unlike one of the client or of the
    // navigation system.
    Z48_LOG_UNLESS(scene.InitExtras(), "Engine extras init failed!");
    if (!Z48_LOG_UNLESS(scene.InitNavSys(IGpsAndNav::Create(), m_prompt), "Navigation sys init failed")) return false;
    scene.SetPositionObserver(this);
    return m_timer.AddObserver(this) && m_timer.StartRepeating(kPeriodMs);
}

void CJSRServer::Stop() {
    // No step may begin while its surroundings are taken down, so the timer stops first. Commands
    // are told to cancel before they are destroyed, and the observer is withdrawn before the
    // position service goes.
    m_timer.Stop();
    CancelQueuedRequests();
    m_queue.clear();
    m_command.reset();
    m_engine.GetSceneMgr().SetPositionObserver(nullptr);
    m_client.DeleteMapServices();
    m_client.GetAlarmServices().DeleteAll();
    m_client.DeleteNavigationService();
    m_client.DeletePositionService();
    m_engine.GetSceneMgr().EndNavSys();
    m_engine.GetSceneMgr().GetExtensions().GetManager().UnregisterDatasetStores();
}

// --- Commands

bool CJSRServer::QueueCommand(std::unique_ptr<TQueuedCommand> command) {
    // Equal priorities keep the order of their arrival: with 5, 3, 1 waiting, a new 3 goes in
    // front of the 1. The command that is already being stepped is not displaced.
    const auto lower = std::ranges::find_if(
        m_queue, [&](const auto& waiting) { return waiting->GetPriority() < command->GetPriority(); });
    try {
        m_queue.insert(lower, std::move(command));
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

void CJSRServer::CancelQueuedRequests() {
    // Nothing leaves the queue here. Cancelled commands still get their turn, unless the queue is
    // cleared as in Stop.
    if (m_command) m_command->Cancel();
    for (const auto& command : m_queue) command->Cancel();
}

// Whoever changes the maps of the device waits here. The map server answers at the engine's ticks only, and its answer
// does not lie in those maps.
bool CJSRServer::DrainCommands() {
    constexpr uint32_t kPauseMs = 50, kLongestMs = 10000;
    const auto isForServer = [this] { return m_command && m_command->IsForServer(); };
    // TimerEvent is the loop's increment, so each pass ends with one step. Only pauses count
    // towards the limit, 200 of them at 50 ms, and there is none when the next command has yet to
    // start. The result is also true when the current command is one for the server, even if
    // others wait behind it.
    for (uint32_t waited = 0; HasCommands() && !isForServer(); TimerEvent()) {
        if (!MayStep() || waited >= kLongestMs) return false;
        if (m_command) {
            z48PThread::Sleep(kPauseMs);
            waited += kPauseMs;
        }
    }
    return true;
}

bool CJSRServer::MayStep() const {
    // The flag keeps a step from being entered again when something it calls drains the commands
    // or gets to the timer's event.
    return m_engine.IsUpdateUnlocked() && !m_isStepping;
}

void CJSRServer::TimerEvent() {
    if (!HasCommands() || !MayStep()) return;
    m_isStepping = true;
    const TQOfflineCommandStatus status = StepCommand();
    m_isStepping = false;
    if (status == TQOfflineCommandStatus::Running) return;
    if (status == TQOfflineCommandStatus::Failed) {
        Z48_LOG(Error, "CJSRServer::TimerEvent - failed to process command type= %d (having address= %p)",
                static_cast<int32_t>(m_command->GetType()), static_cast<void*>(m_command.get()));
    }
    // The next command starts with the next event, not in this one.
    m_command.reset();
}

TQOfflineCommandStatus CJSRServer::StepCommand() {
    try {
        // One call does one thing: it steps the current command, or takes the first from the queue
        // and starts it. The caller has made sure that one of the two exists.
        if (m_command) return m_command->Step();
        m_command = std::move(m_queue.front());
        m_queue.pop_front();
        return m_command->Start();
    } catch (const std::bad_alloc&) {
        Z48_RAISE(excMemory, 0);
        return TQOfflineCommandStatus::Failed;
    }
}

// --- Whose turn it is

bool CJSRServer::AddRenderingMapService(CMapService& service) {
    if (!z48std::TryResize(m_rendering, m_rendering.size() + 1)) return false;
    m_rendering.back() = &service;
    // With one service and m_next at 0, a second makes it 1, which is the newcomer's own place.
    // The size is at least 1 here, so the division is defined.
    m_next = (m_next + 1) % m_rendering.size();
    return true;
}

void CJSRServer::RemoveRenderingMapService(CMapService& service) {
    std::erase(m_rendering, &service);
    // Keeps m_next a valid index, or 0 for an empty list: with three services and m_next at 2, a
    // removal leaves two, and it returns to 0.
    if (m_next >= m_rendering.size()) m_next = 0;
    service.Deactivate();
}

int32_t CJSRServer::GetActiveRenderingIndex() const {
    const auto active = std::ranges::find(m_rendering, m_active);
    return active == m_rendering.end() ? -1 : static_cast<int32_t>(active - m_rendering.begin());
}

bool CJSRServer::RenderNextMapService() {
    if (!m_rendering.empty()) {
        CMapService* next = m_rendering[m_next];
        m_next = (m_next + 1) % m_rendering.size();
        // A service that renders alone stays active and is not activated again for every frame.
        if (next != m_active) next->Activate();
    }
    // Read again, since m_active is not set here but through SetActiveMapService. Without
    // rendering services, one that is still active is notified all the same.
    if (!m_active) return false;
    m_active->NotifyAnimationProgress();
    return true;
}

// --- What has changed

void CJSRServer::InvalidateAllMapLabels() {
    m_client.ForEachMapService([](CMapService& service) { service.InvalidateLabelCache(); });
}

void CJSRServer::RedrawAllMapServices() {
    for (CMapService* service : m_rendering) service->Redraw();
}

void CJSRServer::RefreshAllMapServices(int32_t storeId) {
    for (CMapService* service : m_rendering) service->OnStoreDisplayChanged(storeId);
}

void CJSRServer::AddDatasetToMapServices(int32_t storeId) {
    m_client.ForEachMapService([&](CMapService& service) { service.GetCategoryFilter().AddStore(storeId); });
}

void CJSRServer::SetPositionOnMapServices(const z48Api::ICoordinates& position) {
    m_client.ForEachMapService([&](CMapService& service) {
        if (service.IsAttached()) service.SetFollowedPosition(position);
    });
}

void CJSRServer::UpdatePositionAndState(const z48Api::IPosition& position, z48Api::IPositionSource::TStatus status,
                                        bool isSimulated) {
    if (auto* service = m_client.GetPositionService(false)) {
        service->UpdatePositionAndState(position, status, isSimulated);
    }
}

void CJSRServer::UpdateMapServicesView(const recti* area, bool onlyWhileLoading, bool afterNextFrame) {
    m_client.ForEachMapService(
        [&](CMapService& service) { service.NotifyMapContentUpdated(area, onlyWhileLoading, afterNextFrame); });
}

bool CJSRServer::SetMapOfActiveService(uint32_t mapId) {
    if (!m_active || m_active->GetCurrentMapId() == mapId) return false;
    m_active->SetCurrentMap(mapId);
    return true;
}

bool CJSRServer::RequestMapsOfViews() {
    // The maps are selected first, so that the check covers what this selection has left pending.
    m_client.SelectMapsAtCursor();
    return m_client.CheckPendingMaps();
}

COffboardCommObserver* CJSRServer::GetNavigationTransfers() {
    CNavigationService* const navigation = m_client.GetNavigationService(false);
    return navigation ? &navigation->GetTransfers() : nullptr;
}

void CJSRServer::MarkRouteForServer() {
    if (CNavigationService* const navigation = m_client.GetNavigationService(false)) {
        navigation->GetGuidance().MarkRouteForServer();
    }
}

bool CJSRServer::RegisterLandmarkStore(z48Api::ILandmarkStore& store) {
    if (!m_client.GetLandmarkStoreMgr().RegisterLandmarkStore(&store)) return false;
    // Something is erased only if the dataset was shown when it was unregistered. Just then it
    // returns to the filters of the map services.
    if (std::erase(m_lostDatasets, store.GetId())) AddDatasetToMapServices(store.GetId());
    return true;
}

void CJSRServer::UnregisterLandmarkStore(z48Api::ILandmarkStore& store) {
    CLandmarkStoreMgr& stores = m_client.GetLandmarkStoreMgr();
    if (!stores.UnregisterLandmarkStore(&store)) return;
    // Another file may have the same id.
    if (z48Api::ILandmarkStore* const other = stores.GetLandmarkStore(store.GetId())) {
        // Gives back what the lookup above has handed out. The filters keep the id, because the
        // other store still answers to it.
        stores.ReleaseLandmarkStore(other);
        return;
    }
    bool wasShown = false;
    m_client.ForEachMapService([&](CMapService& service) {
        // The |= calls RemoveStore on every service, also after the first success, so the id stays
        // in no filter that can drop it.
        wasShown |= service.GetCategoryFilter().RemoveStore(store.GetId()) == z48Api::KNoError;
    });
    // If there is no memory to remember the id, the store is still unregistered, but won't be
    // shown by itself when it returns.
    if (wasShown && z48std::TryResize(m_lostDatasets, m_lostDatasets.size() + 1)) m_lostDatasets.back() = store.GetId();
}

z48PWString CJSRServer::GetWaypointAddressText(const CBaseWaypoint& waypoint) const {
    // Without the leading :: the name would find this method instead of the free function.
    return ::GetWaypointAddressText(waypoint, &m_engine.GetSceneMgr().GetWorldMap().GetWorldData());
}
