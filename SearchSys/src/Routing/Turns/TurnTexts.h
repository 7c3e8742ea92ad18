// What manoeuvres and roads are called in the language of the user.
#pragma once

#include "SearchSys/src/Common/HelperFunctions.h"

struct TPathSegment;

z48PWString GetTurnText(const TPathSegment& segment, const C3DFile& map);

struct TRoadName {
    TLinkRef link;
    z48PWString text;
    z48PWString voice;
    z48std::vector<CHelperFunctions::TRoadNumber> numbers;

    void Read(C3DFile& map, const TLinkAllData& data);
};
