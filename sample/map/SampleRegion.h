// The place that the maps of the tests show: Wallern on the Lorne (in French Vallorne), a small Swiss town that does
// not exist, with its lake, its villages and its motorway. What is drawn, routed and found in the tests is this place.
//
// town.txt holds its table. Streets are written there as lines; the junctions, and the links between them, follow from
// where lines meet. MakeLargeRegion repeats the town over a wide country, for measurements, and LoadRegion
// (region/RegionTable.h) reads a real place.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Geometry/Envelope.h"

// A name in the languages of the map. The French one is empty where both are the same. The voice is how the German one
// is spoken, where that is not how it is written. Only countries have an English one.
struct SampleName {
    std::u16string german{};
    std::u16string french{};
    std::u16string voice{};
    std::u16string english{};

    bool IsEmpty() const { return german.empty(); }
    auto operator<=>(const SampleName&) const = default;
};

// Parents come before their children.
struct SampleDistrict {
    enum ELevel : uint8_t { Canton, District, Municipality, Village, Quarter };

    SampleName name{};
    ELevel level = Canton;
    int32_t parent = -1;
    std::u16string postcode{};  // empty: that of the parent
    vec2i centre{};
    uint8_t country = 0;  // of one without a parent; see SampleRegion::GetCountry
};

struct SampleCountry {
    uint8_t id = 0;                         // row of the world map's country table
    std::array<std::u16string, 4> names{};  // alpha-3 code, German, French, English

    SampleName GetName() const { return {names[1], names[2], u"", names[3]}; }
};

struct SampleStreet {
    SampleName name{};        // empty for slip roads
    std::u16string number{};  // "A9"
    int32_t district = -1;    // the smallest that it lies in
};

// The houses on one side of a link; no houses when both numbers are 0. Numbers of a side are all odd or all even,
// unless it is mixed. They fall from the first to the last where the link runs against the street's numbering.
struct SampleHouses {
    int32_t first = 0;
    int32_t last = 0;
    bool mixed = false;

    bool IsEmpty() const { return first == 0; }
    // From one house to the next along the link.
    int32_t GetStep() const { return (mixed ? 1 : 2) * (first <= last ? 1 : -1); }
    int32_t GetCount() const { return IsEmpty() ? 0 : (last - first) / GetStep() + 1; }
};

// Points along the link that has it.
struct SampleSign {
    std::u16string exitNumber{};
    SampleName destination{};
    std::u16string roadNumber{};
    int32_t fromLink = -1;  // for those who come from there; -1: for all
};

// The lanes before a junction, from left to right, as they are shown to those who go on along one link.
struct SampleLanes {
    enum : uint16_t {
        Straight = 1 << 0,
        HalfLeft = 1 << 1,
        Left = 1 << 3,
        HalfRight = 1 << 7,
        Right = 1 << 9,
        OpensOnTheRight = 0x2000,
        LeadsThere = 0x4000
    };

    int32_t toLink = -1;
    std::vector<uint16_t> lanes{};
};

// Hours of some days of the week, in local time.
struct SampleTimes {
    uint16_t from = 0;        // minutes of the day
    uint16_t to = 1439;       // the last one that counts
    uint8_t weekdays = 0x7F;  // Sunday is the lowest bit

    bool Holds(int32_t weekday, int32_t minute) const {
        return (weekdays >> weekday & 1) && minute >= from && minute <= to;
    }
};

// What holds for vehicles on a link at times.
struct SampleCondition {
    enum EKind : uint8_t { Closed, ForwardOnly, BackwardOnly };

    EKind kind = Closed;
    SampleTimes times{};
};

struct SampleLink {
    // As they are drawn, from the most important on.
    enum EClass : uint8_t {
        Motorway,
        MainRoad,
        LinkRoad,
        ImportantRoad,
        LocalRoad,
        Street,
        UnpavedRoad,
        Path,
        PedestrianArea,
        Ferry,
        CarTrain
    };
    enum EWay : uint8_t { Both, Forward, Backward };

    int32_t street = -1;
    EClass roadClass = Street;
    EWay way = Both;
    bool tunnel = false;
    bool roundabout = false;
    bool slipRoad = false;
    uint8_t speedLimit = 50;
    int32_t from = -1;  // junctions
    int32_t to = -1;
    std::vector<vec2i> points{};  // the first and the last are the junctions'
    SampleHouses left{};
    SampleHouses right{};
    std::vector<SampleSign> signs{};

    bool toll = false;
    bool throughTraffic = true;  // false: for those who have business there
    std::vector<SampleCondition> conditions{};
    bool carriageway = false;  // one of the two of a divided road
    uint8_t chainTraits = 0;   // of its record, beside those that follow from the other members
    uint8_t laneCount = 0;     // for each way; 0: its lanes are not told

    // FinishRoads tells these.
    std::optional<uint8_t> layer{};  // see GetRoadLayer
    std::vector<SampleLanes> lanes{};
    bool isInJunction = false;  // between the two carriageways of a road that it crosses

    bool HasHouses() const { return !left.IsEmpty() || !right.IsEmpty(); }
    bool IsForCars() const { return roadClass != Path && roadClass != PedestrianArea; }
    // Whether a car may set out along it from that junction, at times without a condition.
    bool LeadsAwayFrom(int32_t junction) const {
        return IsForCars() && ((from == junction && way != Backward) || (to == junction && way != Forward));
    }
    bool LeadsTo(int32_t junction) const { return LeadsAwayFrom(GetOtherEnd(junction)); }
    bool Touches(int32_t junction) const { return from == junction || to == junction; }
    int32_t GetOtherEnd(int32_t junction) const { return from == junction ? to : from; }
};

