// The records of the location search: streets with their links, and points.
#include <algorithm>

#include "Engine/MapRes/Data/MapLocationFiles.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/Text/Script.h"
#include "SearchSys/src/Common/3DFileWalks.h"
#include "SearchSys/src/Common/HelperFunctions.h"

// Reads on from a place among the locations of the selected file.
class C3DFile::CLocationStream {
public:
    // Reads nothing yet. The cursor starts without bytes, so the first call of Next brings the
    // first part.
    CLocationStream(C3DFile& file, uint32_t position) : m_file(file), m_position(position) {}

    // The next item is there as a whole, as far as the file goes.
    z48PByteCursor& Next() {
        // Has to be at least as long as whatever is read after one call of Next; a longer item
        // could run over the end of a part.
        constexpr size_t kLongestItem = 16;
        if (m_from.Ok() && m_from.Remaining() < kLongestItem && !m_isLast) {
            // Moves to the first unread byte, so the rest of the old part is read again with the
            // new one. From position 1000 with 500 of 512 bytes used, 12 are left, fewer than 16,
            // and the next part starts at 1500. The bytes are read with the thread's location
            // buffer, which a second stream in the same thread would share.
            m_position += static_cast<uint32_t>(m_from.Position());
            constexpr size_t kPart = 512;
            const std::span<const uint8_t> part =
                m_file.Read(m_file.m_threads.Get().location, kPart, m_position, TMapDataTypes::Locations, {});
            m_from = z48PByteCursor(part);
            // A short part means the file ends there. From then on the remaining bytes are used up
            // without reading again, however few they are.
            m_isLast = part.size() < kPart;
        }
        return m_from;
    }
    template <class T>
    T Read() {
        return Next().Read<T>();
    }
    uint32_t ReadNumber() { return DecodeCompactInt(Next()); }
    int32_t ReadSigned() { return DecodeCompactIntSigned(Next()); }

    bool Ok() const { return m_from.Ok(); }
    // Counts from the start of the file and isn't changed by reading a new part, since m_position
    // takes over what the cursor had used. ReadLocationData gets the size of a record from it.
    uint32_t GetPosition() const { return m_position + static_cast<uint32_t>(m_from.Position()); }

private:
    C3DFile& m_file;
    uint32_t m_position;  // of the part that has been read
    z48PByteCursor m_from;
    bool m_isLast = false;
};

// What the record of a street tells, up to its links.
struct C3DFile::TLocationStreet {
    uint32_t linkCount = 0;
    bool shortRecords = false;  // the steps from link to link take a byte each
    bool shortTiles = false;
    std::array<uint32_t, 3> names = {UINT32_MAX, UINT32_MAX, UINT32_MAX};
    vec2i position;  // absolute
    bool hasHouses = false;
    uint32_t record = 0;  // of the first link
    uint32_t tileIndex = 0;

    // Takes the fields in stored order and stops behind the first link; GoToNextLink reads the
    // steps to the others. Bit 0 of the first byte is clear for a street and was checked by the
    // caller. The texts and the position are relative to stringBase and corner, so a caller that
    // uses neither may pass zeros.
    void Read(CLocationStream& from, uint8_t first, uint32_t stringBase, const vec2i& corner) {
        linkCount = first >> 4;
        // Four bits hold up to 15 links, and bit 1 announces a byte with eight lower bits. 0x32
        // followed by 0x10 gives 3 << 8 | 16 = 784 links.
        if (first & 2) linkCount = linkCount << 8 | from.Read<uint8_t>();
        shortRecords = first & 4;
        shortTiles = first & 8;
        const uint32_t name = from.ReadNumber();
        // The two lowest bits tell how many other names follow. The number 42 means text 10 and
        // two more names.
        names[0] = stringBase + (name >> 2);
        for (uint32_t i = 1; i <= (name & 3); ++i) {
            const uint32_t other = from.ReadNumber();
            // With three other names there is no room for them all and none is kept. They are
            // still read, or the coordinates after them would be taken from the wrong bytes.
            if ((name & 3) < names.size()) names[i] = stringBase + other;
        }
        const auto x = static_cast<int32_t>(from.ReadNumber()), y = static_cast<int32_t>(from.ReadNumber());
        // The corner is the one with the least x and the greatest y, and y is stored as a distance
        // downwards from it.
        position = corner + vec2i(x, -y);
        if (linkCount == 0) return;
        // The lowest bit tells whether the street has houses, the rest is the record: 2001 gives
        // houses and record 1000.
        record = from.ReadNumber();
        hasHouses = record & 1;
        record >>= 1;
        tileIndex = from.ReadNumber();
    }
    // To be called once for each link after the first, in order, since both values are steps from
    // the link before. The step of the tile may be negative: the cast makes the unsigned sum wrap,
    // so index 100 with step -3 becomes 97.
    void GoToNextLink(CLocationStream& from) {
        record += shortRecords ? from.Read<uint8_t>() : from.ReadNumber();
        tileIndex += static_cast<uint32_t>(shortTiles ? from.Read<int8_t>() : from.ReadSigned());
    }
};

