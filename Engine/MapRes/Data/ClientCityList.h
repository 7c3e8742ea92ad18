// The cities of an online map, as far as its tiles have been here.
//
// The map server sends tiles, never a list of all cities. This list gathers the cities that tiles name, each with the
// tiles in which it was seen, so that a search finds them without a network. It lasts in a file: the home copy lies on
// the storage card, and while the list is open a copy on the phone's own storage is worked on.
//
// Whoever calls holds the scene's lock.
#pragma once

#include <array>
#include <cstdint>

#include "Engine/QTMap/Data/TileHeader.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_database.h"
#include "Platform/Db/db_table.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"

class CMapDB;

class CClientCityList : public z48PHeapObject {
public:
    static constexpr uint32_t kAnyCountry = UINT32_MAX;

    explicit CClientCityList(CMapDB& map) : m_map(map) {}
    ~CClientCityList();

    bool Open(uint32_t mapId, bool bUseWorkingCopy);
    // It opens again by itself when it is used.
    void Close() { m_database.Close(); }
    // The home copy is up to date afterwards.
    void CloseAndSync();

    // Adds the cities that a tile names.
    bool ParseTileAdministrativeData(const TTileHeader& tile);

    // Finds the cities whose names begin with the text, in the language of the user or the one of the place. The
    // results of before stay when the search cannot begin.
    bool SetFilter(z48PWTextRef filter, uint32_t country = kAnyCountry);
    int32_t GetCount() const { return static_cast<int32_t>(m_results.size()); }
    // "Bern[CH]". Null for an index without a result, here and below.
    const char16_t* GetName(int32_t index) const;
    // The tiles in which the city lies.
    const recti* GetEnvelope(int32_t index) const;

    size_t GetMemoryUsage() const;

private:
    // The first units of a name in the form in which it is searched.
    using TKey = std::array<char16_t, 8>;
    struct TCity;
    struct TResult {
        z48PWString text;
        uint32_t nameOffset;
        uint32_t m_nLangId;
        recti envelope;
    };
    enum class EError : uint8_t { ReadTile, ReadName, ReadCity, UpdateCity, InsertCity };

    bool Reopen();
    bool OpenFile(bool bUseWorkingCopy);
    bool HasSpace();
    bool AddCity(TCity& city, bool& changed, EError& error);
    bool AddCities(const TTileHeader& tile, bool& changed, EError& error);
    // Begins a damaged list anew, unless the failure may pass.
    void ReportError(const TTileHeader& tile, EError error, bool mayPass);
    uint32_t GetCurrentLanguage() const;
    recti GetMapRect(const recti& tiles) const;
    void RemoveSecondNames();

    CMapDB& m_map;
    uint32_t m_mapId = 0;
    uint32_t m_badName = 0;  // the last one that could not be read
    z48PWString m_homePath;
    z48PWString m_openPath;
    z48PDbDatabase m_database;
    z48PDbTable<TKey, 17> m_cities;
    z48std::vector<TResult> m_results;
};
