/*
 * Finds places along lines of the map and turns distances, durations and packed names into text
 * for display. Lengths are measured in metres, after CWGS84Utils has converted the points, while
 * places between two points are interpolated in map units. Link names arrive as lists with commas
 * in which a leading digit marks a road number; TLinkNameItems takes them apart for
 * _ProcessLinkName and HasNumberInName. Nothing is kept between calls. Many methods change the
 * caller's text in place, so views into it must not be used after the change.
 */
#include "SearchSys/src/Common/HelperFunctions.h"

#include <algorithm>
#include <cmath>

#include "Engine/StringRes/UIString.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StrOps.h"
#include "SearchSys/src/Common/3DFile.h"

namespace {

constexpr int32_t kMargin = 20;  // metres

// Numbers of texts in IUIString; they must agree with its table.
enum EText : int32_t {
    kNoName = 71,
    kMetres = 285,
    kKilometres = 286,
    kYards = 287,
    kMiles = 288,
    kFeet = 289,
    kHours = 599,
    kMinutes = 600,
    kSeconds = 601,
    // Road numbers of Taiwan.
    kFreeway = 769,
    kProvincialHighway = 770,
    kExpressway = 771,
    kProvincialRoad = 772,
    kCountyRoad = 773,
};

constexpr double kFeetPerMetre = 3.2808;
// 974 feet are about 297 metres, 974 yards about 891, so the two formatters change to miles at
// different distances.
constexpr int32_t kMostSmallUnits = 974;  // feet or yards, before miles are told

double GetSegmentLength(const CWGS84Utils& distances, const vec2i& a, const vec2i& b) {
    const vec2d way(distances.ConvertMapToMeters(b) - distances.ConvertMapToMeters(a));
    return std::sqrt(way.GetSquaredLength());
}

// Leaves room at both ends of a line that is so many metres long.
double KeepFromEnds(double percent, double length) {
    // Squeezes 0 to 100 into the middle. At 200 metres the margin is 20 / 200 * 50 = 5, so 0
    // becomes 5, 50 stays and 100 becomes 95. Up to 20 metres everything becomes 50.
    const double margin = length > kMargin ? std::round(kMargin / length * 50) : 50;
    return std::round(margin + percent / 100 * (50 - margin) * 2);
}

// The same for a distance into a segment.
double KeepFromCorners(double distance, double length) {
    // Below 40 metres the limits of clamp would cross, which it does not allow, so the middle is
    // taken. At 100 metres, 5 becomes 20 and 95 becomes 80.
    return length < 2 * kMargin ? length / 2 : std::clamp<double>(distance, kMargin, length - kMargin);
}

// From the line to a place beside it, in map units.
vec2i GetWayBeside(const CWGS84Utils& distances, const vec2i& from, const vec2i& to, TPlacement::ESide side) {
    const vec2d way(distances.ConvertMapToMeters(to) - distances.ConvertMapToMeters(from));
    const double length = std::sqrt(way.GetSquaredLength());
    // Points that coincide have no direction, and the length is a divisor below.
    if (length == 0) return {};
    // With y southward.
    const vec2d right = vec2d(-way.y, way.x) * (kMargin / length);
    // A way of 100 metres to the east, (100, 0), has (0, 20) on its right, which is south; the
    // left is the opposite.
    const vec2d beside = distances.ConvertMetersToMap(side == TPlacement::ESide::Right ? right : -right);
    return {z48Round<int32_t>(beside.x), z48Round<int32_t>(beside.y)};
}

// Without strings the number stands alone, with no space after it.
void PutUnit(z48PWStringBase& text, const IUIString* strings, EText unit) {
    if (strings) text.AppendChar(u' ').Append(strings->GetText(unit));
}

// Zero is left out: it marks no road number, and TLinkNameItems removes it separately.
bool IsKind(char16_t unit) {
    return unit >= u'1' && unit <= u'9';
}

// The country decides if it is given; the map's id is asked only when it is empty and a reader is
// open.
bool LiesInTaiwan(const CHelperFunctions::TNamedLink& source) {
    constexpr uint32_t kTaiwanMap = 35057;
    if (!source.country.IsEmpty()) return source.country.View() == u"TWN";
    return source.map.GetReader() && source.map.GetReader()->GetMapId() == kTaiwanMap;
}

// How a road number is called in Taiwan.
z48PWString GetNumberLabel(const CHelperFunctions::TNamedLink& source, uint8_t kind, std::u16string_view number) {
    // Two flags of ordinary roads are read with another meaning here.
    constexpr uint16_t kIsExpressway = TRoadTraits::Ramp, kIsProvincialHighway = TRoadTraits::Carriageway;
    z48PWString label{z48PWTextRef(number)};
    const IUIString* strings = source.map.GetUIString();
    EText text = kNoName;
    // Comes before the class, so the flag wins for roads of every class.
    if (source.traits & kIsExpressway) {
        text = kExpressway;
    } else if (source.roadClass == 1) {
        text = source.traits & kIsProvincialHighway ? kProvincialHighway : kProvincialRoad;
    } else if (source.roadClass == 0) {
        text = kFreeway;
    } else if (source.roadClass == 2 && kind == 4) {
        text = kCountyRoad;
    } else if (source.roadClass == 2 && kind == 5) {
        // The bare number, as is also the result when there are no strings.
        return label;
    }
    if (strings) z48FillPlaceholders(label, strings->GetText(text), number);
    return label;
}

// Hands out the items of a link's name.
struct TLinkNameItems {
    // A view into the caller's text, which must not change while items are taken. From "1A8,Main
    // Street" come "A8" of kind 1 and "Main Street" of kind 0. An empty text yields one empty
    // item.
    std::u16string_view rest;
    bool isLast = false;
    std::u16string_view text{};
    uint8_t kind = 0;  // 0: no road number

