/*
 * Stores landmark categories and their members in two tables of a database. The first has a
 * category's record under an even key and the ids of its landmarks under the odd key behind it;
 * the second has, under each landmark's id, the keys of its categories. Membership is therefore
 * written twice, and adding or removing must change both sides. In memory, m_ids lists the known
 * categories, and m_members caches the lists read so far, in the order of their records. Create or
 * Open has to come before the rest.
 */
#include "Engine/JSR293/Landmarks/JSRLandmarksCategoriesTable.h"

#include <algorithm>
#include <optional>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"

using z48ApiImpl::CLandmarkCategoryImpl;

namespace {

constexpr char16_t kCategoriesTable[] = u"LmkCateg.table";
constexpr char16_t kMappingTable[] = u"LmkCtgMpp.tbl";

constexpr int32_t kFirstName = 584;  // in the engine's texts
constexpr int32_t kFirstIcon = 143;
// Default ids are doubled to make their keys, so own ids begin where those keys end.
constexpr int32_t kFirstOwnId = 2 * CLandmarksCategoriesTable::kDefaultCategories;
constexpr uint32_t kMaxKey = 32766;

// None for an id that no category can have.
std::optional<uint32_t> KeyOf(int32_t id) {
    // If there were ten default categories, id 3 would have key 6, id 20 would be its own key, and
    // 10 to 19 would belong to nobody.
    if (id >= 0 && id < CLandmarksCategoriesTable::kDefaultCategories) return static_cast<uint32_t>(2 * id);
    if (id >= kFirstOwnId && id % 2 == 0) return static_cast<uint32_t>(id);
    return {};
}

int32_t IdOf(uint32_t key) {
    const auto id = static_cast<int32_t>(key);
    // The reverse of KeyOf: with the same ten, key 6 gives 3 again and key 20 stays 20.
    return id >= 0 && id < kFirstOwnId ? id / 2 : id;
}

constexpr uint32_t MembersOf(uint32_t key) {
    return key + 1;
}

// Calls visit with the id in each record of the key.
template <class Visit>
bool ReadIdRecords(CLandmarkStoreTable& table, uint32_t key, Visit visit) {
    if (!table.is_open()) return false;
    // Compared at the end: a walk that has met an unreadable node may have missed records, and
    // must not pass for a complete list. By then visit has seen those that were readable.
    const uint32_t lostBefore = table.GetLostNodes();
    TIdRecord record;
    for (auto it = table.Find(key); it && it.GetKey() == key; it.Next()) {
        if (!table.ReadRecord(it, record)) return false;
        visit(record.id);
    }
    return table.GetLostNodes() == lostBefore;
}

}  // namespace

CLandmarkCategoryImpl CLandmarksCategoriesTable::GetDefaultCategory(int32_t id) {
    const CStringResourceManager* texts = z48GetStringResourceManager();
    return {id, texts ? texts->GetString(kFirstName + id) : u"", kFirstIcon + id};
}

bool CLandmarksCategoriesTable::ListDefaultCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) {
    for (int32_t id = 0; id < kDefaultCategories; ++id) {
        if (categories.Add(GetDefaultCategory(id))) return false;
    }
    return true;
}

bool CLandmarksCategoriesTable::Create(z48PDbDatabase& database) {
    if (!m_categories.Create(database, kCategoriesTable, {}) ||
        !m_mapping.Create(database, kMappingTable, {.inlineValues = true})) {
        return false;
    }
    m_ids.clear();
    for (int32_t id = 0; id < kDefaultCategories; ++id) {
        // The name is stored empty, as GetDefaultCategory takes it from the engine's texts.
        CLandmarkCategoryImpl category(id, u"", kFirstIcon + id);
        if (!StoreCategory(category)) return false;
    }
    return true;
}

bool CLandmarksCategoriesTable::Open(z48PDbDatabase& database) {
    if (!m_categories.Open(database, kCategoriesTable, kLandmarkStoreCache) ||
        !m_mapping.Open(database, kMappingTable, kLandmarkStoreCache)) {
        return false;
    }
    m_ids.clear();
    m_members.clear();
    // From category to category, past their landmarks. The keys of a damaged table may lead back.
    for (uint32_t from = 0; from <= kMaxKey;) {
        const auto it = m_categories.FindFrom(from);
        // A key below from would send the loop back over the same ground; since from only grows,
        // it is sure to end.
        if (!it || it.GetKey() < from || it.GetKey() > kMaxKey) break;
        // An odd key turns up here when members are stored without their category, which is then
        // not listed.
        if (it.GetKey() % 2 == 0) m_ids.push_back(IdOf(it.GetKey()));
        // The next even key: both 6 and 7 lead to 8, so member records are never walked through.
        from = (it.GetKey() | 1) + 1;
    }
    return true;
}

