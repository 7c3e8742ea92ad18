// Asks the engine's traffic service for Java: now and then around the vehicle, or once around a place, whose events
// Java then hears of. Engine thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "Engine/Api/Traffic.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Api/ProgressListener.h"

class JNIEngine;

class CTrafficService {
public:
    enum class EState : int32_t { Idle = 0, Automatic = 1, Querying = 2 };

    // The engine's service may be null: nothing can be asked then.
    CTrafficService(JNIEngine& engine, z48Api::ITraffic* traffic);
    // The engine's service has its own choices back afterwards.
    ~CTrafficService();
    CTrafficService(const CTrafficService&) = delete;

    EState GetState() const { return m_state; }

    // Starting and stopping answer 0 or -1. The interval is seconds, the radius metres; 0 stands for one that fits the
    // interval.
    int32_t StartAutomaticUpdate(int32_t interval, int32_t radius);
    int32_t StopAutomaticUpdate();
    // With each position of the vehicle. Forced, it does not wait for the interval. What the engine refuses is tried
    // again after a minute, or after the interval.
    void TriggerAutomaticUpdate(double latitude, double longitude, bool force, bool noRetry);

    // A query and its end answer the engine's result, or -1.
    int32_t Query(double latitude, double longitude, int32_t radius);
    int32_t Cancel();

private:
    class CListener : public z48Api::IProgressListener {
    public:
        CListener(CTrafficService& service, const char* name) : m_service(service), m_name(name) {}
        bool IsRunning() const { return m_isRunning; }

        void NotifyStart(bool determinate) override;
        void NotifyProgress(int32_t) override {}
        void NotifyComplete(int32_t reason, const z48Api::IString* message) override;

    private:
        CTrafficService& m_service;
        const char* const m_name;
        int32_t m_start = 0;
        bool m_isRunning = false;
    };

    void ApplyPreference(int32_t radius);
    // KNoError when the update has begun. Otherwise the position stays what it was.
    z48Api::EApiResult Request(double latitude, double longitude, int32_t radius, CListener& listener);
    z48Api::EApiResult CancelQuery();
    // The query is over.
    void QueryComplete(int32_t reason);
    void CallbackQueryResult(int32_t reason) const;
    int32_t GetTrafficCategory(const z48Api::ILandmark& event) const;

    JNIEngine& m_engine;
    z48Api::ITraffic* const m_traffic;
    bool m_isRequesting = false;  // an end that comes now is told by the result
    CListener m_automaticListener{*this, "CAutomaticUpdateListener"};
    CListener m_queryListener{*this, "CUpdateAroundPositionListener"};
    EState m_state = EState::Idle;
    int32_t m_savedInterval = 0;
    int32_t m_savedRadius = 0;
    std::optional<int64_t> m_lastUpdate;               // ticks, milliseconds
    int32_t m_radius = 0;                              // of automatic updates
    int32_t m_interval = 0;                            // seconds
    z48Api::CApiPtr<z48Api::ICoordinates> m_position;  // of the last request
};