    bool Next() {
        if (isLast) return false;
        const size_t comma = rest.find(u',');
        isLast = comma == rest.npos;
        text = rest.substr(0, comma);
        if (!isLast) rest.remove_prefix(comma + 1);
        kind = !text.empty() && IsKind(text[0]) ? static_cast<uint8_t>(text[0] - u'0') : 0;
        if (kind) text.remove_prefix(1);
        // A zero in front lets a name begin with a digit: "05th Avenue" is the name "5th Avenue",
        // not a road of kind 5.
        if (text.starts_with(u'0')) text.remove_prefix(1);
        return true;
    }
    // Some items are not meant to be seen.
    bool IsHidden() const { return text.starts_with(u'#'); }
};

}  // namespace

// Rounded only once, after adding up. Fewer than two points give 0.
int32_t CHelperFunctions::GetLineLength(const CWGS84Utils& distances, std::span<const vec2i> points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += GetSegmentLength(distances, points[i - 1], points[i]);
    return z48Round<int32_t>(length);
}

// Walks along the line until that share of its length is used up. The segment told is the one that
// holds the place, counted from 0.
vec2i CHelperFunctions::GetPointFromPercent(const CWGS84Utils& distances, std::span<const vec2i> points, double percent,
                                            int32_t* segment, const TPlacement& how) {
    const bool beside = how.keepsMargin && how.side;
    const auto answer = [&](const vec2i& place, size_t index) {
        if (segment) *segment = static_cast<int32_t>(index);
        // The segment's second point is read below, which is why answers at the end of the line
        // name segment size - 2.
        if (!beside || points.size() < 2) return place;
        return place + GetWayBeside(distances, points[index], points[index + 1], *how.side);
    };
    if (points.size() < 2) return answer(points.empty() ? vec2i() : points[0], 0);
    // Exact ends need no measuring. With a side they go on, as the place must be moved off the
    // line.
    if (percent <= 0 && !beside) return answer(points[0], 0);
    if (percent >= 100 && !beside) return answer(points.back(), points.size() - 2);

    const int32_t length = GetLineLength(distances, points);
    Z48_LOG_UNLESS(length != 0, "_GetPointFromPercent(): Divide by 0!");
    if (how.keepsMargin) percent = KeepFromEnds(percent, length);
    // Kept places are rounded to whole percents: the last one is the end.
    if (how.keepsMargin && percent > 99) return answer(points.back(), points.size() - 2);
    // With segments of 60 and 40 metres, 75 percent leaves 75, then 15 after the first, so the
    // place is 15 / 40 into segment 1.
    double left = length * percent / 100;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const double here = GetSegmentLength(distances, points[i], points[i + 1]);
        // For a distance of 0 or more this also means that here is above zero, so the division is
        // sound and segments without length are passed over.
        if (left < here) {
            if (how.keepsMargin) left = KeepFromCorners(left, here);
            const vec2d way = vec2d(points[i + 1] - points[i]) * (left / here);
            return answer(points[i] + vec2i(z48Round<int32_t>(way.x), z48Round<int32_t>(way.y)), i);
        }
        left -= here;
    }
    // The total was rounded, so the distance may exceed the true sum: 99 percent of 11 is 10.89,
    // beyond a line of 10.6 metres.
    return answer(points.back(), points.size() - 2);
}

