/*
 * Sorts types of points of interest into groups by constant tables, one table for each scheme. A
 * group's number is its place in the scheme's list of names, and it also selects the icon and the
 * rows of the type table. FillCategories and FillTypeCategory fill what the caller provides;
 * GetCategories and GetTypeCategories build on them and keep their results in m_groups and m_types
 * until Reset. The pointers they return lead into these kept lists, so a call of Reset ends them.
 */
#include "Engine/ApiImpl/PoiCategorySchemeImpl.h"

#include <algorithm>
#include <new>
#include <span>

#include "Engine/Api/LandmarkStore.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"
#include "Engine/StringRes/StringResourceManager.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

// Types first to last, both included, belong to the group. A group with scattered types has
// several rows.
struct TTypes {
    int32_t group;
    int32_t first, last;
};

constexpr int32_t kNamesA[] = {584, 585, 586, 587, 588, 589, 590, 591, 592, 593, 594, 595, 596, 597, 598};
// Group 8 has no row here, so GetCategories leaves it out, while FillCategories and GetGroupRange
// still include it.
constexpr TTypes kTypesA[] = {
    {0, 265, 266},  {0, 339, 343},  {1, 318, 318},  {2, 321, 323},  {3, 324, 325},  {3, 331, 332},  {4, 293, 293},
    {4, 296, 301},  {5, 262, 264},  {5, 267, 267},  {5, 309, 309},  {6, 333, 334},  {7, 276, 276},  {7, 302, 303},
    {9, 257, 257},  {9, 277, 286},  {9, 289, 290},  {9, 295, 295},  {9, 312, 312},  {9, 314, 314},  {9, 320, 320},
    {10, 326, 330}, {11, 310, 311}, {11, 313, 313}, {11, 315, 317}, {12, 291, 292}, {12, 294, 294}, {12, 319, 319},
    {13, 275, 275}, {13, 304, 308}, {14, 256, 256}, {14, 258, 261}, {14, 268, 274}, {14, 287, 288}, {14, 335, 338},
};

constexpr int32_t kNamesB[] = {856, 857, 858, 859, 860, 861, 862, 863, 864, 865, 866, 867, 868, 869, 870, 871, 872};
constexpr TTypes kTypesB[] = {
    {0, 258, 258},  {1, 269, 271},  {2, 262, 264},  {2, 267, 267},  {2, 309, 309},  {3, 265, 266},  {3, 302, 302},
    {3, 339, 343},  {4, 278, 279},  {4, 314, 314},  {5, 274, 274},  {5, 289, 290},  {5, 318, 318},  {5, 320, 323},
    {6, 272, 273},  {7, 324, 325},  {7, 331, 332},  {8, 293, 293},  {8, 296, 298},  {8, 300, 301},  {9, 303, 303},
    {9, 319, 319},  {9, 333, 335},  {10, 277, 277}, {10, 280, 286}, {10, 295, 295}, {11, 256, 256}, {11, 259, 261},
    {11, 287, 288}, {12, 326, 330}, {13, 268, 268}, {13, 336, 338}, {14, 310, 313}, {14, 315, 317}, {15, 257, 257},
    {15, 291, 292}, {15, 294, 294}, {16, 275, 276}, {16, 299, 299}, {16, 304, 308},
};

constexpr int32_t kNamesC[] = {615, 608, 617, 605, 612, 873, 603, 611, 607, 606, 613, 610};
// The ranges have gaps: type 333 lies in no row, so GetGroupOfType(333) gives -1 for this scheme.
constexpr TTypes kTypesC[] = {
    {0, 309, 313}, {1, 262, 264}, {1, 267, 267}, {2, 256, 256}, {2, 259, 261}, {2, 275, 276},  {2, 287, 288},
    {3, 289, 290}, {4, 278, 279}, {4, 314, 314}, {5, 257, 257}, {5, 293, 293}, {5, 296, 301},  {5, 303, 308},
    {6, 291, 292}, {6, 294, 294}, {7, 265, 266}, {7, 302, 302}, {7, 339, 343}, {8, 277, 277},  {8, 280, 286},
    {8, 295, 295}, {8, 326, 332}, {8, 334, 334}, {9, 272, 274}, {9, 315, 325}, {10, 269, 271}, {11, 258, 258},
};

// Equal names are ordered by id, so the result doesn't depend on the order before the sort.
void SortByName(CLandmarkCategoryList& categories) {
    categories.Sort([](const CLandmarkCategoryImpl& a, const CLandmarkCategoryImpl& b) {
        const int32_t order = a.GetName().CompareCaseInsensitive(b.GetName());
        return order != 0 ? order < 0 : a.GetId() < b.GetId();
    });
}

}  // namespace

struct CPoiCategorySchemeImpl::TScheme {
    std::span<const int32_t> names;  // of the groups, in the engine's texts
    // Icons are numbered on from here in step with the groups: group 3 of kSchemeB has the text
    // 859 and the icon 158 + 3 = 161.
    int32_t firstIcon;
    std::span<const TTypes> types;
    bool isSorted;  // the groups by their names
};
const CPoiCategorySchemeImpl::TScheme CPoiCategorySchemeImpl::kSchemeA = {kNamesA, 143, kTypesA, true};
const CPoiCategorySchemeImpl::TScheme CPoiCategorySchemeImpl::kSchemeB = {kNamesB, 158, kTypesB, false};
const CPoiCategorySchemeImpl::TScheme CPoiCategorySchemeImpl::kSchemeC = {kNamesC, 1207, kTypesC, false};

