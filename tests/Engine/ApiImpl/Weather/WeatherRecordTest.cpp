/*
 * Checks how one line of key=value pairs becomes a weather record, and which lines give none.
 */
#include "Engine/ApiImpl/Weather/WeatherRecord.h"

#include "tests/support/TestPlatform.h"

namespace {

class WeatherRecords : public PlatformTest {};

}  // namespace

TEST_F(WeatherRecords, AreReadFromLines) {
    // A name after 0X is read as the hex digits of UTF-8 bytes. An empty number such as comfort
    // counts as 0, a missing one such as the pressure as kNoValue, icon 0 turns into -1, and 271.9
    // loses its fraction.
    const auto current = ReadWeatherRecord(
        "type=1 ids=2 date=\"2011-05-04 13:20:30\" city_name=\"0X4dc3bc6e6368656e\" temperature=18.5 comfort= icon=0 "
        "baro_tendency=Rising wind_dir_i=271.9 wind_speed=4\r");
    ASSERT_TRUE(current);
    EXPECT_EQ(current->type, TWeatherRecord::EType::Current);
    EXPECT_EQ(current->place, 2);
    EXPECT_EQ(current->city.Text(), u"München");
    EXPECT_EQ(current->tendency, 2);
    EXPECT_EQ(current->pressure, TWeatherConditions::kNoValue);
    EXPECT_EQ(current->values.temperature, 18.5);
    EXPECT_EQ(current->values.comfort, 0);
    EXPECT_EQ(current->values.icon, -1);
    EXPECT_EQ(current->values.windDirection, 271);
    EXPECT_EQ(current->values.windSpeed, 4);
    EXPECT_EQ(current->values.time.GetTime(), z48PTime::FromFields(2011, 5, 4, 13, 20, 30, 0));

    EXPECT_TRUE(ReadWeatherRecord("type=1 ids=0 city_name=0x")->city.Text().IsEmpty());

    // A date without a time of day leaves the time unset but does not spoil the record.
    const auto night = ReadWeatherRecord("type=2 ids=0 daylight=n date=2011-05-04 high_temp=9 uv_index=3 icon=12");
    ASSERT_TRUE(night);
    EXPECT_TRUE(night->isNight);
    EXPECT_FALSE(night->values.time.IsSet()) << "the date is too short";
    EXPECT_EQ(night->values.highTemperature, 9);
    EXPECT_EQ(night->values.uvIndex, 3);
    EXPECT_EQ(night->values.icon, 12);
    EXPECT_TRUE(night->values.updated.IsSet());

    // A record needs both type and ids, and a type that is known.
    for (const char* line : {"", "ok", "type=1", "ids=0", "type=3 ids=0", "type=x ids=0"}) {
        EXPECT_FALSE(ReadWeatherRecord(line)) << line;
    }
}
