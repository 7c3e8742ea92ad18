/*
 * Runs the weather service of a whole engine against a test server. An update sends the
 * coordinates of the places in the user's list, and the records that come back are handed out by
 * their ids, the position in that list. Progress calls are collected as text, where the number
 * after "complete" is the result. The tests follow this from the request to the values read at a
 * place, with changes to the list, failures and the timer in between.
 */
#include "Engine/Api/Weather.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "tests/support/Engine/TestWebServices.h"

using namespace z48Api;
using z48ApiImpl::CCoordinatesImpl;
using z48ApiImpl::CLandmarkImpl;

namespace {

constexpr char kPath[] = "/weather/get.php";
// Type 1 is the current weather, type 2 a day or, with daylight=N, its night, and type 5 an hour.
// The ids 7 and -1 fit no place of a list of two, so their temperatures 99 and 12 must not turn up
// there. The first hour stands before any day on purpose.
constexpr char kReply[] =
    "ok\r\n"
    "type=1 ids=0 date=\"2011-05-04 13:00:00\" city_name=\"Munich\" temperature=20 wind_speed=100\r\n"
    "type=5 ids=0 date=\"2011-05-04 14:00:00\" temperature=1\r\n"
    "type=2 ids=0 date=\"2011-05-04 00:00:00\" high_temp=21\r\n"
    "type=2 ids=0 date=\"2011-05-04 18:00:00\" daylight=N low_temp=8\r\n"
    "type=5 ids=0 date=\"2011-05-04 14:00:00\" temperature=19\r\n"
    "type=1 ids=1 temperature=-3\r\n"
    "type=1 ids=7 temperature=99\r\n"
    "type=1 ids=-1 temperature=12";

class WeatherConcurrent : public testing::Test {
protected:
    WeatherConcurrent()
        : m_service(*m_web.phone.GetEngine().GetOnlineServicesManager()->GetWeatherService()),
          m_places(m_service.GetLocationList()) {
        // Many lines are longer than the chunk of 37, so a record may be split between two pieces
        // and has to be put together again.
        m_web.server.Answer(kPath, {.body = kReply, .chunk = 37});
    }

    void AddPlace(double latitude, double longitude) {
        CLandmarkImpl place;
        place.GetQualifiedCoordinates().GetCoordinates().Set(latitude, longitude, 0);
        EXPECT_EQ(m_places.GetLandmarks().Add(place), KNoError);
    }
    // 1000 when it is not known.
    static double GetTemperature(const IWeatherConditions* weather) {
        // No record in kReply has this temperature, so getting it back means that nothing was
        // written.
        double degrees = 1000;
        if (weather) weather->GetTemperature(degrees);
        return degrees;
    }
    double GetTemperatureAt(int32_t place) { return GetTemperature(m_places.GetLocation(place)->GetCurrent()); }
    // Only for updates that are expected to start: it waits for their end and returns the progress
    // calls up to then.
    std::string Update() {
        EXPECT_EQ(m_service.Update(&m_web.phone.progress), KNoError);
        return m_web.WaitForEnd();
    }

    // Members are set up in the order of their declaration. The service comes out of m_web and the
    // list out of the service, so this order must stay.
    TestWebServices m_web;
    IWeatherService& m_service;
    IWeatherLocationList& m_places;
};

}  // namespace

TEST_F(WeatherConcurrent, IsToldForThePlacesOfTheUser) {
    EXPECT_EQ(m_service.Update(&m_web.phone.progress), KBadArgument) << "there is no place";
    AddPlace(48.1, 11.5);
    AddPlace(50, 8.25);
    EXPECT_EQ(m_service.Update(nullptr), KBadArgument);
    EXPECT_EQ(Update(), "start 0; complete 0 -; ");
    // The two refused updates sent nothing, otherwise the first request would not be this one.
    const std::string form = m_web.server.Requests().at(0).body;
    EXPECT_EQ(form.find("GWI free_service=1 multi=0 format=3 day=2 type=999 units=1 shop=9 "), 0u) << form;
    // Both lists follow the order of the places, so the position in them is the number that comes
    // back as ids.
    EXPECT_TRUE(form.ends_with(" lat=48.100000|50.000000 lon=11.500000|8.250000")) << form;

    const IWeatherLocation& munich = *m_places.GetLocation(0);
    EXPECT_EQ(z48PAString(munich.GetCurrent()->GetCityName().GetData()), "Munich");
    EXPECT_EQ(GetTemperatureAt(1), -3);
    ASSERT_EQ(munich.GetDayCount(), 1) << "the night belongs to its day";
    ASSERT_EQ(munich.GetHourCount(0), 1) << "the first hour came before its day";
    EXPECT_EQ(GetTemperature(munich.GetHour(0, 0)), 19);
    EXPECT_EQ(munich.GetDay(1, true), nullptr);
    EXPECT_EQ(munich.GetHour(0, 1), nullptr);

    double value = 0;
    int32_t direction;
    ICommonSettings& settings = *m_web.phone.GetEngine().GetCommonSettings();
    // The weather is already there when the units change, so the conversion happens on reading: 20
    // degrees become 20 * 9 / 5 + 32 = 68, a wind of 100 becomes 62.1371, and the 8 degrees of the
    // night become 46.4.
    settings.SetUseImperial(true);
    EXPECT_EQ(GetTemperatureAt(0), 68);
    EXPECT_EQ(munich.GetCurrent()->GetWindSpeed(value), KNoError);
    EXPECT_NEAR(value, 62.1371, 1e-9);
    EXPECT_EQ(munich.GetDay(0, false)->GetLowTemperature(value), KNoError);
    EXPECT_NEAR(value, 46.4, 1e-9);
    // The record had no wind direction, which is told by the result and not by a value of 0.
    EXPECT_EQ(munich.GetCurrent()->GetWindDirection(direction), KNotFound);
}

