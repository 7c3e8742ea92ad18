// The weather at the stations of one cell of the world, as it lies on the storage card.
//
//     cell (4)  expiry (8)  stamp (8)  station count (4)  stations by code: code (8)  changes (1)  one icon or four (4
//     each)
#pragma once

#include <array>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Time/Time.h"

struct TWeatherNode {
    int64_t stationCode = 0;
    bool changes = false;                          // whether each quarter of the day has an icon of its own
    std::array<int32_t, 4> icons{-1, -1, -1, -1};  // from midnight on

    // By the local time.
    int32_t GetCurrentIcon() const;
};

struct TWeatherTile {
    uint32_t key = 0;
    z48PTime expiry;
    z48PTime stamp;  // when the server made it, for the server to tell whether there is something new
    z48std::vector<TWeatherNode> nodes;

    bool IsExpired() const;
    // Null for a station that has no weather.
    const TWeatherNode* FindNode(int64_t stationCode) const;

    // After a failed read the tile can't be used.
    bool ReadFromStream(z48PStream& stream);
    bool WriteToStream(z48PStream& stream) const;
};

// Cells are 1.40625 degrees wide and high.
uint32_t WeatherTileKey(const vec2i& point);
z48PEnvelopei WeatherTileRect(uint32_t key);
// In ascending order.
z48std::vector<uint32_t> WeatherTileKeysInRect(const z48PEnvelopei& area);
