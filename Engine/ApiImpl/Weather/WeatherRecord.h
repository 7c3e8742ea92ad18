// One line of what the weather service answers: the weather that a place has or will have.
//
//     type=1 ids=0 date="2011-05-04 13:00:00" city_name="Munich" temperature=18 baro_tendency=Rising
#pragma once

#include <optional>
#include <string_view>

#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Platform/Text/StringImpl.h"

// What has not been told: kNoValue, or -1 for whole numbers. Metric units.
struct TWeatherConditions {
    static constexpr double kNoValue = 1000;

    int32_t icon = -1;
    double temperature = kNoValue;
    double comfort = kNoValue;
    double dewPoint = kNoValue;
    double humidity = kNoValue;
    double visibility = kNoValue;
    int32_t windDirection = -1;
    double windSpeed = kNoValue;
    z48ApiImpl::CTimeImpl time;  // that it holds for
};

struct TWeatherForecast : TWeatherConditions {
    double highTemperature = kNoValue;
    double lowTemperature = kNoValue;
    double precipitation = kNoValue;
    double precipitationProbability = kNoValue;
    int32_t uvIndex = -1;
    z48ApiImpl::CTimeImpl updated;
};

struct TWeatherRecord {
    enum class EType { Current = 1, Daily = 2, Hourly = 5 };

    EType type = EType::Current;
    int32_t place = -1;  // among those that were asked about
    bool isNight = false;
    TWeatherForecast values;  // of the current weather, only the conditions

    // Of the current weather
    z48ApiImpl::CStringImpl city;
    double pressure = TWeatherConditions::kNoValue;
    int32_t tendency = -1;
};

// Nothing for a line that tells no weather.
std::optional<TWeatherRecord> ReadWeatherRecord(std::string_view line);