TEST_F(WeatherConcurrent, HasEachValueInItsPlace) {
    // Each key has a number of its own, so two values that change places are noticed.
    m_web.server.Answer(kPath, {.body = "type=1 ids=0 temperature=1 comfort=2 dew_point=3 humidity=4 visibility=5 "
                                        "wind_speed=6 baro_pressure=7 baro_tendency=falling icon=8 wind_dir_i=9\n"
                                        "type=2 ids=0 date=\"2011-05-04 00:00:00\" high_temp=10 low_temp=11 precip=12 "
                                        "precip_prob=13 uv_index=14\n"});
    AddPlace(48.1, 11.5);
    ASSERT_EQ(Update(), "start 0; complete 0 -; ");
    const IWeatherCurrent& now = *m_places.GetLocation(0)->GetCurrent();
    const IWeatherForecast& day = *m_places.GetLocation(0)->GetDay(0, true);
    const auto read = [](const auto& weather, auto get) {
        double value = -1;
        EXPECT_EQ((weather.*get)(value), KNoError);
        return value;
    };
    EXPECT_EQ((std::array{read(now, &IWeatherCurrent::GetTemperature),
                          read(now, &IWeatherCurrent::GetComfortTemperature), read(now, &IWeatherCurrent::GetDewPoint),
                          read(now, &IWeatherCurrent::GetHumidity), read(now, &IWeatherCurrent::GetVisibility),
                          read(now, &IWeatherCurrent::GetWindSpeed), read(now, &IWeatherCurrent::GetPressure)}),
              (std::array{1., 2., 3., 4., 5., 6., 7.}));
    EXPECT_EQ(
        (std::array{read(day, &IWeatherForecast::GetHighTemperature), read(day, &IWeatherForecast::GetLowTemperature),
                    read(day, &IWeatherForecast::GetPrecipitation),
                    read(day, &IWeatherForecast::GetPrecipitationProbability)}),
        (std::array{10., 11., 12., 13.}));
    int32_t icon = 0, direction = 0, uvIndex = 0;
    IWeatherCurrent::ETendency tendency{};
    EXPECT_EQ(now.GetIcon(icon) | now.GetWindDirection(direction) | day.GetUvIndex(uvIndex), KNoError);
    EXPECT_EQ(now.GetPressureTendency(tendency), KNoError);
    EXPECT_EQ((std::array{icon, direction, uvIndex}), (std::array{8, 9, 14}));
    EXPECT_EQ(tendency, IWeatherCurrent::ETendency::Falling);
    EXPECT_EQ(day.GetDate().GetDay(), 4);
    EXPECT_TRUE(day.GetTime().IsSet());
    // The day's record has no icon, and the one of the current weather must not stand in for it.
    EXPECT_EQ(day.GetIcon(icon), KNotFound);
}

