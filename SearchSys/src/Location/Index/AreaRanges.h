// Which records of a location file lie in an administrative area. Within each class they are ordered by areas, so that
// those of one area, with all its parts, stand together.
#pragma once

#include "SearchSys/src/Location/Index/LocationIndex.h"

struct TLsdRange {
    uint32_t begin = UINT32_MAX;  // among the locations
    uint32_t size = 0;
    uint32_t listBegin = 0;  // among the lists, which tell where each of these lies
    uint32_t listSize = 0;

    bool Contains(uint32_t offset) const { return offset >= begin && offset - begin < size; }
};

struct TAreaRanges {
    std::array<TLsdRange, kLocationClasses> ranges;

    const TLsdRange& operator[](ELocationClass of) const { return ranges[static_cast<size_t>(of)]; }
    bool Contains(uint32_t offset) const;
};

// Those of the file that is selected, for an area as the map's reader has filled it. NoResult when the file has nothing
// of the area's country; with Failure the search's error is set.
[[nodiscard]] IReader::TReadMapError ReadAreaRanges(CSearchContext& context, const TAdminData& area,
                                                    TAreaRanges& found);
