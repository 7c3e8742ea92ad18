/*
 * Turns one line of keys and values into a TWeatherRecord. CRecordFields splits the line once into
 * a map, and the Read functions take typed values out of it by name. ReadWeatherRecord lets the
 * type decide whether the current weather or a forecast is read, then reads the conditions that
 * all accepted types share. Most numbers without a text keep the mark for unknown.
 */
#include "Engine/ApiImpl/Weather/WeatherRecord.h"

#include "Platform/Core/Numbers.h"
#include "Platform/Internet/KeyValueText.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/TextCodec.h"

namespace {

class CRecordFields {
public:
    explicit CRecordFields(std::string_view line) { ParseKeyValueText(m_pairs, line); }

    bool Has(const char* name) const { return m_pairs.contains(name); }
    z48PAString GetText(const char* name) const { return GetMapValue(m_pairs, name); }
    double GetNumber(const char* name, double missing = TWeatherConditions::kNoValue) const {
        const z48PAString text = GetText(name);
        return text.IsEmpty() ? missing : z48ParseDouble(text.View());
    }
    // Goes through double, so a number too large for int32_t ends at its limit instead of
    // overflowing.
    int32_t GetInteger(const char* name, int32_t missing = -1) const {
        return z48Saturate<int32_t>(GetNumber(name, missing));
    }

private:
    z48PStringMap m_pairs;
};

// "2011-05-04 13:00:00", by the places of the numbers. No time for a shorter text.
z48PTime ReadDate(const z48PAString& text) {
    constexpr int32_t kLength = 19;
    if (text.GetLength() < kLength) return {};
    const auto read = [&](size_t begin, size_t count) {
        return z48Saturate<int32_t>(z48ParseInteger(text.View().substr(begin, count)));
    };
    // The example gives 2011, 5, 4, 13, 0 and 0. The separators are skipped without a look at
    // them, and whatever follows the 19th character is ignored.
    return z48PTime::FromFields(read(0, 4), read(5, 2), read(8, 2), read(11, 2), read(14, 2), read(17, 2), 0);
}

// An empty temperature as it feels, and an empty dew point, are 0 degrees.
void ReadConditions(const CRecordFields& fields, TWeatherConditions& values) {
    const int32_t icon = fields.GetInteger("icon");
    // Icon 0 counts as not told, just like a missing one.
    values.icon = icon == 0 ? -1 : icon;
    values.temperature = fields.GetNumber("temperature");
    values.comfort = fields.GetNumber("comfort", 0);
    values.dewPoint = fields.GetNumber("dew_point", 0);
    values.humidity = fields.GetNumber("humidity");
    values.visibility = fields.GetNumber("visibility");
    values.windDirection = fields.GetInteger("wind_dir_i");
    values.windSpeed = fields.GetNumber("wind_speed");
    values.time.SetTime(ReadDate(fields.GetText("date")));
}

void ReadForecast(const CRecordFields& fields, TWeatherForecast& values) {
    values.highTemperature = fields.GetNumber("high_temp");
    values.lowTemperature = fields.GetNumber("low_temp");
    values.precipitation = fields.GetNumber("precip");
    values.precipitationProbability = fields.GetNumber("precip_prob");
    values.uvIndex = fields.GetInteger("uv_index");
    // The moment of reading, not a time from the line.
    values.updated.SetCurrentTime();
}

void ReadCurrent(const CRecordFields& fields, TWeatherRecord& record) {
    z48PAString city = fields.GetText("city_name");
    // The name comes as hexadecimal digits behind 0x. Lower case for the prefix lets one
    // comparison find a bare prefix in either spelling, which leaves the city unset.
    if (city.View().starts_with("0X")) city.MakeLower(0, 2);
    if (city != "0x") record.city.Text().AssignA(HexStringToBytes(city));
    record.pressure = fields.GetNumber("baro_pressure");
    // The first letter decides: "Rising" gives 2. Another letter leaves the -1 for unknown.
    switch (fields.GetText("baro_tendency")[0]) {
        case 'S':
        case 's':
            record.tendency = 0;
            break;
        case 'F':
        case 'f':
            record.tendency = 1;
            break;
        case 'R':
        case 'r':
            record.tendency = 2;
            break;
    }
}

}  // namespace

std::optional<TWeatherRecord> ReadWeatherRecord(std::string_view line) {
    const CRecordFields fields(line);
    if (!fields.Has("type") || !fields.Has("ids")) return std::nullopt;
    TWeatherRecord record;
    // A type without a number becomes -1 and ends in the default branch below, as does every value
    // but 1, 2 and 5.
    record.type = static_cast<TWeatherRecord::EType>(fields.GetInteger("type"));
    record.place = fields.GetInteger("ids");
    switch (record.type) {
        case TWeatherRecord::EType::Current:
            ReadCurrent(fields, record);
            break;
        case TWeatherRecord::EType::Daily:
        case TWeatherRecord::EType::Hourly:
            ReadForecast(fields, record.values);
            break;
        default:
            return std::nullopt;
    }
    const char half = fields.GetText("daylight")[0];
    // Whatever does not begin with N counts as day.
    record.isNight = half == 'N' || half == 'n';
    ReadConditions(fields, record.values);
    return record;
}
