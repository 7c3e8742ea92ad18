#include "SearchSys/src/Location/Steps/AdminList.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Text/Folding.h"

namespace AdminList {

std::u16string_view GetBareName(std::u16string_view name) {
    const size_t bracket = name.find(u']');
    if (bracket != name.npos) name.remove_prefix(std::min(name.find_first_not_of(u"] ", bracket), name.size()));
    return name;
}

void SortByDistance(z48std::vector<TAdminData>& areas) {
    std::ranges::sort(areas, {}, [](const TAdminData& area) { return std::pair(area.distance, area.offset); });
}

void SortByBareName(z48std::vector<TAdminData>& areas) {
    std::ranges::sort(areas, [](const TAdminData& a, const TAdminData& b) {
        const int32_t order = StrOps::CompareMapped(GetBareName(a.name), GetBareName(b.name));
        return order != 0 ? order < 0 : std::tie(a.name, a.offset) < std::tie(b.name, b.offset);
    });
}

void TellNamesakesApart(z48std::vector<TAdminData>& areas) {
    for (size_t i = 1; i < areas.size(); ++i) {
        if (areas[i].name.View() == areas[i - 1].name.View()) areas[i].mark = areas[i - 1].mark = 0;
    }
    for (TAdminData& area : areas) {
        if (area.mark != 0) area.secondText.Clear();
    }
}

void NumberAdminTree(CSearchResults& results) {
    results.SortAdmins(CSearchResults::EAdminOrder::Parent);
    results.SortAdmins(CSearchResults::EAdminOrder::Level);
    z48std::vector<TAdminData>& areas = results.GetAdmins();
    z48std::unordered_map<uint32_t, int32_t> parents;  // by their offsets
    for (size_t i = 0; i < areas.size() && areas[i].mark == 0; ++i) {
        parents[static_cast<uint32_t>(areas[i].offset)] = static_cast<int32_t>(i);
    }
    for (TAdminData& area : areas) {
        const auto parent = parents.find(area.parentOffset);
        area.parentRef = parent == parents.end() ? -1 : parent->second;
        if (area.parentRef >= 0 || area.parentOffset == 0) continue;
        Z48_LOGW(Error, u"Admin tree integrity failed for %s area!", area.name.c_str());
    }
}

}  // namespace AdminList
