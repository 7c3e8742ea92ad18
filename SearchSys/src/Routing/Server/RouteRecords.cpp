/*
 * Moves the manoeuvres and links of a route to and from a compact byte form in which a flag
 * replaces a value where it can. One Transfer template for each record type serves both
 * directions, so the order of its calls is the format and is the same for reading and writing.
 * Values that were told are kept in m_previous, so a record depends on those before it: they must
 * be read in the order in which they were written, starting from a fresh object.
 */
#include "SearchSys/src/Routing/Server/RouteRecords.h"

#include <utility>

namespace {

// What the flags of a manoeuvre tell, in the order of its fields.
struct TSegmentFlags {
    // The positions belong to the format, and all 32 bits are taken. AsBefore refers to
    // m_previous, while No and Usual refer to a fixed value.
    enum : uint32_t {
        WaypointAsBefore = 1u << 0,
        NoExitNumber = 1u << 1,
        NoLink = 1u << 2,
        NoDistance = 1u << 3,
        DistanceFromStartAsBefore = 1u << 4,
        NoDistanceFromStart = 1u << 5,
        NoTime = 1u << 6,
        TimeFromStartAsBefore = 1u << 7,
        NoTimeFromStart = 1u << 8,
        FlagsAsBefore = 1u << 9,
        NoFlags = 1u << 10,
        TextAsBefore = 1u << 11,
        NarrowText = 1u << 12,
        RoadAsBefore = 1u << 13,
        NarrowRoad = 1u << 14,
        RoadVoiceAsBefore = 1u << 15,
        NarrowRoadVoice = 1u << 16,
        TrafficAsBefore = 1u << 17,
        TrafficTextAsBefore = 1u << 18,
        NarrowTrafficText = 1u << 19,
        DistanceToTrafficAsBefore = 1u << 20,
        NoLanes = 1u << 21,
        FewLanes = 1u << 22,
        NoDistanceToLanes = 1u << 23,
        UsualLaneKind = 1u << 24,
        NoLaneArrows = 1u << 25,
        NoShownLanes = 1u << 26,
        SignAsBefore = 1u << 27,
        NarrowSign = 1u << 28,
        SignVoiceAsBefore = 1u << 29,
        NarrowSignVoice = 1u << 30,
        CountryAsBefore = 1u << 31,
    };
};

// The same for a link.
struct TLinkFlags {
    // Transfer has no use for bit 14.
    enum : uint16_t {
        IsInner = 1 << 0,  // no waypoint lies on it, and it is travelled from end to end
        NextTurnAsBefore = 1 << 1,
        FirstConnectionAsBefore = 1 << 2,
        NoConnections = 1 << 3,
        FlagsAsBefore = 1 << 4,
        NoFlags = 1 << 5,
        RightTurnsAsBefore = 1 << 6,
        NoRightTurns = 1 << 7,
        LeftTurnsAsBefore = 1 << 8,
        NoLeftTurns = 1 << 9,
        ClassesAsBefore = 1 << 10,
        NoClasses = 1 << 11,
        SpeedAsBefore = 1 << 12,
        NoSameTurns = 1 << 13,
        TileAsBefore = 1 << 15,
    };
};

// A field that is as in the record before, that has its usual value, or that stands in the record. Only the last is
// remembered.
template <class Record, class TFlags, class T>
bool IsTold(Record& record, TFlags asBefore, T& value, const T& before, TFlags isUsual, const T& usual) {
    // Stored first, so that the || below cannot skip either of the two flags. A usual value leaves
    // before alone: of the flags 5, 0 and 5 the third is again as before, since 5 is still
    // remembered.
    const bool isOneOfThem = record.Is(isUsual, value, usual);
    return record.Is(asBefore, value, before) || isOneOfThem;
}

template <class Record>
void TransferByte(Record& record, uint16_t asBefore, uint16_t isZero, uint8_t& value, uint8_t& before) {
    if (IsTold(record, asBefore, value, before, isZero, uint8_t{0})) return;
    record.template Field<uint8_t>(value);
    before = value;
}

// Works on a signed copy and puts it back at the end, whichever way the number was found. Of the
// distances 500, 0 and 700, the 0 is a flag and 700 is told against 500.
template <class Record>
void TransferDistance(Record& record, uint32_t asBefore, uint32_t isZero, uint32_t& value, int32_t& before) {
    auto number = static_cast<int32_t>(value);
    if (!IsTold(record, asBefore, number, before, isZero, 0)) {
        record.Above(number, before);
        before = number;
    }
    value = static_cast<uint32_t>(number);
}

// An empty text has no flag of its own: it is told like another text and then remembered.
template <class Record>
void TransferText(Record& record, uint32_t asBefore, uint32_t isNarrow, z48PWString& text, z48PWString& before) {
    if (record.Is(asBefore, text, before)) return;
    record.Text(text, isNarrow);
    before = text;
}

// There is no flag here: both coordinates are told against the last point, even if it has not
// moved.
template <class Record>
void TransferPoint(Record& record, vec2i& point, vec2i& before) {
    record.Above(point.x, before.x);
    record.Above(point.y, before.y);
    before = point;
}

// One byte holds four switches in bits 3 to 6 and, for one to seven lanes, their count in bits 0
// to 2. Three lanes with isTargeted and leftHandTraffic give 0x20 | 0x08 | 3 = 0x2B.
template <class Record>
void TransferLanes(Record& record, TLaneInfo& lanes) {
    constexpr int32_t kMostShortLanes = 7;
    uint8_t bits = static_cast<uint8_t>(lanes.firstFlag << 6 | lanes.isTargeted << 5 | lanes.secondFlag << 4 |
                                        lanes.leftHandTraffic << 3);
    const bool isNone = record.Choose(TSegmentFlags::NoLanes, lanes.count == 0);
    const bool isShort = record.Choose(TSegmentFlags::FewLanes, lanes.count != 0 && lanes.count <= kMostShortLanes);
    if (isShort) bits |= static_cast<uint8_t>(lanes.count);
    // When reading, this replaces the byte put together above, so what follows must go by bits and
    // not by lanes.
    record.template Field<uint8_t>(bits);
    lanes.firstFlag = bits & 0x40;
    lanes.isTargeted = bits & 0x20;
    lanes.secondFlag = bits & 0x10;
    lanes.leftHandTraffic = bits & 0x08;

    // How many of them begin late is reckoned again by whoever evaluates the lanes.
    uint8_t lateLanes = 0;
    // These keep the layout: they are written as 0, and what is read into them is dropped.
    int32_t lateLeft = 0, lateRight = 0;
    if (isNone) {
        lanes.count = 0;
    } else if (isShort) {
        lanes.count = bits & kMostShortLanes;
        record.template Field<uint8_t>(lateLanes);
    } else {
        // A count such as 9 does not fit three bits. It takes a full number, and the late lanes
        // then take two numbers instead of one byte.
        record.template Field<int32_t>(lanes.count);
        record.template Field<int32_t>(lateLeft);
        record.template Field<int32_t>(lateRight);
    }
    if (!record.Is(TSegmentFlags::NoDistanceToLanes, lanes.distance, 0)) record.template Field<int32_t>(lanes.distance);
}

}  // namespace