int32_t CLandmarksCategoriesTable::GetCategoryId(int32_t index) const {
    const bool isListed = index >= 0 && index < GetCategoryCount();
    if (!Z48_ASSERT_AS(isListed, "nCategoryIndex < (int32)m_vCategoryId.size()")) return -1;
    return m_ids[static_cast<size_t>(index)];
}

bool CLandmarksCategoriesTable::HasCategory(int32_t id) const {
    return std::find(m_ids.begin(), m_ids.end(), id) != m_ids.end();
}

bool CLandmarksCategoriesTable::StoreCategory(CLandmarkCategoryImpl& category) {
    const std::optional<uint32_t> key = KeyOf(category.GetId());
    if (!key || *key > kMaxKey || HasCategory(category.GetId())) return false;
    // Room is made before the record is written, so that push_back can't fail afterwards and leave
    // a stored category unlisted.
    m_ids.reserve(m_ids.size() + 1);
    CObjectRecord record(category);
    if (!m_categories.Insert(*key, record)) return false;
    m_ids.push_back(category.GetId());
    return true;
}

bool CLandmarksCategoriesTable::InsertCategory(CLandmarkCategoryImpl& category) {
    // Takes the lowest free even id, so that of a deleted category is used again.
    int32_t id = kFirstOwnId;
    while (HasCategory(id)) id += 2;
    category.SetId(id);
    return StoreCategory(category);
}

bool CLandmarksCategoriesTable::FindCategory(int32_t id, CLandmarkCategoryImpl& category) {
    const std::optional<uint32_t> key = KeyOf(id);
    const auto it = key ? m_categories.Find(*key) : TTable::Iterator();
    CObjectRecord record(category);
    if (!it || !m_categories.ReadRecord(it, record)) return false;
    category.SetId(id);
    return true;
}

// A longer record would run into what stands behind it, so the new one gets a place of its own.
bool CLandmarksCategoriesTable::UpdateCategory(CLandmarkCategoryImpl& category) {
    const std::optional<uint32_t> key = KeyOf(category.GetId());
    // Looked up before the insertion, while the key has only the former record, and erased after
    // it. If the insertion fails, the category is as it was.
    auto old = key ? m_categories.Find(*key) : TTable::Iterator();
    CObjectRecord record(category);
    return old && m_categories.Insert(*key, record) && m_categories.Erase(old);
}

// The category goes last. Should memory run out before, it can be deleted again.
bool CLandmarksCategoriesTable::DeleteCategory(int32_t id) {
    const std::optional<uint32_t> key = KeyOf(id);
    if (!key || !m_categories.Find(*key)) return false;
    const TIds* members = GetMembers(id);
    // A member list that can't be read, or a mapping that can't be removed, does not stop the
    // deletion, but makes the result false.
    bool isEmptied = members != nullptr;
    if (members) {
        for (const int32_t member : *members) isEmptied &= RemoveFromMapping(*key, member);
    }
    // Not earlier, because members points into this cache.
    m_members.erase(*key);
    // A category without members has no record under the odd key, and that is no failure.
    if (m_categories.Find(MembersOf(*key))) isEmptied &= m_categories.Delete(MembersOf(*key));
    if (!m_categories.Delete(*key)) return false;
    std::erase(m_ids, id);
    return isEmptied;
}

const CLandmarksCategoriesTable::TIds* CLandmarksCategoriesTable::GetMembers(int32_t id) {
    const std::optional<uint32_t> key = KeyOf(id);
    if (!key || !m_categories.is_open()) return nullptr;
    // The pointer leads into the cache and must not be used once the entry is erased. An
    // unreadable list is not cached, so the next call tries again.
    if (const auto found = m_members.find(*key); found != m_members.end()) return &found->second;
    TIds members;
    const auto add = [&members](uint32_t landmark) { members.push_back(static_cast<int32_t>(landmark)); };
    if (!ReadIdRecords(m_categories, MembersOf(*key), add)) return nullptr;
    return &(m_members[*key] = std::move(members));
}

