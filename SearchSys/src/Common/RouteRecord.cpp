/*
 * Decodes the road link records of a tile in steps that build on one another. ReadRouteRecord
 * takes the head of a record, and the counts and flags it finds steer ReadConnections and
 * ReadSignTargets, which walk the same connection block, as well as ReadChain. ReadChainPart
 * serves the links that share the points of an earlier record. Nothing in the data is tagged, so a
 * value that is not needed must still be decoded, or all that follows is misread.
 */
#include "SearchSys/src/Common/RouteRecord.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"

namespace {

TDtmEntry ReadTime(z48PByteCursor& from) {
    // Each bit stands for a value that is there, the highest for the first.
    const uint8_t present = from.Read<uint8_t>();
    TDtmEntry time;
    for (size_t i = 0; i < time.bounds.size(); ++i) {
        // The shift binds before the mask, so 0x80 is the bit of the first bound. A present byte
        // of 0xC1 reads two bounds and the kind; the other bounds become UINT16_MAX.
        time.bounds[i] = present & 0x80 >> i ? from.Read<uint16_t>() : UINT16_MAX;
    }
    // The default has the lowest seven bits set, one for each weekday.
    time.weekdays = present & 2 ? from.Read<uint8_t>() : INT8_MAX;
    time.kind = present & 1 ? from.Read<uint8_t>() : 0;
    return time;
}

// Reads the manoeuvres into the list, or past them when the list is empty. A list that is given
// needs room for kMaxManoeuvres entries, because the count is checked against that number and not
// against the size of the list.
bool ReadManoeuvres(z48PByteCursor& from, const TRecordPlace& place, TRouteRecord& record,
                    std::span<TCdmEntry> manoeuvres) {
    record.manoeuvres = from.Read<uint8_t>();
    if (record.manoeuvres > TLinkRoutingData::kMaxManoeuvres) {
        Z48_LOG(Error, "%s: CDM count (%d) is out of allowed range by offset %i, tile %d", place.reader,
                record.manoeuvres, place.record, place.tile.GetWord());
        return false;
    }
    // Takes every entry in turn when there is no list, so that the cursor still gets behind them.
    TCdmEntry skipped;
    for (uint32_t i = 0; i < record.manoeuvres; ++i) {
        TCdmEntry& manoeuvre = manoeuvres.empty() ? skipped : manoeuvres[i];
        manoeuvre.word = from.Read<uint16_t>();
        manoeuvre.timeCount = manoeuvre.word & TRestriction::IsTimed ? from.Read<uint8_t>() : 0;
        // Must come before the loop below, which fills times without a check of its own.
        if (manoeuvre.timeCount > TCdmEntry::kMaxTimes) {
            Z48_LOG(Error, "%s: CDM DTM count (%d) is out of allowed range by offset %i, tile %d", place.reader,
                    manoeuvre.timeCount, place.record, place.tile.GetWord());
            return false;
        }
        for (uint32_t time = 0; time < manoeuvre.timeCount; ++time) manoeuvre.times[time] = ReadTime(from);
        // Adds up how many values the connection block holds for the manoeuvres; ReadSignTargets
        // needs the sum to skip them.
        record.manoeuvreLinks += manoeuvre.word & TRestriction::HasSecondLink ? 2 : 1;
    }
    return true;
}

// To a neighbour: 1 is the next column or row, 2 the one before.
TTileId StepToNeighbour(TTileId tile, uint32_t step) {
    // Step 9 has column code 1 and row code 2: one column on, one row back. Higher bits are masked
    // off, so callers may pass the whole value.
    const auto move = [](uint32_t at, uint32_t code) { return code & 1 ? at + 1 : code & 2 ? at - 1 : at; };
    return {move(tile.GetColumn(), step & 3), move(tile.GetRow(), step >> 2 & 3), tile.GetLevel()};
}

// Up to seven columns and rows away, each with its sign first.
TTileId StepFar(TTileId tile, uint32_t step) {
    // Step 0x25 has column code 5, which is two back, and row code 2, which is one on.
    const auto move = [](uint32_t at, uint32_t code) { return code & 1 ? at - (code >> 1 & 7) : at + (code >> 1 & 7); };
    return {move(tile.GetColumn(), step & 0xF), move(tile.GetRow(), step >> 4 & 0xF), tile.GetLevel()};
}

// 0 stands for none.
uint32_t ToRecord(uint32_t stored) {
    return stored == 0 ? TLinkRef::kNone : stored - 1;
}

// Walks the points of a chain. The constructor already takes the first point from the bits, so
// Next is called only from the second one on. The bit cursor is shared with the owner, who goes on
// reading behind the last point.
class CPointReader {
public:
    CPointReader(CBitCursor& from, const CHuffman& codes, const vec2i& origin, uint32_t shape)
        : m_from(from),
          m_codes(codes),
          m_fixedWidth(shape & 2),
          m_x(kAxisForms[shape >> 2 & 1][0]),
          m_y(kAxisForms[shape >> 2 & 1][1]) {
        m_point.x = origin.x + (codes.DecodeSymbol(from) >> m_x.firstShift);
        m_point.y = origin.y + (codes.DecodeSymbol(from) >> m_y.firstShift);
    }

