// The manoeuvres and links of a route as the map server sends them.
#pragma once

#include "SearchSys/src/Common/ServerRecord.h"
#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"

// One record at a time, each told by its differences from those before.
class CSegmentRecords {
public:
    void Read(z48PByteCursor& from, TPathSegment& segment);
    void Write(z48std::vector<uint8_t>& to, const TPathSegment& segment);

private:
    template <class Record>
    void Transfer(Record& record, TPathSegment& segment);

    // The last value that was told of each field.
    struct TPrevious {
        vec2i position{-1, -1};
        int32_t nextWaypoint = -1;
        int32_t link = -1;
        int32_t distanceFromStart = 0;
        int32_t timeFromStart = 0;
        uint8_t flags = 0;
        z48PWString text, road, roadVoice;
        vec2i trafficPosition{-1, -1};
        int32_t traffic = -1;
        z48PWString trafficText;
        uint32_t distanceToTraffic = 0;
        z48PWString sign, signVoice, country;
    };
    TPrevious m_previous;
};

// The places of a link are map-relative there, unless a flag says that they are absolute.
class CLinkRecords {
public:
    static constexpr uint16_t kIsAbsolute = 0x0040;

    void Read(z48PByteCursor& from, TLinkPathData& link);
    void Write(z48std::vector<uint8_t>& to, const TLinkPathData& link);

private:
    template <class Record>
    void Transfer(Record& record, TLinkPathData& link);

    struct TPrevious {
        recti box;
        int32_t nextTurn = INT32_MAX;
        int32_t firstConnection = 0;
        uint16_t flags = 0;
        uint8_t rightTurns = 0;
        uint8_t leftTurns = 0;
        uint8_t classes = 0x7F;
        uint8_t speed = 0x7F;
        int32_t record = INT32_MAX;
        uint32_t tile = INT32_MAX;
    };
    TPrevious m_previous;
};