// Where the texts of a location lie.
struct C3DFile::TLocationTexts {
    std::array<uint32_t, 3> names = {UINT32_MAX, UINT32_MAX, UINT32_MAX};
    TTileId tile;  // of the first name; without one it is in the location file
    // Of the second and third name. For a street it stays unset, because these come from the
    // location file even when the first name is taken from the map.
    TTileId otherTile;
    z48std::vector<uint32_t> parts;  // that make up the name of a numbered point
    vec2i place;                     // of the location itself, from which distances are measured; absolute
    uint32_t adminPosition = TTileSection::kNone;
    TTileId gridTile;
    bool hasAdminOffset = false;  // the record itself tells the area
};

// Text numbers in the location records count from this base. Without location files it is 0.
uint32_t C3DFile::GetLocationStringBase() const {
    IMapLocationFiles* const files = GetMap().GetLocationFiles();
    return files ? files->GetStringIdBase() : 0;
}

// Walks along the links of a street and gives the first one on which FillAddressRecord finds the
// address. True means that the street could be read: without a match the link stays empty, so the
// caller has to look at the link as well.
bool C3DFile::LinkAddressCheck(uint32_t location, std::span<const TLocationSearchToken> tokens, TLinkRef& link) {
    link = {};
    CLocationStream from(*this, location);
    const uint8_t first = from.Read<uint8_t>();
    if (from.Ok() && first & 1) {
        Z48_LOG(Error, "LinkAddressCheck: Invalid record(%i) to parse", location);
        return false;
    }
    TLocationStreet street;
    // Neither names nor position are used here, so base and corner are left at zero.
    street.Read(from, first, 0, {});
    TLocAddressRecord address;
    for (uint32_t i = 0; i < street.linkCount && street.hasHouses && from.Ok(); ++i) {
        if (i > 0) street.GoToNextLink(from);
        const TLinkRef at{street.record, GetGridTileIdOfIndex(street.tileIndex)};
        // The step may have run past the end of the data. Its link must not be looked up then, and
        // the check after the loop reports it.
        if (!from.Ok()) break;
        if (FillAddressRecord(at, address, tokens) == IReader::Failure) {
            Z48_LOG(Error, "LinkAddressCheck: FillAddressRecord failed reading record(%i)", location);
            return false;
        }
        if (address.linkRecord == TLinkRef::kNone) continue;
        link = at;
        return true;
    }
    return Z48_LOG_UNLESS(from.Ok(), "LinkAddressCheck: ReadMapData failed reading LSD record(%i)", location);
}

