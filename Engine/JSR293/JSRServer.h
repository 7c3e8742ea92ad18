// The engine's side of the API. It runs the long requests one after the other, gives the map services that are
// rendering the engine in turn, and tells all of them what has changed.
//
// Engine thread only, but for the start, which may run in the background.
#pragma once

#include "Engine/Gps/PositionObserver.h"
#include "Engine/JSR293/HostNotices.h"
#include "Engine/JSR293/JSRClient.h"
#include "Engine/JSR293/QueuedCommand.h"
#include "Engine/JSR293/VoicePrompt.h"
#include "Engine/Managers/EngineOwner.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Time/Timers.h"

class CJSRServer final : public z48PHeapObject,
                         public IEngineServices,
                         private IPositionObserver,
                         private z48PTimerObserver {
public:
    explicit CJSRServer(CEngine& engine) : m_engine(engine), m_prompt(engine), m_client(*this, engine) {}

    bool Init();
    // Before the engine goes: commands are cancelled and services released. The landmark stores stay.
    void Stop();

    CJSRClient& GetClient() { return m_client; }
    CHostNotices& GetHostNotices() { return m_notices; }
    // What guidance speaks with.
    CVoicePrompt& GetPrompt() { return m_prompt; }

    // --- Commands

    // It goes before those with a lower priority that still wait. False when memory runs out.
    bool QueueCommand(std::unique_ptr<TQueuedCommand> command);
    void CancelQueuedRequests();
    bool DrainCommands() override;

    // --- Whose turn it is

    // The one whose view the engine holds, or null.
    CMapService* GetActiveMapService() const { return m_active; }
    void SetActiveMapService(CMapService* service) { m_active = service; }

    // False when memory runs out.
    bool AddRenderingMapService(CMapService& service);
    // It is not the active one afterwards.
    void RemoveRenderingMapService(CMapService& service);
    int32_t GetRenderingMapServiceCount() const override { return static_cast<int32_t>(m_rendering.size()); }
    int32_t GetActiveRenderingIndex() const override;
    bool RenderNextMapService() override;

    // --- What has changed

    void InvalidateAllMapLabels();
    void RedrawAllMapServices();
    // The landmarks of a store, a dataset or the weather.
    void RefreshAllMapServices(int32_t storeId);
    void AddDatasetToMapServices(int32_t storeId);
    void SetPositionOnMapServices(const z48Api::ICoordinates& position) override;
    void UpdateMapServicesView(const recti* area, bool onlyWhileLoading, bool afterNextFrame) override;

private:
    // For the engine
    void HoldNotices() override { m_notices.Hold(); }
    void ReleaseNotices() override { m_notices.Release(); }
    bool SetMapOfActiveService(uint32_t mapId) override;
    bool RequestMapsOfViews() override;
    void ReselectMaps() override { m_client.ReselectMaps(); }
    void OpenPendingMap(uint32_t mapId) override { m_client.OpenPendingMap(mapId); }
    COffboardCommObserver* GetNavigationTransfers() override;
    void MarkRouteForServer() override;
    bool RegisterLandmarkStore(z48Api::ILandmarkStore& store) override;
    void UnregisterLandmarkStore(z48Api::ILandmarkStore& store) override;
    IAlarmMonitors& GetAlarmMonitors() override { return m_client.GetAlarmServices(); }
    z48PWString GetWaypointAddressText(const CBaseWaypoint& waypoint) const override;

    // For the position service, if there is one
    bool IsPositionListenerActive() const override { return true; }
    void UpdatePositionAndState(const z48Api::IPosition& position, z48Api::IPositionSource::TStatus status,
                                bool isSimulated) override;

    void TimerEvent() override;
    TQOfflineCommandStatus StepCommand();
    bool MayStep() const;
    bool HasCommands() const { return m_command || !m_queue.empty(); }

    CEngine& m_engine;
    CVoicePrompt m_prompt;
    z48PTimer m_timer;

    z48std::list<std::unique_ptr<TQueuedCommand>> m_queue;
    std::unique_ptr<TQueuedCommand> m_command;  // the one that is being stepped
    bool m_isStepping = false;

    CHostNotices m_notices;
    z48std::vector<CMapService*> m_rendering;
    size_t m_next = 0;  // of those, the one that gets the next frame
    CMapService* m_active = nullptr;
    z48std::vector<int32_t> m_lostDatasets;  // they were shown, and are again when a new version comes
    CJSRClient m_client;                     // last: its services take their leave of the other members
};
