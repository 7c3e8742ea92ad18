// make_weather_pictures FOLDER: the town and its surroundings with the weather that a service tells, before the map has
// asked for it and afterwards.
#include <cstdio>

#include "Engine/Api/CommonSettings.h"
#include "tests/support/Engine/TestWeatherMap.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_weather_pictures FOLDER\n");
        return 2;
    }
    const std::string prefix = std::string(arguments[1]) + "/weather-";
    TestWeatherMap weather;
    weather.web.server.Answer("/weather/get.php", {.body = TestWeatherMap::MakeReply()});
    weather.ShowAll();
    weather.map.surface.SavePng(prefix + "unknown.png");
    if (!weather.Download()) return 1;
    weather.map.surface.SavePng(prefix + "known.png");
    return testing::Test::HasFailure() ? 1 : 0;
}