// A point refers to its record in a tile, or is told as a whole.
C3DFile::TReadMapError C3DFile::ReadLocationPoint(CLocationStream& from, const TLocationQuery& query,
                                                  TLocRecord& record, TLocationTexts& texts) {
    const uint32_t stringBase = GetLocationStringBase();
    const uint32_t node = from.ReadNumber(), tileIndex = from.ReadNumber();
    // A point's own position isn't used for distances: the centre of its tile stands in for it.
    if (query.distanceFrom) texts.place = GetTileCentre(tileIndex);
    // Towns carry their name, area and position in the location record itself when details are
    // asked for, so no tile is opened for them. An area offset of 0 gives NoResult.
    if (query.details && record.type <= LocationKind::kLastTown) {
        texts.names[0] = stringBase + from.ReadNumber();
        record.adminOffset = from.ReadNumber();
        texts.hasAdminOffset = true;
        record.position.x = from.ReadSigned();
        record.position.y = from.ReadSigned();
        record.country = query.country;
        record.subCategory = static_cast<uint8_t>(query.level + 1);
        if (!from.Ok()) return IReader::Failure;
        return record.adminOffset == 0 ? IReader::NoResult : IReader::Success;
    }
    if (record.type == LocationKind::kNumberedStreet) {
        const uint8_t present = from.Read<uint8_t>();
        // The count is stored less one, so a stored 0 means one point. Each set bit of the byte
        // before it stands for one part of the name: 0x05 has bits 0 and 2 set and is followed by
        // two parts.
        const uint32_t count = z48PDecodeCompactInt16(from.Next()) + 1u;
        for (uint32_t i = 0; i < 8; ++i) {
            if (present >> i & 1) texts.parts.push_back(stringBase + from.ReadNumber());
        }
        for (uint32_t i = 0; i < count && from.Ok(); ++i) {
            const uint32_t text = stringBase + from.ReadNumber();
            const int32_t x = from.ReadSigned(), y = from.ReadSigned();
            // Points beyond the limit are read but not kept, as the size of the record is measured
            // from where the stream ends up.
            if (from.Ok() && i < TLocRecord::kMostPoints) record.points.push_back({text, {x, y}});
        }
        if (!from.Ok()) return IReader::Failure;
        // A numbered street without name parts is complete here. ReadLocationData sees the empty
        // parts and reports that it doesn't match.
        if (present == 0) return IReader::Success;
    }

    const TTileId tile = GetGridTileIdOfIndex(tileIndex);
    if (!from.Ok()) return IReader::Failure;
    TSearchSysTileData data;
    if (const TReadMapError error = OpenTile(tile, data)) return error;
    texts.gridTile = texts.tile = texts.otherTile = MakeGridTileId(tile);
    constexpr size_t kLongestNode = 31;
    const uint32_t position = data.header.nodes.position + node;
    TReadMapError error;
    z48PByteCursor bytes(Read(m_threads.Get().record, kLongestNode, position, TMapDataTypes::Nodes, tile, &error));
    // Decoded before the checks, but its values are used after them. The corner of the tile is
    // what the node's position is measured from.
    const TNodeAllData read = ReadNodeRecord(bytes, record.type, ToMapRelative(data.rect.GetMinXMaxY()));
    if (error != IReader::Success || !bytes.Ok()) {
        Z48_LOG(Error, "ReadMapData(): Failed to read POI record(%i)", position);
        return error == IReader::Success ? IReader::Failure : error;
    }
    const TSearchSysTileData names = GetMap().GetSearchSysTileData(texts.gridTile);
    record.position = ToAbsolute(read.position);
    record.category = read.category;
    record.subCategory = read.subCategory;
    record.extra = read.extra;
    // Without valid data of the grid tile the point still succeeds, with position and category but
    // without names and area.
    if (names.valid) texts.adminPosition = ToPosition(names.header.administrative.position, read.adminPosition);
    for (size_t i = 0; i < read.nameCount && names.valid; ++i) {
        texts.names[i] = ToPosition(names.header.strings.position, read.names[i]);
    }
    return IReader::Success;
}

