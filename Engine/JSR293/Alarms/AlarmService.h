// Tells one listener what lies around the vehicle. While it has one, it looks around every 800 ms: ahead of the
// vehicle, or along the route that guidance follows.
//
// The listener may do anything while it is told something. It can release the service, too, which lives on up to the
// end of that call. Engine thread only.
#pragma once

#include <memory>

#include "Engine/JSR293/Alarms/AlarmList.h"
#include "Engine/JSR293/Alarms/WatchedAreas.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Platform/Time/Timers.h"

class CAlarmServices;
class CMapPoiAlarm;
class CSceneMgr;
class IAlarmVehicle;

class CAlarmService final : public z48PHeapObject,
                            public z48Api::IAlarmService,
                            private IAlarmSearch,
                            private z48PTimerObserver {
public:
    CAlarmService(CAlarmServices& owner, CSceneMgr& scene, z48Api::ILandmarkStoreManager& stores);
    ~CAlarmService() override;

    void SetListener(z48Api::IAlarmListener* listener) override;
    z48Api::EApiResult SetLookAheadDistance(double metres) override;
    double GetLookAheadDistance() const override { return m_lookAhead; }
    void SetRouteMode(bool on) override;
    bool GetRouteMode() const override { return m_isRouteMode; }

    CCategoryFilterSet& GetCategoryFilter() override { return m_filter; }
    z48Api::ILandmarkList& GetWatchedLandmarks() override { return m_landmarks; }
    z48Api::EApiResult AddArea(const z48Api::IGeographicArea& area) override { return m_areas.Add(area); }
    z48Api::EApiResult RemoveArea(const z48Api::IGeographicArea& area) override { return m_areas.Remove(area); }

    void SetMaxSpeed(double speed) override { m_maxSpeed = speed; }
    double GetMaxSpeed() const override { return m_maxSpeed; }
    void SetMinSpeed(double speed) override { m_minSpeed = speed; }
    double GetMinSpeed() const override { return m_minSpeed; }

    void Release() override;

    // --- For guidance

    using TEvent = void (z48Api::IAlarmListener::*)();
    void Notify(TEvent event);
    void NotifyMonitoringState(bool isOn);
    // See IAlarmMonitors.
    void CheckSpeed(double speed, std::optional<int32_t> limit);

private:
    // Keeps the service for as long as a listener is told something.
    class THold;

    void TimerEvent() override;
    void LookAround();

    // Steps of that
    bool UpdateVehicle(const IAlarmVehicle& vehicle);
    void UpdateSearchArea();
    void SearchLandmarks();
    void TellOfBorders(const IAlarmVehicle& vehicle);

    // IAlarmSearch
    z48PEnvelopei GetSearchEnvelope() const override { return m_box; }
    bool MeetsSearchArea(const z48PEnvelopei& box) const override;
    int32_t GetStoreCount() const override { return m_filter.GetStoreCount(); }
    int32_t GetStoreId(int32_t index) const override { return m_filter.GetStoreId(index); }
    bool Accepts(int32_t storeId, int32_t categoryId) const override { return m_filter.Contains(storeId, categoryId); }
    vec2i GetVehicle() const override { return m_place; }
    bool IsInSearchArea(const vec2i& place) const override;
    bool IsPointAhead(const vec2i& place) const override;
    bool MeasuresAlongRoute() const override { return m_isRouteMode; }
    int32_t GetDistanceTo(const vec2i& place) const override;
    double GetMaxDistance() const override { return m_lookAhead; }
    z48ApiImpl::CLandmarkImpl* AddAlarm(int32_t distance, EKind kind) override { return m_alarms.Add(distance, kind); }

    CAlarmServices& m_owner;
    CSceneMgr& m_scene;
    z48Api::ILandmarkStoreManager& m_stores;
    z48Api::IAlarmListener* m_listener = nullptr;
    int32_t m_holds = 0;
    bool m_isReleased = false;
    z48PTimer m_timer;

    // What the host wants
    bool m_isRouteMode = false;
    double m_lookAhead = 100;  // metres
    double m_maxSpeed = -1;
    double m_minSpeed = -1;
    CCategoryFilterSet m_filter;
    z48ApiImpl::CLandmarkList m_landmarks;
    CWatchedAreas m_areas;

    // What the last look has found
    vec2i m_place;
    double m_heading = 0;
    float m_headingSine = 0;
    float m_headingCosine = 1;
    z48PVec2<int64_t> m_distanceFactors;  // at that latitude
    recti m_box;                          // around the outline
    z48std::vector<vec2i> m_outline;
    CAlarmList m_alarms;
    std::unique_ptr<CMapPoiAlarm> m_pois;

    bool m_isMonitoring = false;
    std::optional<double> m_exceeded;  // the limit of which the listener is warned, km/h
    bool m_isSlow = false;             // and the listener knows
};
