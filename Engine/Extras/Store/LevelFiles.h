// The levels of the store's catalogue that have been listed, as the server has sent them: one file for each, in the
// folder for temporary content ("12.cat" is what lies below entry 12).
//
//     language=eng
//     ok crc_hash=...       the status line of the reply
//     id=7 type=1 ...       its records
//
// When a session is opened the server is told which levels are here, and answers the present hash of each.
#pragma once

#include <memory>

#include "Engine/Extras/Items/StoreRecord.h"
#include "Platform/IO/FileUtils.h"

// Writes one while it arrives. What was there before stays until the reply is complete.
class CLevelWriter : public z48PHeapObject {
public:
    CLevelWriter(z48PWTextRef folder, int32_t parentId, z48PATextRef language);
    void WriteLevelLine(z48PATextRef line);
    void Commit() { m_file.CommitUnsynced(); }

private:
    z48PFileReplacement m_file;
};

struct TLevel {
    int32_t parentId = 0;
    z48std::vector<TStoreRecord> records;
};

class CLevelFiles {
public:
    // A code of three letters.
    CLevelFiles(z48PWTextRef folder, z48PATextRef language) : m_folder(folder), m_language(language) {}

    std::unique_ptr<CLevelWriter> CreateLevelFile(int32_t parentId) const;
    // For the request that opens a session. Levels in another language are deleted.
    void AppendCatalogParams(z48PAString& request) const;

    // These may run on a worker. The reply to that request names the levels that are still right.
    z48std::vector<TLevel> LoadCachedLevels(z48PATextRef reply) const;
    z48std::vector<TLevel> LoadAllLevels() const;

private:
    template <class Accept>
    z48std::vector<TLevel> LoadWhere(Accept accept) const;

    z48PWString m_folder;
    z48PAString m_language;
};
