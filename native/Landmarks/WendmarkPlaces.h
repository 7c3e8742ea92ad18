// The saved places of the sibling application on the map, each with its picture.
#pragma once

#include "native/Landmarks/PinStore.h"
#include "native/Landmarks/WendmarkTable.h"

class WendmarkPlaces {
public:
    explicit WendmarkPlaces(JNIEngine& engine);

    const PinStore& GetStore() const { return m_store; }

    // To the store and to the table. A place is added only once.
    WendmarkTable::EOutcome Apply(const TWendmarkChange& change, WendmarkTable& table);

    // The id of its landmark; 0 without a store or icons, -1 when it is refused.
    int32_t addWendmark(const TWendmarkChange& place);
    // It keeps its icon.
    bool setWendmark(int32_t landmarkId, const TWendmarkChange& place);
    bool removeWendmark(int32_t landmarkId);
    bool removeAllWendmark();

private:
    using TOutcome = WendmarkTable::EOutcome;

    bool CanChange();
    bool HasLandmark(int32_t landmarkId);
    TOutcome Add(const TWendmarkChange& place, WendmarkTable& table);
    int32_t FindUnlisted(const TWendmarkChange& place, const WendmarkTable& table) const;

    PinStore m_store;
    bool m_mayBeHalfDone = true;  // the last place that was added, by this process or the one before
    bool m_wasRefused = false;    // something of it
};
