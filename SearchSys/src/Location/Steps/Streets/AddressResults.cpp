/*
 * Puts what an address step has found into its final order and resets what the next step shouldn't
 * see. Locations and areas share one comparison, which sees each as a text, a distance and a kind.
 * Ordering has to come before finishing, because finishing overwrites the distances that are
 * compared.
 */
#include "SearchSys/src/Location/Steps/Streets/AddressResults.h"

#include <algorithm>
#include <tuple>

#include "Platform/Text/Folding.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// How often the name stands among those of its areas: the town that has given its name to a district comes first.
int32_t CountNamesakes(std::u16string_view text) {
    std::u16string_view name = NameParts::GetBaseName(text);
    text.remove_prefix(name.size());
    // If the name is nothing but spaces, find_last_not_of gives npos, and npos + 1 is 0: the name
    // becomes empty and the loop counts nothing.
    name = name.substr(0, name.find_last_not_of(u' ') + 1);
    int32_t count = 0;
    for (size_t at = text.find(name); !name.empty() && at != text.npos; at = text.find(name, at + name.size())) ++count;
    return count;
}

// What lies above the municipality.
std::u16string_view GetLargerAreas(std::u16string_view text) {
    // Without a semicolon npos + 1 removes nothing. "a;b; c" leaves "c".
    for (int32_t level = 0; level < 2; ++level) text.remove_prefix(text.find(u';') + 1);
    return text.substr(std::min(text.find_first_not_of(u' '), text.size()));
}

struct TAddressName {
    std::u16string_view text;
    int32_t distance;
    uint8_t kind;
};

bool CompareAddressResults(const TAddressName& a, const TAddressName& b) {
    const auto getKey = [](const TAddressName& of) {
        const std::u16string_view name = NameParts::GetBaseName(of.text);
        // The kind is capped so that all kinds behind the towns count as one. The namesakes are
        // negated so that more of them come first.
        return std::tuple(of.distance, name.size(), std::min<uint8_t>(of.kind, LocationKind::kLastTown + 1), name,
                          -CountNamesakes(of.text));
    };
    if (const auto order = getKey(a) <=> getKey(b); order != 0) return order < 0;
    // Equal keys have equal capped kinds, so if a is a town, b is one of the same kind.
    if (a.kind <= LocationKind::kLastTown) {
        if (const int32_t order = StrOps::CompareMapped(GetLargerAreas(a.text), GetLargerAreas(b.text)))
            return order < 0;
    }
    return a.text < b.text;
}

}  // namespace

void OrderAddressResults(CSearchResults& results) {
    results.Sort(CSearchResults::EOrder::Name);
    results.RemoveDuplicates(true);
    std::ranges::sort(results.GetItems(), CompareAddressResults, [](const TLocationData& item) {
        return TAddressName{item.name, item.distance, item.kind};
    });
}

void OrderAddressAreas(CSearchResults& results) {
    results.SortAdmins(CSearchResults::EAdminOrder::Parent);
    z48std::vector<TAdminData>& areas = results.GetAdmins();
    const auto isSame = [](const TAdminData& a, const TAdminData& b) {
        return a.country == b.country && a.offset == b.offset;
    };
    // std::unique drops only neighbours, so the areas have to be sorted beforehand.
    areas.erase(std::unique(areas.begin(), areas.end(), isSame), areas.end());
    std::ranges::sort(areas, CompareAddressResults, [](const TAdminData& area) {
        return TAddressName{area.name, area.distance, area.kind};
    });
}

void FinishAddressResults(CSearchResults& results) {
    for (TLocationData& item : results.GetItems()) {
        if (item.kind == LocationKind::kLink) item.subCategory = 0;
        if (item.kind == LocationKind::kNumberedStreet) item.subCategory = 1;
        item.distance = -1;
    }
}
