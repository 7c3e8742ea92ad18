// What all tables of a record database have in common: they are bound to a block of the database's directory, begin
// with a header that their owner may extend, and close with the database at the latest.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Db/db_database.h"
#include "Platform/Db/db_format.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Text/TextRef.h"

class z48PDbTableBase : public z48PHeapObject {
public:
    z48PDbTableBase() = default;
    z48PDbTableBase(const z48PDbTableBase&) = delete;
    z48PDbTableBase& operator=(const z48PDbTableBase&) = delete;
    // A class with an owner header closes in its own destructor, while it can still write it.
    virtual ~z48PDbTableBase() = default;

    bool is_open() const { return m_isOpen; }
    // Writes what has changed. Fails on a table that is closed or only read.
    virtual bool Flush() = 0;
    // Closes without writing.
    virtual void Discard();
    // Flushes what may be written, then closes. False when something could not be saved.
    bool Close();

    // Told that the database goes on in another stream.
    virtual bool RefreshStream() { return true; }
    // The bytes that the table holds in memory, and the number of its nodes there.
    virtual size_t GetMemoryUsage(uint32_t& nodes) const = 0;

protected:
    // What the owner keeps behind the table's own header. Its size never changes.
    virtual bool WriteOwnerHeader(z48PStream&) { return true; }
    virtual bool ReadOwnerHeader(z48PStream&) { return true; }
    // Whether what was read is a version that the owner knows.
    virtual bool CheckOwnerHeader() { return true; }

    bool IsWritable() const { return m_isOpen && !m_database->is_read_only(); }

    // Closes, then takes the block of that name, a new one or one that exists.
    bool Bind(z48PDbDatabase& database, z48PWTextRef name, bool isNew);

    template <class Header>
    bool ReadHeader(Header& header) {
        uint8_t bytes[Header::kMaxSize];
        z48PDbFieldReader fields({bytes, m_database->ReadAt(m_data, bytes)}, m_database->GetPositionWidth());
        header.Describe(fields);
        return fields.Ok() && ReadOwnerPart(static_cast<uint32_t>(fields.GetSize()));
    }
    // A new table's header takes its place at the end of the stream.
    template <class Header>
    bool WriteHeader(Header& header, bool isNew = false) {
        z48PBinMem bytes;
        return ComposeHeader(header, m_database->GetPositionWidth(), bytes) && WriteHeaderBytes(bytes, isNew);
    }
    // With the owner's part.
    template <class Header>
    bool ComposeHeader(Header& header, uint32_t positionWidth, z48PBinMem& stream) {
        uint8_t bytes[Header::kMaxSize];
        z48PDbFieldWriter fields(bytes, positionWidth);
        header.Describe(fields);
        const auto size = static_cast<uint32_t>(fields.GetSize());
        return fields.Ok() && stream.Create(size, true) && stream.Write(bytes, size) == size &&
               WriteOwnerHeader(stream);
    }

    z48PDbDatabase* m_database = nullptr;  // null while closed
    int64_t m_data = -1;                   // where the table's data begins in the stream
    bool m_isOpen = false;

private:
    bool ReadOwnerPart(uint32_t ownSize);
    bool WriteHeaderBytes(const z48PBinMem& header, bool isNew);

    uint32_t m_headerSize = 0;  // with the owner's part
};
