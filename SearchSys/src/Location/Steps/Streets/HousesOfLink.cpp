/*
 * Turns the number ranges that an address record keeps for the two sides of a link into single
 * houses, and these back into text and places. A house is no more than a side and a number:
 * matching, the search by point and the listing all give such pairs, and GetText, Place and
 * HouseNumberSortKey work out the rest from the record on request. The object holds references to
 * map, link and record, so all three must outlive it.
 */
#include "SearchSys/src/Location/Steps/Streets/HousesOfLink.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StrOps.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/Steps/StepDistance.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// Some sides count their houses by letters.
constexpr char16_t kLetterPattern[] = u"%c";

// A range with an end at 0 or below can still be matched exactly, but gives no neighbouring number
// and no house for a point.
bool HasNumbers(const THouseSide& houses) {
    return houses.first > 0 && houses.last > 0;
}

// Reads only the value at the pattern's placeholder and doesn't check the fixed text around it.
// MatchSide does that afterwards: for "A%d" a typed "b12" gives 12 here, is written out as "A12"
// and then refused.
int32_t ReadHouseNumber(const TLocAddressSide& side, const z48PWStringBase& typed) {
    if (const int32_t letter = side.pattern.Find(kLetterPattern); letter >= 0) {
        z48PWString upper(typed);
        if (side.houses.first < u'a') upper.MakeUpper();
        return upper[letter];
    }
    // "a12" is meant for "A%d", and "104" for "1%02d".
    const int32_t begin = std::max(side.pattern.FindChar(u'%'), 0);
    // Text that ends before the placeholder, and a negative value, both count as 0.
    return begin < typed.GetLength() ? std::max(typed.ToInt(begin), 0) : 0;
}

}  // namespace

std::u16string_view GetHouseUnit(uint8_t country, std::u16string_view street) {
    constexpr uint8_t kChina = 44, kHongKong = 97, kMacao = 126, kTaiwan = 209;
    if (std::ranges::none_of(street, NameParts::IsIdeograph)) return {};
    if (country == kChina) return u"号";
    return country == kHongKong || country == kMacao || country == kTaiwan ? u"號" : u"";
}

std::optional<THouse> CHousesOfLink::MatchHouseNumberOnLink(const z48PWStringBase& typed) const {
    const std::optional<THouse> left = MatchSide(TLocationData::Left, typed),
                                right = MatchSide(TLocationData::Right, typed);
    // The nearer side wins; when both are equally near, the left one does.
    return !left || (right && right->deviation < left->deviation) ? right : left;
}

std::optional<THouse> CHousesOfLink::MatchSide(TLocationData::ESide side, const z48PWStringBase& typed) const {
    const TLocAddressSide& address = GetSide(side);
    const THouseSide& houses = address.houses;
    if (houses.IsEmpty() || (address.IsPlain() && !std::ranges::all_of(typed.View(), z48IsDigit<char16_t>)))
        return std::nullopt;
    const int32_t wanted = ReadHouseNumber(address, typed);
    const auto [low, high] = std::minmax(houses.first, houses.last);
    // With houses 2 to 20 in steps of 2, a typed 7 stays 7 and is then lowered to 6, deviation 1;
    // a typed 25 is clamped to 20, deviation 5.
    int32_t number = std::clamp(wanted, low, high);
    number -= (number - low) % houses.GetStep();
    if (number != wanted && !HasNumbers(houses)) return std::nullopt;
    const THouse house{side, number, static_cast<uint32_t>(std::abs(wanted - number))};
    // This also rules out neighbours on sides with a pattern: "A25" on A1 to A20 is clamped to 20,
    // written as "A20", and doesn't match.
    if (!address.IsPlain() && GetText(house).CompareNoCase(typed) != 0) return std::nullopt;
    return house;
}

std::optional<THouse> CHousesOfLink::GetHouseNumberAtPoint(const vec2i& place, const vec2i& foot,
                                                           uint32_t segment) const {
    const std::span<const vec2i> points = m_link.points;
    if (segment + size_t{1} >= points.size()) return std::nullopt;
    const vec2d from(m_map.ToAbsolute(points[segment])), to(m_map.ToAbsolute(points[segment + 1]));
    // The points are stored relative to the tile, so they are made absolute before they are
    // compared with the place. A negative cross product means right of the direction in which the
    // link runs.
    const bool isRight = (to - from).Cross(vec2d(place) - from) < 0;
    // The side on which the place lies is preferred; if it has no numbers, the other one is taken.
    const bool takesRight = isRight ? HasNumbers(m_address.right.houses) : !HasNumbers(m_address.left.houses);
    THouse house{takesRight ? TLocationData::Right : TLocationData::Left};
    const THouseSide& houses = GetSide(house.side).houses;
    if (!HasNumbers(houses)) return std::nullopt;

    // Each has an equal share of the link; where only every second number is there, one share is left over.
    const auto [low, high] = std::minmax(houses.first, houses.last);
    // Houses 2 to 10 in steps of 2 give a count of 5 and 6 shares, so they stand at about 16, 33,
    // 49, 66 and 83 per cent.
    const int32_t step = houses.GetStep(), count = (high - low) / step + 1, shares = count + step - 1;
    // The loop counts up from the lowest number. Where the numbers fall along the link, the
    // percentage is therefore measured from its other end.
    const int32_t along = GetPercentAt(foot, segment), percent = houses.first > houses.last ? 100 - along : along;
    int32_t best = INT32_MAX;
    for (int32_t i = 0; i < std::min(count, kMostHouses); ++i) {
        const int32_t distance = std::abs(z48Round<int32_t>(100.0 * i / shares) + 100 / shares - percent);
        if (distance >= best) continue;
        best = distance;
        house.number = low + i * step;
    }
    return house;
}