struct SampleJunction {
    vec2i position{};
    std::vector<int32_t> links{};  // that begin or end there, in the order of the table
};

// Whoever comes from one link must not go on along the other.
struct SampleForbiddenTurn {
    int32_t fromLink = -1;
    int32_t toLink = -1;
    std::optional<SampleTimes> times{};  // none: always
    int32_t junction = -1;               // need only be told where the two meet at both ends
};

// What is drawn below the roads, by the type that tiles store it as. The outline of a filled area does not repeat its
// first point.
struct SampleArea {
    enum EType : uint8_t {
        Ground,
        Island,
        BuiltUp = 3,
        Industry,
        Airport,
        Green,
        Building,
        Campus,
        Water,
        Stream,   // a line
        Railway,  // a line
        GreenLine,
        CountryArea,
        CountryBorder  // a line
    };

    EType type = BuiltUp;
    SampleName name{};
    std::vector<vec2i> outline{};
    double height = 0;  // of a building, in metres; 0: not known

    bool IsLine() const { return type >= Stream && type != CountryArea; }
};

// A place or a point of interest, by the type that tiles store it as.
struct SamplePoint {
    enum EType : uint8_t {
        Capital,
        City = 1,
        Town = 3,
        Village = 5,
        Hamlet = 7,
        Postcode = 8,
        Important = 11,
        Simple = 12,
        WeatherStation = 13,
        Numbered = 14
    };

    EType type = Simple;
    // Of a point of interest: 2 a petrol station, 9 a hotel, and so on; of a weather station its number, 1 to 31.
    uint8_t category = 0;
    SampleName name{};
    vec2i position{};
    int32_t district = -1;
    std::u16string street{};
    int32_t houseNumber = 0;
    std::u16string phone{};
    std::u16string web{};
};

struct SampleRegion {
    static constexpr int32_t kTileSize = 1024;              // of the finest tiles
    static constexpr int32_t kAreaStep = 64 * kTileSize;    // the sides of the area are multiples of it
    static constexpr vec2d kMetresPerUnit{0.7612, 1.1132};  // in the sample town
    // The finest level of a map: the least that the engine takes, with which each of the finest tiles is a zone of the
    // tile store by itself, and that of a real map, with 341 tiles to a zone.
    static constexpr uint32_t kLeastDepth = 6;
    static constexpr uint32_t kRealDepth = 10;

    uint32_t mapId = 0;
    uint8_t country = 0;                         // row of the world map's country table
    std::array<std::u16string, 4> countryNames;  // alpha-3 code, German, French, English
    std::vector<SampleCountry> neighbours{};     // that some districts belong to
    bool drivesOnTheLeft = false;
    bool hasNumberPoints = false;          // the search knows houses by their places, not by their links
    int32_t locationFileSize = kAreaStep;  // the side of the square that one covers; that or a half, a quarter...
    bool hasDrawnNames = false;            // each is stored twice, as it is read and, back to front, as it is drawn
    // Who made the map, and its edition: some rules of routes and of the search depend on them.
    uint8_t supplier = 2;
    uint16_t dataVersion = 770;
    // Everything lies within. Its south-west corner is that of a tile, and links end at the edges of tiles.
    recti area{};
    uint32_t finestLevel = kLeastDepth;

    std::vector<SampleDistrict> districts{};
    std::vector<SampleStreet> streets{};
    std::vector<SampleJunction> junctions{};
    std::vector<SampleLink> links{};
    std::vector<SampleForbiddenTurn> forbiddenTurns{};
    std::vector<SampleArea> areas{};
    std::vector<SamplePoint> points{};

    // 0 is the region's own, the neighbours follow.
    SampleCountry GetCountry(size_t index) const {
        return index == 0 ? SampleCountry{country, countryNames} : neighbours[index - 1];
    }
    SampleCountry GetCountryOf(int32_t district) const;
    int32_t GetMunicipality(int32_t district) const;  // -1 for what is larger
    std::u16string GetPostcode(int32_t district) const;
    int32_t FindStreet(const std::u16string& germanName) const;  // -1 when there is none
    // The other links that meet a link where it begins, or where it ends.
    std::vector<int32_t> GetConnections(int32_t link, bool atEnd) const;
};

// Of a line anywhere on earth.
double GetLengthInMetres(const std::vector<vec2i>& line);
// 0 for the roads that lead farthest, up to 3. Cars get from everywhere to everywhere on a layer and those above it.
uint8_t GetRoadLayer(const SampleLink& link);

// Makes the links of a region what a map needs. They need only name their junctions; their numbers change.
//  - Links end at the edges of tiles, and no two meet at both ends: routes tell an end by the links that are there.
//  - A link is turned round where a record could not tell the side of its houses otherwise.
//  - Junctions list their links, and links get their layers and lanes. Those inside a junction are marked.
void FinishRoads(SampleRegion& region);
// Land beneath everything, so that the coarse world map does not show through.
void LayGround(SampleRegion& region);

// Wallern and its surroundings.
const SampleRegion& GetSampleRegion();
// A place as town.txt tells it: in metres from the market place, eastward and northward.
vec2i GetTownPlace(const vec2d& metres);
// Without its surroundings and with few buildings.
SampleRegion MakeTownAlone(bool withMotorway = true);

// A country of such towns, with at least that many links. Main roads join each town to its neighbours; a net of
// motorways, some with a toll, lies over them.
SampleRegion MakeLargeRegion(size_t linkCount);

// The town alone, with a border: Oberlorn is French, lies in a location file of its own, and has a second Seewil.
SampleRegion MakeBorderRegion();
// A few streets each, from abroad/: houses by their places, names in Han script, and British postcodes.
SampleRegion MakeTaipei();
SampleRegion MakeHongKong();
SampleRegion MakeLondon();