// The fields of segment are source and target at once. Values that are packed for the record are
// made from segment, passed through record and taken apart again; when writing, this happens to
// the copy that Write made.
template <class Record>
void CSegmentRecords::Transfer(Record& record, TPathSegment& segment) {
    using TFlags = TSegmentFlags;
    TPrevious& before = m_previous;
    TransferPoint(record, segment.position, before.position);
    if (!record.Is(TFlags::WaypointAsBefore, segment.nextWaypoint, before.nextWaypoint)) {
        record.template Field<int32_t>(segment.nextWaypoint);
        before.nextWaypoint = segment.nextWaypoint;
    }
    if (!record.Is(TFlags::NoExitNumber, segment.exitNumber, -1)) record.template Field<int32_t>(segment.exitNumber);
    // A manoeuvre without a link does not enter before.link: with links 40, -1 and 38, the third
    // is told against 40.
    if (!record.Is(TFlags::NoLink, segment.link, -1)) {
        record.Above(segment.link, before.link);
        before.link = segment.link;
    }
    if (!record.Is(TFlags::NoDistance, segment.distance, 0u)) record.template Field<uint32_t>(segment.distance);
    TransferDistance(record, TFlags::DistanceFromStartAsBefore, TFlags::NoDistanceFromStart, segment.distanceFromStart,
                     before.distanceFromStart);
    if (!record.Is(TFlags::NoTime, segment.time, 0u)) record.template Field<uint32_t>(segment.time);
    TransferDistance(record, TFlags::TimeFromStartAsBefore, TFlags::NoTimeFromStart, segment.timeFromStart,
                     before.timeFromStart);
    record.template Field<int32_t>(segment.kind);
    if (!IsTold(record, TFlags::FlagsAsBefore, segment.flags, before.flags, TFlags::NoFlags, uint8_t{0})) {
        record.template Field<uint8_t>(segment.flags);
        before.flags = segment.flags;
    }
    TransferText(record, TFlags::TextAsBefore, TFlags::NarrowText, segment.text, before.text);
    TransferText(record, TFlags::RoadAsBefore, TFlags::NarrowRoad, segment.road, before.road);
    TransferText(record, TFlags::RoadVoiceAsBefore, TFlags::NarrowRoadVoice, segment.roadVoice, before.roadVoice);

    TransferPoint(record, segment.trafficPosition, before.trafficPosition);
    // Class and percentage share a number, the class in the low 16 bits: class 2 at 30 percent is
    // 0x1E0002. With a negative class the percentage is not kept.
    int32_t traffic = segment.trafficClass < 0 ? -1 : segment.trafficPercent << 16 | (segment.trafficClass & 0xFFFF);
    if (!record.Is(TFlags::TrafficAsBefore, traffic, before.traffic)) {
        record.template Field<int32_t>(traffic);
        before.traffic = traffic;
    }
    // The -1 is caught before the split, as its low half would otherwise read as class 65535.
    segment.trafficClass = traffic == -1 ? -1 : traffic & 0xFFFF;
    segment.trafficPercent = traffic == -1 ? 0 : static_cast<uint8_t>(traffic >> 16);
    TransferText(record, TFlags::TrafficTextAsBefore, TFlags::NarrowTrafficText, segment.trafficText,
                 before.trafficText);
    if (!record.Is(TFlags::DistanceToTrafficAsBefore, segment.distanceToTraffic, before.distanceToTraffic)) {
        record.template Field<uint32_t>(segment.distanceToTraffic);
        before.distanceToTraffic = segment.distanceToTraffic;
    }

    TransferLanes(record, segment.lanes);
    constexpr int32_t kUsualKind = 20;
    // No field of segment holds this kind. It is written as the usual one, and another one is read
    // past so that the fields after it are found in their places.
    int32_t laneKind = kUsualKind;
    if (!record.Is(TFlags::UsualLaneKind, laneKind, kUsualKind)) record.template Field<int32_t>(laneKind);
    std::array<uint16_t, TLaneInfo::kMostLanes> shownLanes{};  // as guidance evaluates them
    // The array is told as a whole, whatever the count of lanes, or left out when all of it is 0.
    if (!record.Is(TFlags::NoLaneArrows, segment.lanes.lanes, {})) {
        for (uint16_t& lane : segment.lanes.lanes) record.template Field<uint16_t>(lane);
    }
    if (!record.Is(TFlags::NoShownLanes, shownLanes, {})) {
        for (uint16_t& lane : shownLanes) record.template Field<uint16_t>(lane);
    }
    TransferText(record, TFlags::SignAsBefore, TFlags::NarrowSign, segment.sign, before.sign);
    TransferText(record, TFlags::SignVoiceAsBefore, TFlags::NarrowSignVoice, segment.signVoice, before.signVoice);
    record.template Field<uint8_t>(segment.roadClassBefore);
    record.template Field<uint8_t>(segment.roadClassAfter);
    if (!record.Is(TFlags::CountryAsBefore, segment.country, before.country)) {
        record.WideText(segment.country);
        before.country = segment.country;
    }
}

