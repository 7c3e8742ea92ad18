#include "SearchSys/src/Location/Steps/ChosenArea.h"

#include "SearchSys/src/Location/Steps/StepDistance.h"

namespace {

bool IsOneOf(const z48PWString& names, std::u16string_view name) {
    z48std::deque<z48PWString> list;
    names.Split(&list, u"|", true);
    return std::ranges::any_of(list, [name](const z48PWString& any) { return any.View() == name; });
}

}  // namespace

// By its name, in whatever language. Of several the one that is nearest to where it was.
bool FindChosenArea(CSearchContext& context) {
    TAdminData& chosen = context.input.area;
    const bool isKnownByName = context.input.HasArea() && chosen.level > 0 && !chosen.name.IsEmpty();
    if (!isKnownByName || context.reader.GetRegionOfAdmin(chosen) < 0) return true;

    TAdminData area;
    uint32_t length = 0;
    const auto read = [&](uint32_t offset, z48PWStringBase* names) {
        return context.reader.ReadAdminRecord(chosen.GetCountryRow(), offset, area, length, false, names);
    };
    const auto isOnItsLevel = [&] { return area.level == chosen.level; };
    if (read(static_cast<uint32_t>(chosen.offset), nullptr) && isOnItsLevel() && area.position == chosen.position) {
        return true;
    }
    if (!read(0, nullptr)) return context.Fail(TAlgErrors::SearchFailed);
    const uint32_t end = area.size;
    int32_t found = -1, nearest = INT32_MAX;
    z48PWString names;
    for (uint32_t offset = length; offset < end; offset += length) {
        if (!context.GoesOn()) return false;
        if (!read(offset, nullptr) || (isOnItsLevel() && !read(offset, &names))) {
            return context.Fail(TAlgErrors::SearchFailed);
        }
        const int32_t distance = GetUnitsBetween(area.position, chosen.position);
        if (!isOnItsLevel() || (found >= 0 && distance >= nearest) || !IsOneOf(names, chosen.name)) continue;
        found = area.offset;
        nearest = distance;
    }
    chosen.offset = found;
    return found >= 0 || context.Fail(TAlgErrors::InvalidSearch);
}
