// The engine's own record database: one file, or one block of memory, that holds any number of named tables. It serves
// every lasting store that is not a map file: colour schemes, landmarks, icons, cities, trips, terrain.
//
//     "ASDB1"  table count (4)  owner header      table block: name (32)  next block (W)  the table's data ...
//
// A position takes W bytes, 4 or 8, in all tables of a database. The links from block to block count from the
// database's own beginning, which lies anywhere in its stream; every other position counts from the stream's beginning.
//
// A database on a working copy (SetFileName after Attach) writes to the copy only. Flush and Close put the result in
// the place of the file in one step: whenever the process ends, the old file is there or the new one.
//
// One thread at a time uses a database and its tables.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/SString.h"

class z48PDbTableBase;

class z48PDbDatabase : public z48PHeapObject {
public:
    static constexpr int32_t DB_TABLE_NAME_LEN = 16;
    enum class EPositions : uint8_t { Bits32 = 4, Bits64 = 8 };

    explicit z48PDbDatabase(EPositions positions = EPositions::Bits32) : m_width(static_cast<uint32_t>(positions)) {}
    z48PDbDatabase(const z48PDbDatabase&) = delete;
    z48PDbDatabase& operator=(const z48PDbDatabase&) = delete;
    // Closes. A class with an owner header closes in its own destructor, while it can still write it.
    virtual ~z48PDbDatabase();

    // Each of these closes first and leaves the database closed when it fails.
    bool Create(z48PWTextRef path);
    bool Open(z48PWTextRef path, bool readOnly);
    bool OpenOrCreate(z48PWTextRef path);
    // On a stream that its owner has opened. The database begins at the base; a stream that ends there gets a new one.
    // Where records are read all the time, a z48PCachedFileStream saves most of the work.
    bool Attach(std::unique_ptr<z48PStream> stream, int64_t base, bool readOnly);

    // Goes on in another stream that holds the same bytes, with all tables as they stand.
    bool SetStream(std::unique_ptr<z48PStream> stream);
    // The file that the database is for, when its stream is a working copy of it.
    void SetFileName(z48PWTextRef path) { m_fileName = path; }
    const z48PWString& GetFileName() const;

    // Writes what has changed in the database and its tables.
    bool Flush();
    // The same, then closes with all its tables. False when something could not be saved; a working copy that could not
    // be put in place stays then.
    bool Close();
    // Closes without writing. A working copy is deleted.
    void Discard();

    bool is_open() const { return m_stream && m_stream->IsOpen(); }
    bool is_read_only() const { return m_readOnly; }
    bool HasTable(z48PWTextRef name) const;

    // For the tables.

    // Where a table's data begins, or -1. A new table gets a block at the end of the stream, an existing one has no
    // other table object. The database closes the table when it closes itself.
    int64_t AddTableEntry(z48PWTextRef name, z48PDbTableBase* table, bool isNew);
    void RemoveTable(const z48PDbTableBase* table);

    uint32_t GetPositionWidth() const { return m_width; }
    // Where the stream ends. Whoever writes to the stream itself calls ForgetEnd afterwards.
    int64_t GetEnd() const;
    void ForgetEnd();
    // For contents that are read and written as a stream. False for positions outside it.
    bool SeekTo(int64_t position);
    z48PStream& GetStream() {
        m_atEnd = false;
        return *m_stream;
    }

    // The bytes read; none at positions outside the stream.
    uint32_t ReadAt(int64_t position, std::span<uint8_t> buffer);
    // Only over bytes that the stream has.
    bool WriteAt(int64_t position, std::span<const uint8_t> bytes);
    bool ReadPosition(int64_t from, int64_t& position);
    bool WritePosition(int64_t to, int64_t position);
    // Writes at the end and answers where that was, or -1: the stream takes no more, or its positions would not fit.
    int64_t Append(std::span<const uint8_t> bytes);
    int64_t AppendZeros(int64_t count);
    // Whether the volume has that much space. Memory always has.
    bool HasSpace(int64_t size) const;

protected:
    // What the class of a database keeps behind the header. Its size never changes.
    virtual bool ReadOwnerHeader(z48PStream&) { return true; }
    virtual bool WriteOwnerHeader(z48PStream&) { return true; }

    // With the number of tables as it stands. For an owner whose header has changed.
    bool WriteHeader();

private:
    struct TEntry {
        z48PWText<DB_TABLE_NAME_LEN + 1> name;
        int64_t position;  // of the block
        z48PDbTableBase* table;
    };

    bool Start(std::unique_ptr<z48PStream> stream, int64_t base, bool readOnly, bool isNew);
    bool ReadHeader(uint32_t& tables);
    bool ReadDirectory(uint32_t tables);
    bool WriteDirectory();
    bool Save();
    void DiscardTables();
    bool IsWorkingCopy() const;
    void Reset();

    std::unique_ptr<z48PStream> m_stream;
    z48std::vector<TEntry> m_directory;
    z48PWString m_fileName;
    int64_t m_base = 0;
    mutable int64_t m_end = -1;  // -1: ask the stream
    bool m_atEnd = false;        // the stream stands there since the last Append
    uint32_t m_width;
    bool m_isFile = false;
    bool m_readOnly = false;
    bool m_modified = false;  // the header or the directory
};
