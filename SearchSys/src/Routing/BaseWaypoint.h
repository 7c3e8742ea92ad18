// A place on the way: its position, name and address, as trips keep them and as the map and its users name them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

class CBaseWaypoint {
public:
    static constexpr int32_t kUnset = INT32_MAX;

    // The numbers are those of trip files and of the map server.
    enum EText : uint32_t {
        Name = 0,
        Street = 1,
        City = 2,
        PostalCode = 3,
        LandmarkId = 4,  // in decimal
        Description = 7,
        District = 8,
        MapCountry = 9,  // as the world map names it
        FreeText = 10,
        Settlement = 13,
        County = 14,
        State = 15,
        HouseNumber = 16,
        Country = 17,
    };
    static constexpr uint32_t kTextCount = 18;
    static constexpr EText kAreas[] = {Country, State, County, City, Settlement};  // the largest first

    enum EFlags : uint32_t {
        NamedByMap = 1,      // a match with the road network may name it
        RenumbersRoute = 2,  // its insertion numbers all waypoints of the list anew
    };

    vec2i position{kUnset, kUnset};  // absolute map units
    int32_t iconId = kUnset;
    int32_t hashNumber = -1;  // that its landmark has in a list
    uint32_t flags = 0;

    // Other indices read as an empty text and are not stored.
    const z48PWString& GetText(uint32_t index) const {
        static const z48PWString none;
        return index < kTextCount ? m_texts[index] : none;
    }
    void SetText(uint32_t index, z48PWTextRef text) {
        if (index < kTextCount) m_texts[index].Assign(text);
    }

    // Whether someone who reads both would take them for one waypoint.
    bool LooksLike(const CBaseWaypoint& other) const {
        return position == other.position && iconId == other.iconId && std::ranges::equal(m_texts, other.m_texts);
    }

private:
    std::array<z48PWString, kTextCount> m_texts;
};
