// A place whose weather is told, and the list of those that are kept up to date.
//
// Engine thread only; see also IWeatherService::GetLock.
#pragma once

#include <memory>

#include "Engine/Api/Weather.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Weather/WeatherRecord.h"

namespace z48ApiImpl {

// Values as the user wants them. Those that are missing answer KNotFound.
template <class Interface>
class CWeatherConditions : public Interface {
protected:
    using EApiResult = z48Api::EApiResult;

public:
    EApiResult GetIcon(int32_t& icon) const override { return Answer(icon, values.icon); }
    EApiResult GetTemperature(double& degrees) const override { return AnswerTemperature(degrees, values.temperature); }
    EApiResult GetComfortTemperature(double& degrees) const override {
        return AnswerTemperature(degrees, values.comfort);
    }
    EApiResult GetDewPoint(double& degrees) const override { return AnswerTemperature(degrees, values.dewPoint); }
    EApiResult GetWindDirection(int32_t& degrees) const override { return Answer(degrees, values.windDirection); }
    EApiResult GetWindSpeed(double& speed) const override;
    EApiResult GetHumidity(double& percent) const override { return Answer(percent, values.humidity); }
    EApiResult GetVisibility(double& distance) const override { return Answer(distance, values.visibility); }

    // Celsius and kilometres per hour, whatever the user has chosen. Since the getters convert, a
    // change of the setting takes effect at once, without new records.
    TWeatherForecast values;

protected:
    static EApiResult Answer(int32_t& to, int32_t value) {
        // -1 stands for a missing integer; 0 is a value like any other. The caller's variable is
        // written only on success.
        if (value == -1) return z48Api::KNotFound;
        to = value;
        return z48Api::KNoError;
    }
    static EApiResult Answer(double& to, double value) {
        // An exact comparison will do, because the mark is stored as it is and never calculated
        // with.
        if (value == TWeatherConditions::kNoValue) return z48Api::KNotFound;
        to = value;
        return z48Api::KNoError;
    }
    static EApiResult AnswerTemperature(double& to, double celsius);
};

// The current weather of a place, with what forecasts lack: city, pressure and its tendency.
// TPlaceWeather::Take fills the members directly.
class CWeatherCurrent final : public CWeatherConditions<z48Api::IWeatherCurrent> {
public:
    const CTimeImpl& GetTime() const override { return values.time; }
    const CStringImpl& GetCityName() const override { return city; }
    EApiResult GetPressure(double& to) const override { return Answer(to, pressure); }
    EApiResult GetPressureTendency(ETendency& to) const override;

    CStringImpl city;
    double pressure = TWeatherConditions::kNoValue;
    // The mark that Answer takes for a missing integer, so it answers KNotFound until a record
    // sets it.
    int32_t tendency = -1;
};

// One forecast for a day, a night or an hour; which of them it is follows from where TDay keeps
// it.
class CWeatherForecast final : public CWeatherConditions<z48Api::IWeatherForecast> {
public:
    // Not the time that the forecast is for: that is values.time, which GetDate returns. In
    // CWeatherCurrent, GetTime does return values.time.
    const CTimeImpl& GetTime() const override { return values.updated; }
    const CTimeImpl& GetDate() const override { return values.time; }
    EApiResult GetHighTemperature(double& to) const override { return AnswerTemperature(to, values.highTemperature); }
    EApiResult GetLowTemperature(double& to) const override { return AnswerTemperature(to, values.lowTemperature); }
    EApiResult GetPrecipitation(double& to) const override { return Answer(to, values.precipitation); }
    EApiResult GetPrecipitationProbability(double& to) const override {
        return Answer(to, values.precipitationProbability);
    }
    EApiResult GetUvIndex(int32_t& to) const override { return Answer(to, values.uvIndex); }
};

// What is known of one place. A request keeps it, so places may come and go while it runs.
struct TPlaceWeather {
    struct TDay {
        // Its time is the date by which the whole entry is found.
        CWeatherForecast day;
        // Empty until a night record arrives; GetDay then has null to return for the night.
        std::optional<CWeatherForecast> night;
        z48std::deque<CWeatherForecast> hours;  // as they came
    };

    // Object and reference count come in one block from the engine's own allocator.
    static std::shared_ptr<TPlaceWeather> Make();
    void Clear();
    void Take(const TWeatherRecord& record);

    std::optional<CWeatherCurrent> current;
    // A deque, because appending leaves its elements where they are: pointers that GetDay has
    // handed out survive further records, which a vector would not grant.
    z48std::deque<TDay> days;

private:
    TDay* FindDay(const CTimeImpl& time);
};

// A landmark that also tells its weather. The pointers it returns lead into the shared weather, so
// they last no longer than that object and its contents.
class CWeatherLocation final : public CLandmarkImpl, public z48Api::IWeatherLocation {
public:
    CWeatherLocation() = default;
    // The weather is not that of the new place.
    void Assign(const z48Api::ILandmark& place) override;

    // Null until a current record has come, and again after Clear.
    const z48Api::IWeatherCurrent* GetCurrent() const override {
        return m_weather->current ? &*m_weather->current : nullptr;
    }
    int32_t GetDayCount() const override { return static_cast<int32_t>(m_weather->days.size()); }
    const z48Api::IWeatherForecast* GetDay(int32_t day, bool daylight) const override;
    int32_t GetHourCount(int32_t day) const override;
    const z48Api::IWeatherForecast* GetHour(int32_t day, int32_t index) const override;
    void Release() override { delete this; }

    // Whoever has to keep the weather beyond the life of this place copies the pointer; Assign
    // puts another object in its stead.
    const std::shared_ptr<TPlaceWeather>& GetWeather() const { return m_weather; }

private:
    const TPlaceWeather::TDay* FindDay(int32_t index) const;

    // Made along with the place, so the getters can use it without a check for null.
    std::shared_ptr<TPlaceWeather> m_weather = TPlaceWeather::Make();
};

// Owns the places and gives two views of them: plain landmarks for editing, and locations with
// weather by index.
class CWeatherLocationList final : public z48Api::IWeatherLocationList {
public:
    z48Api::ILandmarkList& GetLandmarks() override { return m_places; }
    CWeatherLocation* GetLocation(int32_t index) override {
        // The list returns landmarks. The cast holds because CWeatherLocation is the type that
        // m_places is declared to make its elements of.
        return index >= 0 && index < m_places.GetCount() ? static_cast<CWeatherLocation*>(m_places.Get(index))
                                                         : nullptr;
    }
    int32_t GetCount() const { return m_places.GetCount(); }
    // Landmark lists, as ILmxConverter keeps them.
    z48Api::EApiResult Load(const z48Api::IString& path) override;
    z48Api::EApiResult Save(const z48Api::IString& path) override;

private:
    // Changing the second type would break the cast in GetLocation without an error from the
    // compiler if it is another landmark class.
    CListImpl<z48Api::ILandmark, CWeatherLocation> m_places;
};

}  // namespace z48ApiImpl
