// What a search is asked to find, be it on the device or by the map server.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/LanguageCode.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/inc/Location/LocationData.h"

// The numbers of the types and of all bits are also those of the map server.
struct TSearchInput {
    enum EType : uint32_t { Text = 0, AroundPoint = 1, AlongRoute = 2, Proximity = 3, ReverseMatch = 5, Step = 6 };
    // Of a search for a text: only what lies within maxDistance, the nearest first.
    static constexpr uint8_t kNearestFirst = 1;

    enum EScenario : uint16_t {
        TextForAreas = 0x0001,
        TextForPlaces = 0x0002,
        AddressMode = 0x0004,  // otherwise the search is a guided one
        SubAreas = 0x0010,
        PlacesWithoutText = 0x0020,
        WorldCities = 0x0040,
        HouseNumbers = 0x0080,
        AddressPlaces = 0x0100,
        AddressStreets = 0x0200,
        Crossings = 0x0400,
        CurrentArea = 0x0800,
        Postcodes = 0x1000,
        AllNames = 0x2000,
        AddressAreas = 0x4000,
        AreaPaths = 0x8000,
    };
    static constexpr uint16_t kAddressSteps = AddressPlaces | AddressStreets | AddressAreas;
    enum EResults : uint32_t { Addresses = 1, Pois = 2, OnlyAreas = 32 };  // the last one with no other bit
    enum EOptions : uint8_t { WholeWords = 0x04, PostcodeSectors = 0x20 };

    bool Has(uint32_t anyOfScenario) const { return scenario & anyOfScenario; }
    bool HasArea() const { return area.country != TAdminData::kNoCountry; }
    // All areas below the chosen one that match, with those above them.
    bool WantsAreaTree() const { return scenario == TextForAreas; }
    bool WantsAddresses() const { return resultMask & Addresses; }
    bool WantsPois() const { return resultMask & Pois; }
    bool WantsWholeWords() const { return options & WholeWords; }
    TPoiFilter GetPoiFilter() const { return {.categories = poiCategories ? &*poiCategories : nullptr}; }

    // An EType. Requests tell the order of the results in its bits 4 to 7; the engine moves it to where it belongs.
    uint32_t type = Text;
    uint8_t order = 0;                                 // kNearestFirst, or 0 for the best ones first
    uint16_t scenario = TextForAreas | TextForPlaces;  // EScenario
    z48PWString text{};

    // Around which place, and in which rectangle. Both are given in absolute map units. In its copy the engine makes
    // them map-relative, and keeps the absolute place, from which the distances of results are measured.
    vec2i place = kNoPlace;
    vec2i absolutePlace{};
    vec2i houseOrigin{};  // from which those of house numbers are
    // Along a route.
    int32_t firstRouteLink = -1;      // the link of its path from which on is searched; -1: its start
    int32_t routeMetres = -1;         // for so many metres; -1: to its end
    int32_t maxDistance = INT32_MAX;  // the largest number: the usual one for the type
    recti rect{};                     // none without width or height

    uint32_t resultMask = 255;                 // EResults
    int32_t matchType = 1;                     // what a reverse match looks for, a TMatchType
    TAdminData area = TAdminData::MakeNone();  // the area that an earlier step has chosen
    std::optional<TPoiFilter::TCategories> poiCategories{};
    uint8_t options = 0;  // EOptions
    uint16_t maxResults = 15;
    TLanguageCode uiLanguage{};
    TLanguageCode language{};
    // Ids of maps: which one the server is to search, and which one the device. INT32_MAX: none is chosen.
    int32_t serverMapId = INT32_MAX;
    int32_t deviceMapId = INT32_MAX;
};
