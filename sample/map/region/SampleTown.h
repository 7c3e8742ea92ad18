// The table of the sample region, town.txt, which tells its own form. Places are metres from the market place, eastward
// and northward.
#pragma once

#include "Platform/Geometry/Vector2.h"
#include "sample/map/SampleRegion.h"

// A street as a line. Where it crosses or ends at another one there is a junction; bridges and tunnels only join what
// ends at their ends.
struct TownStreet {
    struct Traits {
        std::u16string number{};
        SampleLink::EWay way = SampleLink::Both;
        uint8_t speedLimit = 0;  // 0: what is usual for the class
        bool curved = false;     // the points are joined by a smooth line
        bool bridge = false;
        bool tunnel = false;
        bool slipRoad = false;        // may begin and end on a bridge
        double carriageways = 0;      // so far apart lie its two, one for each way
        double roundabout = 0;        // a ring of that radius round the only point
        std::u16string exitNumber{};  // told by a sign where it leaves its road
        SampleName destination{};
        enum EHouses : uint8_t { Usual, None, LeftSide, Mixed } houses = Usual;
        bool numbersFall = false;  // the first house stands at the end of the line
        bool toll = false;
        bool throughTraffic = true;
        uint8_t lanes = 0;
        std::vector<SampleCondition> conditions{};
    };

    SampleName name{};
    SampleLink::EClass roadClass = SampleLink::Street;
    int32_t district = -1;
    std::vector<vec2d> line{};
    Traits traits{};
};

// From street to street.
struct TownTurn {
    std::u16string from{};
    std::u16string to{};
    std::optional<SampleTimes> times{};
};

struct TownArea {
    SampleArea::EType type = SampleArea::BuiltUp;
    SampleName name{};
    std::vector<vec2d> outline{};
    bool curved = false;
    bool wild = false;  // curved, and bent this way and that besides
    double width = 0;   // of a river: the outline is its middle
};

struct TownPlace {
    SamplePoint::EType type = SamplePoint::Simple;
    uint8_t category = 0;
    SampleName name{};
    int32_t district = -1;
    vec2d position{};
    std::u16string street{};  // the house number follows from the position
    std::u16string phone{};
    std::u16string web{};
};

struct TownTable {
    std::vector<SampleDistrict> districts{};
    std::vector<vec2d> districtCentres{};
    std::vector<TownStreet> streets{};
    std::vector<TownTurn> forbiddenTurns{};
    std::vector<TownArea> areas{};
    std::vector<TownPlace> places{};
};

TownTable ReadTownTable(bool withSurroundings);
