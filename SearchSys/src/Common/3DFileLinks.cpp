// Links as drawing, positioning and guidance need them.
#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/Z48WWmInfo.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/Text/Folding.h"
#include "SearchSys/src/Common/3DFile.h"

namespace {

// Gathers the traits from three words: the link's own attributes, the traits of its chain, and
// those of a route record, from which just HasSigns is taken. TakeChainPart calls this once the
// chain is known, since a follower doesn't hold the chain's traits itself.
uint16_t MakeRoadTraits(uint16_t attributes, uint8_t ofChain, uint8_t ofRecord) {
    uint16_t traits = 0;
    const auto take = [&](uint32_t word, uint32_t bit, uint16_t trait) { traits |= word & bit ? trait : 0; };
    take(attributes, TLinkAttributes::ForPedestrians, TRoadTraits::ForPedestrians);
    take(attributes, TLinkAttributes::Marked, TRoadTraits::Marked);
    take(attributes, TLinkAttributes::ForFirstVehicle, TRoadTraits::ForCars);
    take(attributes, TLinkAttributes::ForSecondVehicle, TRoadTraits::ForSecondVehicle);
    take(attributes, TLinkAttributes::Tunnel, TRoadTraits::Tunnel);
    take(attributes, TLinkAttributes::OnlyAlong, TRoadTraits::OnlyAlong);
    take(attributes, TLinkAttributes::OnlyAgainst, TRoadTraits::OnlyAgainst);
    // The one inverted source: the map marks what is open to through traffic, the result what is
    // not. With attributes of 0 this trait is set and the others taken from attributes stay clear.
    // The lambda's 32-bit word holds the complement without loss.
    take(~attributes, TLinkAttributes::ForThroughTraffic, TRoadTraits::NoThroughTraffic);
    take(ofChain, TChainData::Roundabout, TRoadTraits::Roundabout);
    take(ofChain, TChainData::Ramp, TRoadTraits::Ramp);
    take(ofChain, TChainData::ControlledAccess, TRoadTraits::ControlledAccess);
    take(ofChain, TChainData::Private, TRoadTraits::Private);
    take(ofChain, TChainData::Connector, TRoadTraits::Connector);
    take(ofChain, TChainData::InJunction, TRoadTraits::InJunction);
    take(ofChain, TChainData::Carriageway, TRoadTraits::Carriageway);
    take(ofRecord, TRouteRecord::HasSigns, TRoadTraits::HasSigns);
    return traits;
}

}  // namespace

// Names lie in the grid tile that belongs to the road tile, not in the road tile itself. Their
// section starts are kept here because the chains and signs store offsets that ToPosition turns
// into positions. Without valid tile data nameTile is still set, but both starts stay as they
// were.
void C3DFile::FindNames(TRoads& roads) const {
    roads.nameTile = MakeGridTileId(roads.tile);
    const TSearchSysTileData data = GetMap().GetSearchSysTileData(roads.nameTile);
    if (!data.valid) return;
    roads.names = data.header.strings.position;
    roads.administrative = data.header.administrative.position;
}

// With kNone neither string is touched, so the caller has to hand over strings that are already
// empty if it wants an empty result. The voice string is written just when forVoice is set, and
// then the markers are stripped from the text as well.
void C3DFile::ReadName(uint32_t position, TTileId tile, bool forVoice, z48PWStringBase& text, z48PAStringBase& voice) {
    if (position == TTileSection::kNone) return;
    IReader& reader = GetMap();
    if (!forVoice) {
        text.Assign(reader.ReadString(position, tile));
        return;
    }
    const TNameVariant name = reader.ReadStringWithVoice(position, tile);
    text.Assign(name.text);
    StrOps::StripMarkers(text);
    voice.AssignW(name.voice);
}