C3DFile::TReadMapError C3DFile::ReadLocationStreet(CLocationStream& from, uint8_t first, TLocRecord& record,
                                                   TLocationTexts& texts) {
    TLocationStreet street;
    street.Read(from, first, GetLocationStringBase(), m_frame.GetMinXMaxY());
    record.position = texts.place = street.position;
    texts.names = street.names;
    if (!from.Ok()) return IReader::Failure;
    if (street.linkCount == 0) return IReader::Success;

    // Taken before the loop, because GoToNextLink overwrites record and tileIndex. The loop itself
    // leads the stream to the end of the record, so that its size comes out right.
    record.link = {street.record, GetGridTileIdOfIndex(street.tileIndex)};
    for (uint32_t i = 1; i < street.linkCount && from.Ok(); ++i) street.GoToNextLink(from);
    TLinkAllData& link = m_threads.Get().link;
    // The first link speaks for the whole street. The flags leave out kRLT_NAMETEXT, so just the
    // positions of name and area are found and no text is read yet.
    if (!from.Ok() || ReadLinkDraw(record.link, kRLT_NAME | kRLT_NAMEFIELDS, link) != IReader::Success) {
        Z48_LOG(Error, "ReadLocation data : Route record at index %i and tile %i could not be read! ",
                record.link.record, record.link.tile.GetWord());
        return IReader::Failure;
    }
    texts.gridTile = MakeGridTileId(record.link.tile);
    texts.adminPosition = link.adminPosition;
    // The name on the map comes first, then the names under which the street is searched.
    constexpr int32_t kOnlySearchNames = 3;  // how the supplier of that map names streets
    if (link.namePosition != TTileSection::kNone && GetMap().GetDataSupplier() != kOnlySearchNames) {
        // The map's name pushes the others back by one, and a third search name is dropped. The
        // tile changes for the first name alone.
        texts.names = {link.namePosition, street.names[0], street.names[1]};
        texts.tile = texts.gridTile;
    }
    return IReader::Success;
}

// The name itself. False when it does not hold what it must.
bool C3DFile::ReadLocationName(const TLocationQuery& query, const TLocationTexts& texts, TLocRecord& record,
                               bool& matches, int32_t& language) {
    IReader& reader = GetMap();
    const bool fits = !query.searchText.IsEmpty();
    const int32_t script = m_threads.Get().script;
    const auto read = [&](uint32_t position, TTileId tile) {
        if (position == TTileSection::kNone) return z48PWTextRef(u"");
        // Comparing with the search text sets matches and language. A step without search text has
        // nothing to compare and reads plainly, which leaves matches as ReadLocationData set it.
        return fits || !query.isStep
                   ? reader.ReadStringMatching(query.searchText, script, matches, &language, position, tile)
                   : reader.ReadString(position, tile);
    };
    if (record.type == LocationKind::kNumberedStreet) {
        // The parts are joined in stored order with nothing put between them. They are read with
        // an empty tile id, which means the location file.
        for (const uint32_t part : texts.parts) record.text.Append(read(part, {}));
    } else if (query.isStep && query.onlyFitting && fits) {
        const z48PWTextRef name = reader.FindNameVariant(query.searchText, &language, texts.names[0], texts.tile);
        // No variant of the name fits, so ReadLocationData drops the location with NoResult.
        if (name.IsNull()) return false;
        record.text.Assign(name);
    } else {
        record.text.Assign(read(texts.names[0], texts.tile));
    }
    // A step takes road numbers away before it chooses the name that comes first, the others do so afterwards.
    if (query.isStep && record.link.IsValid()) CHelperFunctions::NormalizeHouseNumber(record.text);
    CHelperFunctions::MoveNameToFront(record.text, query.searchText);
    if (!query.isStep && record.link.IsValid()) CHelperFunctions::NormalizeHouseNumber(record.text);
    return true;
}

