// The applications that run the engine, and all that it does differently for one of them. Who asks for a difference
// asks for the member that names it, as in GetEdition().namesWaypoints.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Core/Platform.h"

namespace z48Platform {

enum class EEdition : uint16_t {
    Unknown = 0,
    Own = 16,       // the maker's applications
    Licensed = 32,  // those of others, who show where the map comes from
    Kvo = 48,       // the phone's
    Any = 255,
};

struct TEdition {
    EEdition id = EEdition::Unknown;
    std::span<const uint16_t> variants{};  // of its applications that the engine knows
    bool hasAnyVariant = false;

    // --- To the host and the servers

    const char* resolverName = "generic";  // for who tells where the map server is
    const char* storeName = "GENERIC";
    const char16_t* shortDeviceIdPrefix = u"";  // for an id of the least length
    int32_t progressStep = 1;  // percent that a search or a calculation has to gain before the host hears of it

    // --- The world and the map

    float globeAltitude = 6000000;
    bool isTiltedByZoom = true;         // the 3-D view, the more the nearer it is
    bool tiltsAroundCursor = false;     // on the way between 2-D and 3-D, rather than around the centre
    bool showsMapFromAfar = false;      // otherwise once it fills the screen and its top tiles are there
    bool clipsPicturesToLands = false;  // of the world; the sea keeps the colour of its layer
    bool marksMissingTiles = true;      // while a map server is there to send them
    bool outlinesBuildings = false;     // for a host that trusts the graphics library
    bool hasStickyWatermark = false;    // otherwise it fades
    std::optional<uint32_t> variantWithStickyWatermark{};
    bool drawsFramesForWatermark = true;  // while it fades; otherwise it fades in those that are drawn anyway

    // --- On the screen

    bool hasCompassRose = false;              // below the needle
    std::optional<float> fineCompassScale{};  // on a screen of many dots per inch; otherwise that of all symbols
    bool beginsWithCursor = true;
    std::optional<double> placeMarkInches{};  // of a place that was picked; otherwise as large as a symbol
    bool liftsPlaceMark = false;              // to above the place

    // --- The vehicle

    std::optional<int32_t> vehiclePixels{};  // otherwise a share of the screen
    bool vehicleTellsMotion = false;         // by being an arrow or a dot; otherwise it tells how sure its position is
    int32_t accuracyIcon = 94;
    bool showsHeadingError = true;
    bool vehicleCanBePicked = false;  // and grows under the cursor

    // --- Labels

    bool putsLandmarksFirst = false;
    int32_t symbolMargin = 30;                  // to the edge of a moving view, for one that appears
    std::optional<int32_t> waypointFlagSize{};  // in pixels; otherwise it grows with the font
    bool namesWaypoints = true;
    bool showsUnknownWeather = true;  // weather stations of which nothing has been heard
    bool hasCameraBalloons = false;   // on the way: the nearest two, with the distance
    bool bendsAllNames = false;       // otherwise no Chinese and Japanese ones
    bool stacksStreetNames = true;    // in several lines, where they are too long for one
    bool hasNameStems = true;         // from a standing name down to its street
    bool blendsWaterNames = false;    // into the water, rather than to set them off from a river by the land's colour

    // --- Routes

    bool showsRouteAsGuided = false;  // on the plain map, too; otherwise it has a pattern and a translucent arrow there
    bool showsPassedRoute = false;    // in a simulation
    bool keepsDescribedTurn = false;  // marked, when the map is moved
    bool hasWaypointTurnIcon = false;     // in place of the manoeuvre's
    bool onlyMotorwaysHaveExits = false;  // unless a signpost tells its number
    bool countsSideRoads = true;          // that could be taken for a turn; otherwise only for one that is an exit
    bool smoothsWalks = true;             // otherwise the phone does so itself

    // --- Search

    bool needsOwnWord = false;              // in the name or the category of a point of interest; its areas don't do
    bool keepsRoomForImportantPois = true;  // in a list of the nearest
    bool listsBestOfEachKindFirst = false;  // a town, a point of interest and a street
    bool listsNamedPoisFirst = false;       // before those of a category with that name
};

// --- The table. What a row doesn't name is as TEdition begins.

inline constexpr uint16_t kUsualVariants[] = {16, 32, 48, 64, 80, 96}, kLicensedVariants[] = {16, 32};
inline constexpr uint16_t kOwnVariants[] = {16, 32, 48, 64, 80, 96, 240, 241};

inline constexpr TEdition kEditions[] = {
    {
        .id = EEdition::Own,
        .variants = kOwnVariants,
        .resolverName = "own",
        .storeName = "ZORVA48",
        .marksMissingTiles = false,
        .variantWithStickyWatermark = 64,
        .drawsFramesForWatermark = false,
        .showsUnknownWeather = false,
        .hasCameraBalloons = true,
        .showsPassedRoute = true,
        .hasWaypointTurnIcon = true,
    },
    {
        .id = EEdition::Licensed,
        .variants = kLicensedVariants,
        .resolverName = "licensed",
        .storeName = "LICENSED",
        .progressStep = 5,
        .hasStickyWatermark = true,
    },
    {
        .id = EEdition::Kvo,
        .variants = kUsualVariants,
        .resolverName = "kvo",
        .storeName = "KVO",
        .shortDeviceIdPrefix = u"KVOT",
        .globeAltitude = 9000000,
        .isTiltedByZoom = false,
        .tiltsAroundCursor = true,
        .showsMapFromAfar = true,
        .clipsPicturesToLands = true,
        .outlinesBuildings = true,
        .hasCompassRose = true,
        .fineCompassScale = 1.25f,
        .beginsWithCursor = false,
        .placeMarkInches = 0.24,
        .liftsPlaceMark = true,
        .vehiclePixels = 100,
        .vehicleTellsMotion = true,
        .accuracyIcon = 101,
        .showsHeadingError = false,
        .vehicleCanBePicked = true,
        .putsLandmarksFirst = true,
        .symbolMargin = 10,
        .waypointFlagSize = 48,
        .namesWaypoints = false,
        .bendsAllNames = true,
        .stacksStreetNames = false,
        .hasNameStems = false,
        .blendsWaterNames = true,
        .showsRouteAsGuided = true,
        .showsPassedRoute = true,
        .keepsDescribedTurn = true,
        .onlyMotorwaysHaveExits = true,
        .countsSideRoads = false,
        .smoothsWalks = false,
        .needsOwnWord = true,
        .keepsRoomForImportantPois = false,
        .listsBestOfEachKindFirst = true,
        .listsNamedPoisFirst = true,
    },
    {.id = EEdition::Any, .hasAnyVariant = true},
};
inline constexpr TEdition kUnknownEdition{};

// --- Which one it is

// The two halves of the application's variant word.
constexpr EEdition EditionOf(uint32_t appVariant) {
    return static_cast<EEdition>(appVariant & 0xFFFF);
}
constexpr uint32_t VariantOf(uint32_t appVariant) {
    return appVariant >> 16;
}

constexpr const TEdition& FindEdition(uint32_t appVariant) {
    const auto* const row = std::ranges::find(kEditions, EditionOf(appVariant), &TEdition::id);
    return row == std::end(kEditions) ? kUnknownEdition : *row;
}

inline const TEdition& GetEdition() {
    return FindEdition(GetAppVariant());
}
inline uint32_t GetEditionVariant() {
    return VariantOf(GetAppVariant());
}

}  // namespace z48Platform