TEST_F(WeatherConcurrent, FindsItsPlaceWhateverHappensToTheList) {
    AddPlace(48.1, 11.5);
    AddPlace(50, 8.25);
    ASSERT_EQ(m_service.Update(&m_web.phone.progress), KNoError);
    EXPECT_EQ(m_service.Update(&m_web.phone.progress), KInUse);
    // The request is already under way with two places. The record with ids=1 must still reach the
    // second place, although that is now at position 0.
    m_places.GetLandmarks().Remove(0);
    m_web.WaitForEnd();
    EXPECT_EQ(GetTemperatureAt(0), -3);

    // One place that is in no list, and may go before its weather comes.
    for (const bool goes : {false, true}) {
        // The place belongs to the caller, who releases it exactly once in each round: after
        // reading it in the first, and while the request is running in the second.
        IWeatherLocation* there = nullptr;
        ASSERT_EQ(m_service.UpdateAt(there, CCoordinatesImpl(1, 2), &m_web.phone.progress), KNoError);
        if (goes) there->Release();
        EXPECT_EQ(m_web.WaitForEnd(), "start 0; complete 0 -; ");
        EXPECT_TRUE(m_web.server.Requests().back().body.ends_with(" lat=1.000000 lon=2.000000 ids=-1"));
        // From here on the place is gone in the second round and must not be touched.
        if (goes) break;
        // The type 1 records bring 20, -3, 99 and 12 one after the other, and the last one stays.
        EXPECT_EQ(GetTemperature(there->GetCurrent()), 12) << "all records are about it";
        there->Release();
    }

    const z48ApiImpl::CStringImpl file(Wide(m_web.phone / "places"));
    EXPECT_EQ(m_places.Save(file), KNoError);
    // Emptied first, so that what is there afterwards can only come from the file. Of the two
    // places only the one at latitude 50 was left to save, and it comes back without its weather.
    m_places.GetLandmarks().Clear();
    EXPECT_EQ(m_places.Load(file), KNoError);
    ASSERT_EQ(m_places.GetLandmarks().GetCount(), 1);
    EXPECT_EQ(m_places.GetLocation(0)->GetCurrent(), nullptr);
    EXPECT_EQ(m_places.GetLandmarks().Get(0)->GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 50);
}

TEST_F(WeatherConcurrent, TellsWhatWentWrong) {
    AddPlace(48.1, 11.5);
    // The body would be a good answer, but the status alone makes the update fail.
    m_web.server.Answer(kPath, {.status = 503, .body = kReply});
    EXPECT_EQ(Update(), "start 0; complete -21 -; ");
    m_web.server.Answer(kPath, {.body = kReply, .stopAfter = 150});
    EXPECT_EQ(Update(), "start 0; complete -1 -; ");
    // Neither the body of the 503 nor the answer that broke off has left anything at the place.
    EXPECT_EQ(GetTemperatureAt(0), 1000);

    // The server hangs instead of closing, so the update is still running when it is cancelled.
    m_web.server.Answer(kPath, {.body = kReply, .stopAfter = 150, .stop = HttpPeer::EStop::Hang});
    TestProgress other;
    ASSERT_EQ(m_service.Update(&m_web.phone.progress), KNoError);
    // Only the progress that the update was started with can cancel it. The refused call leaves it
    // running, as the next one still finds something to cancel.
    EXPECT_EQ(m_service.Cancel(&other), KBadArgument);
    EXPECT_EQ(m_service.Cancel(&m_web.phone.progress), KNoError);
    EXPECT_EQ(m_web.WaitForEnd(), "start 0; complete -3 -; ");

    m_web.Trust(false);
    EXPECT_EQ(Update(), "start 0; complete -1 -; ") << "nobody knows this server";
    ASSERT_EQ(m_service.Update(&m_web.phone.progress), KNoError);
}  // the engine ends while it runs

TEST_F(WeatherConcurrent, ComesAtRegularTimes) {
    AddPlace(48.1, 11.5);
    EXPECT_EQ(m_service.SetAutoUpdate(true, nullptr), KBadArgument);
    EXPECT_EQ(m_service.SetAutoUpdate(false, &m_web.phone.progress), KBadArgument) << "it is off";
    // Both values lie one second outside the limits, which are ten minutes and thirty days.
    for (const int32_t seconds : {599, 30 * 24 * 3600 + 1}) EXPECT_EQ(m_service.SetUpdatePeriod(seconds), KBadArgument);
    EXPECT_EQ(m_service.SetAutoUpdate(true, &m_web.phone.progress), KNoError);
    EXPECT_TRUE(m_service.IsAutoUpdate());
    EXPECT_EQ(m_service.SetUpdatePeriod(600), KNoError);
    EXPECT_EQ(m_service.GetUpdatePeriod(), 600);
    // One second short of the period, so nothing may have been asked yet.
    m_web.phone.Tick(599'000);
    EXPECT_FALSE(m_service.GetLastRequestTime().IsSet());
    for (size_t round = 1; round <= 2; ++round) {
        // Each further 600 seconds hold exactly one end of a period, so the number of requests
        // grows by one per round.
        m_web.phone.Tick(600'000);
        EXPECT_EQ(m_web.WaitForEnd(), "start 0; complete 0 -; ");
        EXPECT_EQ(m_web.server.Requests().size(), round);
    }
    EXPECT_EQ(m_service.SetAutoUpdate(false, &m_web.phone.progress), KNoError);
    // More than three periods pass without a request once it is off.
    m_web.phone.Tick(2'000'000);
    EXPECT_EQ(m_web.server.Requests().size(), 2u);
}
