/*
 * Keeps copies of administrative areas in a vector whose index is the number given out, and finds
 * an area again through a multimap keyed by name. Additions go through Take, which finds or
 * copies, and then Adopt, which settles the parent once; GetChain later follows those parents
 * upward. The keys of the map are views into the names of the stored copies, so a copy must be in
 * place before its name is indexed, and the map must be emptied before the copies go.
 */
#include "native/Search/AdminCacheManager.h"

#include <algorithm>

#include "native/ApiValues.h"
#include "native/Jni/TString.h"
#include "native/Log.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

// Neither being less than the other means that their order sees no difference; level and name must
// agree as well. As unnamed areas match nothing, taking the same unnamed area twice gives it two
// numbers.
bool AdminCacheManager::isAdminSame(const IAdminArea& a, const IAdminArea& b) {
    if (a.GetLevel() != b.GetLevel() || a.IsLess(b) || b.IsLess(a)) return false;
    const std::u16string_view name = a.GetName().GetData();
    return !name.empty() && name == b.GetName().GetData();
}

int32_t AdminCacheManager::isAdminExist(const IAdminArea& area) const {
    const auto [begin, end] = m_byName.equal_range(area.GetName().GetData());
    // Namesakes share a key, so each candidate is compared in full. The dereference relies on the
    // map holding only numbers of entries that still have an area.
    const auto same =
        std::find_if(begin, end, [&](const auto& entry) { return isAdminSame(*GetPoolAdmin(entry.second), area); });
    return same == end ? kNone : same->second;
}

int32_t AdminCacheManager::Take(const IAdminArea& area) {
    BRIDGE_LOG("ADMIN : addAdmin2Pool");
    // Looked up before the capacity is tested, so a full pool still answers for the areas it
    // holds.
    if (const int32_t known = isAdminExist(area); known != kNone) return known;
    if (GetCount() == kCapacity) return kNone;
    auto copy = ProduceValue<IAdminArea>();
    copy->Assign(area);
    m_entries.push_back({std::move(copy)});
    const int32_t index = GetCount() - 1;
    // Read from the stored copy, not from the argument: the key is a view and must live as long as
    // the entry. Growth of the vector relocates only the pointers, so earlier keys stay valid.
    const std::u16string_view name = m_entries.back().area->GetName().GetData();
    if (!name.empty()) m_byName.emplace(name, index);
    return index;
}

// The first parent wins. An area cannot be its own parent, and a parent number without an area is
// stored as kNone, which leaves the entry open for a later call. Apart from kNone the index is not
// checked; it has to come from Take.
bool AdminCacheManager::Adopt(int32_t index, int32_t parent) {
    if (index == kNone || index == parent || m_entries[index].parent != kNone) return false;
    m_entries[index].parent = GetPoolAdmin(parent) ? parent : kNone;
    return true;
}

int32_t AdminCacheManager::addAdmin2Pool(const IAdminArea& area, int32_t parent) {
    const int32_t index = Take(area);
    if (Adopt(index, parent)) {
        BRIDGE_LOG("ADMIN(!sAdminStatus.isMatchedAdmin) : addAdmin2Pool index:%d, parent index(by root): %d", index,
                   parent);
    }
    return index;
}

std::optional<std::vector<int32_t>> AdminCacheManager::addList2AdminPool(const IAdminAreaList& areas, int32_t rootIndex,
                                                                         EParents parents) {
    const int32_t count = areas.GetCount();
    BRIDGE_LOG("SearchManager:: addList2AdminPool : adminCount %d", count);
    // Counts every area as new, even those already known. With 49,990 entries a list of 9 passes
    // and one of 10 is refused. Take therefore cannot run out of room in the loop below, and every
    // index is a real one.
    if (count >= kCapacity - GetCount()) return std::nullopt;

    std::vector<int32_t> indices;
    for (const IAdminArea& area : areas) {
        indices.push_back(parents == EParents::Root ? addAdmin2Pool(area, rootIndex) : Take(area));
    }
    if (parents == EParents::Root) return indices;

    // Only now: a parent may stand behind its child.
    for (int32_t i = 0; i < std::ssize(indices); ++i) {
        // This ID is a position in the list, not a pool number, and is translated through indices.
        // With indices 12, 40, 41 and parent ID 0 on the last area, 41 gets 12 as its parent. An
        // ID outside the list falls back to rootIndex.
        const int32_t parent = areas.Get(i)->GetParentId();
        if (parent >= 0 && parent < std::ssize(indices)) {
            if (!Adopt(indices[i], indices[parent])) continue;
            BRIDGE_LOG("ADMIN (sAdminStatus.isMatchedAdmin): addAdmin2Pool index:%d, parent index(not by root): %d",
                       indices[i], indices[parent]);
        } else if (Adopt(indices[i], rootIndex)) {
            BRIDGE_LOG("ADMIN (sAdminStatus.isMatchedAdmin):addAdmin2Pool index:%d, parent index(by root): %d",
                       indices[i], rootIndex);
        }
    }
    return indices;
}

// Entries are emptied, not erased, so GetCount stays and they still count towards kCapacity: after
// 100 entries the next area gets number 100.
void AdminCacheManager::cleanAdminPool() {
    m_byName.clear();
    for (TEntry& entry : m_entries) entry = {};
}

const IAdminArea* AdminCacheManager::GetPoolAdmin(int32_t index) const {
    return index >= 0 && index < GetCount() ? m_entries[index].area.Get() : nullptr;
}

// The parents come from a map, which may have them in a ring.
std::vector<const IAdminArea*> AdminCacheManager::GetChain(int32_t index) const {
    std::vector<const IAdminArea*> chain;
    for (; const IAdminArea* area = GetPoolAdmin(index); index = m_entries[index].parent) {
        // Ends a ring: if 3 has parent 5 and 5 has parent 3, the chain from 3 is 3, 5. Otherwise
        // the loop ends at a country or at a parent without an area.
        if (std::ranges::count(chain, area) > 0) break;
        chain.push_back(area);
        if (area->GetLevel() == IAdminArea::TAdminLevel::Country) break;
    }
    return chain;
}

void AdminCacheManager::dumpAdminList(const IAdminAreaList* areas) {
    if (!areas) {
        BRIDGE_LOG("Admin search result list is NULL");
        return;
    }
    const CLogTick log("Admin search result list");
    int32_t index = 0;
    for (const IAdminArea& area : *areas) {
        log.LogD("admin is %smatched: index %d,  Name = %s, level = %d, isMatch = %d, parent ID = %d",
                 area.IsMatch() ? "" : "not ", index++, ToUtf8(area.GetName()).c_str(),
                 static_cast<int>(area.GetLevel()), area.IsMatch(), area.GetParentId());
    }
}

void AdminCacheManager::dumpAdminByIndex(int32_t index) const {
    if (index < 0) BRIDGE_LOG("Admin information : index = -1");
    DumpEntry("Admin information", index);
}

void AdminCacheManager::dumpAdminPool() const {
    BRIDGE_LOG("g_adminPoolIndex %d", GetCount());
    for (int32_t index = 0; index < GetCount(); ++index) DumpEntry("Admin Pool", index);
}

void AdminCacheManager::DumpEntry(const char* scope, int32_t index) const {
    const IAdminArea* area = GetPoolAdmin(index);
    // Cleaned entries are passed over, so dumpAdminPool may print fewer lines than the count it
    // announces.
    if (!area) return;
    CLogTick(scope).LogD("Admin pool index %d,  Name = %s, parent ID = %d", index, ToUtf8(area->GetName()).c_str(),
                         m_entries[index].parent);
}
