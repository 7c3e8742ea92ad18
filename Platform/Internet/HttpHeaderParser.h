// The header of an HTTP response: status, reason and the values by name, and what they say about a download.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

class HttpHeaderParser {
public:
    // The headers that the engine's servers describe a download with. They are always in the table, empty when absent.
    static constexpr const char* kKnownHeaders[] = {"X-Z48-ELAP_MS",           "X-Z48-FINAL-SIZE", "X-Z48-FILENAME",
                                                    "X-Z48-UNCOMPRESSED-SIZE", "X-Z48-OFFSET",     "X-Z48-SESSION",
                                                    "CONTENT-LENGTH"};

    HttpHeaderParser() { Clear(); }
    HttpHeaderParser(z48PATextRef text, bool knownOnly) { Parse(text, knownOnly, true); }
    virtual ~HttpHeaderParser() = default;

    // Reads a status line and the lines behind it, up to and including the empty one. With knownOnly, names that are
    // not in the table yet are left out. False, with the status as it was, when the text is no complete header.
    bool Parse(z48PATextRef text, bool knownOnly, bool reset);
    // For a header that arrives in pieces: true once it is complete.
    bool AppendAndParse(z48PATextRef text);
    // Empties the table and the gathered text. The status stays.
    void Clear();

    int32_t GetStatusCode() const { return m_statusCode; }
    const z48PAString& GetStatusText() const { return m_statusText; }

    // By upper-case name; empty when absent.
    z48PAString GetHeader(z48PATextRef name) const;
    uint32_t GetHeaderCount() const { return static_cast<uint32_t>(m_headers.size()); }
    // By position in the order of the names; empty beyond the last one.
    z48PAString GetHeaderName(uint32_t index) const;
    z48PAString GetHeaderValue(uint32_t index) const;

    z48PAString GetFileName() const { return GetHeader("X-Z48-FILENAME"); }
    z48PAString GetSession() const { return GetHeader("X-Z48-SESSION"); }
    // A derived parser that answers one of these for itself changes those below it, too.

    // Where in the whole file this response begins.
    virtual int64_t GetOffset() const;
    // The bytes that this response carries, as sent.
    virtual int64_t GetBodySize() const;
    // The same once the HTTP engine has unpacked them.
    virtual int64_t GetUncompressedSize() const;

private:
    using THeaders = z48std::map<z48PAString, z48PAString>;

    int32_t m_statusCode = 0;
    z48PAString m_statusText;
    z48PAString m_gathered;
    THeaders m_headers;
};
