// How a route calculation or a search has ended, and what a search has to say about its results. The numbers are also
// those of the map server.
#pragma once

#include <cstdint>

enum class TAlgErrors : int32_t {
    None = 0,
    NoRoute = 1,
    LongSearchTooLarge = 2,  // there was no room for more links, with the hierarchy of roads
    SearchTooLarge = 3,      // and without it
    Cancelled = 5,           // a route calculation
    TooFarToWalk = 6,
    NoMemory = 7,
    TileMissing = 15,

    // Errors of a search.
    NoAreaFound = 5,
    InvalidSearch = 10,
    Aborted = 11,
    SearchFailed = 12,
    NoMemoryForSearch = 13,
    TimedOut = 14,
    NoTiles = 16,
    NoConnection = 17,
    // Its hints.
    Found = 18,
    TooManyFound = 19,
    NoneFound = 20,
    NoneOfTooMany = 21,
};

// For the log.
const char16_t* GetAlgErrorText(TAlgErrors error);