// Transfer changes m_previous as it goes, so a record that is cut short would leave it half
// advanced. Putting the copy back lets the caller read the record again from its start; segment
// may be left partly filled.
void CSegmentRecords::Read(z48PByteCursor& from, TPathSegment& segment) {
    TPrevious before = m_previous;
    TRecordReader<uint32_t> record(from);
    Transfer(record, segment);
    if (!from.Ok()) m_previous = std::move(before);
}

// Transfer assigns to the fields it handles, so it gets a copy. m_previous moves on and ties the
// next record to this one.
void CSegmentRecords::Write(z48std::vector<uint8_t>& to, const TPathSegment& segment) {
    TRecordWriter<uint32_t> record(to);
    TPathSegment copy = segment;
    Transfer(record, copy);
}

// The box has to come first because the first point is told from its far corner.
template <class Record>
void CLinkRecords::Transfer(Record& record, TLinkPathData& link) {
    using TFlags = TLinkFlags;
    TPrevious& before = m_previous;
    recti& box = link.box;
    // The height stands in for maxY: with minY 100 and maxY 140 it is 40, and maxY is had again as
    // 100 + 40 once minY is known. Wrapping gives back the same maxY even where the difference
    // does not fit 32 bits.
    int32_t height = z48SubtractWrapped(box.maxY, box.minY);
    record.template Field<int32_t>(height);
    record.Above(box.minX, before.box.minX);
    // Told from the minX just settled, not from the link before, so the line above must come
    // first.
    record.Above(box.maxX, box.minX);
    record.Above(box.minY, before.box.minY);
    box.maxY = z48AddWrapped(box.minY, height);
    before.box = box;
    record.Below(link.firstPoint.x, box.maxX);
    record.Below(link.firstPoint.y, box.maxY);

    record.template Field<int32_t>(link.linkLength);
    // A link of length 80 with distance 80 and no waypoint needs neither in the record. If one of
    // them differs both are told, the waypoint further down, after the connections.
    const bool isInner = record.Choose(
        TFlags::IsInner, link.distance == link.linkLength && link.waypoint == TWaypointMatchData::kNoNumber);
    if (isInner) {
        link.distance = link.linkLength;
        link.waypoint = TWaypointMatchData::kNoNumber;
    } else {
        record.template Field<int32_t>(link.distance);
    }
    record.template Field<int32_t>(link.time);
    if (!record.Is(TFlags::NextTurnAsBefore, link.nextTurn, before.nextTurn)) {
        record.Below(link.nextTurn, before.nextTurn);
        before.nextTurn = link.nextTurn;
    }
    auto firstConnection = static_cast<int32_t>(link.firstConnection);
    if (!record.Is(TFlags::FirstConnectionAsBefore, firstConnection, before.firstConnection)) {
        record.Below(firstConnection, before.firstConnection);
        before.firstConnection = firstConnection;
    }
    link.firstConnection = static_cast<uint32_t>(firstConnection);
    if (!record.Is(TFlags::NoConnections, link.connectionCount, uint8_t{0}))
        record.template Field<uint8_t>(link.connectionCount);
    if (!isInner) record.template Field<int16_t>(link.waypoint);

    if (!IsTold(record, TFlags::FlagsAsBefore, link.flags, before.flags, TFlags::NoFlags, uint16_t{0})) {
        record.template Field<uint16_t>(link.flags);
        before.flags = link.flags;
    }
    TransferByte(record, TFlags::RightTurnsAsBefore, TFlags::NoRightTurns, link.rightTurns, before.rightTurns);
    TransferByte(record, TFlags::LeftTurnsAsBefore, TFlags::NoLeftTurns, link.leftTurns, before.leftTurns);
    // Road class 3 and traffic class 2 become 0x23. Four bits of each are kept, so a class above
    // 15 would not come back the same.
    auto classes = static_cast<uint8_t>((link.roadClass & 0xF) | link.trafficClass << 4);
    TransferByte(record, TFlags::ClassesAsBefore, TFlags::NoClasses, classes, before.classes);
    link.roadClass = classes & 0xF;
    link.trafficClass = classes >> 4;
    if (!record.Is(TFlags::SpeedAsBefore, link.speed, before.speed)) {
        record.template Field<uint8_t>(link.speed);
        before.speed = link.speed;
    }
    // Packed like the classes, so 1 and 2 give 0x21, but compared with 0 alone: these turns are
    // not remembered from link to link.
    auto turns = static_cast<uint8_t>((link.sameTurns & 0xF) | link.likelySameTurns << 4);
    if (!record.Is(TFlags::NoSameTurns, turns, uint8_t{0})) record.template Field<uint8_t>(turns);
    link.sameTurns = turns & 0xF;
    link.likelySameTurns = turns >> 4;

    // The record number has no flag and is told against that of the last link. The tile is told in
    // full when it changes, so neighbours in one tile need just a flag for it.
    auto number = static_cast<int32_t>(link.link.record);
    record.Above(number, before.record);
    before.record = number;
    uint32_t tile = link.link.tile.GetWord();
    if (!record.Is(TFlags::TileAsBefore, tile, before.tile)) {
        record.template Field<uint32_t>(tile);
        before.tile = tile;
    }
    link.link = {static_cast<uint32_t>(number), TTileId::FromWord(tile)};
}

// As with the manoeuvres, a failed read takes back what Transfer did to m_previous, so the link
// can be read again.
void CLinkRecords::Read(z48PByteCursor& from, TLinkPathData& link) {
    const TPrevious before = m_previous;
    TRecordReader<uint16_t> record(from);
    Transfer(record, link);
    if (!from.Ok()) m_previous = before;
}

void CLinkRecords::Write(z48std::vector<uint8_t>& to, const TLinkPathData& link) {
    TRecordWriter<uint16_t> record(to);
    TLinkPathData copy = link;
    Transfer(record, copy);
}
