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
    std::ranges::sort(areas, {}, [](const TAdminData& area) { return std::pair(area.nDistance, area.nAreaOffset); });
}

void SortByBareName(z48std::vector<TAdminData>& areas) {
    std::ranges::sort(areas, [](const TAdminData& a, const TAdminData& b) {
        const int32_t order = StrOps::CompareMapped(GetBareName(a.strName), GetBareName(b.strName));
        return order != 0 ? order < 0 : std::tie(a.strName, a.nAreaOffset) < std::tie(b.strName, b.nAreaOffset);
    });
}

void TellNamesakesApart(z48std::vector<TAdminData>& areas) {
    for (size_t i = 1; i < areas.size(); ++i) {
        if (areas[i].strName.View() == areas[i - 1].strName.View())
            areas[i].nParentLevels = areas[i - 1].nParentLevels = 0;
    }
    for (TAdminData& area : areas) {
        if (area.nParentLevels != 0) area.strName2.Clear();
    }
}

void NumberAdminTree(CSearchResults& results) {
    results.SortAdmins(CSearchResults::EAdminOrder::Parent);
    results.SortAdmins(CSearchResults::EAdminOrder::Level);
    z48std::vector<TAdminData>& areas = results.GetAdmins();
    z48std::unordered_map<uint32_t, int32_t> parents;  // by their offsets
    for (size_t i = 0; i < areas.size() && areas[i].nParentLevels == 0; ++i) {
        parents[static_cast<uint32_t>(areas[i].nAreaOffset)] = static_cast<int32_t>(i);
    }
    for (TAdminData& area : areas) {
        const auto parent = parents.find(area.nParentOffset);
        area.nRecordRef = parent == parents.end() ? -1 : parent->second;
        if (area.nRecordRef >= 0 || area.nParentOffset == 0) continue;
        Z48_LOGW(Error, u"Admin tree integrity failed for %s area!", area.strName.c_str());
    }
}

}  // namespace AdminList