// Reads the first link of a chain for one of its followers, which stores no more than its part of
// the chain. The result stays in the chain of the thread, so when a whole tile is read the next
// followers of the same master find it there.
bool C3DFile::ReadRutDataFromMaster(const TRoads& roads, uint32_t master, TChain& chain) {
    // Where a whole tile is read, the links of a chain come one after another.
    const bool isKnown = !roads.records.empty() && chain.offset == master;
    if (isKnown) return true;
    // Cleared before decoding starts, because the record and the points are overwritten step by
    // step. If a step fails, the offset must not claim that the chain still holds a complete
    // master.
    chain.offset = TLinkRef::kNone;
    const CMapBaseValues& map = GetValues();
    const TRecordPlace place{"ReadRutDataFromMaster", master, roads.tile};
    // The master is read with a buffer of its own: the caller's cursor was made with the record
    // buffer, and ReadLink goes on from that cursor to signs and house numbers after this returns.
    z48PByteCursor from = GetRecord(roads, master, map.routeRecordSize, m_threads.Get().chainRecord);
    if (!ReadRouteRecord(from, ERouteForm::Link, roads.layout.fieldSize, map, place, chain.record)) return false;
    if (!chain.record.beginsChain) {
        Z48_LOG(Error, "ReadRutDataFromMaster: Master link is marked as slave by offset %i, tile %d", master,
                roads.tile.GetWord());
        return false;
    }
    chain.data = ReadChain(from, GetMap().GetRoadCodes(), chain.record, roads.origin, map.maxShapePoints, chain.points);
    // A follower led here, so a master that denies having followers contradicts it. The distance
    // or the record is then wrong, and its shape must not be used.
    if (!chain.data.hasFollowers) {
        Z48_LOG(Error, "ReadRutDataFromMaster: Master link is marked as slave-less by offset %i, tile %d", master,
                roads.tile.GetWord());
        return false;
    }
    if (from.Ok()) chain.offset = master;
    return from.Ok();
}

bool C3DFile::TakeChainPart(const TRoads& roads, const TChain& chain, const TRouteRecord& link, TChainPart part,
                            uint16_t flags, TLinkAllData& data) {
    // The part has to lie within the points of the chain. Of 10 points, first 7 with count 3
    // passes and count 4 is refused. The sum is made in 64 bits so that large values can't wrap
    // round and pass.
    if (uint64_t{part.first} + part.count > chain.points.size()) return false;
    const bool isReversed = link.traits & TRouteRecord::IsReversed;
    if (flags & kRLT_POINTS) {
        const std::span<const vec2i> points = std::span(chain.points).subspan(part.first, part.count);
        data.points.assign(points.begin(), points.end());
        // The chain keeps its points in one order for all its links. A reversed link gets its copy
        // turned round, while the chain stays as it is for the next follower.
        if (isReversed) std::reverse(data.points.begin(), data.points.end());
    }
    data.traits = MakeRoadTraits(link.attributes, chain.data.traits, chain.record.traits);
    data.leftHandTraffic = chain.data.traits & TChainData::LeftHandTraffic;
    data.namePosition = ToPosition(roads.names, chain.data.name);
    data.adminPosition = ToPosition(roads.administrative, chain.data.adminArea);
    // Those of the other links are told for the direction of the first one.
    const bool isFirstReversed = chain.record.traits & TRouteRecord::IsReversed;
    // For the first link its own reversal decides, for a follower whether it differs from the
    // first. If both are reversed, true != true gives false and speedAlong is speeds[0]; if just
    // one of them is, speedAlong is speeds[1].
    const bool swaps = link.beginsChain ? isReversed : isReversed != isFirstReversed;
    data.speedAlong = chain.data.speeds[swaps];
    data.speedAgainst = chain.data.speeds[!swaps];
    // The positions above are set whatever the flags say; the texts cost further reads and are
    // fetched on request. Voice without kRLT_NAMETEXT has no effect here.
    if (flags & kRLT_NAMETEXT)
        ReadName(data.namePosition, roads.nameTile, flags & kRLT_VOICE, data.name, data.voiceName);
    return true;
}

