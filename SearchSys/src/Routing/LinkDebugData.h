// All that the map tells about the link nearest to a place, for whoever looks into a map.
#pragma once

#include "SearchSys/src/Common/MapRecords.h"

struct TLinkDebugData {
    z48PWString label{u"No name"};  // the name of the link, of the place nearby, or the position
    z48PWString area{u"No name"};
    // Without a link nearby, these name none.
    TLinkAllData drawing;
    TLinkRoutingData routing;
    vec2i firstPoint{-1, -1};  // in absolute map units
    vec2i lastPoint{-1, -1};
};