// Adds up the segments before the given one and the way from its start to the foot, then divides
// by the whole length. A link without length gives 0.
int32_t CHousesOfLink::GetPercentAt(const vec2i& foot, uint32_t segment) const {
    const std::span<const vec2i> points = m_link.points;
    double before = 0, total = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        if (i == segment) before = total + GetUnitsBetween(m_map.ToAbsolute(points[i]), foot);
        total += GetUnitsBetween(points[i], points[i + 1]);
    }
    return total > 0 ? z48Round<int32_t>(before / total * 100) : 0;
}

z48std::vector<THouse> CHousesOfLink::ListHouseNumbersOfLink() const {
    z48std::vector<THouse> list;
    for (const TLocationData::ESide side : {TLocationData::Left, TLocationData::Right}) {
        const THouseSide& houses = GetSide(side).houses;
        if (houses.IsEmpty()) continue;
        const auto [low, high] = std::minmax(houses.first, houses.last);
        // Capped before one is added, so that a side gives at most kMostHouses entries.
        const int32_t count = std::min((high - low) / houses.GetStep(), kMostHouses - 1) + 1;
        for (int32_t i = 0; i < count; ++i) list.push_back({side, low + i * houses.GetStep()});
    }
    return list;
}

z48PWText<11> CHousesOfLink::GetText(const THouse& house) const {
    const z48PWStringBase& pattern = GetSide(house.side).pattern;
    z48PWString text(pattern);
    const auto letter = static_cast<char16_t>(house.number);
    if (text.Replace(kLetterPattern, {&letter, 1}) < 0) {
        z48FillPlaceholders(text, pattern.IsEmpty() ? z48PWTextRef(u"%d") : pattern, house.number);
    }
    // Cut to ten units. MatchSide compares with this cut form.
    return z48PWText<11>(text.View().substr(0, 10));
}

void CHousesOfLink::Place(const THouse& house, TLocationData& item) const {
    const THouseSide& houses = GetSide(house.side).houses;
    const int32_t step = houses.GetStep();
    const double shares = std::abs(houses.last - houses.first) / step + 2.0;
    // Shares are counted from the first number, so falling ranges need no reversal. House 6 of 2
    // to 10 has the third of 6 shares, which is 50 per cent.
    item.percent = z48Round<uint8_t>(100 / shares * (std::abs(houses.first - house.number) / step + 1.0));
    item.side = house.side;
    const TPlacement beside{true,
                            house.side == TLocationData::Left ? TPlacement::ESide::Left : TPlacement::ESide::Right};
    item.position = m_map.ToAbsolute(
        CHelperFunctions::GetPointFromPercent(m_map.GetDistances(), m_link.points, item.percent, nullptr, beside));
}

// By its number, then by its letter; of two that are alike, that of the side with fewer houses, which is placed better.
int32_t CHousesOfLink::HouseNumberSortKey(const THouse& house) const {
    const z48PWText<11> text = GetText(house);
    const std::u16string_view units = text.View();
    const auto isLetter = [](char16_t unit) {
        return (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z');
    };
    const auto digit = std::ranges::find_if(units, z48IsDigit<char16_t>),
               letter = std::ranges::find_if(units, isLetter);
    const int64_t number = digit == units.end() ? 0 : text.ToInt64(static_cast<int32_t>(digit - units.begin()));
    const int32_t code = letter == units.end() ? 0 : *letter < u'a' ? *letter - 32 : *letter;
    const THouseSide& houses = GetSide(house.side).houses;
    // "12B" on a side from 2 to 20 gives 1200000 + 6600 + 18 = 1206618. From 21475 on the key
    // saturates, and such numbers are no longer told apart.
    return z48Saturate<int32_t>(number * 100000 + code * 100 + std::abs(houses.last - houses.first));
}
