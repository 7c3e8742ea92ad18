// What route calculation, positioning and the search read of links, nodes and locations.
//
// Places are map units. Where something is called map-relative, x counts from the map's west edge eastward and y from
// its north edge southward.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "Engine/MapRes/Data/HouseNumbers.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/SString.h"

// A link of a map: its record, counted from the first one of the tile.
struct TLinkRef {
    static constexpr uint32_t kNone = UINT32_MAX;

    uint32_t record = kNone;
    TTileId tile;

    bool IsValid() const { return record != kNone; }
    constexpr auto operator<=>(const TLinkRef&) const = default;
    // As routes store it and the map server knows it.
    uint64_t GetKey() const { return uint64_t{tile.GetWord()} << 32 | record; }
};

// For route calculation.

// When a manoeuvre is forbidden, or allowed.
struct TDtmEntry {
    std::array<uint16_t, 6> bounds;  // from and to: minutes of the day, dates, years
    uint8_t weekdays;                // a bit for each, from Sunday on
    uint8_t kind;                    // how the dates are meant
};

// The word of a TCdmEntry.
struct TRestriction {
    enum : uint16_t {
        ForPedestrians = 0x0001,
        IsSimple = 0x0002,  // disregarded when there is no other way
        ForFirstVehicle = 0x0004,
        ForSecondVehicle = 0x0008,
        OnTheWayThere = 0x0010,  // its first link must not follow
        OnTheWayBack = 0x0020,   // must not have come before
        HasSecondLink = 0x0040,  // only for those who have been on that one
        IsRemark = 0x0080,       // forbids nothing
        IsTimed = 0x0100,
        IsAccess = 0x0200,    // a value stands in place of the first link
        IsOneWay = 0x0400,    // a value stands in place of the first link
        kFirstReachBit = 12,  // from here on: how many links back the second one may lie
    };
};

// A conditional manoeuvre: from the link over the first one to the second.
struct TCdmEntry {
    static constexpr size_t kMaxTimes = 8;

    TLinkRef first;
    TLinkRef second;
    uint16_t word = 0;  // TRestriction
    uint8_t timeCount = 0;
    std::array<TDtmEntry, kMaxTimes> times;
};

struct TConnection {
    TLinkRef link;
    uint8_t layer = 0;  // as TLinkRoutingData::layer
};

// TLinkRoutingData::attributes. The map has no bit left.
struct TLinkAttributes {
    enum : uint16_t {
        OnlyAlong = 0x0001,
        OnlyAgainst = 0x0002,
        OneWayMask = 0x0003,
        HasRestrictions = 0x0004,
        ForPedestrians = 0x0008,
        Marked = 0x0010,  // guidance warns where the route takes such a road
        ForFirstVehicle = 0x0020,
        ForSecondVehicle = 0x0040,
        ForThroughTraffic = 0x0080,
        Tunnel = 0x0100,
        Motorway = 0x0200,
        Toll = 0x0400,
        PartOfComposed = 0x0800,
        kFirstSpeedBit = 12,  // from here on: the class of the speeds that routes are calculated with
    };
};

struct TLinkRoutingData {
    static constexpr size_t kMaxConnections = 30;
    static constexpr size_t kMaxManoeuvres = 30;

    TLinkRef link;              // of a composed link: by which its parts are found
    bool available = false;     // the tile was there
    uint16_t attributes = 0;    // TLinkAttributes
    uint8_t layer = UINT8_MAX;  // of the road network: 0 for the roads that lead farthest, 3 for local ones
    uint8_t roadClass = UINT8_MAX;
    uint32_t length = 0;                   // in metres
    uint32_t partOf = UINT32_MAX;          // the record of a composed link
    std::array<int32_t, 4> ferryValues{};  // what the map tells of ferries and car trains beside, as it is

    // First those at the link's start, then those at its end.
    uint8_t connectionsAtStart = 0;
    uint8_t connectionsAtEnd = 0;
    std::array<TConnection, kMaxConnections> connections;
    uint8_t manoeuvreCount = 0;
    std::array<TCdmEntry, kMaxManoeuvres> manoeuvres;

    // Of a composed link.
    bool mayLackParts = false;  // some may lie in tiles that are not there
    bool continues = false;     // in another record
    uint32_t composedRecord = UINT32_MAX;

