// Keeps the address of the vehicle: the names of its road and of the places where it runs, or of the nearest place when
// there is no road. They are read when the road changes.
#pragma once

#include <optional>

#include "SearchSys/src/Navigation/GpsInfo.h"

class C3DFile;

class CRoadNames {
public:
    // The street is only told when the vehicle is near enough to it. False when the map can't be read.
    bool Update(const TLinkMapMatchInfo& match, bool isMatched, C3DFile& map, CGPSInfo::TRoad& road);
    // Map-relative.
    void UpdateWithoutRoad(const vec2i& place, C3DFile& map, CGPSInfo::TRoad& road);
    // For another map.
    void Reset() {
        m_key.reset();
        m_placeWithoutRoad.reset();
    }

private:
    struct TKey {
        TLinkRef link;
        bool isMatched = false;
        bool operator==(const TKey&) const = default;
    };

    static void ReadStreet(const TLinkMapMatchInfo& match, C3DFile& map, CGPSInfo::TRoad& road);

    std::optional<TKey> m_key;  // of the road that the address is that of
    std::optional<vec2i> m_placeWithoutRoad;
    CBaseWaypoint m_address;
};
