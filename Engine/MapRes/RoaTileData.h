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
    std::span<CLink> GetLinks(size_t roadClass) { return m_links[roadClass]; }

    // Marks the visible links and hands them to the current map's lists.
    bool Culling(CSceneMgr& scene, bool tileInView, ETileRelation relation);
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

    // Where the classes begin in the section, as far as it has been read.
    std::array<size_t, kClasses + 1> m_begins{};
    size_t m_classesRead = 0;
};
