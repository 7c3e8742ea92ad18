// Where the landmarks of a store lie.
#pragma once

#include <optional>

#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_gtable.h"
#include "Platform/Geometry/MapUnits.h"

struct TLandmarkSpot {
    int32_t id;
    vec2i place;
};

class CLandmarksSpatialIndex final : public z48PDbGridTable<TLandmarkSpot> {
public:
    static constexpr char16_t kName[] = u"LmkSpaceIdx.tbl";

    bool Create(z48PDbDatabase& database) {
        constexpr uint32_t kLevels = 3;
        return z48PDbGridTable::Create(database, kName, kWorldBox, kLevels);
    }
    bool Open(z48PDbDatabase& database) { return z48PDbGridTable::Open(database, kName); }

    // False for a place that is not on the earth.
    bool Insert(const TLandmarkSpot& spot) { return z48PDbGridTable::Insert(spot, {spot.place, spot.place}); }
    bool Remove(const TLandmarkSpot& spot) { return Delete(spot, {spot.place, spot.place}); }
    // Of a landmark whose place is not known any more. True also when it has no entry.
    bool RemoveAnywhere(int32_t id) {
        std::optional<TLandmarkSpot> found;
        const bool isRead = Query(kWorldBox, [&](const TLandmarkSpot& spot) {
            if (spot.id == id) found = spot;
            return true;
        });
        return isRead && (!found || Remove(*found));
    }

    // Adds the ids of the landmarks in the area. What lies on its eastern or northern edge is outside.
    bool FindInEnvelope(const recti& area, z48std::vector<int32_t>& ids) {
        return Query(area, [&](const TLandmarkSpot& spot) {
            const vec2i& place = spot.place;
            const bool isInside =
                area.minX <= place.x && place.x < area.maxX && area.minY <= place.y && place.y < area.maxY;
            if (isInside) ids.push_back(spot.id);
            return true;
        });
    }
};
