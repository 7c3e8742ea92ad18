// What the search reads of the location index and of the points and links of tiles, and how it compares them with what
// is searched for.
#include <algorithm>

#include "Engine/MapRes/Data/MapLocationFiles.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Text/Scan.h"
#include "Platform/Text/Script.h"
#include "Platform/Text/StrOps.h"
#include "SearchSys/src/Common/3DFileWalks.h"
#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

// Chinese and Japanese are written without blanks, so a word may begin behind any such character.
// Korean has blanks and is treated like Latin text.
bool EndsWord(char16_t unit) {
    return CHelperFunctions::kBlanks.find(unit) != std::u16string_view::npos ||
           (IsCJKChar(unit) && !IsHangulChar(unit));
}

// Works on a copy. An empty form means that nothing is left to search for, by which HasToken tells
// a separator from a letter.
z48PWText<60> GetSearchForm(z48PWTextRef text) {
    z48PWText<60> form(text);
    CMapDB::NormalizeName(form, false);
    return form;
}

// Whether a word begins in the name as the token does.
bool HasToken(std::u16string_view name, z48PWTextRef token, bool strict) {
    const z48PWText<60> form = GetSearchForm(token);
    for (size_t from = 0; from <= name.size();) {
        // The normalised form is looked for first, and the token as it was typed only where that
        // is not found. An empty form is found at 0, so such a token counts as held by every name.
        size_t at = name.find(form.View(), from);
        if (at == name.npos) at = name.find(token.View(), from);
        if (at == name.npos) return false;
        if (at == 0 || EndsWord(name[at - 1])) return true;
        // A strict token is decided at this hit: what stands before it must vanish when it is
        // normalised.
        if (strict) return GetSearchForm({&name[at - 1], 1}).IsEmpty();
        // Goes on behind the hit. In "newmain main" the token "main" is first found at 3, behind a
        // letter, then from 7 on at 8, behind a blank, which counts.
        from = at + std::max(form.GetLength(), 1);
    }
    return false;
}

// The numbers that may be a house's. One that the street's name has is not, unless it was typed twice. Where some stand
// beside the name, no others are: "Flat 3, 12 Main Street", "Main Street 12/3", "12 bis Main Street".
z48std::vector<const TLocationSearchToken*> ChooseNumbers(const z48PWString& street,
                                                          std::span<const TLocationSearchToken> tokens) {
    z48PWString name = street;
    CHelperFunctions::_ProcessLinkName(name);
    CMapDB::NormalizeName(name, false);
    const auto isOfName = [&](size_t i) {
        // The form is checked for being empty because HasToken would find an empty one in any
        // name.
        return i < tokens.size() && !GetSearchForm(tokens[i].text).IsEmpty() && HasToken(name, tokens[i].text, false);
    };
    const auto isBesideName = [&](size_t i) {
        // The token between may be a suffix but no number. In "12 bis Main Street" the 12 is
        // beside the name by way of "bis". In "Flat 3, 12 Main Street" the 3 is not, though "Main"
        // stands two tokens behind it, and so only 12 is chosen.
        const bool hasSuffix = i + 1 < tokens.size() && !(tokens[i + 1].flags & TLocationSearchToken::IsNumber);
        // For the first token i - 1 wraps round to the largest number, which isOfName rejects as
        // out of range.
        return isOfName(i - 1) || isOfName(i + 1) || (hasSuffix && isOfName(i + 2));
    };
    z48std::vector<const TLocationSearchToken*> besideName, others;
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (!(tokens[i].flags & TLocationSearchToken::IsNumber)) continue;
        const bool mayBeOfName = !(tokens[i].flags & TLocationSearchToken::IsRepeated);
        // The street's name is passed as the map has it, not the normalised copy that isOfName
        // uses.
        if (mayBeOfName && CHelperFunctions::HasNumberInName(street, tokens[i].text.View())) continue;
        (isBesideName(i) ? besideName : others).push_back(&tokens[i]);
    }
    // The pointers lead into the caller's tokens, which must outlive the list.
    return besideName.empty() ? others : besideName;
}

