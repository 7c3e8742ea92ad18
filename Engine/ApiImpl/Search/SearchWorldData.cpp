/*
 * Collects the cities that the reader of the world map finds, sorted by their distance from a
 * fixed origin, and hands them out as landmarks. The reader reports each city through AddCity of
 * the model, which passes it on to the result list. The listener is told before the search call
 * returns.
 */
#include "Engine/ApiImpl/Search/SearchWorldData.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Assert.h"
#include "SearchSys/inc/Location/LocationData.h"

void CSearchWorldData::AddCity(const TWorldCityItem& city, const z48Api::ICoordinates& origin) {
    const z48ApiImpl::CCoordinatesImpl position = z48ApiImpl::Vec2iToGeoCoordinates(city.position);
    const double distance = origin.Distance(position);
    // The list must stay sorted, as lower_bound relies on it. With distances 5 and 9, a new 9 goes
    // to index 1, before the old one.
    m_CityList.insert(std::ranges::lower_bound(m_CityList, distance, {}, &TCity::distance),
                      {city.text, position, distance});
}

bool CSearchWorldData::FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t) {
    constexpr int32_t kCityIcon = 179;
    if (!Z48_ASSERT_AS(index >= 0 && index < GetCount(), "a_nIdx < ( int32 )m_CityList->GetCount()")) return false;
    const TCity& city = m_CityList[static_cast<size_t>(index)];
    landmark.Clear();
    landmark.SetName(city.name);
    landmark.SetIcon(z48Api::IconImpl(kCityIcon));
    landmark.userMark = TLocationData::kNone;
    landmark.SetQualifiedCoordinates(z48ApiImpl::CQualifiedCoordinatesImpl(city.position));
    return true;
}

// The reader fails also when it finds no name. What it has found until then counts.

void CWorldMapCitySearchModel::AsyncSearchAround(const vec2i& point, ISearchListener* listener,
                                                 const z48Api::IString*) {
    if (m_reader) m_reader->FindCitiesInRadius(point, *this);
    // The end is told even without a reader, or a search that waits for this one would go on
    // waiting until it polls.
    if (listener) listener->OnSearchableFinished(*this);
}

void CWorldMapCitySearchModel::AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) {
    if (m_reader) m_reader->SearchCities(text.Text(), *this);
    if (listener) listener->OnSearchableFinished(*this);
}
