// The positions of up to 1000 saved places in the order of their longitudes, and the file that keeps them.
#pragma once

#include "native/LocalStore/Distances.h"
#include "native/LocalStore/LdbFile.h"

class CLdbNearbyIndex {
public:
    struct _RecordInfo {
        TLdbPosition position;
        uint16_t lid = 0;

        bool operator==(const _RecordInfo&) const = default;
    };
    using _IndexTable = std::span<const _RecordInfo>;

    // A missing file is made, a broken one counts as empty. Over one that can't be read the index takes no changes.
    explicit CLdbNearbyIndex(std::string path);
    // Flushes.
    ~CLdbNearbyIndex();
    CLdbNearbyIndex(const CLdbNearbyIndex&) = delete;

    ELdbResult AddRecord(const _RecordInfo& record);
    ELdbResult AddRecords(std::span<const _RecordInfo>) { return ELdbResult::NotSupported; }
    ELdbResult RemoveRecord(uint16_t lid);
    // Replaces the record with the same lid.
    ELdbResult EditRecord(const _RecordInfo& record);
    void Reset();
    ELdbResult Flush();
    // A line for each record.
    ELdbResult ConvertTxt(const std::string& path) const;

    uint32_t GetRecordCount() const { return static_cast<uint32_t>(m_records.size()); }
    static constexpr uint32_t getDefaultFileSize() { return 10044; }

    // Changes are refused until each lock is given back.
    _IndexTable LockIndexTable();
    void UnLockIndexTable();
    bool isLocked() const { return m_locks > 0; }

private:
    bool loadIndexFile();
    bool createCleanIdxFile();
    void resetBuf();
    bool parseBuf(std::span<const uint8_t> bytes);
    LdbFile::EOutcome WriteFile() const;
    bool MayChange(const char* operation) const;

    LdbFile m_file;
    std::vector<_RecordInfo> m_records;
    uint32_t m_locks = 0;
    bool m_isLoaded = false;
    bool m_isDirty = false;
};
