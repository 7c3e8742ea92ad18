// A traffic message, and the links of the map that it speaks of.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Time.h"
#include "SearchSys/src/Common/MapRecords.h"

// For a category of events.
int32_t GetTrafficIcon(int32_t category);

// As its provider tells it.
struct TTrafficMessage {
    static constexpr uint8_t kUserRoadBlock = 100;
    static constexpr z48PWTextRef kUserText = u"User roadblock";

    uint8_t country = 0;  // the provider's number, and that of the map once the message has been matched
    uint8_t table = 0;    // of locations
    uint8_t vehicles = 0;
    int8_t direction = 0;                // 0 for both, -1 for the negative one
    uint8_t category = 0;                // of the event
    uint8_t speedEffect = 0;             // percent of the speed that are left
    z48std::vector<uint32_t> locations;  // the primary one first
    z48PTime time;
    z48PWString road;
    z48PWString segment;
    z48PWString text;
};

struct TTrafficMessageEx : TTrafficMessage {
    static constexpr int32_t kNone = INT32_MAX;
    static constexpr uint32_t kNoArea = UINT32_MAX;

    // In absolute map units.
    vec2i position{kNone, kNone};
    recti box;  // of all its links

    int32_t index = 0;  // by which its links know it; none when no road was found for it
    bool isProcessed = false;
    uint32_t areaKey = kNoArea;

    bool HasLinks() const { return index != kNone; }
    void SetUnmatched() {
        isProcessed = true;
        index = kNone;
    }

    int32_t GetIcon() const { return GetTrafficIcon(category); }
    // The name of its country.
    int32_t GetCountryText() const;
    // What stands at its icon: the place, the time, the event.
    z48PWString GetItemText() const;
};

struct TTmcLink {
    TLinkRef link;
    uint32_t secondRecord = TLinkRef::kNone;  // of the composed link with the same location
    int32_t message = 0;                      // by its index
    uint8_t roadClass = 0;
    bool isSent = false;  // in a request for a route, or it need not be
};