void CPoiCategorySchemeImpl::Reset() {
    m_groups.reset();
    m_types.clear();
}

void CPoiCategorySchemeImpl::GetGroupRange(int32_t& first, int32_t& last) const {
    first = 0;
    last = static_cast<int32_t>(m_scheme.names.size()) - 1;
}

void CPoiCategorySchemeImpl::GetTypeRange(int32_t& first, int32_t& last) const {
    first = CMapPoiLandmarkStore::kFirstCategory;
    last = CMapPoiLandmarkStore::kLastCategory;
}

int32_t CPoiCategorySchemeImpl::GetGroupOfType(int32_t type) {
    for (const TTypes& types : m_scheme.types) {
        if (types.first <= type && type <= types.last) return types.group;
    }
    return -1;
}

EApiResult CPoiCategorySchemeImpl::FillCategories(IList<ILandmarkCategory>& categories) {
    const CStringResourceManager* texts = z48GetStringResourceManager();
    const EApiResult code = CatchOutOfMemory([&] {
        int32_t group = 0;
        for (const int32_t name : m_scheme.names) {
            const int32_t icon = m_scheme.firstIcon + group;
            const CLandmarkCategoryImpl category(group++, texts ? texts->GetString(name) : u"", icon);
            if (const EApiResult refused = categories.Add(category)) return refused;
        }
        return KNoError;
    });
    if (!code) return KNoError;
    // After a failure the first groups may already be in the list. kSchemeA leaves them there; the
    // other two schemes empty the list, including what the caller had in it. Whatever the cause,
    // the caller gets KFailed.
    if (&m_scheme != &kSchemeA) categories.Clear();
    return KFailed;
}

EApiResult CPoiCategorySchemeImpl::FillTypeCategory(ILandmarkCategory& category, int32_t type) {
    CServicesManager* services = z48GetServicesManager();
    ILandmarkStoreManager* manager = services ? services->GetLandmarkStoreManager() : nullptr;
    ILandmarkStore* pois = manager ? manager->GetLandmarkStore(manager->GetMapPoiStoreId()) : nullptr;
    if (!pois) return KBadArgument;
    const bool isFilled = pois->GetCategory(category, type) == KNoError;
    // The store has to be given back on both outcomes, so the result is kept in isFilled until
    // then.
    manager->ReleaseLandmarkStore(pois);
    return isFilled ? KNoError : KBadArgument;
}

const CLandmarkCategoryList* CPoiCategorySchemeImpl::GetCategories() try {
    if (m_groups) return m_groups.get();
    auto groups = std::make_unique<CLandmarkCategoryList>();
    if (FillCategories(*groups)) return nullptr;
    // Runs backwards, so that Remove doesn't shift the entries still to be looked at.
    for (int32_t i = groups->GetCount() - 1; i >= 0; --i) {
        const int32_t group = groups->Get(i)->GetId();
        const bool hasTypes = std::any_of(m_scheme.types.begin(), m_scheme.types.end(),
                                          [group](const TTypes& types) { return types.group == group; });
        if (!hasTypes) groups->Remove(i);
    }
    if (m_scheme.isSorted) SortByName(*groups);
    // Stored when complete: a failure above leaves m_groups empty and the next call tries again.
    m_groups = std::move(groups);
    return m_groups.get();
} catch (const std::bad_alloc&) {
    return nullptr;
}

const ILandmarkCategory* CPoiCategorySchemeImpl::GetCategory(int32_t group) {
    if (!GetCategories()) return nullptr;
    // Searched by id, because sorting and removed groups break the link between place and number.
    for (const ILandmarkCategory& category : *m_groups) {
        if (category.GetId() == group) return &category;
    }
    return nullptr;
}

const CLandmarkCategoryList* CPoiCategorySchemeImpl::GetTypeCategories(int32_t group) {
    int32_t first, last;
    GetGroupRange(first, last);
    // Numbers outside the scheme are refused before they can leave an entry in m_types.
    if (group < first || group > last) return nullptr;
    if (const auto found = m_types.find(group); found != m_types.end()) return &found->second;
    try {
        CLandmarkCategoryList categories;
        for (const TTypes& types : m_scheme.types) {
            // The test of the group is part of the loop condition, so rows of other groups are
            // passed over. For group 5 of kSchemeA this visits 262 to 264, 267 and 309.
            for (int32_t type = types.first; types.group == group && type <= types.last; ++type) {
                CLandmarkCategoryImpl category;
                // A type that the store can't describe is left out; a refused Add gives up the
                // whole list and keeps nothing.
                if (FillTypeCategory(category, type)) continue;
                if (categories.Add(category)) return nullptr;
            }
        }
        SortByName(categories);
        return &m_types.emplace(group, std::move(categories)).first->second;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

}  // namespace z48ApiImpl
