// Which landmark stands for which place of the sibling application, and which of its changes wait for the map.
//
// Both lie in files without a header. "WendmarkTable.db" is a row of entries. "WendmarkTable_add.db" is a row of
// changes, each of which is marked once it is done and the table is written; it is emptied when all are. So a process
// that ends in the middle of a change begins with it the next time.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "native/LocalStore/LdbFile.h"

// What the sibling application has done to its places, and the map does not show yet.
struct TWendmarkChange {
    enum EOperation : int32_t { Done = -1, Add = 0, Update = 1, Delete = 2, DeleteAll = 3 };

    EOperation operation = Done;
    int32_t wendmarkId = 0;
    int32_t sourceId = 0;
    std::u16string name = {};
    double latitude = 0;
    double longitude = 0;
    std::u16string imagePath = {};
};

class WendmarkTable {
public:
    struct TEntry {
        int32_t landmarkId;
        int32_t wendmarkId;
        int32_t sourceId;
    };

    WendmarkTable();

    // Adds to what the table holds, unless that is of another card.
    bool LoadWendMarkTable();
    // Never over a file that could not be read yet, nor over that of another card.
    bool SaveWendMarkTable();

    // A store gives the ids of removed landmarks out again: an older entry for this one goes.
    void AddWendMarkTable(const TEntry& entry);
    // Of the same landmark.
    void ModifyWendMarkTable(const TEntry& entry);
    void DeleteWendMarkTable(int32_t wendmarkId);
    void DeleteAllWendMarkTable();

    // -1 when there is no entry.
    int32_t GetLandmarkID(int32_t wendmarkId) const;
    int32_t GetWendmarID(int32_t landmarkId) const;
    int32_t GetWendmarSourceID(int32_t landmarkId) const;
    int32_t GetWendmarkTableCount() const;
    void PrintAllContent() const;

    // --- The changes that wait

    // Appends it, with 256 units of each text at most.
    [[nodiscard]] static bool AddTempLandmarkDB(const TWendmarkChange& change);
    enum class EOutcome {
        Applied,
        PassedOver,  // there was nothing to do
        Postponed,   // the storage does not take it now
    };
    // Hands out the oldest one that is not done, and the next while they are passed over. When there is none, the table
    // is saved.
    void ApplyNextChange(const std::function<EOutcome(const TWendmarkChange&)>& apply);
    // Whether there was one the last time, and it was not postponed.
    bool MayHaveChanges() const { return m_mayHaveChanges; }

private:
    int32_t LookUp(int32_t TEntry::*key, int32_t value, int32_t TEntry::*wanted) const;
    bool Write(LdbFile::ECommit commit);
    void FinishChanges();

    LdbFile m_file;
    std::vector<TEntry> m_entries;
    bool m_isLoaded = false;   // or there is no file yet
    bool m_isWritten = false;  // the file has all entries
    bool m_isSafe = false;     // and no power cut can undo that
    bool m_mayHaveChanges = false;
    int64_t m_nextChange = 0;  // its place in the file
};