// A side of a link whose houses have been told the number that is searched for.
class CHouseCheck {
public:
    // Keeps a reference to the side, which must live as long as the check. A side without houses
    // matches nothing.
    CHouseCheck(const TLocAddressSide& side, const z48PWStringBase& text, bool isPlainNumber) : m_side(side) {
        if (side.houses.IsEmpty()) return;
        if (!side.pattern.IsEmpty()) {
            z48PWText<22> pattern = side.pattern;
            pattern.MakeLower();
            // The pattern is tried for exact texts too, since &= evaluates its right side in any
            // case. Once it has read a number, the flag is cleared and the plain reading below
            // can't replace it.
            isPlainNumber &= z48swscanf(text, pattern, &m_number) != 1;
        }
        if (isPlainNumber) z48swscanf(text, u"%d", &m_number);
        Check();
    }

    bool Matches() const { return m_matches; }
    // Along the link, in parts of a hundred.
    uint8_t GetPosition() const {
        const THouseSide& houses = m_side.houses;
        const int32_t step = houses.GetStep();
        // Two more than the steps between the first and the last house, so that none lies at the
        // very end of the link. Houses 1 to 9 in steps of 2 count as 6; number 5 is the third, at
        // 50 percent, number 1 is at 17 and number 9 at 83. It works for falling numbers as well.
        const int32_t houseCount = std::abs(houses.last - houses.first) / step + 2;
        const int32_t before = std::abs(houses.first - m_number) / step + 1;
        return z48Round<uint8_t>(100.0 / houseCount * before);
    }
    // As the map writes it.
    z48PWText<11> GetText() const {
        z48PWText<11> text;
        // Uses the side's own pattern, not the lowered copy of the constructor, so the letters
        // keep their case. MatchHouse lowers the result before it compares.
        z48FillPlaceholders(text, HasPattern() ? z48PWTextRef(m_side.pattern) : u"%d", m_number);
        return text;
    }
    bool HasPattern() const { return !m_side.pattern.IsEmpty(); }

private:
    void Check() {
        const THouseSide& houses = m_side.houses;
        const auto [low, high] = std::minmax(houses.first, houses.last);
        // The numbers may fall along the link. With 21 to 9 in steps of 2, number 15 matches, as
        // -6 % 2 is 0, and 16 doesn't, as -5 % 2 is -1.
        m_matches = low <= m_number && m_number <= high && (m_number - houses.first) % houses.GetStep() == 0;
    }

    const TLocAddressSide& m_side;
    // Stays -1 when no number could be read, which is below any range that begins at 0 or higher.
    int32_t m_number = -1;
    bool m_matches = false;
};

// "30-32" is a house that has both numbers, and so is "98-102", unless the index knows it: then it is a postcode, as
// some countries write them. No house is "47-055".
bool IsHouseRange(const TLocationSearchToken& token) {
    constexpr int32_t kWidest = 20, kShortestPostcode = 6;  // what is shorter only begins one
    const z48PWText<60>& text = token.text;
    const int32_t behindDash = text.Find(u"-") + 1;
    // A 0 behind the dash rules out a house at once. The hits in the index count only from six
    // characters on, so "30-32" stays a range even when the index has words that begin so.
    const bool isPostcode = text[behindDash] == u'0' || (token.hits > 0 && text.GetLength() >= kShortestPostcode);
    const int32_t first = text.ToInt(), last = text.ToInt(behindDash);
    // "98-102" without hits passes with a width of 4; "10-95" fails with 85, and "32-30" because
    // it falls.
    return !isPostcode && first > 0 && last > first && last - first <= kWidest;
}

// False when neither side has the number.
bool MatchHouse(const TLinkRef& link, TLocAddressRecord& address, const z48PWStringBase& text, bool isExact) {
    const CHouseCheck left(address.left, text, !isExact), right(address.right, text, !isExact);
    // The address is untouched here, so the caller can try its next number with the same record.
    if (!left.Matches() && !right.Matches()) return false;
    // The right side wins when both have the number.
    const CHouseCheck& match = right.Matches() ? right : left;
    address.side = right.Matches() ? 2 : 1;
    address.positionPercent = match.GetPosition();
    address.number = match.GetText();
    // "12a" is not any house with the number 12.
    if (isExact && match.HasPattern()) {
        address.number.MakeLower();
        // If "12a" is asked for and the side writes its 12 as "12b", the address still gets side,
        // position and number, but linkRecord stays none, as MatchHouseNumber has set it. True
        // nevertheless ends the caller's search.
        if (address.number.Compare(text) != 0) return true;
    }
    address.linkRecord = link.record;
    return true;
}

}  // namespace

