// Where a result lies that is told by a link, a side and a part of the link's length.
#pragma once

#include "SearchSys/inc/Location/SearchInput.h"
#include "SearchSys/src/Common/3DFile.h"

class CResultPlace {
public:
    CResultPlace(C3DFile& map, const TSearchInput& input) : m_map(map), m_input(input) {}

    // In absolute map units; the result's own position when that is final or its tile is missing. False without a link,
    // in address mode, where the number of the link means something else, and when the link can't be read.
    bool ComputeLocationInfo(vec2i& position, const TLocationData& item, bool storedPositions);
    // On a link that has been read.
    vec2i GetPlace(const TLinkAllData& link, const TLocationData& item) const;

private:
    C3DFile& m_map;
    const TSearchInput& m_input;
    TLinkAllData m_link;
};
