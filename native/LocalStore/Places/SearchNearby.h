// Finds the saved places around a position with the help of a nearby index.
#pragma once

#include "native/LocalStore/Places/LdbNearbyIndex.h"

class LdbDataTable;

struct SNearbySearchResult {
    uint16_t lid = 0;
    uint32_t distance = 0;  // metres
};

// Only saved places have categories by which to choose.
enum class ELdbType : int32_t { Plain = 0, Wendmark = 2 };

class CSearchNearby {
public:
    // What is found is added to these.
    using TResults = std::vector<SNearbySearchResult>;

    CSearchNearby(CLdbNearbyIndex* index, ELdbType type);
    ~CSearchNearby();
    CSearchNearby(const CSearchNearby&) = delete;

    // The categories of which a place must have one, 0 to 31.
    void SetTag(uint32_t tag, bool isOn);
    void SetTagAll(bool isOn) { m_tags = isOn ? ~0u : 0; }
    void SetTags(uint32_t mask) { m_tags = mask; }
    // 0 for all.
    void SetMaxResultCount(int32_t count) { m_maxCount = count; }
    // Or by longitude.
    void SetSortInDistance(bool isSorted) { m_isSorted = isSorted; }

    ELdbResult Search(TLdbPosition southWest, TLdbPosition northEast, TResults& results) const;
    // In the square around that circle; everywhere when the radius is 0.
    ELdbResult Search(TLdbPosition center, uint32_t radius, TResults& results) const;
    // The reach is half the rectangle's sides. With none it is everywhere, with none in latitude a whole band.
    ELdbResult NearbySearch(TLdbPosition center, TLdbPosition reach, TResults& results) const;

private:
    TResults Collect(const LdbDataTable& places, TLdbPosition center, TLdbPosition reach) const;

    CLdbNearbyIndex* m_index;
    ELdbType m_type;
    bool m_isSorted = true;
    int32_t m_maxCount = 100;
    uint32_t m_tags = ~0u;
};