    // Connections and manoeuvres beyond their counts are left as they are.
    void Reset(const TLinkRef& newLink) {
        link = newLink;
        available = mayLackParts = continues = false;
        attributes = 0;
        layer = roadClass = UINT8_MAX;
        length = 0;
        partOf = composedRecord = UINT32_MAX;
        ferryValues = {};
        connectionsAtStart = connectionsAtEnd = manoeuvreCount = 0;
    }
};

// A place that traffic messages refer to.
struct TLinkTmcRecord {
    uint8_t country = 0;
    uint8_t direction = 0;  // 0 to 3
    uint32_t location = 0;  // its number in the messages
    TLinkRef link;
    uint32_t secondRecord = TLinkRef::kNone;  // of a link in the same tile
};

// For drawing and guidance.

enum ELinkRead : uint16_t {
    kRLT_POINTS = 0x0002,
    kRLT_SIGNS = 0x0010,
    kRLT_ADDRESS = 0x0020,
    kRLT_NAME = 0x0040,
    kRLT_MASTERDATA = 0x0080,
    kRLT_NAMEFIELDS = 0x0200,
    kRLT_VOICE = 0x0800,  // with kRLT_NAME
    kRLT_NAMETEXT = 0x1000,
    kRLT_DRAW = 0x2000,  // no reader looks at it
};

// What sort of road a link is: TLinkAllData::traits, TLinkMapMatchInfo::traits. They are put together from its
// attributes, from the traits of its record and from those of its chain.
struct TRoadTraits {
    enum EBits : uint16_t {
        ForPedestrians = 1 << 0,
        Marked = 1 << 1,  // guidance warns where the route takes such a road
        ForCars = 1 << 2,
        ForSecondVehicle = 1 << 3,
        Roundabout = 1 << 4,
        Tunnel = 1 << 5,
        Ramp = 1 << 6,
        ControlledAccess = 1 << 7,
        OnlyAlong = 1 << 8,
        OnlyAgainst = 1 << 9,
        HasSigns = 1 << 10,
        Private = 1 << 11,
        Connector = 1 << 12,    // cuts the corner of a junction; with Roundabout: a ring that is not a proper one
        InJunction = 1 << 13,   // as between the two carriageways of the road that it crosses
        Carriageway = 1 << 14,  // one of the two of a divided road
        NoThroughTraffic = 1 << 15,
    };

    uint16_t bits = 0;

    bool Has(uint16_t anyOf) const { return bits & anyOf; }
    bool IsRoundabout() const { return Has(Roundabout); }
    bool IsRamp() const { return Has(Ramp); }
    bool IsControlled() const { return Has(ControlledAccess); }
    bool IsCarriageway() const { return Has(Carriageway); }
    // A tunnel for pedestrians does not swallow cars.
    bool IsCarTunnel() const { return Has(Tunnel) && (!Has(ForPedestrians) || Has(ForCars)); }
    bool IsOneWay() const { return Has(OnlyAlong | OnlyAgainst); }
    bool IsTurnLane() const { return Has(Connector) && !Has(Roundabout | InJunction); }
    bool IsInternal() const { return Has(InJunction) && !Has(Connector); }
    bool IsImproperRing() const { return Has(Connector) && Has(Roundabout); }
    // Of the link by which a junction is reached.
    bool LeadsThroughJunction() const { return IsInternal() || (Has(InJunction) && IsImproperRing()); }
};

struct TLinkSign {
    TLinkRef target;
    z48PWText<8> exitNumber;
    z48PWText<22> secondText;
    z48PWString text;
    z48PAString voice;  // UTF-8
};

// One object is read into again and again: its texts and arrays keep their memory.
struct TLinkAllData {
    TLinkRef link;
    uint32_t namePosition = UINT32_MAX;   // as the map's reader takes it
    uint32_t adminPosition = UINT32_MAX;  // of its administrative area
    z48std::vector<vec2i> points;         // map-relative
    z48std::vector<TLinkSign> signs;
    z48PWString name;
    z48PAString voiceName;           // as it is spoken, UTF-8
    uint8_t speedAlong = UINT8_MAX;  // its points, in km/h; 0xFF when the map tells none
    uint8_t speedAgainst = UINT8_MAX;
    uint16_t traits = 0;               // TRoadTraits
    bool noTurnAroundAgainst = false;  // for who travels it against its points
    bool noTurnAroundAlong = false;
    bool leftHandTraffic = false;
    bool hasHouses = false;
    uint8_t roadClass = UINT8_MAX;
    z48PWText<4> countryCode;  // ISO 3166, three letters

    // Of the search for the nearest link.
    int32_t nearestSegment = -1;
    vec2i nearestPoint;  // in absolute map units

