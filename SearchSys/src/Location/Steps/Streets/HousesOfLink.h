// The houses along one link: which has a number, which stands at a place, and where that is.
#pragma once

#include <optional>

#include "SearchSys/inc/Location/LocationData.h"
#include "SearchSys/src/Common/3DFile.h"

struct THouse {
    TLocationData::ESide side = TLocationData::Left;
    int32_t number = 0;
    uint32_t deviation = 0;  // from the one that was asked for
};

class CHousesOfLink {
public:
    // No side of a link of a sound map has more.
    static constexpr int32_t kMostHouses = 10000;

    CHousesOfLink(const C3DFile& map, const TLinkAllData& link, const TLocAddressRecord& address)
        : m_map(map), m_link(link), m_address(address) {}

    // On a side with plain numbers that one or the next to it, for digits alone. On any other it must be written as the
    // map writes it, in whichever case.
    std::optional<THouse> MatchHouseNumberOnLink(const z48PWStringBase& typed) const;
    // Places are absolute; the foot is the nearest on the link, and lies on that segment.
    std::optional<THouse> GetHouseNumberAtPoint(const vec2i& place, const vec2i& foot, uint32_t segment) const;
    // By side, from the lowest number on.
    z48std::vector<THouse> ListHouseNumbersOfLink() const;

    // As the map writes it.
    z48PWText<11> GetText(const THouse& house) const;
    // Its place beside the link, its side, and how far along it stands.
    void Place(const THouse& house, TLocationData& item) const;
    int32_t HouseNumberSortKey(const THouse& house) const;

private:
    const TLocAddressSide& GetSide(TLocationData::ESide side) const {
        return side == TLocationData::Left ? m_address.left : m_address.right;
    }
    std::optional<THouse> MatchSide(TLocationData::ESide side, const z48PWStringBase& typed) const;
    int32_t GetPercentAt(const vec2i& foot, uint32_t segment) const;

    const C3DFile& m_map;
    const TLinkAllData& m_link;
    const TLocAddressRecord& m_address;
};

// What follows the number in an address that is written in Han script; empty elsewhere. The country is a row of the
// world map's table.
std::u16string_view GetHouseUnit(uint8_t country, std::u16string_view street);
