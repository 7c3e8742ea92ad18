// The last 100 places that the user has picked, oldest first, and their file, which is replaced at each change. What
// could not be written stays in memory and goes out with the next change. A list that is cleared goes also from a full
// card.
#pragma once

#include "native/LocalStore/Recent/RecentRecord.h"

class z48PBinFile;

class CSearchRecent {
public:
    static constexpr int32_t kCapacity = 100;
    using _tNameFields = _tRecentRecord::_tNameFields;

    explicit CSearchRecent(std::string path) : m_file(std::move(path)) { InitSearch(); }

    // Loads the records up to the first that is broken. False when the file is out of reach: it is not written then,
    // since that would lose what it holds.
    bool Init();
    bool IsLoaded() const { return m_isLoaded; }
    // The file has gone with its card, and another one may have its own.
    bool IsElsewhere() const { return m_file.IsElsewhere(); }
    void SaveWaiting() const {
        if (m_isWaiting) _FFlush();
    }

    // These answer the entry's id. A place that is there already becomes the newest and keeps its id.
    uint32_t AddAddress(_tNameFields texts, int32_t category, double latitude, double longitude);
    uint32_t AddPOI(_tNameFields texts, int32_t category, double latitude, double longitude);
    uint32_t AddWendmark(std::u16string name, std::u16string iconPath, uint32_t externalId, int32_t dataSource,
                         eDataSource type);

    void DeleteWendmark(uint32_t externalId, int32_t dataSource, eDataSource type);
    void DeleteMultipleByID(std::span<const uint32_t> ids);
    // Ids begin at 0 again. Needs no load.
    void ClearRecent();

    // Doesn't write the file.
    void Delete(int32_t index);
    // Makes an entry the newest, if it has that type. Doesn't write the file.
    bool ModifyRecentWendmark(int32_t index, eDataSource type);

    int32_t GetCount() const { return static_cast<int32_t>(m_records.size()); }
    // Null or -1 when there is none. A record is good until the next change.
    const _tRecentRecord* QueryByRecentIndex(int32_t index) const;
    const _tRecentRecord* QueryByRecentID(uint32_t id) const;
    int32_t QueryByRecentIDRetIndex(uint32_t id) const;
    // Ids, newest first.
    std::vector<uint32_t> SortByCreateTime(eDataSource type) const;

    // The ids of the names that begin with a text while it is typed: each call brings one unit more than was matched,
    // or the same number to go a step back.
    void InitSearch();
    std::vector<uint32_t> Search(std::u16string_view text);

    // Writes the texts into "dump_recent.txt" in the current folder, where that can be written. Only when somebody asks
    // for it: nobody would look there for what a user has searched, nor delete it with the rest.
    void DumpAll() const;

private:
    struct THeader {
        uint16_t version = 0;
        uint16_t count = 0;
        uint32_t nextId = 0;
        uint32_t totalLength = 0;
        uint32_t reserved = 0;
    };
    static_assert(sizeof(THeader) == 16);

    void ReadRecords(std::span<const uint8_t> bytes);
    uint32_t AddPlace(eDataSource type, _tNameFields texts, int32_t category, double latitude, double longitude);
    _tRecentRecord& _Add(_tRecentRecord record);
    void _MoveItemToLatest(int32_t index);
    void _FFlush() const;
    bool _WriteHeader(z48PBinFile& file) const;
    bool WriteRecords(z48PBinFile& file) const;

    LdbFile m_file;
    bool m_isLoaded = false;
    mutable bool m_isWaiting = false;  // for the card to take what is in memory
    THeader m_header;                  // count and length are those of the load
    std::vector<_tRecentRecord> m_records;

    std::array<int32_t, kCapacity> m_stepIndex;  // of each record, the last unit of its name that was matched
    int32_t m_searchStep = 0;                    // how many were
};