// Imperial 200 metres are told as 656 feet, but 300 would be 984 and are told in miles. Metric
// distances change to kilometres at 1000.
void CHelperFunctions::FormatDistance(z48PWStringBase& text, uint32_t metres, bool imperial, const IUIString& strings) {
    const int32_t feet = z48Round<int32_t>(metres * kFeetPerMetre);
    const auto put = [&](const char16_t* format, auto number, EText unit) {
        text.FormatLocalized(strings.GetLanguage(), format, number);
        PutUnit(text, &strings, unit);
    };
    if (imperial && feet <= kMostSmallUnits) {
        put(u"%d", feet, kFeet);
    } else if (imperial) {
        put(u"%.2f", metres * kMilesPerMetre, kMiles);
    } else if (metres < 1000) {
        put(u"%d", metres, kMetres);
    } else {
        put(u"%.2f", metres / 1000.0, kKilometres);
    }
}

// Gives the number with its unit as text, and returns the unit in singular or plural. The strings
// may be null.
CHelperFunctions::EUnit CHelperFunctions::FormatDistanceToTurn(z48PWStringBase& text, uint32_t metres, bool imperial,
                                                               const IUIString* strings) {
    text.Clear();
    const int32_t small = imperial ? z48Round<int32_t>(metres * kYardsPerMetre) : z48Saturate<int32_t>(metres);
    if (imperial ? small <= kMostSmallUnits : metres < 1000) {
        // The step follows the metres for yards, too. 47 metres become 50, as (47 + 5) / 10 * 10,
        // and 130 become 150.
        const int32_t step = metres < 10 ? 5 : metres < 100 ? 10 : 50;
        const int32_t rounded = (small + step / 2) / step * step;
        // Below 3 this rounds to 0 and the text stays empty, yet a unit is still returned.
        if (rounded) {
            text.Format(u"%d", rounded);
            PutUnit(text, strings, imperial ? kYards : kMetres);
        }
        if (imperial) return rounded <= 1 ? EUnit::Yard : EUnit::Yards;
        return metres <= 1 ? EUnit::Metre : EUnit::Metres;
    }

    const double large = imperial ? metres * kMilesPerMetre : metres / 1000.0;
    const int32_t whole = z48Round<int32_t>(large);
    if (whole <= 9 && (large - whole) * 1000 >= 50) {
        text.FormatLocalized(strings ? strings->GetLanguage() : TLanguageCode(), u"%.1f", large);
    } else {
        text.Format(u"%d", whole);
    }
    PutUnit(text, strings, imperial ? kMiles : kKilometres);
    // 1.04 kilometres are written as 1 and so take the singular.
    const bool isOne = large < 1.05;
    if (imperial) return isOne ? EUnit::Mile : EUnit::Miles;
    return isOne ? EUnit::Kilometre : EUnit::Kilometres;
}

// Two units at most: 3725 seconds become 1 hour 2 minutes, and the 5 seconds are dropped. Zero
// gives an empty text.
void CHelperFunctions::FormatDuration(z48PWStringBase& text, uint32_t seconds, const IUIString& strings) {
    text.Clear();
    if (seconds == 0) return;
    const uint32_t minutes = seconds / 60;
    const auto put = [&](uint32_t first, EText firstUnit, uint32_t second, EText secondUnit) {
        text.Format(u"%d %s %d %s", first, strings.GetText(firstUnit), second, strings.GetText(secondUnit));
    };
    if (minutes >= 60) {
        put(minutes / 60, kHours, minutes % 60, kMinutes);
    } else {
        put(minutes, kMinutes, seconds % 60, kSeconds);
    }
}

void CHelperFunctions::FormatPositionText(z48PWStringBase& text, const vec2i& place) {
    text.Format(u"%.2f %s  %.2f %s", place.x / kMapUnitsPerDegree, place.x < 0 ? u"W" : u"E",
                place.y / kMapUnitsPerDegree, place.y < 0 ? u"S" : u"N");
}

// Order and length both count: "A8" gives 65, then 2073, and 2075 with the length 2 mixed in. The
// shift to the right works on a signed value, so unsigned arithmetic would change the results of
// longer numbers.
uint32_t CHelperFunctions::HashRoadNumber(z48PWTextRef number) {
    int32_t hash = 0, place = 0;
    for (const char16_t unit : number.View()) hash = (place++ ^ unit) ^ (hash << 5) ^ (hash >> 27);
    return static_cast<uint32_t>(hash ^ place);
}

