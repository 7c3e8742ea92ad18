// The tiles of a rectangle and their points, the nearest to the search's reference point first. They are looked for in
// squares that grow as far as they are asked for, so that a search costs what lies near, however large the map is.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

class CNearestTiles {
public:
    // Beyond it, in map units, only what is important is searched for.
    static constexpr int32_t kNear = 20000;
    // No tile of a sound map has as many points or links.
    static constexpr size_t kMostRecords = 40000;

    struct TTile {
        TTileId id;
        int32_t distance = 0;  // metres; nothing in it is nearer
        bool isNear = false;
    };

    // The rectangle is map-relative. The log knows the search by its name.
    CNearestTiles(CSearchContext& context, const recti& rect, const char* search);

    // Null behind the last one, and when the map can't be searched.
    const TTile* Peek();
    void Pop();
    bool HasFailed() const { return m_hasFailed; }

    // In metres, to a map-relative place.
    int32_t GetDistance(const vec2i& place) const;
    // Which part of that much belongs to the tiles that have been taken.
    int32_t GetProgress(int32_t all) const;
    const char* GetSearchName() const { return m_search; }

private:
    void Grow();

    CSearchContext& m_context;
    const char* const m_search;
    const recti m_rect;
    const vec2i m_centre;
    int32_t m_tileSize;
    int64_t m_reach = 0;
    int32_t m_covered = -1;  // metres: all tiles that are nearer have been seen
    z48std::unordered_set<TTileId> m_seen;
    z48std::vector<TTile> m_waiting;  // the nearest last
    bool m_hasFailed = false;
};

class CNearestPois {
public:
    struct TPoi {
        TPoiStruct record;
        int32_t distance = 0;  // metres
        TTileId gridTile;
        bool isNear = false;  // its tile
    };

    // Of far tiles it takes the simple points of interest only when told to.
    CNearestPois(CSearchContext& context, CNearestTiles& tiles, const TPoiFilter& filter, bool takesAllFarOnes)
        : m_context(context), m_tiles(tiles), m_filter(filter), m_takesAllFarOnes(takesAllFarOnes) {}

    // False behind the last one, and when the search has failed or been cancelled.
    bool Next();
    const TPoi& Get() const { return m_current; }
    bool HasFailed() const { return m_hasFailed || m_tiles.HasFailed(); }
    // From now on.
    void LeaveOutSimplePois() { m_filter.lastType = LocationKind::kImportantPoi; }

private:
    bool ReadTile(const CNearestTiles::TTile& tile);

    CSearchContext& m_context;
    CNearestTiles& m_tiles;
    TPoiFilter m_filter;
    const bool m_takesAllFarOnes;
    z48std::vector<TPoiStruct> m_records;
    z48std::vector<TPoi> m_waiting;  // a heap, the nearest on top
    TPoi m_current;
    bool m_hasFailed = false;
};

// All of a result that the record of a point tells.
TLocationData MakeTileResult(const C3DFile& map, const TNodeAllData& record);
