/*
 * Lets a map fetch weather from a test web server with a prepared reply, comparing pictures and
 * counting requests before and after the download.
 */
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "tests/support/Engine/TestWeatherMap.h"

// The map asks for the weather of the stations that it shows, draws it, and asks again when it is out of date.
TEST(WeatherOnMapConcurrent, ComesFromTheService) {
    TestWeatherMap weather;
    TestMap& map = weather.map;
    weather.web.server.Answer("/weather/get.php", {.body = TestWeatherMap::MakeReply()});
    weather.ShowAll();
    EXPECT_TRUE(weather.web.server.Requests().empty()) << "connections are not allowed yet";
    const std::vector<uint32_t> before = map.surface.Read();
    ASSERT_TRUE(weather.Download());
    weather.ShowAll();
    EXPECT_GT(map.CountChangedPixels(before), 100);
    EXPECT_EQ(weather.web.server.Requests().size(), 1u);

    map.GetPreferences().SetCursorVisible(true);
    for (const TestWeatherMap::TStation& station : TestWeatherMap::kStations) {
        const vec2i pixel = map.GetPixel(TestWeatherMap::GetPlace(station));
        // Puts the cursor on the station's pixel, so the first landmark selected there must carry
        // the icon of that station.
        map->SetCursorPosition(pixel, false);
        z48ApiImpl::CLandmarkList selection;
        EXPECT_EQ(map->GetCursorLandmarks(selection), z48Api::KNoError);
        ASSERT_GT(selection.GetCount(), 0) << int{station.number};
        EXPECT_EQ(selection.Get(0)->GetIcon().GetId(), 619 + station.icon);
    }

    // Two hours, enough for the first reply to be out of date.
    weather.web.phone.clock.AdvanceMs(2 * 3'600'000);
    EXPECT_TRUE(weather.Download());
    EXPECT_TRUE(weather.web.server.WaitForRequests(2));
    // The second request sends upd_time=77; the spaces around it keep a longer number such as 770
    // from matching.
    EXPECT_NE(weather.web.server.Requests().at(1).body.find(" upd_time=77 "), std::string::npos);
}
