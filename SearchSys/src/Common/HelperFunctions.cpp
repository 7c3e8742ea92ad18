#include "SearchSys/src/Common/HelperFunctions.h"

#include <cmath>
#include <string_view>

#include "Platform/DString.h"
#include "Platform/Log.h"
#include "Platform/Numbers.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"

namespace {

double GetSegmentLength(const CWGS84Utils& distances, const vec2i& a, const vec2i& b) {
    const vec2d way(distances.ConvertMapToMeters(b) - distances.ConvertMapToMeters(a));
    return std::sqrt(way.GetSquaredLength());
}

bool IsKind(char16_t unit) {
    return unit >= u'1' && unit <= u'9';
}

}  // namespace

int32_t CHelperFunctions::GetLineLength(const CWGS84Utils& distances, std::span<const vec2i> points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += GetSegmentLength(distances, points[i - 1], points[i]);
    return z48Round<int32_t>(length);
}

vec2i CHelperFunctions::GetPointFromPercent(const CWGS84Utils& distances, std::span<const vec2i> points, double percent,
                                            int32_t* segment) {
    const auto answer = [&](const vec2i& place, size_t index) {
        if (segment) *segment = static_cast<int32_t>(index);
        return place;
    };
    if (points.size() < 2) return answer(points.empty() ? vec2i() : points[0], 0);
    if (percent <= 0) return answer(points[0], 0);
    double left = GetLineLength(distances, points) * percent / 100;
    for (size_t i = 0; i + 1 < points.size() && percent < 100; ++i) {
        const double length = GetSegmentLength(distances, points[i], points[i + 1]);
        if (left < length) {
            const vec2d way = vec2d(points[i + 1] - points[i]) * (left / length);
            return answer(points[i] + vec2i(z48Round<int32_t>(way.x), z48Round<int32_t>(way.y)), i);
        }
        left -= length;
    }
    return answer(points.back(), points.size() - 2);
}

int32_t CHelperFunctions::_ProcessLinkName(z48PWStringBase& name) {
    if (name.IsEmpty()) return -1;
    int32_t numbers = 0;
    z48PWString shown;
    std::u16string_view items = z48PWTextRef(name).View();
    for (bool isLast = false; !isLast;) {
        const size_t comma = items.find(u',');
        isLast = comma == items.npos;
        std::u16string_view item = items.substr(0, comma);
        if (!isLast) items.remove_prefix(comma + 1);
        if (!item.empty() && IsKind(item[0])) {
            item.remove_prefix(1);
            ++numbers;
        }
        if (!item.empty() && item[0] == u'0') item.remove_prefix(1);
        // These are not meant to be seen.
        if (!item.empty() && item[0] == u'#') continue;
        if (!shown.IsEmpty()) shown.Append(u", ");
        shown.Append(item);
    }
    name.Assign(shown);
    return numbers;
}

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

void CHelperFunctions::MoveNameToFront(z48PWStringBase& names, z48PWTextRef key) {
    if (names.IsEmpty() || key.IsEmpty()) return;
    names.ReplaceAll(u"\u2026", u"...");
    constexpr std::u16string_view kBlanks = u" \r\n\t\u200E\u200F";
    const std::u16string_view list = z48PWTextRef(names).View();
    const size_t listEnd = std::min(list.find(u'['), list.size());
    size_t end = 0;
    for (size_t begin = 0; begin < listEnd; begin = end + 1) {
        end = std::min(list.find(u';', begin), listEnd);
        std::u16string_view item = list.substr(begin, end - begin);
        item.remove_prefix(std::min(item.find_first_not_of(kBlanks), item.size()));
        item = item.substr(0, item.find_last_not_of(kBlanks) + 1);
        if (item.substr(0, key.size()) != key.View()) continue;
        if (begin == 0) return;
        // What follows a comma is not part of the name.
        const size_t comma = std::min(item.find(u','), item.size());
        const z48PWString name(z48PWTextRef(item.substr(0, comma))), rest(z48PWTextRef(item.substr(comma)));
        names.Delete(static_cast<int32_t>(begin - 1), static_cast<int32_t>(end - begin + 1));
        names.TrimRightChar(u';');
        names.Insert(u"; ", 0);
        names.Insert(name, 0);
        names.Append(rest);
        return;
    }
}