// The entries of the index are sorted by their words.
bool C3DFile::SearchLocIndexTable(z48PWTextRef word, TLocIndexRange& range, bool exact, bool toEnd) {
    // Stays like this when reading fails and also when no word fits; only the result tells the two
    // apart.
    range = {};
    if (!GetReader()) return false;
    const auto count = static_cast<int32_t>(GetLocationIndexSize() / sizeof(uint32_t));
    if (word.IsEmpty()) {
        // An index without entries gives 0 to -1, which is an empty range.
        range = {0, count - 1};
        return true;
    }
    const z48PAString wanted(word);
    // The first entry whose word is not before the one that is searched for, or is behind it.
    bool isRead = true;
    // Halves the range until one entry is left. For the words "a", "main", "main", "mill" and the
    // wanted "main" it answers 1, and with behind 3, so the range is 1 to 2, or 1 to 3 with toEnd.
    // This needs an index that is sorted as CompareIndexWord compares.
    const auto findBound = [&](bool behind) {
        int32_t low = 0, high = count;
        while (low < high && isRead) {
            const int32_t middle = low + (high - low) / 2;
            int32_t order = 0;
            isRead = CompareIndexWord(wanted, static_cast<uint32_t>(middle), exact, order);
            if (order > 0 || (order == 0 && behind)) {
                low = middle + 1;
            } else {
                high = middle;
            }
        }
        return low;
    };
    // After a failed read isRead stays false, so the second search ends before it reads anything.
    const int32_t first = findBound(false), end = findBound(true);
    if (isRead && first < end) range = {first, toEnd ? count - 1 : end - 1};
    return isRead;
}

uint32_t C3DFile::GetLocationIndexSize() const {
    // A map with location files takes the size from the selected one, others from the base values.
    // A size that is not given counts as 0, and the index then has no entries.
    IMapLocationFiles* const files = GetMap().GetLocationFiles();
    if (files) return files->GetSections().sections[TLocationFile::Index].size;
    const uint32_t size = GetValues().GetKind(TMapDataTypes::LocationIndex).second;
    return size == CMapBaseValues::kNotGiven ? 0 : size;
}

// How the wanted word stands to that of an entry, or to the beginning of it: -1, 0 or 1.
bool C3DFile::CompareIndexWord(const z48PAStringBase& wanted, uint32_t entry, bool exact, int32_t& order) {
    TThread& thread = m_threads.Get();
    const uint32_t place = entry * sizeof(uint32_t);
    z48PByteCursor from(Read(thread.record, sizeof(uint32_t), place, TMapDataTypes::LocationIndex, {}));
    // The position is copied out before the next read, which fills the same buffer again.
    const uint32_t position = from.Read<uint32_t>();
    if (from.Ok()) {
        from =
            z48PByteCursor(Read(thread.record, GetValues().indexWordSize, position, TMapDataTypes::LocationWords, {}));
    }
    if (!GetMap().GetNameCodes().DecodeText(from, thread.word)) {
        Z48_LOG(Error, "SearchLocIndexTable: Failed reading base table record(%i)", entry);
        return false;
    }
    const std::string_view word = thread.word.View();
    // Positive when the wanted word is behind the entry, which sends the search upwards. "main"
    // against "mainz" gives 0 when only the beginning counts, but is negative when exact. An entry
    // that is shorter than the wanted word, such as "mai", is compared whole and comes before it.
    order = wanted.View().compare(exact ? word : word.substr(0, wanted.View().size()));
    return true;
}

