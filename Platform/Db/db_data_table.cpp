#include "Platform/Db/db_data_table.h"

#include "Platform/Core/Assert.h"

bool z48PDbDataTable::Open(z48PDbDatabase& database, z48PWTextRef name) {
    const bool suits = database.is_open() && database.GetPositionWidth() == sizeof(uint32_t);
    if (!Z48_ASSERT_AS(suits,
                       "database.is_open() && "
                       "sizeof( typename database_type::offset_type ) == sizeof( offset_type )") ||
        !Bind(database, name, false)) {
        return false;
    }
    z48PWString indexName(name);
    indexName += u"_SPI";
    m_isOpen = m_index.Open(database, indexName) && ReadHeader();
    if (!m_isOpen) Discard();
    return m_isOpen;
}

bool z48PDbDataTable::ReadHeader() {
    z48PStream& stream = m_database->GetStream();
    int32_t items = 0, texts = 0;
    uint32_t unused = 0;
    uint8_t textKind = 0;
    if (!m_database->SeekTo(m_data) || !stream.Read(items) || !stream.Read(texts) ||
        !m_owner.ReadCategoryIndex(stream) || !stream.Read(unused) || !stream.Read(textKind) ||
        !m_owner.ReadLanguages(stream)) {
        return false;
    }
    m_items = m_data + items;
    m_texts = StringUncompressorBase::Create(textKind);
    return m_database->SeekTo(m_data + texts) && m_texts->Load(stream);
}

void z48PDbDataTable::Discard() {
    m_index.Discard();
    m_texts.reset();
    m_groups.clear();
    m_items = 0;
    z48PDbTableBase::Discard();
}

size_t z48PDbDataTable::GetMemoryUsage(uint32_t& nodes) const {
    size_t size = m_index.GetMemoryUsage(nodes);
    for (const auto& [offset, known] : m_groups) {
        if (const auto group = known.lock()) size += group->GetMemoryUsage();
    }
    return size;
}

bool z48PDbDataTable::Search(const z48PEnvelopei& area, TResults& results) {
    z48std::vector<z48PDbSpatialIndex::TGroup> found;
    const auto isRelevant = [&](const z48PEnvelopei& cell) { return m_owner.IsAreaRelevant(cell, area); };
    const bool searched = m_index.Query(area, isRelevant, found);

    // What the area still shows is held while the old results go, and what it does not show goes before more is loaded.
    TResults shown;
    for (const auto& group : found) shown.push_back(m_groups[group.offset].lock());
    results.clear();
    std::erase_if(m_groups, [](const auto& known) { return known.second.expired(); });
    if (!searched) return false;

    for (size_t i = 0; i < found.size(); ++i) {
        auto group = std::move(shown[i]);
        if (!group) group = LoadGroup(found[i]);
        if (!group) return false;
        results.push_back(group);
        if (!m_owner.ProcessNode(*group, area)) return false;
    }
    return true;
}

std::shared_ptr<z48PDbItemGroup> z48PDbDataTable::LoadGroup(const z48PDbSpatialIndex::TGroup& group) {
    const int64_t position = m_items + group.offset;
    // Every item takes a byte at least.
    if (group.count > m_database->GetEnd() - position || !m_database->SeekTo(position)) return nullptr;
    auto loaded = m_owner.load_node(m_database->GetStream(), group.count);
    if (!loaded) return nullptr;
    std::shared_ptr<z48PDbItemGroup> shared(loaded.release(), std::default_delete<z48PDbItemGroup>(),
                                            z48std::allocator<z48PDbItemGroup>());
    m_groups[group.offset] = shared;
    return shared;
}
