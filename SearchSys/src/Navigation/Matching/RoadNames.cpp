/*
 * Looks up the address for a position and avoids reading the map again while nothing has changed.
 * Update serves a road and remembers its link, whereas UpdateWithoutRoad serves a place and
 * remembers that. Each clears what the other remembers, so a change between the two leads to a new
 * lookup. Both also compare the address with their own copy before they rely on what they
 * remember.
 */
#include "SearchSys/src/Navigation/Matching/RoadNames.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Retry.h"
#include "Platform/Text/Folding.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/HelperFunctions.h"

bool CRoadNames::Update(const TLinkMapMatchInfo& match, bool isMatched, C3DFile& map, CGPSInfo::TRoad& road) {
    const TKey key{match.link, isMatched};
    // Others may have cleared the address.
    if (key == m_key && road.address.LooksLike(m_address)) return true;
    m_key.reset();
    m_placeWithoutRoad.reset();
    road.address = {};
    road.secondName.Clear();
    // ReadStreet reports no failure, so refused reads are noticed by comparing this count
    // afterwards.
    const uint32_t refusals = z48PRetry::CountRefusals();
    if (match.adminPosition != TTileSection::kNone &&
        !map.GetWaypointAdminAreaName(match.adminPosition, match.gridTile, road.address)) {
        // m_key is still empty, so the next call tries again.
        return false;
    }
    if (isMatched && match.namePosition != TTileSection::kNone) ReadStreet(match, map, road);
    m_address = road.address;
    // What can't be read just now is read with the next position.
    if (z48PRetry::CountRefusals() == refusals) m_key = key;
    return true;
}

void CRoadNames::ReadStreet(const TLinkMapMatchInfo& match, C3DFile& map, CGPSInfo::TRoad& road) {
    constexpr int32_t kLINK_NAME_MAX_LEN = 1024;
    const TNameVariant name = map.GetReader()->ReadStringWithVoice(match.namePosition, match.gridTile);
    z48PWString street(name.text);
    // A voice name that is too long is left out, not cut, and secondName stays empty as Update
    // left it.
    if (name.voice.View().size() < kLINK_NAME_MAX_LEN) road.secondName = name.voice;
    if (!Z48_ASSERT_AS(street.GetLength() < kLINK_NAME_MAX_LEN, "wcslen(pwszName) < kLINK_NAME_MAX_LEN")) {
        street.SetLength(kLINK_NAME_MAX_LEN - 1);
    }
    StrOps::StripMarkers(street);
    const CHelperFunctions::TNamedLink source{map, match.link, match.roadClass, match.traits};
    CHelperFunctions::_ProcessLinkName(street, &source);
    road.address.SetText(CBaseWaypoint::Street, street);
}

void CRoadNames::UpdateWithoutRoad(const vec2i& place, C3DFile& map, CGPSInfo::TRoad& road) {
    constexpr int32_t kSamePlace = 100;  // metres
    const bool isKnown = m_placeWithoutRoad && road.address.LooksLike(m_address) &&
                         map.GetDistances().GetApproxDistM(place, *m_placeWithoutRoad) < kSamePlace;
    if (isKnown) return;
    m_key.reset();
    road.address = {};
    const std::atomic<bool> isCancelled = false;
    TAdminData area;
    const bool isFound = map.FindNearestAdmin(map.ToAbsolute(place), area, isCancelled, false);
    if (isFound && area.country != TAdminData::kNoCountry && area.level < std::size(CBaseWaypoint::kAreas)) {
        road.address.SetText(CBaseWaypoint::kAreas[area.level], area.name);
    }
    // Kept even when nothing was found, so an empty answer is not sought again within 100 metres.
    m_address = road.address;
    m_placeWithoutRoad = place;
}