bool C3DFile::GetTilePOIs(TTileId tile, const TPoiFilter& filter, size_t capacity, z48std::vector<TPoiStruct>& found) {
    CNodeWalk walk(*this, "GetTilePOIs");
    // Only Failure counts as damage; with any other answer the walk goes on.
    if (walk.Open(tile) == IReader::Failure) {
        Z48_LOG(Error, "GetTilePOIs : Tile at offset %i could not be read! ", tile.GetWord());
        return false;
    }
    // Some versions of one map have the two types of points of interest mixed up: the important ones are those
    // without a category.
    constexpr uint32_t kMixedMap = 36133;
    constexpr int32_t kFirstRightVersion = 761;
    const bool isMixed = m_mapId == kMixedMap && GetMap().GetDataVersion() < kFirstRightVersion;
    // On a mixed map the stored types do not agree with those of the filter, so its lastType can't
    // limit the walk. The filter is applied below, once the type has been put right.
    while (walk.Next(isMixed ? LocationKind::kSimplePoi : std::min(filter.lastType, LocationKind::kSimplePoi))) {
        TPoiStruct poi{walk.Get()};
        const bool isPoi = LocationKind::IsPoi(poi.type);
        if (isMixed && isPoi) poi.type = poi.tellsCategory ? LocationKind::kSimplePoi : LocationKind::kImportantPoi;
        if (poi.type < filter.firstType || poi.type > filter.lastType) continue;
        // The categories concern points of interest only; objects of other types pass by their
        // type alone.
        if (isPoi && !filter.Wants(poi.category)) continue;
        // The capacity includes what the list held before the call. It is checked once a further
        // object fits, so the warning comes only when something is really left out, and the result
        // is still true.
        if (found.size() >= capacity) {
            Z48_LOG(Warning, "GetTilePOIs: Not all records could be saved. Maximum allowed(%i)!",
                    static_cast<int32_t>(capacity));
            break;
        }
        found.push_back(poi);
    }
    return !walk.IsBroken();
}

bool C3DFile::GetTileLinks(TTileId tile, std::span<const TLocationSearchToken> tokens, size_t capacity,
                           z48std::vector<TPoiStruct>& found) {
    CLinkWalk walk(*this, "FindNearestMapObject",
                   kRLT_POINTS | kRLT_NAME | kRLT_ADDRESS | kRLT_MASTERDATA | kRLT_NAMETEXT);
    if (walk.Open(tile) == IReader::Failure) {
        Z48_LOG(Error, "GetTileLinks : Tile at offset %i could not be read! ", tile.GetWord());
        return false;
    }
    // Declared outside the loop so that its memory can serve for all links.
    z48PWString shown;
    while (walk.Next()) {
        const TLinkAllData& link = walk.Get();
        if (link.namePosition == TTileSection::kNone) continue;
        shown = link.name;
        CHelperFunctions::_ProcessLinkName(shown);
        CMapDB::NormalizeName(shown, false);
        const std::u16string_view name = shown.View();
        // One token is enough, and a number lets any named link pass, since it may be that of a
        // house. A link in the list therefore need not hold all the words. Without tokens no link
        // is taken.
        const bool matches = std::any_of(tokens.begin(), tokens.end(), [&](const TLocationSearchToken& token) {
            // The name has been normalised but the token has not, so its text must come in that
            // form.
            const size_t at = name.find(token.text.View());
            return token.flags & TLocationSearchToken::IsNumber || at == 0 || (at != name.npos && name[at - 1] == u' ');
        });
        if (!matches) continue;
        if (found.size() >= capacity) {
            Z48_LOG(Warning, "GetTileLinks: Not all records could be saved. Maximum allowed(%i)!",
                    static_cast<int32_t>(capacity));
            break;
        }
        TPoiStruct poi;
        poi.type = TPoiStruct::kLink;
        // Stands for the link at half its way.
        poi.position = CHelperFunctions::GetPointFromPercent(m_distances, link.points, 50);
        poi.nameCount = 1;
        poi.names[0] = link.namePosition;
        poi.adminPosition = link.adminPosition;
        poi.first = link.points.front();
        poi.last = link.points.back();
        poi.record = link.link.record;
        if (link.hasHouses) {
            MatchHouseNumber(link, walk.GetAddress(), tokens);
            // The link's record when the number was found, otherwise none.
            poi.houseNumberKey = walk.GetAddress().linkRecord;
        }
        found.push_back(poi);
    }
    return !walk.IsBroken();
}

