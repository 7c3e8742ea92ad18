// The roads of one tile, by class.
//
// Only the classes that are shown are decoded; the others follow from the same bytes when they come to be shown. Loaded
// on the thread that loads the tile, everything else on the engine thread.
#pragma once

#include <array>
#include <bitset>

#include "Engine/MapRes/Link.h"
#include "Engine/MapRes/PointStore.h"
#include "Engine/MapRes/TilePayload.h"

class CRoaTileData;

// The roads to be drawn in a frame, by class.
struct TVisibleLinks {
    struct TEntry {
        CLink* link;
        CRoaTileData* tile;
    };
    using TList = z48std::vector<TEntry>;

    std::array<TList, 11> all;
    std::array<TList, 11> tunnels;  // which are among all of them, too
};

class CRoaTileData : public z48PHeapObject {
public:
    static constexpr size_t kClasses = 11;
    using TClasses = std::bitset<kClasses>;

    // Adds the links of the wanted classes that are not there yet. False when the section is no such one, or ends
    // within a record: what was read until then stays.
    bool LoadDetailedLevelStreets(CMapDB& map, const TTileContext& tile, z48PByteCursor section, TClasses wanted);
    bool LoadUpperLevelsStreets(CMapDB& map, const TTileContext& tile, z48PByteCursor section, TClasses wanted);
    // Nothing more will be loaded.
    void SetAllLoaded() { m_loaded.set(); }
    TClasses GetLoadedClasses() const { return m_loaded; }

    TTileId GetTileId() const { return m_tile; }
    TTileId GetStringTile() const { return m_stringTile; }
    // Of something whose place among the names of the tile is known.
    uint32_t GetStringPosition(uint32_t place) const { return m_stringBase + place; }
    std::span<CLink> GetLinks(size_t roadClass) { return m_links[roadClass]; }

    // Marks the visible links and adds them to the lists.
    void Culling(const IMapView& view, bool tileInView, ETileRelation relation, TVisibleLinks& visible);
    // Gives back what links have built for their labels.
    void ReleaseRoadClassObjects();

private:
    template <class Reader>
    bool Load(Reader& reader, z48PByteCursor from, TClasses wanted);

    std::array<z48std::vector<CLink>, kClasses> m_links;
    CPointStore m_points;
    TClasses m_loaded;
    TTileId m_tile;
    TTileId m_stringTile;
    uint32_t m_stringBase = CLink::kNone;

    // Where the classes begin in the section, as far as it has been read.
    std::array<size_t, kClasses + 1> m_begins{};
    size_t m_classesRead = 0;
};
