// The sample town with weather stations, and a weather service that knows how the weather is there.
#pragma once

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/MapLayers.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/MapRes/WeatherExtension.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "sample/Bytes.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestWebServices.h"

// Puts a map on a phone whose card holds the sample region with four weather stations added. One
// table feeds both the map points and the service's reply, so the station numbers in the two
// agree. Download needs an answer set on web.server beforehand: it allows connections and pans
// until the weather of the first station is known. The map runs on the phone inside web, so web is
// declared first, is built first and is destroyed last.
class TestWeatherMap {
public:
    // Numbers of the service's icons: sun, clouds, rain and snow.
    struct TStation {
        uint8_t number;
        vec2d place;  // metres from the market place
        int32_t icon;
    };
    static constexpr TStation kStations[] = {
        {3, {-230, 150}, 0}, {7, {230, 160}, 1}, {12, {-200, -120}, 5}, {20, {260, -140}, 7}};

    // The callback runs before the phone starts, so the engine finds the region with the stations
    // on the card from the beginning.
    explicit TestWeatherMap(int32_t width = 960, int32_t height = 640)
        : web([](TestPhone& phone) { InstallRegion(phone / "", MakeRegion()); }), map(web.phone, width, height) {
        constexpr int32_t kStationStore = 0xC000000, kLayer = 5;
        constexpr auto kPois = z48Api::ILayerManager::ePois;
        map.GetPreferences().GetCategoryFilter().AddStore(kStationStore);
        z48Api::ILayerManager& layers = map.GetPreferences().GetLayerManager();
        // The level is the same at rest, while moving and while zooming, as Download keeps the map
        // panning while it waits.
        for (const auto set : {&z48Api::ILayerManager::SetStillViewLevel, &z48Api::ILayerManager::SetMovingLevel,
                               &z48Api::ILayerManager::SetZoomingLevel}) {
            (layers.*set)(kPois, kLayer, 103);
        }
    }

    void ShowAll() { map.ShowTown(87); }
    // Lets the map ask for what it lacks. False when nothing came.
    bool Download() {
        map->StartPanning(false);
        web.phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
        CNodData station;
        station.category = CNodData::WeatherStation;
        station.position = GetTownPlace(kStations[0].place);
        station.stationCode = kStations[0].number;
        // Each check pans a little further before it looks. Only the first station is looked up,
        // by its place and number; the others are not checked.
        const bool hasCome = web.Wait([&] {
            map->Pan(1, 0);
            return z48GetCurrentMap()->GetWeather()->GetWeatherNode(station) != nullptr;
        });
        map->StopPanning();
        map.Settle();
        return hasCome;
    }
    static z48ApiImpl::CCoordinatesImpl GetPlace(const TStation& station) {
        const vec2i point = GetTownPlace(station.place);
        // Map units are hundred-thousandths of a degree: a y of 5250000 becomes 52.5.
        return {point.y / 100000.0, point.x / 100000.0};
    }
    static uint32_t GetCell() { return WeatherTileKey(GetTownPlace({})); }

    static SampleRegion MakeRegion() {
        SampleRegion region = GetSampleRegion();
        for (const TStation& station : kStations) {
            // The station's number travels in the category; MakeReply sends the same number with
            // the icon.
            region.points.push_back({.type = SamplePoint::WeatherStation,
                                     .category = station.number,
                                     .name = {u"Wetter"},
                                     .position = GetTownPlace(station.place),
                                     .district = 0});
        }
        return region;
    }

    // The answer to a request for the town's cell, which counts for so long.
    static std::string MakeReply(uint64_t milliseconds = 3'600'000) {
        ByteWriter tile;
        tile.Write<uint32_t>(GetCell()).Write<uint64_t>(milliseconds).Write<uint64_t>(77);
        tile.Write<uint32_t>(std::size(kStations));
        for (const TStation& station : kStations) {
            tile.Write<uint64_t>(station.number).Write<uint8_t>(0).Write<int32_t>(station.icon);
        }
        // The tile is written first because the header in front of it states its length.
        ByteWriter reply;
        reply.Write<uint16_t>(1).Write<uint32_t>(1).Write<uint32_t>(static_cast<uint32_t>(tile.bytes.size()));
        return reply.bytes + tile.bytes;
    }

    TestWebServices web;
    TestMap map;
};