    const vec2i& Get() const { return m_point; }
    void Next() {
        // Two statements keep x before y; as arguments of one call their order would not be fixed.
        // With the marked form, x symbol 15 is a step of -3 and y symbol 20 is -2, which moves the
        // point 2 southward.
        const uint32_t x = m_fixedWidth ? m_from.ReadBits(8) : m_codes.DecodeSymbol(m_from);
        const uint32_t y = m_fixedWidth ? m_from.ReadBits(8) : m_codes.DecodeSymbol(m_from);
        // Steps lead north, the points are counted southward.
        m_point += vec2i(m_x.Decode(x), -m_y.Decode(y));
    }

private:
    CBitCursor& m_from;
    const CHuffman& m_codes;
    const bool m_fixedWidth;
    const TAxisForm m_x;
    const TAxisForm m_y;
    vec2i m_point;
};

}  // namespace

// ReadRouteRecord does not call this, and ReadConnections fills data.connections without a bound,
// so the check belongs between the two.
bool TRouteRecord::CheckConnections(const TRecordPlace& place) const {
    const uint32_t count = connections.first + connections.second;
    return Z48_LOG_UNLESS(count <= TLinkRoutingData::kMaxConnections,
                          "%s: connected links are out of range (%d) by offset %i, tile %d", place.reader, count,
                          place.record, place.tile.GetWord());
}

bool ReadRouteRecord(z48PByteCursor& from, ERouteForm form, uint32_t fieldSize, const CMapBaseValues& values,
                     const TRecordPlace& place, TRouteRecord& record, std::span<TCdmEntry> manoeuvres) {
    record = {};
    const bool isComposed = form == ERouteForm::ComposedLink;
    // The lowest byte comes first: 0x34 0x12 gives 0x1234.
    for (uint32_t i = 0; i < fieldSize; ++i) record.firstField |= uint32_t{from.Read<uint8_t>()} << 8 * i;
    if (isComposed) record.linkPosition = DecodeCompactInt(from);

    // The numbers of connections, either as they are or by a scheme.
    uint32_t word = from.Read<uint8_t>();
    // The last row of presets serves the records that spell out their counts.
    size_t scheme = values.roadPresets.size() - 1;
    if (word & 1) {
        // Bytes 0xC5 0x00 mean three connections at the start and two at the end. The shift then
        // brings the flags and the preset to the bits where the short form has them, so the lines
        // below fit both.
        word |= uint32_t{from.Read<uint8_t>()} << 8;
        record.connections = {static_cast<uint8_t>(word >> 6 & 0x1F), static_cast<uint8_t>(word >> 1 & 0x1F)};
        word >>= 8;
    } else {
        scheme = word >> 1 & 7;
        record.connections = CMapDB::GetConLinks(static_cast<uint8_t>(scheme));
    }
    record.connectionsTellLayer = word & 0x40;
    record.beginsChain = word & 0x80;
    if (!isComposed) record.traits = from.Read<uint8_t>();
    // 0 means that the attributes are written out; 1 to 3 choose a column of the scheme's presets.
    const uint32_t preset = word >> 4 & 3;
    record.attributes = preset == 0 ? from.Read<uint16_t>() : values.roadPresets[scheme][preset - 1];
    record.value = DecodeCompactInt(from);

    constexpr uint32_t kFerry = 10, kCarTrain = 11;
    if (const uint32_t speeds = record.attributes >> TLinkAttributes::kFirstSpeedBit;
        speeds == kFerry || speeds == kCarTrain) {
        const auto readUnsigned = [&] { return static_cast<int32_t>(DecodeCompactInt(from)); };
        // Braces evaluate from left to right, which keeps these four reads in order.
        record.ferryValues = {readUnsigned(), readUnsigned(), DecodeCompactIntSigned(from),
                              DecodeCompactIntSigned(from)};
    }
    if (record.attributes & TLinkAttributes::HasRestrictions && !ReadManoeuvres(from, place, record, manoeuvres)) {
        // Makes a bad count look like a record that ended early, so the cursor also tells later
        // readers of it.
        from.Fail();
    }
    return from.Ok();
}