bool CLandmarksCategoriesTable::AddMember(int32_t id, int32_t landmarkId) {
    if (!HasCategory(id)) return Z48_REFUSE();
    const uint32_t key = *KeyOf(id);
    const auto landmark = static_cast<uint32_t>(landmarkId);
    TIdRecord member(landmark), category(key);
    bool isStored = false, isMapped = false;
    // Runs on every way out, exceptions included, and does nothing once both tables have the
    // membership. Otherwise it drops the cached list first, because RemoveFromCategory must find
    // the new record in a fresh one.
    const z48PScopeExit undo([&] {
        if (isMapped) return;
        m_members.erase(key);  // it is read again
        if (isStored) z48PTryStep([&] { RemoveFromCategory(key, landmarkId); });
    });
    isStored = m_categories.Insert(MembersOf(key), member);
    isMapped = isStored && m_mapping.Insert(landmark, category);
    if (!isMapped) {
        Z48_RAISE(excFileAccess, 0);
        return false;
    }
    const auto listed = m_members.find(key);
    // A list that was never read needs no addition. If the addition fails, the list is dropped and
    // read again later; the tables are complete, so the result is still true.
    const bool isListed = listed == m_members.end() || z48PTryStep([&] { listed->second.push_back(landmarkId); });
    if (!isListed) m_members.erase(listed);
    return true;
}

bool CLandmarksCategoriesTable::RemoveFromCategory(uint32_t key, int32_t landmarkId) {
    if (!GetMembers(IdOf(key))) return false;
    // GetMembers has just made sure of this entry, so the brackets don't create an empty one.
    TIds& members = m_members[key];
    const auto member = std::find(members.begin(), members.end(), landmarkId);
    if (member == members.end()) return false;
    auto it = m_categories.Find(MembersOf(key));
    // The place in the list is the place among the records of the key: in 7, 9, 12, landmark 12
    // has number 2 and is two steps behind the first. Whatever changes one order must change the
    // other.
    for (auto number = member - members.begin(); number > 0; --number) it.Next();
    if (!m_categories.Erase(it)) return false;
    members.erase(member);
    return true;
}

bool CLandmarksCategoriesTable::RemoveFromMapping(uint32_t key, int32_t landmarkId) {
    const auto landmark = static_cast<uint32_t>(landmarkId);
    TIdRecord category;
    for (auto it = m_mapping.Find(landmark); it && it.GetKey() == landmark; it.Next()) {
        if (!m_mapping.ReadRecord(it, category)) return false;
        if (category.id == key) return m_mapping.Erase(it);
    }
    return ReadIdRecords(m_mapping, landmark, [](uint32_t) {});  // it was not there, unless a node is unreadable
}

bool CLandmarksCategoriesTable::RemoveMember(int32_t id, int32_t landmarkId) {
    const std::optional<uint32_t> key = KeyOf(id);
    // The mapping goes first, and its absence counts as success. If the second removal fails, the
    // call can be repeated and gets past the first.
    return key && RemoveFromMapping(*key, landmarkId) && RemoveFromCategory(*key, landmarkId);
}

bool CLandmarksCategoriesTable::RemoveFromAll(int32_t landmarkId) {
    TIds categories;
    if (!GetCategoriesOf(landmarkId, categories)) return false;
    for (const int32_t id : categories) {
        const std::optional<uint32_t> key = KeyOf(id);
        if (!key) continue;
        const TIds* members = GetMembers(id);
        if (!members) return false;
        // Categories that no longer list the landmark are skipped, so a call that broke off
        // halfway can be repeated. The mapping, which tells where to look, is deleted last for
        // that reason.
        if (std::ranges::count(*members, landmarkId) > 0 && !RemoveFromCategory(*key, landmarkId)) return false;
    }
    const auto landmark = static_cast<uint32_t>(landmarkId);
    return !m_mapping.Find(landmark) || m_mapping.Delete(landmark);
}

bool CLandmarksCategoriesTable::GetCategoriesOf(int32_t landmarkId, TIds& ids) {
    // Ids are added to what the caller's list already holds, and some may be there even when the
    // result is false.
    const auto add = [&ids](uint32_t key) { ids.push_back(IdOf(key)); };
    return ReadIdRecords(m_mapping, static_cast<uint32_t>(landmarkId), add);
}
