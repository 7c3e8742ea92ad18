// The table of an icon database: the bytes of an image under the id of each icon.
//
//     owner header:  "brisel"  version (4)  tag (4)  next index (4)  resource id (4)
//     record:        format (1)  byte count (4)  bytes
#pragma once

#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/Db/db_table.h"

namespace z48Api::Icon::DB {

// What the bytes of an icon are. TGA files are not drawn, and only old databases have them.
enum class IconFormat : uint8_t { Bmp = 0, Jpeg = 1, Png = 2, Tga = 4, Vector = 5 };

class IconRecordReader final : public z48PDbRecord {
public:
    IconFormat GetType() const { return m_type; }
    std::span<const uint8_t> GetBytes() const { return {m_bytes.GetData(), m_bytes.GetSize()}; }
    CMemBuffer& GetBuffer() { return m_bytes; }

    bool Load(z48PStream& stream) override;
    bool Save(z48PStream&) override { return false; }

private:
    IconFormat m_type{};
    CMemBuffer m_bytes;
};

// The bytes must live as long as the record.
class IconRecordWriter final : public z48PDbRecord {
public:
    IconRecordWriter(IconFormat type, std::span<const uint8_t> bytes) : m_type(type), m_bytes(bytes) {}

    bool Load(z48PStream&) override { return false; }
    bool Save(z48PStream& stream) override;

private:
    const IconFormat m_type;
    const std::span<const uint8_t> m_bytes;
};

class IconTable final : public z48PDbTable<uint32_t, 15> {
public:
    ~IconTable() override { Close(); }

    bool Create(z48PDbDatabase& database, uint32_t resourceId);
    bool Open(z48PDbDatabase& database) { return z48PDbTable::Open(database, kName); }
    // As the file has it.
    uint32_t GetResId() const { return m_resourceId; }

    // The id of the new icon, or a code. An id is never given out twice, whatever becomes of its icon.
    int32_t AddRecord(std::span<const uint8_t> bytes, IconFormat format);

    // Reads all icons.
    bool IsWhole();
    // For a new table: what another one still holds, under the same ids, and none of the others is given out again.
    [[nodiscard]] bool TakeRest(IconTable& damaged);

protected:
    bool WriteOwnerHeader(z48PStream& stream) override;
    bool ReadOwnerHeader(z48PStream& stream) override;

private:
    static constexpr char16_t kName[] = u"icons";

    uint32_t m_nextIndex = 0;
    uint32_t m_resourceId = 0;
};

}  // namespace z48Api::Icon::DB