// Expects data to hold the tile, the layer, both connection counts and the manoeuvre words
// already; they decide what is read.
void ReadConnections(z48PByteCursor& from, ERouteForm form, const TRouteRecord& record, TLinkRoutingData& data) {
    const bool isComposed = form == ERouteForm::ComposedLink;
    const bool tellsLayer = !isComposed && record.connectionsTellLayer;
    const bool steps[] = {(record.value & 1) != 0, (record.value & 2) != 0};
    const TTileId tile = data.link.tile;
    if (!isComposed && record.attributes & TLinkAttributes::PartOfComposed) data.partOf = DecodeCompactInt(from);

    uint32_t sum = 0;
    for (uint32_t i = 0; i < uint32_t{data.connectionsAtStart} + data.connectionsAtEnd; ++i) {
        const bool atEnd = i >= data.connectionsAtStart;
        // Links are stored as differences from the one before, and each end counts anew: 5 and 3
        // mean 5 and 8.
        if (i == data.connectionsAtStart) sum = 0;
        sum += DecodeCompactInt(from);
        // With a layer and a step, a sum of 70 is layer 2 and value 17, thus record 1 in the next
        // column.
        const uint32_t value = tellsLayer ? sum >> 2 : sum;
        data.connections[i].layer = tellsLayer ? sum & 3 : data.layer;
        data.connections[i].link =
            steps[atEnd] ? TLinkRef{value >> 4, StepToNeighbour(tile, value)} : TLinkRef{value, tile};
    }

    // A manoeuvre does not tell at which end it lies, so one end that may leave the tile is enough
    // for all to carry a step.
    const bool mayStep = steps[0] || steps[1];
    for (TCdmEntry& manoeuvre : std::span(data.manoeuvres).first(data.manoeuvreCount)) {
        const uint32_t value = DecodeCompactInt(from);
        if (manoeuvre.word & (TRestriction::IsAccess | TRestriction::IsOneWay)) {
            manoeuvre.first = {value, tile};  // a value of its own
        } else {
            manoeuvre.first = mayStep && value != 0 ? TLinkRef{ToRecord(value >> 4), StepToNeighbour(tile, value)}
                                                    : TLinkRef{ToRecord(value), tile};
        }
        manoeuvre.second = {TLinkRef::kNone, tile};
        if (isComposed || !(manoeuvre.word & TRestriction::HasSecondLink)) continue;
        const uint32_t second = DecodeCompactInt(from);
        // 2053 is odd, so it holds a step: record 3, one column on. Even values stay in the tile.
        manoeuvre.second = second & 1 ? TLinkRef{ToRecord(second >> 9), StepFar(tile, second >> 1)}
                                      : TLinkRef{ToRecord(second >> 1), tile};
    }
}

