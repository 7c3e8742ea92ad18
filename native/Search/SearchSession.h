// What outlasts a single search: the engine's services, the areas and places that Java may refer to, the connection.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/Search.h"
#include "native/Search/AdminCacheManager.h"
#include "native/Search/CurrentAdminAreas.h"
#include "native/Search/PoiCategories.h"

class JNIEngine;
class SearchCommand;

// With the numbers that Java hears.
enum EMapCoverage : int32_t { MAP_OFF_LINE = 0, MAP_TILES_ONLY = 1, MAP_ON_LINE = 2, MAP_UNKNOWN = 3 };

class SearchSession {
public:
    explicit SearchSession(JNIEngine& engine) : m_engine(engine), m_categories(engine) {}
    // Stops what the engine still searches.
    ~SearchSession();
    SearchSession(const SearchSession&) = delete;

    JNIEngine& GetEngine() const { return m_engine; }
    z48Api::ISearchService& GetSearchApi();
    z48Api::IStepSearch& GetStepSearchApi() const;

    AdminCacheManager& GetPool() { return m_pool; }
    CurrentAdminAreas& GetCurrentAreas() { return m_currentAreas; }
    const PoiCategories& GetCategories() const { return m_categories; }

    // That of the last command that had one.
    TSearchPosition GetPosition() const { return m_position; }
    void SetPosition(TSearchPosition position) { m_position = position; }

    // The places found last, among which Java chooses the street of a house number. Null when there were none.
    const z48Api::ILandmarkList* GetPOILocResultList() const { return m_places.Get(); }
    // Keeps a copy.
    void setPOILocResultList(const z48Api::ILandmarkList* places);

    // MAP_UNKNOWN also for a position that is none.
    int32_t getMapCoverge(TSearchPosition position) const;
    // What a lookup of areas there depends on.
    TAdminLookup GetAdminLookup(TSearchPosition position) const;
    // By the world map.
    bool IsInCountry(TSearchPosition position, const z48Api::IString& countryCode) const;
    // Answers whether the server can be asked by now.
    bool OpenConnection();
    // Without it the server can never be asked.
    bool IsConnectionAllowed() const;
    void CloseConnection();

    // The engine writes into a command and calls it until its search has ended, even a cancelled one.
    void Hold(std::shared_ptr<SearchCommand> command) { m_atWork.push_back(std::move(command)); }
    void LetGo(const std::shared_ptr<SearchCommand>& command) { std::erase(m_atWork, command); }

private:
    JNIEngine& m_engine;
    z48Api::CApiPtr<z48Api::ISearchService> m_searchApi;  // from its first use
    AdminCacheManager m_pool;
    CurrentAdminAreas m_currentAreas;
    PoiCategories m_categories;
    TSearchPosition m_position;
    z48Api::CApiPtr<z48Api::ILandmarkList> m_places;
    bool m_isOpenConnection = false;
    std::vector<std::shared_ptr<SearchCommand>> m_atWork;
};
