// What a road is called, and the numbers of its houses.
#include <algorithm>
#include <cmath>

#include "Engine/MapRes/Data/HouseNumbers.h"
#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/Link.h"
#include "Engine/MapRes/RoaTileData.h"
#include "Platform/Core/Log.h"
#include "Platform/Text/StrOps.h"

namespace {

using z48PGeometry2D::ELineSide;

// Stands at the very beginning of an extended text and belongs to no name.
constexpr char16_t kExtendedName = 7;

// Of a road number like "CH-A1-E25" the part between the dashes, or up to the blank.
std::u16string_view GetNumberPart(std::u16string_view text) {
    // "CH-A1-E25" gives "A1", and so does "CH-A1 East". Without a dash the whole text is the
    // number; without an end mark the part runs to the end of the text.
    const size_t dash = text.find(u'-');
    if (dash == text.npos) return text;
    text = text.substr(dash + 1);
    const size_t end = text.find(u'-');
    return text.substr(0, end != text.npos ? end : text.find(u' '));
}

// Names are separated by commas, and each may begin with the digit of its kind. In an extended text all do, and a
// second character follows that may be a comma itself; it belongs to the digit 0 of plain names.
void SplitNames(std::u16string_view text, bool numberIsPart, z48std::vector<TValidName>& names) {
    const bool isExtended = !text.empty() && text[0] == kExtendedName;
    // As a number, isExtended is 1 and steps over the leading mark.
    for (size_t begin = isExtended; begin < text.size();) {
        // In an extended text the search skips digit and second character. After the mark,
        // "0,Main,1A7" gives the tokens "0,Main" and "1A7", which become "Main#" without a kind
        // and "A7#" of kind 1.
        const size_t end = std::min(text.find_first_of(u",\t", begin + 2 * isExtended), text.size());
        std::u16string_view token = text.substr(begin, end - begin);
        begin = end + 1;
        if (token.empty()) continue;
        TValidName& name = names.emplace_back();
        if (token[0] >= u'1' && token[0] <= u'9') {
            name.kind = token[0] - u'0';
            token.remove_prefix(1);
            if (numberIsPart) token = GetNumberPart(token);
        } else if (token[0] == u'0') {
            Z48_ASSERT_AS(!isExtended || token.size() >= 3, "wcslen(token) >= 3");
            token.remove_prefix(std::min<size_t>(token.size(), 1 + isExtended));
        } else {
            Z48_ASSERT_AS(!isExtended, "!bExtendedLinkName");
        }
        name.name.Assign(z48PWTextRef(token));
        name.name.AppendChar(u'#');
    }
}

void ReadNames(CMapDB& map, uint32_t position, TTileId tile, CMapDB::EMarkedPart markedPart,
               z48std::vector<TValidName>& names) {
    if (position == CLink::kNone) return;
    const bool numberIsPart = map.GetMapBaseValues().namePartFlag == 1;
    // The text lies in a buffer of the thread that the next string read fills again, so it is
    // split at once. Names are added behind those already in the list.
    SplitNames(map.ReadString_Offbrd(position, tile, markedPart).View(), numberIsPart, names);
}

// The houses are taken to stand at equal distances; the link's ends are 0 and 100.
int32_t FindNumber(const THouseSide& side, double percent) {
    // Houses are counted from the lower number, whichever end it stands at. 64 bits leave room for
    // the differences and products below.
    const int64_t low = std::min(side.first, side.last), high = std::max(side.first, side.last);
    const int64_t step = side.GetStep();
    const int64_t places = step == 1 ? high + 1 - low : (high + 2 - low) / 2 + 1;
    const int64_t slot = 100 / places;
    const int64_t at = z48Round<int64_t>(percent);
    // When the numbers fall along the link, the percentage is mirrored. For houses 1 to 10 a slot
    // is 10, so 50 percent looks for place 40, which is the fifth house, number 5; for 10 to 1 it
    // is number 5 as well.
    const int64_t wanted = side.first <= side.last ? at - slot : 100 - at - slot;

    const auto getPlace = [&](int64_t house) {
        return z48Round<int64_t>(static_cast<double>(house * step) / static_cast<double>(places * step) * 100);
    };
    // Of houses at the same place the first one counts.
    const auto findFirst = [&](int64_t place) {
        // The search ends at the last house, so a place beyond it still gives a number within the
        // range, and one below 0 gives the first house.
        int64_t begin = 0, end = (high - low) / step;
        while (begin < end) {
            const int64_t middle = (begin + end) / 2;
            if (getPlace(middle) < place) {
                begin = middle + 1;
            } else {
                end = middle;
            }
        }
        return begin;
    };
    int64_t house = findFirst(wanted);
    if (house > 0) {
        // With over 100 places, several houses round to the same percentage, so the neighbour is
        // looked up by its place too. At equal distance the lower number wins: wanted 5 between
        // the places 0 and 10 takes 0.
        const int64_t before = findFirst(getPlace(house - 1));
        if (wanted - getPlace(before) <= std::abs(getPlace(house) - wanted)) house = before;
    }
    return static_cast<int32_t>(low + house * step);
}

}  // namespace

