/*
 * Sends the coordinates of one or many places in a single request and hands the records of the
 * reply to these places. Update, UpdateAt and the timer fill m_asked through AddPlace, and Send
 * makes the form from it. CWeatherReply cuts the answer into records, and OnReply uses the place
 * number of a record as an index into m_asked. That list must therefore stay as it is while a
 * request runs, which is why new requests are refused or skipped until then.
 */
#include "Engine/ApiImpl/Weather/WeatherService.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/Extras/StoreParams.h"
#include "Engine/Utils/WebServices.h"

using namespace z48Api;
using z48ApiImpl::CWeatherLocation;

// A line may end in CR LF, and the last one in nothing.
int32_t CWeatherReply::End() {
    // Bounds the memory that a long reply can take; further lines are dropped.
    constexpr size_t kMostRecords = 4096;
    std::string_view text = m_text.GetText();
    while (!text.empty() && m_records.size() < kMostRecords) {
        const std::string_view line = text.substr(0, text.find('\n'));
        if (std::optional<TWeatherRecord> record = ReadWeatherRecord(line)) m_records.push_back(std::move(*record));
        // The last line has no line feed to remove: for "b" the line is 1 long, 2 would go, but
        // only 1 is left.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
    }
    return httpSuccess;
}

EApiResult CWeatherService::Update(IProgressListener* listener) try {
    if (m_request.IsRunning()) return KInUse;
    return listener && m_places.GetCount() > 0 ? UpdateAll(listener) : KBadArgument;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

EApiResult CWeatherService::UpdateAt(IWeatherLocation*& location, const ICoordinates& position,
                                     IProgressListener* listener) try {
    // A refused call leaves null here. Once the location is made the caller has it, even if
    // sending fails.
    location = nullptr;
    if (m_request.IsRunning()) return KInUse;
    if (!listener) return KBadArgument;
    CWeatherLocation* place;
    if (const EApiResult code = z48ApiImpl::Make<CWeatherLocation>(place)) return code;
    location = place;
    place->GetQualifiedCoordinates().GetCoordinates().Set(position.GetLatitude(), position.GetLongitude(), 0);
    m_asked.clear();
    m_isForOne = true;
    AddPlace(*place);
    return Send(listener);
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

EApiResult CWeatherService::UpdateAll(IProgressListener* listener) {
    m_asked.clear();
    m_isForOne = false;
    for (int32_t i = 0; i < m_places.GetCount(); ++i) AddPlace(*m_places.GetLocation(i));
    return Send(listener);
}

void CWeatherService::AddPlace(CWeatherLocation& place) {
    const ICoordinates& position = place.GetQualifiedCoordinates().GetCoordinates();
    // Shares the weather rather than pointing at the location, so the reply has somewhere to go
    // even if the location is gone by then.
    m_asked.push_back({position.GetLatitude(), position.GetLongitude(), place.GetWeather()});
    z48PMutexLock lock(m_lock);
    place.GetWeather()->Clear();
}

EApiResult CWeatherService::Send(IProgressListener* listener) {
    m_lastRequest.SetCurrentLocalTime();
    z48PAString latitudes, longitudes, text;
    for (const TPlace& place : m_asked) {
        // Chosen before either list grows, so both get the same one. Latitudes 48.5 and 52 become
        // "48.500000|52.000000".
        const char* const separator = latitudes.IsEmpty() ? "" : "|";
        text.Format("%s%.6f", separator, place.latitude);
        latitudes.Append(text);
        text.Format("%s%.6f", separator, place.longitude);
        longitudes.Append(text);
    }
    z48PAString form("GWI free_service=1 multi=0 format=3 day=2 type=999 units=1");
    AppendCommonParams(m_engine, form);
    form.Append(" lat=").Append(latitudes).Append(" lon=").Append(longitudes);
    if (m_isForOne) form.Append(" ids=-1");
    // Set before the start, because the notifications use it without a check for null.
    m_listener = listener;
    const z48PAString url = MakeServiceUrl(*z48GetServicesManager(), "weather/get.php");
    return m_request.Start(url, form, std::make_unique<CWeatherReply>(), this);
}

EApiResult CWeatherService::Cancel(IProgressListener* listener) {
    if (!listener || listener != m_listener) return KBadArgument;
    m_request.Cancel();
    return KNoError;
}

EApiResult CWeatherService::SetAutoUpdate(bool on, IProgressListener* listener) {
    if (on == m_isAutomatic || (on && !listener)) return KBadArgument;
    // The timer comes first, so that a failure leaves the mode and its listener as they were.
    if (on && !StartTimer()) return KOutOfMemory;
    m_isAutomatic = on;
    m_automaticListener = listener;
    if (on) return KNoError;
    // Stops a running request only if it belongs to this listener; one with another listener goes
    // on.
    Cancel(listener);
    m_updateTimer.Stop();
    return KNoError;
}

EApiResult CWeatherService::SetUpdatePeriod(int32_t seconds) {
    constexpr int32_t kLeast = 600, kMost = 30 * 24 * 3600;
    if (seconds < kLeast || seconds > kMost) return KBadArgument;
    m_period = seconds;
    // While automatic updates are off, the period just waits for the next start of the timer.
    return !m_isAutomatic || StartTimer() ? KNoError : KOutOfMemory;
}

bool CWeatherService::StartTimer() {
    // The longest period, 2592000 seconds, makes 2592000000 milliseconds. That fits uint32_t but
    // not int32_t, hence the cast before the product.
    return m_updateTimer.StartRepeating(static_cast<uint32_t>(m_period) * 1000);
}

void CWeatherService::TimerEvent() {
    // A tick during a request is skipped, and the next one tries again.
    if (!m_request.IsRunning()) UpdateAll(m_automaticListener);
}

int32_t CWeatherService::OnReply(int32_t code, IWebReply* reply) {
    if (code) return code;
    z48PMutexLock lock(m_lock);
    for (const TWeatherRecord& record : static_cast<CWeatherReply*>(reply)->GetRecords()) {
        // An unknown place, -1, becomes a huge index here and fails the comparison below. A
        // request for one place needs no number.
        const size_t place = m_isForOne ? 0 : static_cast<size_t>(record.place);
        if (place < m_asked.size()) m_asked[place].weather->Take(record);
    }
    return code;
}
