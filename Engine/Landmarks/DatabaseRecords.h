// What the tables of a landmark store hold.
#pragma once

#include "Engine/Api/Serializable.h"
#include "Platform/Db/db_table.h"

using CLandmarkStoreTable = z48PDbTable<uint32_t, 7>;

// The nodes of a large store would otherwise be read again for every landmark.
inline constexpr z48PDbTree::TOpen kLandmarkStoreCache = {.cacheSize = 256 * 1024};

// What writes and reads itself.
class CObjectRecord final : public z48PDbRecord {
public:
    explicit CObjectRecord(z48Api::ISerializable& object) : m_object(object) {}

    bool Load(z48PStream& stream) override { return m_object.ReadFromStream(stream); }
    bool Save(z48PStream& stream) override { return m_object.WriteToStream(stream); }

private:
    z48Api::ISerializable& m_object;
};

// The id of another record.
struct TIdRecord final : z48PDbRecord {
    TIdRecord() = default;
    explicit TIdRecord(uint32_t newId) : id(newId) {}

    bool Load(z48PStream& stream) override { return stream.Read(id); }
    bool Save(z48PStream& stream) override { return stream.Write(id); }
    void SetValue(uint64_t value) override { id = static_cast<uint32_t>(value); }
    uint64_t GetValue() const override { return id; }

    uint32_t id = 0;
};
