/*
 * Keeps the weather of places and answers for it in the user's units. Records go through
 * TPlaceWeather::Take, which sorts them into the current weather, days, nights and hours;
 * CWeatherLocation then hands out pointers into that store. Values stay as they were delivered and
 * are converted only when asked for. The settings and the landmark files come from the services
 * manager, which may be absent, so each use has an answer for that case.
 */
#include "Engine/ApiImpl/Weather/WeatherLocation.h"

#include <algorithm>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/LandmarkFiles.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"

using namespace z48Api;

namespace z48ApiImpl {
namespace {

// Without a manager or settings the answer is metric, which leaves the values as they are stored.
bool IsMetric() {
    CServicesManager* const manager = z48GetServicesManager();
    const ICommonSettings* const settings = manager ? manager->GetCommonSettings() : nullptr;
    return !settings || settings->GetUseMetric();
}

ILmxConverter* GetLandmarkFiles() {
    CServicesManager* const manager = z48GetServicesManager();
    return manager ? manager->GetLmxConverter() : nullptr;
}

bool IsSameDay(const CTimeImpl& a, const CTimeImpl& b) {
    return a.GetYear() == b.GetYear() && a.GetMonth() == b.GetMonth() && a.GetDay() == b.GetDay();
}

}  // namespace

// --- Values

template <class Interface>
EApiResult CWeatherConditions<Interface>::AnswerTemperature(double& to, double celsius) {
    const EApiResult code = Answer(to, celsius);
    // 20 degrees Celsius become 68 Fahrenheit. The code is checked first, so that the mark for a
    // missing value is never converted.
    if (!code && !IsMetric()) to = celsius * 1.8 + 32;
    return code;
}

template <class Interface>
EApiResult CWeatherConditions<Interface>::GetWindSpeed(double& speed) const {
    constexpr double kMilesPerKilometre = 0.621371;
    const EApiResult code = Answer(speed, values.windSpeed);
    // 100 kilometres per hour become about 62 miles per hour.
    if (!code && !IsMetric()) speed = values.windSpeed * kMilesPerKilometre;
    return code;
}

// The bodies of two template methods are in this source file, so other files can link to them only
// for the interfaces listed here. A further interface needs its own line.
template class CWeatherConditions<IWeatherCurrent>;
template class CWeatherConditions<IWeatherForecast>;

EApiResult CWeatherCurrent::GetPressureTendency(ETendency& to) const {
    int32_t value;
    // Answer knows integers, not the enumeration, so the value takes a detour; the caller's
    // variable stays untouched when the tendency is missing.
    const EApiResult code = Answer(value, tendency);
    if (!code) to = static_cast<ETendency>(value);
    return code;
}

// --- The weather of a place

std::shared_ptr<TPlaceWeather> TPlaceWeather::Make() {
    return std::allocate_shared<TPlaceWeather>(z48std::allocator<TPlaceWeather>());
}

// Empties the object in place, so everyone who shares it sees it empty, and pointers to its
// forecasts end here.
void TPlaceWeather::Clear() {
    current.reset();
    days.clear();
}

// Compares year, month and day of the daytime forecast; the hour plays no part.
auto TPlaceWeather::FindDay(const CTimeImpl& time) -> TDay* {
    const auto found =
        std::ranges::find_if(days, [&](const TDay& day) { return IsSameDay(day.day.values.time, time); });
    return found == days.end() ? nullptr : &*found;
}

// The night alone gives its day no date.
void TPlaceWeather::Take(const TWeatherRecord& record) {
    if (record.type == TWeatherRecord::EType::Current) {
        // Starts from a blank object, so nothing of the previous report survives.
        current.emplace();
        current->values = record.values;
        current->city = record.city;
        current->pressure = record.pressure;
        current->tendency = record.tendency;
        return;
    }
    // Days are found by the date of their daytime forecast, so that record has to come before
    // those of its night and hours.
    TDay* day = FindDay(record.values.time);
    if (record.type == TWeatherRecord::EType::Hourly) {
        // An hour whose day is not known is dropped; it doesn't create one.
        if (day) day->hours.emplace_back().values = record.values;
        return;
    }
    if (!day) day = &days.emplace_back();
    // A later record for the same day or night overwrites the values; only the first night has to
    // be created.
    if (record.isNight && !day->night) day->night.emplace();
    (record.isNight ? *day->night : day->day).values = record.values;
}

// --- Places

void CWeatherLocation::Assign(const ILandmark& place) {
    CLandmarkImpl::Assign(place);
    // A new object rather than Clear: a request that still holds the old one goes on filling that,
    // and its answer can't end up with the new place.
    m_weather = TPlaceWeather::Make();
}

// The bounds check for days that GetDay, GetHourCount and GetHour share.
const TPlaceWeather::TDay* CWeatherLocation::FindDay(int32_t index) const {
    return index >= 0 && index < GetDayCount() ? &m_weather->days[static_cast<size_t>(index)] : nullptr;
}

const IWeatherForecast* CWeatherLocation::GetDay(int32_t index, bool daylight) const {
    const TPlaceWeather::TDay* const day = FindDay(index);
    if (!day) return nullptr;
    if (daylight) return &day->day;
    // The daytime part exists with its day, while the night may not have come yet.
    return day->night ? &*day->night : nullptr;
}

int32_t CWeatherLocation::GetHourCount(int32_t index) const {
    const TPlaceWeather::TDay* const day = FindDay(index);
    return day ? static_cast<int32_t>(day->hours.size()) : 0;
}

const IWeatherForecast* CWeatherLocation::GetHour(int32_t day, int32_t index) const {
    // The hour count is 0 for a day out of range, so past this line FindDay can't return null.
    if (index < 0 || index >= GetHourCount(day)) return nullptr;
    return &FindDay(day)->hours[static_cast<size_t>(index)];
}

EApiResult CWeatherLocationList::Load(const IString& path) {
    ILmxConverter* const files = GetLandmarkFiles();
    if (!files) return KNotAvailable;
    CApiPtr<ILandmarkList> places;
    const EApiResult code = files->LoadList(places.Out(), path);
    // The file is read into a list of its own, so a failed load leaves the present places alone.
    return code ? code : m_places.Assign(*places);
}

EApiResult CWeatherLocationList::Save(const IString& path) {
    ILmxConverter* const files = GetLandmarkFiles();
    return files ? files->SaveList(path, m_places, true) : KNotAvailable;
}

}  // namespace z48ApiImpl
