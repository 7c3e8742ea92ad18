// Asks the weather service for the present weather and the forecast of the user's places, when the host wants it or at
// regular times.
//
// Engine thread only; see also IWeatherService::GetLock.
#pragma once

#include "Engine/ApiImpl/Weather/WeatherLocation.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/OnlineService.h"
#include "Engine/Utils/OffboardCommObserver.h"
#include "Platform/Internet/WebRequest.h"

// Read on the HTTP worker.
class CWeatherReply final : public z48PHeapObject, public IWebReply {
public:
    int32_t Read(std::string_view bytes) override { return m_text.Read(bytes); }
    int32_t End() override;

    const z48std::vector<TWeatherRecord>& GetRecords() const { return m_records; }

private:
    CTextReply m_text;
    z48std::vector<TWeatherRecord> m_records;
};

class CWeatherService final : public COnlineService<z48Api::IWeatherService>,
                              private z48PTimerObserver,
                              private z48Api::IProgressListener,
                              private IWebRequestOwner {
    using EApiResult = z48Api::EApiResult;
    using IProgressListener = z48Api::IProgressListener;

public:
    explicit CWeatherService(IOnlineEngine& engine) : m_engine(engine) { m_updateTimer.AddObserver(this); }

    z48ApiImpl::CWeatherLocationList& GetLocationList() override { return m_places; }

    EApiResult Update(IProgressListener* listener) override;
    EApiResult UpdateAt(z48Api::IWeatherLocation*& location, const z48Api::ICoordinates& position,
                        IProgressListener* listener) override;
    EApiResult Cancel(IProgressListener* listener) override;
    EApiResult SetAutoUpdate(bool on, IProgressListener* listener) override;
    bool IsAutoUpdate() const override { return m_isAutomatic; }
    EApiResult SetUpdatePeriod(int32_t seconds) override;
    int32_t GetUpdatePeriod() const override { return m_period; }
    const z48Api::ITime& GetLastRequestTime() const override { return m_lastRequest; }

    z48PMutex& GetLock() override { return m_lock; }
    const z48Api::ITransferStatistics& GetTransferStatistics() const override { return m_transfers; }

private:
    struct TPlace {
        double latitude;
        double longitude;
        std::shared_ptr<z48ApiImpl::TPlaceWeather> weather;
    };

    EApiResult UpdateAll(IProgressListener* listener);
    EApiResult Send(IProgressListener* listener);
    void AddPlace(z48ApiImpl::CWeatherLocation& place);
    bool StartTimer();

    void TimerEvent() override;
    int32_t OnReply(int32_t code, IWebReply* reply) override;

    // The request, which tells the listener
    void NotifyStart(bool) override { m_listener->NotifyStart(false); }
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString*) override { m_listener->NotifyComplete(code, nullptr); }

    IOnlineEngine& m_engine;
    z48ApiImpl::CWeatherLocationList m_places;

    // The last request
    z48std::vector<TPlace> m_asked;
    bool m_isForOne = false;  // that is in no list
    IProgressListener* m_listener = nullptr;
    z48ApiImpl::CTimeImpl m_lastRequest;  // by the clock on the wall

    bool m_isAutomatic = false;
    IProgressListener* m_automaticListener = nullptr;
    int32_t m_period = 3600;  // seconds
    z48PTimer m_updateTimer;

    z48PMutex m_lock;  // held while the weather of places changes
    z48PWebRequest m_request{*this, 500};
    const COffboardCommObserver m_transfers;
};
