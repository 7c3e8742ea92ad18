// Searches the cities of the world map. A search is over when its call returns. Engine thread only.
#pragma once

#include "Engine/ApiImpl/Search/Searchable.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/WorldMap/Data/WorldCitySearch.h"

class CZ48WwmReader;

// The cities that were found, the nearest first. Of equally near ones the last that came is first.
class CSearchWorldData final : public ISearchResultSource {
public:
    void AddCity(const TWorldCityItem& city, const z48Api::ICoordinates& origin);
    void ReleaseCityList() { m_CityList.clear(); }

    int32_t GetCount() const override { return static_cast<int32_t>(m_CityList.size()); }
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) override;

private:
    struct TCity {
        z48PWString name;
        z48ApiImpl::CCoordinatesImpl position;
        double distance;
    };

    z48std::vector<TCity> m_CityList;
};

class CWorldMapCitySearchModel final : public ISearchable, public z48PHeapObject, private IWorldCitySearch {
public:
    // The reader is null while the world map is not loaded. Cities are ordered by their distance from the origin.
    CWorldMapCitySearchModel(CZ48WwmReader* reader, const z48Api::ICoordinates& origin, int32_t mapId)
        : m_reader(reader), m_origin(origin), m_settings{.mapId = mapId} {}

    int32_t GetSearchableType() const override { return kWorldCities; }
    CSearchWorldData& GetResultSource() override { return m_results; }
    // Of the search around a point, which takes it for map units.
    void SetMaxDistance(int32_t radius) override { m_settings.radius = radius; }
    void AsyncSearchAround(const vec2i& point, ISearchListener* listener, const z48Api::IString*) override;
    void AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) override;

private:
    TSettings GetSettings() const override { return m_settings; }
    void ReleaseCityList() override { m_results.ReleaseCityList(); }
    void AddCity(const TWorldCityItem& city) override { m_results.AddCity(city, m_origin); }

    CZ48WwmReader* const m_reader;
    const z48ApiImpl::CCoordinatesImpl m_origin;
    TSettings m_settings;
    CSearchWorldData m_results;
};
