// The saved places. Each lies in a slot, whose number is its lid for as long as it is there.
//
// In the file a header is followed by an array for each field and by the pool of names.
#pragma once

#include <optional>

#include "native/LocalStore/Distances.h"
#include "native/LocalStore/Places/LdbStringPool.h"

struct TLdbRecord {
    uint32_t externalId = 0;  // Java's
    std::u16string_view name;
    TLdbPosition position;
    uint32_t categories = 0;  // a bit each
};

class LdbDataTable {
public:
    static constexpr uint32_t kMaxCapacity = 65536;

    // Without slots it takes no records.
    LdbDataTable() = default;
    explicit LdbDataTable(uint32_t capacity);

    // Answers where the table ends among the bytes; 0 when they are no sound table.
    [[nodiscard]] size_t Attach(std::span<const uint8_t> image);
    void WriteFile(TLdbBytes& bytes) const;
    std::string ConvertTxt() const;

    // A failure changes no record.
    ELdbResult AddRecord(uint16_t& lid, const TLdbRecord& record);
    ELdbResult EdtRecord(uint16_t lid, const TLdbRecord& record);
    ELdbResult DelRecord(uint16_t lid);

    uint32_t GetCount() const { return m_count; }
    uint32_t GetCapacity() const { return static_cast<uint32_t>(m_isUsed.size()); }
    bool IsLidValid(uint32_t lid) const { return lid < GetCapacity() && m_isUsed[lid]; }
    std::optional<uint16_t> GetLid(uint32_t externalId) const;
    // These answer nothing for a lid that is not in use. A name is good until the next change.
    std::optional<uint32_t> GetExtId(uint16_t lid) const { return Get(m_externalIds, lid); }
    std::optional<TLdbPosition> GetGeoPos(uint16_t lid) const { return Get(m_positions, lid); }
    std::optional<uint32_t> GetCategories(uint16_t lid) const { return Get(m_categories, lid); }
    std::optional<std::u16string_view> GetName(uint16_t lid) const;

    // Whether it has outgrown its place in the file.
    bool HavePrivateBuffer() const { return m_hasGrown || m_names.HavePrivateBuffer(); }

private:
    template <class T>
    std::optional<T> Get(const std::vector<T>& field, uint16_t lid) const {
        return IsLidValid(lid) ? std::optional(field[lid]) : std::nullopt;
    }
    void Resize(uint32_t capacity);
    ELdbResult Grow();
    uint16_t GetFreeId() const;
    ELdbResult ModifyData(uint16_t lid, const TLdbRecord& record);

    // A slot that is freed loses only its flag and its name.
    std::vector<uint8_t> m_isUsed;
    std::vector<uint32_t> m_externalIds;
    std::vector<TLdbPosition> m_positions;
    std::vector<uint32_t> m_categories;
    LdbStringPool m_names;
    uint32_t m_count = 0;
    uint32_t m_nextId = 0;  // where the search for a free slot begins
    bool m_hasGrown = false;
};
