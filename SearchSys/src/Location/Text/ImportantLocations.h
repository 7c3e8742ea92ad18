// The results of a text are ordered by distance, but the few whose names fit it best belong at the top however far they
// are. These are watched for while the results are read, taken out of the list before it is ordered, and put back
// afterwards.
//
// In the phone's edition they are the best town, the best point of interest and the best street. In the others they are
// the three best towns; the best point of interest and the best street are only kept from falling off the list.
#pragma once

#include <optional>

#include "SearchSys/src/Location/SearchResults.h"

class CImportantLocations {
public:
    CImportantLocations(CSearchResults& results, std::span<const TLocationSearchToken> tokens, bool hasOneOfEach);

    // Looks at the last result, which has that many tokens in its name or as its category. Results come in the order of
    // their kinds. Answers whether it has taken a slot.
    bool AddLocation(int32_t hits);
    void TakeSlotItems();
    // The list may be longer than wanted afterwards. Answers whether the best street has been moved to a point of
    // interest that lies in it.
    bool PlaceImportantLocations(int32_t wanted);

    // How many tokens are words of the name and how well, then how near its beginning. Negative for none.
    int32_t ComputeBaseNameScore(const TLocationData& item, int32_t hits) const;

private:
    struct TImportantSlot {
        TLocationData item;
        int32_t score = 0;
        size_t index = 0;  // in the list
    };
    using TSlot = std::optional<TImportantSlot>;

    static bool Beats(const TImportantSlot& entry, const TSlot& slot);
    static bool Holds(const TSlot& slot, const TLocationData& item);
    bool AddOneOfEach(TImportantSlot entry);
    bool AddTown(TImportantSlot entry);
    void MakeRoomForTowns(int32_t wanted);
    bool KeepInSight(int32_t wanted);
    bool MoveStreetToPoi(TLocationData* listed, const TLocationData* poi);

    z48std::vector<TLocationData>& m_items;
    const std::span<const TLocationSearchToken> m_tokens;
    z48std::vector<z48PWString> m_forms;  // of the tokens
    const bool m_hasOneOfEach;
    std::array<TSlot, 3> m_top;
    TSlot m_poi;
    TSlot m_street;
};
