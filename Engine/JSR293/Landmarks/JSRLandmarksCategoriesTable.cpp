#include "Engine/JSR293/Landmarks/JSRLandmarksCategoriesTable.h"

#include <algorithm>
#include <optional>

#include "Engine/ApiImpl/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"

using z48ApiImpl::CLandmarkCategoryImpl;

namespace {

constexpr char16_t kCategoriesTable[] = u"LmkCateg.table";
constexpr char16_t kMappingTable[] = u"LmkCtgMpp.tbl";

constexpr int32_t kFirstName = 584;  // in the engine's texts
constexpr int32_t kFirstIcon = 143;
constexpr int32_t kFirstOwnId = 2 * CLandmarksCategoriesTable::kDefaultCategories;
constexpr uint32_t kMaxKey = 32766;

// None for an id that no category can have.
std::optional<uint32_t> KeyOf(int32_t id) {
    if (id >= 0 && id < CLandmarksCategoriesTable::kDefaultCategories) return static_cast<uint32_t>(2 * id);
    if (id >= kFirstOwnId && id % 2 == 0) return static_cast<uint32_t>(id);
    return {};
}

int32_t IdOf(uint32_t key) {
    const auto id = static_cast<int32_t>(key);
    return id >= 0 && id < kFirstOwnId ? id / 2 : id;
}

constexpr uint32_t MembersOf(uint32_t key) {
    return key + 1;
}

}  // namespace

CLandmarkCategoryImpl CLandmarksCategoriesTable::GetDefaultCategory(int32_t id) {
    const CStringResourceManager* texts = z48GetStringResourceManager();
    return {id, texts ? texts->GetString(kFirstName + id) : u"", kFirstIcon + id};
}

bool CLandmarksCategoriesTable::Create(z48PDbDatabase& database) {
    if (!m_categories.Create(database, kCategoriesTable, {}) ||
        !m_mapping.Create(database, kMappingTable, {.inlineValues = true})) {
        return false;
    }
    m_ids.clear();
    for (int32_t id = 0; id < kDefaultCategories; ++id) {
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
    // From category to category, past their landmarks. The keys of a damaged table may lead back.
    for (uint32_t from = 0; from <= kMaxKey;) {
        const auto it = m_categories.FindFrom(from);
        if (!it || it.GetKey() < from || it.GetKey() > kMaxKey) break;
        if (it.GetKey() % 2 == 0) m_ids.push_back(IdOf(it.GetKey()));
        from = (it.GetKey() | 1) + 1;
    }
    return true;
}

bool CLandmarksCategoriesTable::HasCategory(int32_t id) const {
    return std::find(m_ids.begin(), m_ids.end(), id) != m_ids.end();
}

bool CLandmarksCategoriesTable::StoreCategory(CLandmarkCategoryImpl& category) {
    m_ids.reserve(m_ids.size() + 1);
    CObjectRecord record(category);
    if (!m_categories.Insert(*KeyOf(category.GetId()), record)) return false;
    m_ids.push_back(category.GetId());
    return true;
}

bool CLandmarksCategoriesTable::InsertCategory(CLandmarkCategoryImpl& category) {
    int32_t id = kFirstOwnId;
    while (HasCategory(id)) id += 2;
    if (*KeyOf(id) > kMaxKey) return false;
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
    auto old = key ? m_categories.Find(*key) : TTable::Iterator();
    CObjectRecord record(category);
    return old && m_categories.Insert(*key, record) && m_categories.Erase(old);
}

bool CLandmarksCategoriesTable::DeleteCategory(int32_t id) {
    const std::optional<uint32_t> key = KeyOf(id);
    if (!key) return false;
    TIds members;
    GetMembers(id, members);
    if (!m_categories.Delete(*key)) return false;
    std::erase(m_ids, id);
    for (const int32_t member : members) RemoveId(m_mapping, static_cast<uint32_t>(member), *key);
    return !m_categories.Find(MembersOf(*key)) || m_categories.Delete(MembersOf(*key));
}

bool CLandmarksCategoriesTable::RemoveId(TTable& table, uint32_t key, uint32_t id) {
    TIdRecord record;
    for (auto it = table.Find(key); it && it.GetKey() == key; it.Next()) {
        if (table.ReadRecord(it, record) && record.id == id) return table.Erase(it);
    }
    return false;
}

bool CLandmarksCategoriesTable::AddMember(int32_t id, int32_t landmarkId) {
    if (!HasCategory(id)) return false;
    const uint32_t key = *KeyOf(id);
    const auto landmark = static_cast<uint32_t>(landmarkId);
    TIdRecord member(landmark), category(key);
    if (!m_categories.Insert(MembersOf(key), member)) return false;
    if (m_mapping.Insert(landmark, category)) return true;
    RemoveId(m_categories, MembersOf(key), landmark);
    return false;
}

bool CLandmarksCategoriesTable::RemoveMember(int32_t id, int32_t landmarkId) {
    const std::optional<uint32_t> key = KeyOf(id);
    const auto landmark = static_cast<uint32_t>(landmarkId);
    if (!key || !RemoveId(m_categories, MembersOf(*key), landmark)) return false;
    RemoveId(m_mapping, landmark, *key);
    return true;
}

bool CLandmarksCategoriesTable::RemoveFromAll(int32_t landmarkId) {
    const auto landmark = static_cast<uint32_t>(landmarkId);
    TIds categories;
    GetCategoriesOf(landmarkId, categories);
    for (const int32_t id : categories) {
        if (const std::optional<uint32_t> key = KeyOf(id)) RemoveId(m_categories, MembersOf(*key), landmark);
    }
    return !m_mapping.Find(landmark) || m_mapping.Delete(landmark);
}

int32_t CLandmarksCategoriesTable::CountMembers(int32_t id) {
    const std::optional<uint32_t> key = KeyOf(id);
    if (!key) return -1;
    int32_t count = 0;
    for (auto it = m_categories.Find(MembersOf(*key)); it && it.GetKey() == MembersOf(*key); it.Next()) ++count;
    return count;
}

bool CLandmarksCategoriesTable::GetMembers(int32_t id, TIds& landmarkIds) {
    const std::optional<uint32_t> key = KeyOf(id);
    if (!key) return false;
    TIdRecord member;
    for (auto it = m_categories.Find(MembersOf(*key)); it && it.GetKey() == MembersOf(*key); it.Next()) {
        if (!m_categories.ReadRecord(it, member)) return false;
        landmarkIds.push_back(static_cast<int32_t>(member.id));
    }
    return true;
}

bool CLandmarksCategoriesTable::GetCategoriesOf(int32_t landmarkId, TIds& ids) {
    const auto landmark = static_cast<uint32_t>(landmarkId);
    TIdRecord category;
    for (auto it = m_mapping.Find(landmark); it && it.GetKey() == landmark; it.Next()) {
        if (!m_mapping.ReadRecord(it, category)) return false;
        ids.push_back(IdOf(category.id));
    }
    return true;
}