bool C3DFile::AddLocationAreas(const TLocationQuery& query, const TLocationTexts& texts, TLocRecord& record,
                               int32_t language) {
    const int32_t areaLanguage = language < 2 ? 0 : language;
    // Asked before the areas are appended, so the direction depends on the name alone.
    const bool isRightToLeft = HasRTLChar(record.text);
    if (!record.text.IsEmpty()) record.text.AppendChar(u' ');
    z48PWText<576> areas;
    if (texts.hasAdminOffset) {
        // A path that can't be found isn't a failure: the name then stands without areas.
        if (GetMap().GetAdminPath(static_cast<uint8_t>(query.country), record.adminOffset, areas, areaLanguage)) {
            areas.Insert(u"[", 0);
            areas.AppendChar(u']');
        }
    } else {
        // The steps show the areas as they are, the others as they are searched.
        const bool isRead = query.isStep
                                ? GetAdminAreaName(texts.adminPosition, texts.gridTile, areas, {}, areaLanguage)
                                : GetAdminAreaName(texts.adminPosition, texts.gridTile, areas, query.searchText,
                                                   m_threads.Get().script);
        if (!isRead) return false;
        if (query.isStep && query.wantsTree) {
            IReader::TAdminTreePlace place;
            if (!GetMap().GetAdminTreeOff(texts.adminPosition, texts.gridTile, place)) return false;
            record.adminOffset = place.offset;
            record.country = query.country;
            record.subCategory = static_cast<uint8_t>(query.level + 1);
        }
    }
    record.text.Append(areas);
    // The right-to-left mark closes the line, so that the areas at its end are shown in the
    // direction of the name.
    if (isRightToLeft) record.text.AppendChar(u'\u200F');
    return true;
}

void C3DFile::AddLocationAlternatives(const TLocationTexts& texts, TLocRecord& record) {
    const bool isStreet = record.type == TLocRecord::kStreet;
    for (size_t i = 1; i < texts.names.size(); ++i) {
        if (texts.names[i] == TTileSection::kNone) continue;
        const std::u16string_view name = GetMap().ReadString(texts.names[i], texts.otherTile).View();
        // A street's alternative such as "(A, B)" is a list and not a name, so it is left out;
        // "(A)" has no comma and stays.
        const bool isList = isStreet && name.starts_with(u'(') && name.find(u',', 1) != name.npos;
        if (isList || (i == 1 && name.starts_with(u'['))) continue;
        // Each alternative gets a line of its own behind the main name and its areas.
        record.text.AppendChar(u'\r');
        record.text.Append(name);
    }
}

C3DFile::TReadMapError C3DFile::ReadLocationData(uint32_t location, const TLocationQuery& query, TLocRecord& record,
                                                 bool& matches) {
    record.Reset();
    CLocationStream from(*this, location);
    const uint8_t first = from.Read<uint8_t>();
    TLocationTexts texts;
    TReadMapError error = IReader::Failure;
    if (first & 1) {
        // Bit 0 marks a point and the rest is its type: 7 gives type 3.
        record.type = first >> 1;
        error = ReadLocationPoint(from, query, record, texts);
    } else {
        error = ReadLocationStreet(from, first, record, texts);
    }
    if (!from.Ok()) Z48_LOG(Error, "ReadLocationData: ReadMapData failed to read LSD record(%i)", location);
    // Set even after an error, so it tells how far the record was read. Code that reads a location
    // therefore has to consume fields it doesn't need as well.
    record.size = from.GetPosition() - location;
    // The default has to be in place before the name is read, since a plain read doesn't touch it.
    matches = !query.anywhere;
    if (error != IReader::Success) return error;
    if (record.type == LocationKind::kNumberedStreet && texts.parts.empty()) {
        matches = false;
        return IReader::Success;
    }

    int32_t language = 0;
    if (!ReadLocationName(query, texts, record, matches, language)) return IReader::NoResult;
    // A query for distances ends here, so its text holds the name without areas or alternatives.
    if (query.distanceFrom) {
        record.distance = z48PGeometry2D::GetDistance(texts.place, ToAbsolute(*query.distanceFrom));
        return IReader::Success;
    }
    if (!texts.hasAdminOffset && texts.adminPosition == TTileSection::kNone) return IReader::Success;
    if (!AddLocationAreas(query, texts, record, language)) return IReader::Failure;
    // Comes after the areas, because both append to the same text and the areas belong to the
    // first line.
    AddLocationAlternatives(texts, record);
    return IReader::Success;
}