// Where a point lies along the line, when it lies near it.
bool C3DFile::FindAlongLine(const TPoiSearchLinkData& line, TPoiStructLink& poi) const {
    bool isNear = false;
    const vec2i point = m_distances.ConvertMapToMeters(poi.position);
    for (size_t i = 0; i + 1 < line.points.size(); ++i) {
        recti box(line.points[i], line.points[i + 1]);
        // A cheap check that spares most points the conversion to metres. The reach is in map
        // units and must cover the radius, or points near the line get lost here.
        box.Inflate(line.reach, line.reach);
        if (!box.Contains(poi.position)) continue;
        const vec2i a = m_distances.ConvertMapToMeters(line.points[i]);
        const vec2i b = m_distances.ConvertMapToMeters(line.points[i + 1]);
        const vec2i foot = z48PGeometry2D::GetNearestPointOnSegment(a, b, point);
        const int32_t distance = z48PGeometry2D::GetDistance(foot, point);
        if (distance > line.radius) continue;
        isNear = true;
        // At equal distances the earlier segment is kept, but the point counts as near all the
        // same.
        if (static_cast<uint32_t>(distance) >= poi.distance) continue;
        poi.distance = static_cast<uint32_t>(distance);
        // With begin 1000, a segment that starts 300 along the line and a foot 40 behind its
        // start, this is 1340.
        poi.along = line.begin + line.distances[i] + z48PGeometry2D::GetDistance(a, foot);
        // Map-relative y grows to the south, so a negative product is on the left: going east
        // along (1, 0), a point to the north at (0, -1) gives -1.
        poi.leftSide = z48PGeometry2D::Between(a, b).Cross(z48PGeometry2D::Between(a, point)) < 0;
    }
    // A point whose foot is at the very start of the whole way, at 0, is not taken.
    return isNear && poi.along != 0;
}

bool C3DFile::GetTilePOIsAlongLink(TTileId tile, const TPoiSearchLinkData& line, size_t capacity,
                                   z48std::vector<TPoiStructLink>& found) {
    if (!GetReader()) return false;
    // Tiles of other levels add nothing, which is no failure.
    if (tile.GetLevel() != GetValues().levelCount) return true;
    CNodeWalk walk(*this, "GetTilePOIs");
    if (walk.Open(tile) == IReader::Failure) {
        Z48_LOG(Error, "GetTilePOIs : Tile at offset %i could not be read! ", tile.GetWord());
        return false;
    }
    while (walk.Next(LocationKind::kSimplePoi)) {
        // Must be a new one for each node: FindAlongLine replaces only a larger distance, so that
        // of the previous node would hide this one.
        TPoiStructLink poi;
        static_cast<TNodeAllData&>(poi) = walk.Get();
        poi.nodePosition = walk.GetPosition();
        poi.gridTile = walk.GetNameTile();
        if (!FindAlongLine(line, poi)) continue;
        if (found.size() >= capacity) {
            Z48_LOG(Warning, "GetTilePOIsAlongLink: Not all records could be saved. Maximum allowed(%i)!",
                    static_cast<int32_t>(capacity));
            break;
        }
        found.push_back(poi);
    }
    return !walk.IsBroken();
}

C3DFile::TReadMapError C3DFile::FillAddressRecord(const TLinkRef& link, TLocAddressRecord& address,
                                                  std::span<const TLocationSearchToken> tokens) {
    // The link record belongs to the thread and is overwritten by both reads; the results go into
    // the caller's address.
    TLinkAllData& data = m_threads.Get().link;
    const auto read = [&](uint16_t flags) {
        return Z48_LOG_UNLESS(ReadLinkDraw(link, flags, data, &address) == IReader::Success,
                              "Fill address record : Route record at offset %i could not be read! ", link.record);
    };
    if (!read(kRLT_ADDRESS)) return IReader::Failure;
    // This first try has not asked for the name, so a number that belongs to the street's name may
    // pass. The second one below, with the name, decides.
    if (data.hasHouses) MatchHouseNumber(data, address, tokens);
    // Success also when no house has the number; whoever calls must look at linkRecord.
    if (address.linkRecord == TLinkRef::kNone || tokens.empty()) return IReader::Success;
    // Most links lack the number, and to read a name takes longer.
    if (!read(kRLT_NAME | kRLT_NAMETEXT)) return IReader::Failure;
    MatchHouseNumber(data, address, tokens);
    return IReader::Success;
}

