// Reads what the store answers: lines, the first of which tells whether it has understood. On the HTTP worker.
#pragma once

#include <memory>

#include "Engine/Extras/Store/LevelFiles.h"
#include "Platform/Internet/WebRequest.h"

class CLineReply : public z48PHeapObject, public IWebReply {
public:
    int32_t Read(std::string_view bytes) override;
    // What stands behind the last line feed is a line, too.
    int32_t End() override;

protected:
    virtual int32_t ReadLine(std::string_view line) = 0;

private:
    z48PAString m_rest;  // of a line that has not ended yet
};

// The records of a level, a search or an item.
class CCatalogReply final : public CLineReply {
public:
    // A level is kept in its file, too.
    explicit CCatalogReply(std::unique_ptr<CLevelWriter> file) : m_file(std::move(file)) {}
    int32_t End() override;

    z48std::vector<TStoreRecord>& GetRecords() { return m_records; }

private:
    int32_t ReadLine(std::string_view line) override;

    std::unique_ptr<CLevelWriter> m_file;
    z48std::vector<TStoreRecord> m_records;
    bool m_isAccepted = false;
};
