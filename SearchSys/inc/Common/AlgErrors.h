// How a route calculation or a search has ended, and what a search has to say about its results. The numbers are also
// those of the map server.
#pragma once

#include <cstdint>

enum class TAlgErrors : int32_t {
    None = 0,
    TileMissing = 15,
    NoConnection = 17,

    // Of a route calculation.
    NoRoute = 1,
    LongRouteTooLarge = 2,   // there was no room for more links, with the hierarchy of roads
    ShortRouteTooLarge = 3,  // and without it
    WalkTooLarge = 4,        // only the map server tells it, as 9
    RouteCancelled = 5,
    TooFarToWalk = 6,
    NoMemoryForRoute = 7,
    InvalidRoute = 8,  // without waypoints
    NothingToDo = 9,

    // Of a search.
    NoAreaFound = 5,
    InvalidSearch = 10,
    SearchCancelled = 11,
    SearchFailed = 12,
    NoMemoryForSearch = 13,
    TimedOut = 14,
    NoTiles = 16,

    // What a search has to say about its results.
    Found = 18,
    TooManyFound = 19,
    NoneFound = 20,
    NoneOfTooMany = 21,
};

// For the log.
const char16_t* GetAlgErrorText(TAlgErrors error);
