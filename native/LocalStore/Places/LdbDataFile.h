// The file of the saved places: a header and one table. Changes stay in memory until the next flush.
#pragma once

#include "native/LocalStore/Places/LdbDataTable.h"

class LdbDataFile {
public:
    LdbDataFile();
    ~LdbDataFile();
    LdbDataFile(const LdbDataFile&) = delete;

    // With room for 1000 places.
    static ELdbResult CreateDefaultFile(const std::string& path);

    // A failure leaves the object cleared.
    ELdbResult LoadFile(const std::string& path);
    // Whether the last load failed for what the file holds, so that no later one can do better.
    bool IsBroken() const { return m_isBroken; }
    // The places that are loaded lie on another card.
    bool IsElsewhere() const { return m_file && m_file->IsElsewhere(); }
    // A failure leaves the file and the object as they were.
    ELdbResult Flush();
    void Clear();
    // A line for each place.
    ELdbResult ConvertTxt(const std::string& path) const;

    LdbDataTable& GetTable() { return m_image.table; }
    const LdbDataTable& GetTable() const { return m_image.table; }

private:
    struct THeader {
        uint32_t magic = kLdbMagic;
        uint32_t fileSize = 0;
        uint32_t version = kLdbVersion;
        uint32_t reserved[2] = {};
        uint32_t tableOffset = 0;
        uint32_t lastReserved = 0;
    };
    static_assert(sizeof(THeader) == 28);

    struct TImage {
        THeader header;
        LdbDataTable table;
        TLdbBytes furtherBytes;  // carried along until the table grows

        [[nodiscard]] bool ParseFile(std::span<const uint8_t> bytes);
        TLdbBytes WriteFile() const;
    };

    ELdbResult Read(const std::string& path);
    ELdbResult FlushGrown();

    std::optional<LdbFile> m_file;  // once it is loaded
    TImage m_image;
    bool m_isBroken = false;
};