    void Reset(const TLinkRef& newLink) {
        link = newLink;
        namePosition = adminPosition = UINT32_MAX;
        points.clear();
        signs.clear();
        name.Clear();
        voiceName.Clear();
        speedAlong = speedAgainst = roadClass = UINT8_MAX;
        traits = 0;
        noTurnAroundAgainst = noTurnAroundAlong = leftHandTraffic = hasHouses = false;
        countryCode.Clear();
        nearestSegment = -1;
    }
};

// For positioning: a segment of a link, travelled in one direction. So many are looked at around a vehicle.
inline constexpr size_t kGPS_NUM_MATCH_LINKS = 600;
struct TLinkMapMatchInfo {
    static constexpr uint32_t kNoPathLink = INT32_MAX;

    TLinkRef link;  // none: an empty entry
    TTileId gridTile;
    vec2i start;  // in the direction of travel
    vec2i end;
    double heading = 0;               // in degrees, clockwise from north, 0 to 360
    int32_t segment = 0;              // of the link
    int32_t routeSegment = 0;         // among the points that a route keeps of the link
    uint32_t pathLink = kNoPathLink;  // of the route
    uint32_t namePosition = UINT32_MAX;
    uint32_t adminPosition = UINT32_MAX;
    uint16_t traits = 0;  // TRoadTraits
    uint8_t roadClass = UINT8_MAX;
    uint8_t speedLimit = UINT8_MAX;
    bool alongLink = true;  // along the points of the link
    bool alongRoute = true;
    bool noTurnAroundAgainst = false;
    bool noTurnAroundAlong = false;

    // Of the match with a position.
    bool isOffRoad = true;  // the vehicle is not on this link
    int32_t distance = INT32_MAX;
    vec2i projection;
    int32_t score = INT32_MAX;
};

struct TLocAddressSide {
    THouseSide houses;
    z48PWText<22> pattern;  // how the map writes the numbers, with "%d" for the number; empty for plain ones

    bool IsPlain() const { return !houses.IsEmpty() && pattern.IsEmpty(); }
};

struct TLocAddressRecord {
    TLocAddressSide left;
    TLocAddressSide right;

    // Of the check against a search.
    uint32_t linkRecord = UINT32_MAX;  // when a number matches
    uint8_t side = 0;                  // 1 left, 2 right
    uint8_t positionPercent = 0;       // along the link
    z48PWText<11> number;
};

// For the search.

// Kinds of points and locations, as the map numbers them. Those up to 7 are towns, the largest first.
namespace LocationKind {

constexpr uint8_t kLastTown = 7;
constexpr uint8_t kPostcode = 8;  // or a district: its name is that of its administrative area
constexpr uint8_t kImportantPoi = 11;
constexpr uint8_t kSimplePoi = 12;
constexpr uint8_t kNumberedStreet = 14;  // known by the points of its houses
constexpr uint8_t kLinkedStreet = 16;    // known by its links; as a result it is a kLink
constexpr uint8_t kLink = 255;

// Of the results of a search for crossings.
constexpr uint8_t kChosenStreet = 15;
constexpr uint8_t kCrossing = 16;

constexpr bool IsPoi(uint8_t kind) {
    return kind == kImportantPoi || kind == kSimplePoi;
}

}  // namespace LocationKind

struct TNodeAllData {
    vec2i position;  // map-relative
    uint8_t type = UINT8_MAX;
    uint8_t category = 0;
    uint8_t subCategory = 0;
    bool tellsCategory = false;
    uint8_t nameCount = 0;
    uint16_t extra = 0;
    uint32_t adminPosition = UINT32_MAX;
    std::array<uint32_t, 3> names = {UINT32_MAX, UINT32_MAX, UINT32_MAX};  // positions, as those of links
};

// A point of interest, or a link by its middle.
struct TPoiStruct : TNodeAllData {
    static constexpr uint8_t kLink = 0xFF;

    // Of links.
    vec2i first{};
    vec2i last{};
    uint32_t record = UINT32_MAX;
    uint32_t houseNumberKey = UINT32_MAX;
};

// One that lies along a road.
struct TPoiStructLink : TPoiStruct {
    uint32_t distance = UINT32_MAX;  // metres from the road
    int32_t along = -1;              // metres from its start
    bool leftSide = false;
    uint32_t nodePosition = UINT32_MAX;
    TTileId gridTile;
};

// An entry of the location search.
struct TLocRecord {
    static constexpr uint8_t kStreet = 0xFF;
    static constexpr size_t kMostPoints = 4095;

