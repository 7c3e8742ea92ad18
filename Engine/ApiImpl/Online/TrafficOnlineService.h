// Traffic messages for the host: how far around and how often they are wanted, and what they say.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/Extras/OnlineService.h"
#include "Engine/JSR293/Landmarks/TrafficLandmarkStore.h"
#include "Engine/Managers/Scene/SceneTraffic.h"

// Declares the traffic service, which is at once the list of its type, the traffic interface and
// its own preferences. Radius and interval are only stored here, for whoever reads the
// preferences. The events are gathered from the landmark store into a member list when the host
// asks for them.
class CEngine;
class CLandmarkStoreMgr;

namespace z48ApiImpl {

class CTrafficOnlineService final : public COnlineService<z48Api::ITraffic>, private z48Api::ITrafficPreferences {
public:
    CTrafficOnlineService(CEngine& engine, CLandmarkStoreMgr& stores);
    ~CTrafficOnlineService() override;

    // The preferences are a private base, so callers of this class reach them through here.
    z48Api::ITrafficPreferences& GetPreferences() override { return *this; }
    z48Api::EApiResult UpdateAroundPosition(const z48Api::ICoordinates& position,
                                            z48Api::IProgressListener* listener) override;
    z48Api::EApiResult Cancel() override;
    z48Api::EApiResult SetAutomaticUpdate(bool on, z48Api::IProgressListener* listener) override;
    bool IsAutomaticUpdate() const override { return m_isAutomatic; }
    const z48Api::ILandmarkList* GetTrafficEvents() override;
    const z48Api::ITransferStatistics& GetTransferStatistics() const override;

private:
    int32_t GetRadius() const override { return m_radius; }
    void SetRadius(int32_t metres) override;
    int32_t GetUpdateInterval() const override { return m_interval; }
    void SetUpdateInterval(int32_t seconds) override;

    CEngine& m_engine;
    CLandmarkStoreMgr& m_stores;
    // Must stay before m_store, which is initialised from it.
    CSceneTraffic& m_traffic;
    CTrafficLandmarkStore m_store;
    // GetTrafficEvents returns a pointer to this list, so it is valid only while the service
    // lives.
    CLandmarkList m_events;
    int32_t m_radius = 20000;   // metres
    int32_t m_interval = 3600;  // seconds
    bool m_isAutomatic = false;
};

}  // namespace z48ApiImpl
