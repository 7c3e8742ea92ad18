// What Java asks of a search, as its bundle says it. Nothing here has been checked.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "native/Jni/TString.h"

// Degrees
struct TSearchPosition {
    double latitude = 0;
    double longitude = 0;

    bool IsValid() const { return latitude > -90 && latitude < 90 && longitude > -180 && longitude < 180; }
    bool operator==(const TSearchPosition&) const = default;
};

// A category as it crosses to and from Java: a byte for the source, a byte for the group within that source and, for
// a point of interest, its type above them.
struct TCategoryCode {
    enum ESource : uint8_t { Recent = 1, Wendmark = 2, Poi = 3, Address = 4, TripWaypoint = 6 };
    static constexpr int32_t kAllGroups = 0xFF;

    static constexpr uint8_t GetSource(int32_t code) { return code & 0xFF; }
    static constexpr int32_t GetGroup(int32_t code) { return code >> 8 & 0xFF; }
    static constexpr int32_t Make(uint8_t source, int32_t group, int32_t type = 0) {
        return type << 16 | (group & 0xFF) << 8 | source;
    }
};

// Each kind of search reads what it needs.
struct TSearchRequest {
    static constexpr int32_t kNoArea = -1;
    // The levels of an address; those below are the levels of areas.
    static constexpr int32_t AS_RESULT_TYPE_CITY = 3, AS_RESULT_TYPE_STREET = 4, AS_RESULT_TYPE_ZIPCODE = 5;
    enum EGrouping : int32_t { POI_NO_GROUPING = 0, POI_CATEGORY_GROUPING = 1, POI_ADMINAREA_GROUPING = 2 };
    enum EReturnType : int32_t { LS_RETURN_TYPE_NORMAL = 0, LS_RETURN_TYPE_SUBADMIN = 1 };

    z48Api::TString keyword;  // or the house number
    TSearchPosition position;
    std::vector<int32_t> categories;
    int32_t maxCount = 0;
    bool isOnBoardOnly = true;
    int32_t adminID = kNoArea;  // in the pool of areas
    int32_t groupingType = POI_NO_GROUPING;
    int32_t returnType = LS_RETURN_TYPE_NORMAL;
    int32_t street = 0;  // among the places found last
    int32_t matchType = 0;
    int32_t returnLevel = 0;

    bool HasSource(TCategoryCode::ESource source) const {
        return std::ranges::any_of(categories, [=](int32_t code) { return TCategoryCode::GetSource(code) == source; });
    }
    bool BeginsWithSource(TCategoryCode::ESource source) const {
        return !categories.empty() && TCategoryCode::GetSource(categories.front()) == source;
    }
    bool operator==(const TSearchRequest&) const = default;
};