    z48PWText<576> text;
    vec2i position;    // in absolute map units
    int32_t distance;  // in map units, see TLocationQuery::distanceFrom
    uint8_t type;
    uint8_t category;
    uint8_t subCategory;
    uint16_t extra;  // of a point, as TNodeAllData has it
    int32_t country;
    TLinkRef link;  // the first one of a street
    uint32_t adminOffset;
    uint32_t size;  // that it takes in the file

    // Of a numbered point, such as the houses of a street without links.
    struct TPoint {
        uint32_t text;  // position of its number
        vec2i position;
    };
    z48std::vector<TPoint> points;

    TLocRecord() { Reset(); }
    void Reset() {
        text.Clear();
        position = {};
        distance = INT32_MAX;
        type = kStreet;
        category = subCategory = 0;
        extra = 0;
        country = 0;
        link = {};
        adminOffset = UINT32_MAX;
        size = 0;
        points.clear();
    }
};

// A word of what is searched for.
struct TLocationSearchToken {
    enum EFlags : uint16_t {
        IsNumber = 0x0001,
        IsExact = 0x0002,  // a number with more in it than digits
        FollowsPunctuation = 0x0004,
        EndsPhrase = 0x0008,        // in a step of a search
        RepeatsBeginning = 0x0008,  // in a free text: of the token before
        HasDash = 0x0010,           // a number of digits and dashes alone
        IsOfStep = 0x0020,
        IsJoined = 0x0040,  // with the next token: one character of a script without blanks
        IsCategory = 0x0080,
        IsHan = 0x0100,
        IsCountry = 0x0200,
        IsRepeated = 0x0400,  // a number that was typed more than once
    };

    z48PWText<60> text;
    z48std::vector<z48PWText<12>> categoryWords;  // of the index, when it names a category
    uint32_t hits = 0;
    uint16_t flags = 0;
    uint16_t index = 0;  // among the words of the search
};

// Entries of the location index; none when the last is negative.
struct TLocIndexRange {
    int32_t first = 0;
    int32_t last = -1;
};

// The line along which points of interest are searched for.
struct TPoiSearchLinkData {
    std::span<const vec2i> points;       // map-relative
    std::span<const int32_t> distances;  // in metres, from the first point to each
    int32_t radius = 0;                  // in metres
    int32_t reach = 0;                   // the same in map units
    int32_t begin = 0;                   // where the line begins, in metres
};

// How the texts of a location are wanted.
struct TLocationQuery {
    z48PWTextRef searchText{};
    bool anywhere = false;  // the text may stand anywhere in the name, not only at its beginning
    // Of the search step by step.
    bool isStep = false;
    bool wantsTree = false;    // where its administrative area stands in the tree
    bool onlyFitting = false;  // nothing but a wording that holds the text will do
    bool details = false;      // points tell their areas themselves
    // The distance from this map-relative place is wanted in place of the areas. A point counts as the centre of its
    // tile.
    std::optional<vec2i> distanceFrom{};
    int32_t country = 0;
    int32_t level = 0;
};

// What points of interest are wanted.
struct TPoiFilter {
    using TCategories = std::array<uint8_t, 11>;  // a bit for each

    uint8_t firstType = 0;
    uint8_t lastType = 12;
    const TCategories* categories = nullptr;  // null: all

    bool Wants(uint8_t category) const {
        return !categories || (category / 8u < categories->size() && (*categories)[category / 8u] >> category % 8 & 1);
    }
};

using TLinkSet = z48std::set<TLinkRef>;

enum class TMatchType : uint8_t { LinkAndNode = 1, Link = 2, Node = 4 };
// Whom a link is to serve as the beginning or the end of his way.
enum class ETraveller : uint8_t { Anyone, Driver, Walker };

// The administrative area of a place: where its record lies, and what it is in the map's tree of areas.
struct TNearestArea {
    uint32_t position = UINT32_MAX;  // as TLinkAllData::adminPosition
    TTileId tile;
    uint32_t regionKey = UINT32_MAX;  // none: there is no area
    uint32_t treeOffset = UINT32_MAX;
    uint8_t type = 0;
};

// Distances are metres, INT32_MAX when there is no such object.
struct TNearestObjects {
    TLinkAllData link;
    int32_t linkDistance = INT32_MAX;
    TNodeAllData node;
    TTileId nodeTile;  // that keeps its names
    z48PWText<576> nodeName;
    int32_t nodeDistance = INT32_MAX;
};
