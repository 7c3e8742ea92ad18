/*
 * Cuts a reply that arrives in blocks of any size into lines, and makes records of them.
 * CLineReply carries an unfinished line from one Read to the next and End hands over the last one;
 * CCatalogReply checks the first line, collects the records and commits the level's file only when
 * the whole reply was good.
 */
#include "Engine/Extras/Store/CatalogReply.h"

#include "Platform/Text/StrOps.h"

int32_t CLineReply::Read(std::string_view bytes) {
    constexpr size_t kLongestLine = 1024 * 1024;
    if (bytes.find('\0') != bytes.npos) return httpRefused;  // no text
    for (size_t end = bytes.find('\n'); end != bytes.npos; end = bytes.find('\n')) {
        const std::string_view line = bytes.substr(0, end);
        bytes.remove_prefix(end + 1);
        if (m_rest.IsEmpty()) {
            if (const int32_t code = ReadLine(line)) return code;
            continue;
        }
        // Only the first line feed of a block can complete the carried text; the lines after it
        // are read straight from the block.
        const z48PAString whole = std::move(m_rest) + z48PATextRef(line);
        m_rest.Clear();
        if (const int32_t code = ReadLine(whole)) return code;
    }
    if (static_cast<size_t>(m_rest.GetLength()) + bytes.size() > kLongestLine) return httpRefused;
    m_rest.Append(bytes);
    return httpSuccess;
}

int32_t CLineReply::End() {
    const z48PAString last = std::move(m_rest);
    m_rest.Clear();
    return last.IsEmpty() ? int32_t{httpSuccess} : ReadLine(last);
}

// An error page of the web server has no status line.
int32_t CCatalogReply::ReadLine(std::string_view line) {
    // The exchange yields false just once, so only the first line is tested; "OK" passes in any
    // case and with anything behind it.
    const bool isStatus = !std::exchange(m_isAccepted, true);
    if (isStatus) {
        const z48PAString status{z48PATextRef(z48Trimmed(line))};
        if (z48strnicmp(status.c_str(), "ok", 2) != 0) return httpRefused;
    }
    std::optional<TStoreRecord> record = TStoreRecord::Parse(line);
    // A line of another kind would look like damage in the file.
    if (m_file && (isStatus || record)) m_file->WriteLevelLine(line);
    if (record) m_records.push_back(std::move(*record));
    return httpSuccess;
}

int32_t CCatalogReply::End() {
    if (const int32_t code = CLineReply::End()) return code;
    // A reply without any line never reached ReadLine, so it is refused and its file is not
    // committed.
    if (!m_isAccepted) return httpRefused;
    if (m_file) m_file->Commit();
    return httpSuccess;
}
