// Warns Java of what lies ahead. The engine looks around for five listeners: one for the speed, and one for each kind
// of place, whose alarms reach Java together. Engine thread only.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "Engine/Api/AlarmService.h"
#include "Engine/Api/TypeImplementation.h"
#include "native/Jni/TString.h"

class JNIEngine;

// What the driver is warned of, how many metres ahead, and whether only on the route.
struct TAlarmPreferences {
    bool speedAlarm = true;
    double safetyCameraDistance = 200;
    bool monitorSafetyCamera = true;
    bool monitorSafetyCameraOnRoute = true;
    double trafficDistance = 1000;
    bool monitorTraffic = true;
    bool monitorTrafficOnRoute = true;
    double restAreaDistance = 2000;
    bool monitorRestArea = true;
    bool monitorRestAreaOnRoute = true;
    double tollStationDistance = 1000;
    bool monitorTollStation = true;
    bool monitorTollStationOnRoute = true;
};

struct CAlarmData {
    int32_t storeId = -1;
    int32_t landmarkId = -1;
    int32_t type = -1;  // NavigationAlarms::EKind
    int32_t category = -1;
    z48Api::TString name{};
    double distance = 0;  // metres
    double latitude = 0;
    double longitude = 0;
    int32_t trafficDelay = 0;  // -1 when none is known
};

class NavigationAlarms {
public:
    // With the numbers that Java uses.
    enum EKind : int32_t { SafetyCamera, Traffic, RestArea, TollStation, KindCount };

    explicit NavigationAlarms(JNIEngine& engine);
    ~NavigationAlarms();
    NavigationAlarms(const NavigationAlarms&) = delete;
    NavigationAlarms& operator=(const NavigationAlarms&) = delete;

    TAlarmPreferences& GetPreferences() { return m_preferences; }
    void ApplyAlarmPreferences();
    // They are watched if the others are.
    void OnNewCameras() { WatchCameras(*m_landmarkServices[SafetyCamera]); }

    // Which EKind a place is; KindCount for any other.
    int32_t GetLandmarkType(const z48Api::ILandmark& landmark) const;

    // --- For guidance

    // While its start looks for the way, nothing lies on it.
    void SetRouteMissing(bool isMissing) { m_isRouteMissing = isMissing; }
    // Of the traffic ahead, if that is known.
    void SetTrafficDelay(std::optional<int32_t> delay) { m_trafficDelay = delay; }
    // Its way is a new one.
    void ForgetLandmarks();

private:
    class CAlarmListener final : public z48Api::IAlarmListener {
    public:
        explicit CAlarmListener(NavigationAlarms& owner) : m_owner(owner) {}

        void BoundaryCrossed(const z48Api::IList<z48Api::IGeographicArea>&, const z48Api::IPosition&) override;
        void MonitoringStateChanged(bool) override;
        void TunnelEntered() override;
        void TunnelLeft() override;
        void LandmarkAlarmsUpdated(const z48Api::ILandmarkAlarms&) override;
        void LowSpeed(double speed) override;
        void HighSpeed(double speed) override;
        void NormalSpeed() override;

    private:
        enum ESpeed : int32_t { TooSlow = -1, Normal = 0, TooFast = 1 };

        void Report(ESpeed state, const char* name, double bound);
        static int32_t ConvertSpeed(double speed);

        NavigationAlarms& m_owner;
        ESpeed m_speed = Normal;
    };

    class CLandmarkAlarmListener final : public z48Api::IAlarmListener {
    public:
        CLandmarkAlarmListener(NavigationAlarms& owner, EKind kind) : m_owner(owner), m_kind(kind) {}

        void LandmarkAlarmsUpdated(const z48Api::ILandmarkAlarms& alarms) override;

        bool isOnRoute = false;
        std::vector<CAlarmData> alarms{};

    private:
        CAlarmData Describe(const z48Api::ILandmark& landmark, double distance) const;

        NavigationAlarms& m_owner;
        EKind m_kind;
    };

    void WatchCameras(z48Api::IAlarmService& service) const;
    void WatchTraffic(z48Api::IAlarmService& service) const;
    void WatchPois(EKind kind, double distance, bool isWatched) const;
    void DoCallbackNavigationSpeedAlarm(int32_t kind, double speed) const;
    void DoCallbackNavigationLandmark() const;
    int32_t GetLandmarkCategory(const z48Api::ILandmark& landmark) const;
    void DumpAlarmLandmarksStoreId() const;
    void DumpAlarmLandmarks(z48Api::IAlarmService& service) const;
    z48Api::ILandmarkStoreManager& GetStores() const;

    JNIEngine& m_engine;
    TAlarmPreferences m_preferences;
    bool m_isRouteMissing = false;
    std::optional<int32_t> m_trafficDelay;

    CAlarmListener m_listener{*this};
    std::array<CLandmarkAlarmListener, KindCount> m_landmarkListeners{
        {{*this, SafetyCamera}, {*this, Traffic}, {*this, RestArea}, {*this, TollStation}}};
    // They go first.
    z48Api::CApiPtr<z48Api::IAlarmService> m_service;
    std::array<z48Api::CApiPtr<z48Api::IAlarmService>, KindCount> m_landmarkServices;
};
