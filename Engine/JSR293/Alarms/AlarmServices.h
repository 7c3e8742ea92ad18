// The alarm services that the host has made, as guidance tells them all of what it notices. Engine thread only.
#pragma once

#include "Engine/Navigation/Alarms.h"
#include "Platform/Core/WalkList.h"

class CAlarmService;
class CSceneMgr;

namespace z48Api {
class ILandmarkStoreManager;
}

class CAlarmServices final : public IAlarmMonitors {
public:
    CAlarmServices(CSceneMgr& scene, z48Api::ILandmarkStoreManager& stores) : m_scene(scene), m_stores(stores) {}
    // Those that the host has not released go, too.
    ~CAlarmServices() { DeleteAll(); }
    CAlarmServices(const CAlarmServices&) = delete;
    CAlarmServices& operator=(const CAlarmServices&) = delete;

    // Null when memory runs out.
    CAlarmService* Create();
    // Of one that is about to go.
    void Forget(const CAlarmService& service) { m_services.Remove(&service); }
    void DeleteAll();

    int32_t GetLookAhead() const override;
    void NotifyTunnelEntered() override;
    void NotifyTunnelLeft() override;
    void NotifySunrise() override;
    void NotifySunset() override;
    void NotifyMonitoringState(bool isOn) override;
    void CheckSpeedAlarms(double speed, std::optional<int32_t> limit) override;

private:
    // They may come and go meanwhile.
    template <class Visit>
    void ForEach(Visit visit) const {
        z48PWalkList<CAlarmService>::CCursor cursor(m_services);
        while (CAlarmService* service = cursor.Next()) visit(*service);
    }

    CSceneMgr& m_scene;
    z48Api::ILandmarkStoreManager& m_stores;
    mutable z48PWalkList<CAlarmService> m_services;  // owned
};