bool CLink::FillValidNames(CMapDB& map, const CRoaTileData& tile) {
    if (!m_validNames) m_validNames = std::make_unique<TNames>();
    return m_validNames->reading.Settle([&] {
        ReadNames(map, name, tile.GetStringTile(), CMapDB::EMarkedPart::Drop, m_validNames->list);
        // A read that finds nothing and one whose data has not arrived both leave the list empty,
        // so all that can be reported is whether names came.
        return !m_validNames->list.empty();
    });
}

std::span<const TValidName> CLink::GetValidNames() const {
    return m_validNames ? std::span<const TValidName>(m_validNames->list) : std::span<const TValidName>();
}

void CLink::GetValidNames(CMapDB& map, const CRoaTileData& tile, z48std::vector<TValidName>& names) const {
    // A text without a marked part is returned whole for Only and Drop alike, so such a name is
    // the same in both lists. The kept names are not touched.
    ReadNames(map, name, tile.GetStringTile(), CMapDB::EMarkedPart::Only, names);
}

bool CLink::GetLinkHouseNo(CMapDB& map, const CRoaTileData& tile, const TPlaceBeside& beside, z48PWStringBase& text,
                           ELineSide& side) const {
    // Both results are set before the first return, so that they hold something definite on
    // failure too.
    text.Clear();
    side = ELineSide::On;
    if (address == kNone) return true;
    uint8_t bytes[30];  // no record is longer
    const int32_t read = map.ReadMapData_Offbrd(tile.GetTileId(), address, bytes, TMapDataTypes::Roads);
    if (!Z48_LOG_UNLESS(read > 0, "ReadMapData_Offbrd-Reading of the road buffer failed!")) return false;
    z48PByteCursor from(bytes, static_cast<size_t>(read));
    const THouseNumbers houses = ReadHouseNumbers(from);
    // The segment is checked before it serves as an index further down.
    if (!from.Ok() || beside.segment + 1 >= m_numPoints) return false;

    double before = 0, total = 0;
    for (uint32_t i = 0; i + 1 < m_numPoints; ++i) {
        // With segments of 100 and 300 and the foot 50 into the second one, before is 150 of 400,
        // or 37.5 percent.
        if (i == beside.segment) before = total + z48PGeometry2D::GetDistance(m_points[i], beside.foot);
        total += z48PGeometry2D::GetDistance(m_points[i], m_points[i + 1]);
    }
    const vec2i &begin = m_points[beside.segment], &end = m_points[beside.segment + 1];
    // A segment without length has no sides; the place then counts as on the line and gets no
    // number.
    if (begin != end) side = z48PGeometry2D::GetPointSideOfLine(begin, end, beside.place);

    // Stands for the two cases that return next: a place on the line itself, and a side without
    // houses.
    text = u"<?> ";
    const THouseSide& there = side == ELineSide::Left ? houses.left : houses.right;
    if (side == ELineSide::On || there.IsEmpty()) return true;
    const int32_t number = FindNumber(there, total > 0 ? before / total * 100 : 0);
    // Without a pattern the bare number is written, and 0 leaves the text empty.
    if (there.pattern == UINT32_MAX) {
        text.Clear();
        if (number != 0) text.Format(u"<%d> ", number);
        return true;
    }
    const uint32_t pattern = tile.GetStringPosition(there.pattern);
    // The pattern's text is used up at once, before another read can overwrite it.
    z48FillPlaceholders(text, map.ReadString_Offbrd(pattern, tile.GetStringTile(), CMapDB::EMarkedPart::Drop), number);
    text = z48PWString(u"<") + text + u">";
    return true;
}
