// What the weather service tells: lines of a forecast, the cells of a map, and the file of one.
#include "Engine/ApiImpl/Weather/WeatherLocation.h"
#include "Engine/DynamicMapContent/WeatherReply.h"
#include "Platform/IO/MemStream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48ApiImpl::TPlaceWeather weather;
    std::string_view text(reinterpret_cast<const char*>(data), size);
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        if (const auto record = ReadWeatherRecord(line)) weather.Take(*record);
        text.remove_prefix(std::min(line.size() + 1, text.size()));
    }

    z48PBinMem file(data, static_cast<uint32_t>(size));
    TWeatherTile tile;
    if (tile.ReadFromStream(file)) tile.FindNode(7);

    z48PBinMem reply(data, static_cast<uint32_t>(size));
    for (TWeatherBlock block; !block.ReadFromStream(reply);) continue;
    return 0;
}
