/*
 * Gives the English text for the result of a route calculation or a search. The error's number is
 * the index into one table, and the texts have static storage, so callers may keep the pointer.
 */
#include "SearchSys/inc/Common/AlgErrors.h"

#include <iterator>

const char16_t* GetAlgErrorText(TAlgErrors error) {
    // Shared by errors 1 and 3, as kShorterWalk is by 4 and 6.
    static constexpr const char16_t* kInaccessible =
        u"No route possible: one waypoint may be located on an inaccessible road.";
    static constexpr const char16_t* kShorterWalk = u"Not enough memory: please try a shorter route for pedestrians.";
    // The order must follow the numbers of TAlgErrors; a text put in between would shift all after
    // it. Error 9 has an empty text. The last one contains %d, which is left for the caller to
    // fill in.
    static constexpr const char16_t* kTexts[] = {
        u"No error.",
        kInaccessible,
        u"Not enough memory: please add some intermediate waypoints or define a shorter route.",
        kInaccessible,
        kShorterWalk,
        u"An internal error occured. Route calculation aborted.",
        kShorterWalk,
        u"Not enough memory: please try a shorter route.",
        u"Invalid input for route calculation.",
        u"",
        u"Invalid search string. Please check your search string.",
        u"Search aborted by user.",
        u"Search aborted because of an internal error.",
        u"Not enough memory for the number of locations found. Please enter (a) more specific search string(s).",
        u"Search aborted because of time out.",
        u"Unable to connect to the ZORVA 48 server.",
        u"Search finished with no result because there are no tiles.",
        u"Calculation aborted because there is no connection to server.",
        u"Found locations.",
        u"Too many search results: only cities and postcodes are shown.",
        (u"No locations found. Please check your search string(s). If you have entered a house number, then please try "
         u"without house number."),
        (u"Because more than %d locations were found, the search results will be limited to cities and zip codes only. "
         u"No matching locations were found in this search. Please enter (a) more specific search string(s)."),
    };
    // A negative number becomes a huge index here, so the one comparison covers both ends.
    const auto index = static_cast<size_t>(error);
    return index < std::size(kTexts) ? kTexts[index] : u"";
}
