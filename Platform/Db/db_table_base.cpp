/*
 * Ties a table to its block in a database and writes its header there. Bind registers the table
 * and notes where the block begins; the header calls need that position. Close flushes and then
 * discards, and Discard returns the object to its unbound state, so it can be bound again.
 */
#include "Platform/Db/db_table_base.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"

bool z48PDbTableBase::Bind(z48PDbDatabase& database, z48PWTextRef name, bool isNew) {
    Close();
    if (isNew) {
        const bool writable = database.is_open() && !database.is_read_only();
        if (!Z48_ASSERT_AS(writable,
                           "database.is_open() && !database.is_read_only() && "
                           "sizeof( typename database_type::offset_type ) == sizeof( _offset_type )")) {
            return false;
        }
    } else if (!Z48_ASSERT_AS(
                   database.is_open(),
                   "database.is_open() && sizeof( typename database_type::offset_type ) == sizeof( _offset_type )")) {
        return false;
    }
    m_data = database.AddTableEntry(name, this, isNew);
    if (m_data < 0) return false;
    m_database = &database;
    return true;
}

bool z48PDbTableBase::Close() {
    // A failed flush doesn't keep the table open: it is discarded all the same, and only the
    // result tells.
    const bool saved = !IsWritable() || Flush();
    Discard();
    return saved;
}

void z48PDbTableBase::Discard() {
    if (m_database) m_database->RemoveTable(this);
    m_database = nullptr;
    m_data = -1;
    m_headerSize = 0;
    m_isOpen = false;
}

bool z48PDbTableBase::ReadOwnerPart(uint32_t ownSize) {
    z48PStream& stream = m_database->GetStream();
    if (!m_database->SeekTo(m_data + ownSize) || !ReadOwnerHeader(stream)) return false;
    // Measured from where the owner stopped reading, so it covers both parts and later limits
    // WriteHeaderBytes.
    m_headerSize = static_cast<uint32_t>(stream.Tell() - m_data);
    if (CheckOwnerHeader()) return true;
    Z48_RAISE(excWrongVersion, 0);
    return false;
}

// One write for all of it, so that a header is never half new.
bool z48PDbTableBase::WriteHeaderBytes(const z48PBinMem& header, bool isNew) {
    if (isNew) {
        m_headerSize = static_cast<uint32_t>(header.GetSize());
        // Holds only if nothing was appended since Bind took the position.
        return m_database->Append(header.GetBytes()) == m_data;
    }
    // Less when the owner's class has gone already: its part stays as it was.
    return Z48_ASSERT(header.GetSize() <= m_headerSize) && m_database->WriteAt(m_data, header.GetBytes());
}