// Signs stand between the chain and the house numbers, so their numbers are consumed even when the
// caller doesn't want them. The targets lie elsewhere, in the connections of the section, and are
// read for wanted signs alone.
bool C3DFile::ReadSigns(const TRoads& roads, z48PByteCursor& from, const TRouteRecord& record, uint16_t flags,
                        TLinkAllData& data) {
    const CMapBaseValues& map = GetValues();
    const uint32_t count = from.Read<uint8_t>();
    if (count > map.maxSigns) {
        Z48_LOG(Error, "Sign count %d is oout of range (%d) for route offset %d, tile %d", count, map.maxSigns,
                data.link.record, roads.tile.GetWord());
        // With a count that can't be right, nobody knows where the signs end. Failing the cursor
        // keeps ReadLink from taking the bytes that follow for house numbers.
        from.Fail();
        return false;
    }
    if (flags & kRLT_SIGNS) data.signs.resize(count);
    z48PAString none;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t exitNumber = DecodeCompactInt(from), second = DecodeCompactInt(from);
        const uint32_t text = DecodeCompactInt(from);
        // Skips the texts but not the three numbers above, which move the cursor on to the next
        // sign.
        if (!(flags & kRLT_SIGNS) || !from.Ok()) continue;
        TLinkSign& sign = data.signs[i];
        ReadName(ToPosition(roads.names, exitNumber), roads.nameTile, false, sign.exitNumber, none);
        ReadName(ToPosition(roads.names, second), roads.nameTile, false, sign.secondText, none);
        ReadName(ToPosition(roads.names, text), roads.nameTile, flags & kRLT_VOICE, sign.text, sign.voice);
    }
    if (data.signs.empty()) return true;

    // The connections fill the end of the section, and the record's place counts from their start.
    // A section at 1000 of size 500 with 80 bytes of connections and place 12 gives 1000 + 500 -
    // 80 + 12 = 1432.
    const uint32_t position =
        roads.section.position + roads.section.size - roads.layout.connectionsSize + record.GetConnectionPlace();
    z48PByteCursor block(
        Read(m_threads.Get().connections, map.connectionBlockSize, position, TMapDataTypes::Roads, roads.tile));
    ReadSignTargets(block, record, roads.tile, data.signs);
    return Z48_LOG_UNLESS(block.Ok(), "ReadLinkDraw: failed to read record from offset %i, tile %d", position,
                          roads.tile.GetWord());
}

// Clears the whole address first, so a side without a pattern ends up with an empty one. ReadLink
// gets here just for links with houses; for others the address keeps what the caller had in it.
void C3DFile::ReadAddressRecord(const TRoads& roads, const THouseNumbers& houses, TLocAddressRecord& address) {
    address = {};
    const auto take = [&](const THouseSide& side, TLocAddressSide& to) {
        to.houses = side;
        const uint32_t pattern = ToPosition(roads.names, side.pattern);
        if (pattern != TTileSection::kNone) to.pattern = GetMap().ReadString(pattern, roads.nameTile);
    };
    take(houses.left, address.left);
    take(houses.right, address.right);
}