// Rewrites the name for display and returns how many road numbers it holds, or -1 if it is empty
// or its link cannot be read. Outside Taiwan "1A8,Main Street" becomes "A8, Main Street" and 1 is
// returned.
int32_t CHelperFunctions::_ProcessLinkName(z48PWStringBase& name, const TNamedLink* source,
                                           std::span<TRoadNumber> numbers) {
    constexpr int32_t kLongest = 1024;
    if (name.IsEmpty()) return -1;
    const std::u16string_view items = z48PWTextRef(name).View();
    // There a name stands last and is shown without the numbers. Without a name the first number is shown in words.
    const bool inWords = source && LiesInTaiwan(*source);
    // Without a comma rfind gives npos, and adding 1 wraps to 0, the start of the only item.
    const size_t last = items.rfind(u',') + 1;
    const bool hasName = last < items.size() && !IsKind(items[last]) && items[last] != u'#';

    int32_t count = 0;
    bool hasLabel = hasName;
    z48PWString shown, label;
    for (TLinkNameItems item{items}; item.Next();) {
        std::u16string_view text = item.text;
        if (item.kind) {
            // Numbers beyond the caller's room are still counted, so the result can exceed the
            // size of the span.
            if (static_cast<size_t>(count) < numbers.size()) {
                numbers[static_cast<size_t>(count)] = {HashRoadNumber(text), item.kind};
            }
            ++count;
        }
        if (item.IsHidden()) continue;
        if (item.kind && inWords) {
            // Already true if there is a name, which then hides every number; otherwise only the
            // first one gets past.
            if (std::exchange(hasLabel, true)) continue;
            const auto data = std::make_unique<TLinkRoutingData>();
            if (!source->map.ReadLinkRouteData(*data, source->link)) {
                Z48_LOG(Error, "CHelperFunctions::_ProcessLinkName() failed reading record(%i) from tile (%i)",
                        source->link.record, source->link.tile.GetWord());
                // The name is still unchanged here, but some numbers may have been handed out.
                return -1;
            }
            label = GetNumberLabel(*source, item.kind, text);
            // The label is declared outside the loop, so this view holds until it is appended.
            text = label.View();
        }
        if (!shown.IsEmpty()) shown.Append(u", ");
        shown.Append(text);
    }
    if (shown.GetLength() > kLongest) shown.SetLength(kLongest);
    // Only now may the name change: the items were views into it.
    name.Assign(shown);
    return count;
}

// Looks for the number as a word of its own within the names; road numbers and hidden items are
// skipped.
bool CHelperFunctions::HasNumberInName(z48PWTextRef linkName, std::u16string_view number) {
    constexpr std::u16string_view kBetweenWords = u" .-";
    for (TLinkNameItems item{linkName.View()}; item.Next();) {
        if (item.kind || item.IsHidden()) continue;
        for (size_t at = item.text.find(number); at != item.text.npos; at = item.text.find(number, at + 1)) {
            const size_t end = at + number.size();
            // Counts what follows up to the next separator. One character that is no digit is
            // accepted, so 12 is found in "Highway 12a" but not in "Highway 123".
            const size_t more = std::min(item.text.find_first_of(kBetweenWords, end), item.text.size()) - end;
            const bool isWhole = more == 0 || (more == 1 && !z48IsDigit(item.text[end]));
            if (isWhole && (at == 0 || kBetweenWords.find(item.text[at - 1]) != kBetweenWords.npos)) return true;
        }
    }
    return false;
}

void CHelperFunctions::TruncateName(z48PWStringBase& name) {
    constexpr int32_t kLongest = 127;
    if (name.GetLength() <= kLongest) return;
    // 124 characters and three dots make 127 again.
    name.SetLength(kLongest - 3);
    name.Append(u"...");
}

void CHelperFunctions::StripNamePrefix(z48PWStringBase& text) {
    // The later of the two marks counts. One at the very start is left alone, just as if there
    // were none.
    const int32_t mark = std::max(text.FindChar(u'}'), text.FindChar(u'>'));
    if (mark <= 0) return;
    text.Delete(0, mark + 1);
    text.TrimLeftChar(u' ');
}

