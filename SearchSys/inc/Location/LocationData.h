// What a search finds, other than administrative areas: a town, a point of interest, a street, a house.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/SString.h"
#include "SearchSys/src/Common/MapRecords.h"

inline constexpr vec2i kNoPlace(INT32_MAX, INT32_MAX);
constexpr bool IsPlaceSet(const vec2i& place) {
    return place.x != INT32_MAX && place.y != INT32_MAX;
}

struct TLocationData {
    static constexpr int32_t kLongestName = 249;
    static constexpr uint8_t kNone = 255;
    static constexpr int32_t kCategories = 88;
    static constexpr uint8_t kAreaCategory = 77;    // of a place that only tells where somebody is
    static constexpr uint8_t kStreetCategory = 82;  // points of it are never listed

    enum ESide : uint32_t { OnLine = 0, Left = 1, Right = 2 };
    // The lower, the further up in the list.
    enum EMark : uint8_t { Best = 0, Important = 1, StreetAtPoi = 2, Ordinary = 3 };

    TLinkRef GetLink() const {
        return {static_cast<uint32_t>(linkOrArea), TTileId::FromWord(static_cast<uint32_t>(tileOrCountry))};
    }
    void SetLink(const TLinkRef& link) {
        linkOrArea = static_cast<int32_t>(link.record);
        tileOrCountry = static_cast<int32_t>(link.tile.GetWord());
    }
    // As much of it as there is room for.
    void SetName(z48PWTextRef whole) { name = whole.View().substr(0, kLongestName); }

    vec2i position = kNoPlace;    // in absolute map units
    uint32_t locationRecord = 0;  // in the location file
    // The link on which it lies: its record and its tile. What a step of a search lists is handed to the next step as
    // an area here: its record, or that of the location, and its country.
    int32_t linkOrArea = -1;
    int32_t tileOrCountry = -1;
    z48PWText<kLongestName + 1> name{};
    int32_t distance = INT32_MAX;        // metres
    uint32_t side = OnLine;              // of the link, an ESide
    uint8_t rank = 0;                    // the higher, the further up in the list
    uint8_t kind = LocationKind::kLink;  // LocationKind
    uint8_t category = kNone;
    uint8_t subCategory = kNone;
    uint8_t percent = kNone;  // along the link
    uint8_t mark = kNone;     // EMark
};