// The first number that is among the houses decides.
void C3DFile::MatchHouseNumber(const TLinkAllData& link, TLocAddressRecord& address,
                               std::span<const TLocationSearchToken> tokens) const {
    // Set first, so that a number found nowhere leaves none.
    address.linkRecord = TLinkRef::kNone;
    if (tokens.empty()) {
        // With nothing to check, the link itself is the answer.
        address.linkRecord = link.link.record;
        return;
    }
    // The supplier of that map writes "47-05" as 4705. But "1-3" are two houses everywhere.
    constexpr int32_t kNumbersWithoutDash = 2, kShortestWithDash = 4;
    const bool dropsDash =
        GetMap().GetDataSupplier() == kNumbersWithoutDash && (address.left.IsPlain() || address.right.IsPlain());
    for (const TLocationSearchToken* const token : ChooseNumbers(link.name, tokens)) {
        z48PWText<60> text = token->text;
        const bool hasDash = token->flags & TLocationSearchToken::HasDash;
        // "47-05" has five characters and becomes 4705, while "1-3" has three and keeps its dash.
        const bool isPlain = hasDash && dropsDash && text.GetLength() >= kShortestWithDash;
        if (isPlain) text.ReplaceAll(u"-", u"");
        // A text that keeps its dash is exact, so it is compared with the side's pattern and not
        // read as a plain number.
        const bool isExact = (hasDash && !isPlain) || token->flags & TLocationSearchToken::IsExact;
        if (MatchHouse(link.link, address, text, isExact)) return;
        if (!hasDash || !IsHouseRange(*token)) continue;
        // For a range only the first number is tried: "30-32" becomes "30", which matches a side
        // with the houses 20 to 40 in steps of 2. The token keeps its own text.
        text.Format(u"%d", token->text.ToInt());
        if (MatchHouse(link.link, address, text, false)) return;
    }
}

bool C3DFile::CheckNameTokens(z48PWTextRef name, std::span<const TLocationSearchToken> tokens, bool strict) {
    const std::u16string_view trimmed = CHelperFunctions::Trimmed(name.View());
    using Token = TLocationSearchToken;
    for (size_t i = 0; i < tokens.size(); ++i) {
        // An empty token asks for nothing, and a list without tokens fits every name.
        if (tokens[i].text.IsEmpty()) continue;
        if (!(tokens[i].flags & Token::IsJoined)) {
            if (!HasToken(trimmed, tokens[i].text, strict)) return false;
            continue;
        }
        z48PWString phrase(z48PWTextRef(tokens[i].text));
        // Joins the texts without a blank up to the token that ends the phrase, so "ab", "cd" and
        // "ef" become "abcdef". The index moves along, so the outer loop goes on behind the
        // phrase.
        while (!(tokens[i].flags & Token::EndsPhrase) && i + 1 < tokens.size() &&
               tokens[i + 1].flags & (Token::IsJoined | Token::EndsPhrase)) {
            phrase.Append(tokens[++i].text);
        }
        // A phrase may stand anywhere in the name, even inside a word, and strict has no effect on
        // it.
        if (trimmed.find(phrase.View()) == trimmed.npos) return false;
    }
    return true;
}

void C3DFile::SortTilesByDistance(const vec2i& place, std::span<TTileId> tiles) const {
    // The tiles' rectangles are compared in absolute units, so the place is converted once for all
    // of them.
    const vec2i from = ToAbsolute(place);
    z48std::vector<std::pair<int32_t, TTileId>> sorted;
    for (const TTileId tile : tiles) {
        const vec2i centre = GetMap().GetSearchSysTileData(tile).rect.GetCenter();
        sorted.push_back({z48PGeometry2D::GetDistance(centre, from), tile});
    }
    // Equal distances are ordered by tile, so the result does not depend on the order in which the
    // tiles came.
    std::sort(sorted.begin(), sorted.end());
    std::transform(sorted.begin(), sorted.end(), tiles.begin(), [](const auto& at) { return at.second; });
}