// Drops the road numbers in front and one zero that marks the rest: "1A8,012" becomes "12". A text
// of nothing but road numbers ends up empty.
void CHelperFunctions::NormalizeHouseNumber(z48PWStringBase& text) {
    const std::u16string_view view = z48PWTextRef(text).View();
    size_t start = 0;
    while (start < view.size() && IsKind(view[start])) {
        const size_t comma = view.find(u',', start);
        start = comma == view.npos ? view.size() : comma + 1;
    }
    if (start < view.size() && view[start] == u'0') ++start;
    text.Delete(0, static_cast<int32_t>(start));
}

// The first item that begins with the key goes to the front, and what followed its comma to the
// end. With key "Xyz", "Abc; Xyz, North; Def" becomes "Xyz; Abc; Def, North".
void CHelperFunctions::MoveNameToFront(z48PWStringBase& names, z48PWTextRef key) {
    if (names.IsEmpty() || key.IsEmpty()) return;
    // Has to come before the view below is taken, since it changes the text.
    names.ReplaceAll(u"\u2026", u"...");
    const std::u16string_view list = z48PWTextRef(names).View();
    // What stands from the bracket on is not searched.
    const size_t listEnd = std::min(list.find(u'['), list.size());
    size_t end = 0;
    for (size_t begin = 0; begin < listEnd; begin = end + 1) {
        end = std::min(list.find(u';', begin), listEnd);
        const std::u16string_view item = Trimmed(list.substr(begin, end - begin));
        if (item.substr(0, key.size()) != key.View()) continue;
        if (begin == 0) return;
        // What follows a comma is not part of the name.
        const size_t comma = std::min(item.find(u','), item.size());
        // Copies, because the item is a view into the names that are changed next.
        const z48PWString name(z48PWTextRef(item.substr(0, comma))), rest(z48PWTextRef(item.substr(comma)));
        // Takes the semicolon before the item along; begin is above 0 here.
        names.Delete(static_cast<int32_t>(begin - 1), static_cast<int32_t>(end - begin + 1));
        names.TrimRightChar(u';');
        names.Insert(u"; ", 0);
        names.Insert(name, 0);
        names.Append(rest);
        return;
    }
}

// Trims each item and leaves out empty ones: "a;;[b]" with a comma as new separator and brackets
// dropped becomes "a, b". The result is built apart, as the items are views into the list.
void CHelperFunctions::ReformatList(z48PWStringBase& list, char16_t separator, char16_t newSeparator,
                                    bool dropBrackets) {
    const std::u16string_view dropped = dropBrackets ? u"\r; []" : u"\r; ";
    z48PWString joined;
    std::u16string_view rest = z48PWTextRef(list).View();
    for (bool isLast = false; !isLast;) {
        const size_t end = rest.find(separator);
        isLast = end == rest.npos;
        const std::u16string_view item = Trimmed(rest.substr(0, end), dropped);
        if (!isLast) rest.remove_prefix(end + 1);
        if (item.empty()) continue;
        if (!joined.IsEmpty()) joined.AppendChar(newSeparator).AppendChar(u' ');
        joined.Append(item);
    }
    list.Assign(joined);
}

uint32_t CHelperFunctions::HexToUInt(z48PWTextRef text) {
    Z48_ASSERT_AS(text.size() <= 8, "lenStr <= 8");
    uint32_t value = 0;
    for (const char16_t unit : text.View()) {
        const size_t digit = std::u16string_view(u"0123456789ABCDEFabcdef").find(unit);
        if (!Z48_ASSERT_AS(digit != std::u16string_view::npos, "false")) return 0;
        // Small letters are found at 16 to 21, and less 6 they are 10 to 15: "1f" gives 1, then 16
        // + 15 = 31.
        value = value << 4 | static_cast<uint32_t>(digit < 16 ? digit : digit - 6);
    }
    return value;
}

// The default code is used only for the first four kinds; a kind that is not listed raises the
// assertion and gets 82.
int32_t CHelperFunctions::MapCategoryCode(int32_t kind, int32_t defaultCode) {
    switch (kind) {
        case -1:
        case 11:
        case 12:
        case 20:
            return defaultCode;
        case 0:
        case 1:
            return 89;
        case 2:
            return 90;
        case 3:
            return 91;
        case 4:
        case 5:
        case 6:
            return 92;
        case 7:
            return 93;
        case 8:
            return 83;
        case 9:
        case 10:
            return 85;
        case 22:
            return 76;
        case 23:
            return 132;
        case 115:
            return 95;
        case 116:
            return 96;
        case 117:
            return 97;
        case 14:
        case 15:
        case 16:
        case 24:
        case 25:
        case 255:
            return 82;
        default:
            Z48_ASSERT_AS(false, "false");
            return 82;
    }
}