// Decodes one record in its stored order: route record, chain or part of a chain, signs, house
// numbers. The cursor is left behind the record, which lets a caller go on to the next one even
// after some faults of the chain. Voice may be asked for only together with kRLT_NAME.
bool C3DFile::ReadLink(const TRoads& roads, uint32_t offset, z48PByteCursor& from, uint16_t flags, TLinkAllData& data,
                       TLocAddressRecord* address) {
    Z48_ASSERT_AS(!(flags & kRLT_VOICE) || (flags & kRLT_NAME), "!(uiFlags & kRLT_VOICE) || (uiFlags & kRLT_NAME)");
    const CMapBaseValues& map = GetValues();
    const TRecordPlace place{"ReadLinkDraw", offset, roads.tile};
    const auto tile = static_cast<int32_t>(roads.tile.GetWord());
    data.Reset({offset, roads.tile});
    TRouteRecord record;
    if (!ReadRouteRecord(from, ERouteForm::Link, roads.layout.fieldSize, map, place, record)) return false;
    // Has to come before ReadSigns, which computes a position from the connection place of this
    // record.
    if (flags & kRLT_SIGNS && !record.CheckConnections(place)) return false;
    data.roadClass = record.GetClass();
    data.noTurnAroundAgainst = record.traits & TRouteRecord::NoTurnAroundAgainst;
    data.noTurnAroundAlong = record.traits & TRouteRecord::NoTurnAroundAlong;
    data.hasHouses = record.traits & TRouteRecord::HasHouses;

    // Whatever is wrong with the chain, the rest of the record tells where the next one begins.
    bool isSound = true;
    TChain& chain = m_threads.Get().chain;
    const CHuffman& codes = GetMap().GetRoadCodes();
    if (record.beginsChain) {
        chain.record = record;
        chain.data = ReadChain(from, codes, record, roads.origin, map.maxShapePoints, chain.points);
        // The chain is offered to later links just when it was read completely and has followers.
        // Otherwise kNone makes ReadRutDataFromMaster read the master anew.
        chain.offset = from.Ok() && chain.data.hasFollowers ? offset : TLinkRef::kNone;
        if (record.traits & TRouteRecord::IsReversed && !chain.data.hasFollowers) {
            Z48_LOG(Error,
                    "ReadLinkDraw: Strange link for offset %d, tile %d. Points are inverted and no slave links exist",
                    offset, tile);
            isSound = false;
        }
        isSound = isSound && from.Ok() && TakeChainPart(roads, chain, record, {0, chain.data.ownPoints}, flags, data);
    } else {
        TChainPart part;
        const uint32_t distance = ReadChainPart(from, codes, part);
        // The distance counts backwards from this record: 120 at offset 400 leads to the master at
        // 280. A distance beyond the offset would wrap round in the subtraction below, so it is
        // refused first.
        if (distance > offset) {
            Z48_LOG(Error, "ReadLinkDraw: Corrupt master link position %d for offset %d, tile %d", distance, offset,
                    tile);
            // The master costs another read and is fetched when a flag needs something from it.
            // With kRLT_ADDRESS alone, for example, a follower's points, traits and speeds stay as
            // Reset left them.
            isSound = false;
        } else if (from.Ok() && flags & (kRLT_POINTS | kRLT_NAME | kRLT_MASTERDATA | kRLT_NAMEFIELDS)) {
            isSound = Z48_LOG_UNLESS(
                          ReadRutDataFromMaster(roads, offset - distance, chain),
                          "ReadLinkDraw: failed to read master record from position (%i) by route record %d, tile %d",
                          offset - distance, offset, tile) &&
                      TakeChainPart(roads, chain, record, part, flags, data);
        }
    }
    // Depends on the cursor and not on isSound, so the signs are passed over after a bad chain
    // too. The &= keeps an earlier failure.
    if (from.Ok() && record.traits & TRouteRecord::HasSigns) isSound &= ReadSigns(roads, from, record, flags, data);
    if (data.hasHouses) {
        // Read even if no address is wanted, to bring the cursor to the end of the record.
        const THouseNumbers houses = ReadHouseNumbers(from);
        if (address && flags & kRLT_ADDRESS) ReadAddressRecord(roads, houses, *address);
    }
    return isSound && from.Ok();
}

// Opens the tile, finds its names and decodes one link. FindNames has to follow OpenRoads, which
// fills in the tile it starts from. NotThere is passed on as it is; other errors become Failure.
// Data is reset first, so it holds no older link when the tile can't be opened.
C3DFile::TReadMapError C3DFile::ReadLinkDraw(const TLinkRef& link, uint16_t flags, TLinkAllData& data,
                                             TLocAddressRecord* address) {
    data.Reset(link);
    TRoads roads;
    const TReadMapError error = OpenRoads(link.tile, roads);
    if (error != IReader::Success) return error == IReader::NotThere ? IReader::NotThere : IReader::Failure;
    FindNames(roads);
    z48PByteCursor from = GetRecord(roads, link.record, GetValues().routeRecordSize, m_threads.Get().record);
    return from.Ok() && ReadLink(roads, link.record, from, flags, data, address) ? IReader::Success : IReader::Failure;
}