void ReadSignTargets(z48PByteCursor& from, const TRouteRecord& record, TTileId tile, std::span<TLinkSign> signs) {
    // Counts the values as ReadConnections takes them for ERouteForm::Link, so the cursor must
    // stand at the beginning of the block. A change there has to be repeated here.
    const uint32_t before = record.connections.first + record.connections.second +
                            (record.attributes & TLinkAttributes::PartOfComposed ? 1u : 0u) + record.manoeuvreLinks;
    for (uint32_t i = 0; i < before; ++i) DecodeCompactInt(from);
    for (TLinkSign& sign : signs) {
        constexpr uint32_t kNoTarget = 0x3FFFFFFF;
        const uint32_t value = DecodeCompactInt(from);
        // Signs have a mark of their own for no target, so the record is not shifted by one as in
        // ToRecord.
        sign.target = value == kNoTarget ? TLinkRef{TLinkRef::kNone, tile}
                      : value & 1        ? TLinkRef{value >> 9, StepFar(tile, value >> 1)}
                                         : TLinkRef{value >> 1, tile};
    }
}

TChainData ReadChain(z48PByteCursor& from, const CHuffman& codes, const TRouteRecord& record, const vec2i& origin,
                     uint32_t maxPoints, z48std::vector<vec2i>& points) {
    TChainData chain;
    chain.traits = from.Read<uint8_t>();
    CBitCursor bits(from);
    // Bit 0 tells of followers, bit 1 of steps with a fixed width, bit 2 of the axis form with
    // marks.
    const uint32_t shape = bits.ReadBits(3);
    chain.hasFollowers = shape & 1;
    // A line has at least two points, so symbol 0 stands for 2.
    const uint32_t count = codes.DecodeSymbol(bits) + 2u;
    chain.ownPoints = chain.hasFollowers ? codes.DecodeSymbol(bits) + 2u : count;
    // Checked before the list grows, so a damaged count cannot ask for more than maxPoints.
    if (count > maxPoints || chain.ownPoints > count) bits.Fail();

    points.resize(bits.Ok() ? count : 0);
    CPointReader reader(bits, codes, origin, shape);
    for (size_t i = 0; i < points.size() && bits.Ok(); ++i) {
        if (i > 0) reader.Next();
        points[i] = reader.Get();
    }

    if (record.traits & TRouteRecord::HasName) chain.name = codes.DecodeLongValue(bits);
    const uint32_t area = codes.DecodeLongValue(bits);
    chain.adminArea = area >> 1;
    if (area & 1) {
        constexpr uint32_t kUnit = 5;  // km/h
        const uint32_t speeds = codes.DecodeSymbol(bits);
        // Symbol 202 gives 50 km/h along and 30 against. The highest, 155, stays clear of
        // UINT8_MAX, which means not told.
        chain.speeds[0] = static_cast<uint8_t>((speeds & 0x1F) * kUnit);
        chain.speeds[1] = static_cast<uint8_t>((speeds >> 5 & 0x1F) * kUnit);
    }
    // Puts the byte cursor behind the bits that were read.
    from = bits.GetBytes();
    return chain;
}

// An even symbol holds both numbers: 518 is five points from point 3 on. An odd one holds only the
// count, and the next symbol gives the first point. That is at least 1, as point 0 belongs to the
// link that begins the chain.
uint32_t ReadChainPart(z48PByteCursor& from, const CHuffman& codes, TChainPart& part) {
    const uint32_t distance = DecodeCompactInt(from);
    CBitCursor bits(from);
    const uint32_t symbol = codes.DecodeSymbol(bits);
    if (symbol & 1) {
        part.count = (symbol >> 1) + 2;
        part.first = codes.DecodeSymbol(bits) + 1u;
    } else {
        part.count = (symbol >> 1 & 0x7F) + 2;
        part.first = (symbol >> 8) + 1;
    }
    from = bits.GetBytes();
    return distance;
}