// The link is decoded into the thread's own data and the points are copied from there, so that
// data of an earlier call in the same thread is lost. Points and class are handed over after an
// error too, and the status decides whether they count. A tile that is not there is not logged.
C3DFile::TReadMapError C3DFile::GetLinkDrawPoints(const TLinkRef& link, z48std::vector<vec2i>& points,
                                                  uint8_t* roadClass) {
    if (!link.tile.IsValid()) {
        Z48_LOG(Error, "GetLinkDrawPoints: uiTileID == Z48UINT_MAX");
        return IReader::Failure;
    }
    TLinkAllData& data = m_threads.Get().link;
    const TReadMapError error = ReadLinkDraw(link, kRLT_POINTS, data);
    if (error == IReader::Failure) Z48_LOG(Error, "GetLinkDrawPoints(): Error reading record( %u )!", link.record);
    points = data.points;
    if (roadClass) *roadClass = data.roadClass;
    return error;
}

bool C3DFile::GetLinkDrawAttribute(const TLinkRef& link, TLinkAllData& data) {
    // Level 0 is accepted just with the word 0; other tiles of that level are refused.
    if (!link.tile.IsValid() || (link.tile.GetLevel() == 0 && link.tile.GetWord() != 0)) {
        Z48_LOG(Error, "GetLinkDrawAttribute: nTileID have incorrect value (not a grid id)! ");
        return false;
    }
    return Z48_LOG_UNLESS(ReadLinkDraw(link, kRLT_MASTERDATA | kRLT_DRAW, data) == IReader::Success,
                          "FindNearestMapObject : Route record at index %i and tile %i could not be read! ",
                          link.record, link.tile.GetWord());
}

C3DFile::TReadMapError C3DFile::GetLinkDrawData(const TLinkRef& link, TLinkAllData& data, bool full) {
    // kRLT_NAME has to stay in this set, as ReadLink asserts it wherever kRLT_VOICE is given.
    constexpr uint16_t kTexts = kRLT_SIGNS | kRLT_NAME | kRLT_NAMEFIELDS | kRLT_VOICE | kRLT_NAMETEXT;
    constexpr uint16_t kFlags = kRLT_POINTS | kRLT_MASTERDATA | kRLT_DRAW;
    if (!GetReader()) return IReader::Failure;
    if (!link.tile.IsValid()) {
        Z48_LOG(Error, "GetLinkDrawData: uiTileID == Z48UINT_MAX!");
        return IReader::Failure;
    }
    if (link.tile.GetLevel() != GetValues().levelCount) {
        Z48_LOG(Error, "GetLinkDrawData: uiTileID have incorrect value (not a grid id)! ");
        return IReader::Failure;
    }
    const TReadMapError error = ReadLinkDraw(link, full ? kFlags | kTexts : kFlags, data);
    if (error == IReader::NotThere) {
        Z48_LOG(Error, "GetLinkDrawData: Tile %i is not available! ", link.tile.GetWord());
    } else if (error != IReader::Success) {
        Z48_LOG(Error, "GetLinkDrawData: Route record at index %i and tile %i could not be read! ", link.record,
                link.tile.GetWord());
    } else if (full && data.adminPosition != TTileSection::kNone) {
        constexpr uint8_t kUnreadable = 0;  // while its map is being deleted
        // The area's position was built from the section starts of the grid tile, so the same tile
        // has to be given here and not the road tile of the link.
        const uint8_t country = GetMap().GetAdminAreaCtry(data.adminPosition, MakeGridTileId(link.tile));
        data.countryCode.AssignA(CZ48WWmInfo::GetCountry(country).iso3);
        Z48_ASSERT_AS(country == kUnreadable || data.countryCode.GetLength() == 3,
                      "pLinkAllData->wszCountryISO3.GetLength() == 3");
    }
    return error;
}
