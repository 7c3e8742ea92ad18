/*
 * Turns the raw text of an HTTP response header into a status code, a status text and a map of
 * values by name, then answers questions about sizes from that map. Text can come whole to Parse
 * or in pieces to AppendAndParse, and nothing is stored before the empty line that ends the header
 * has arrived.
 */
#include "Platform/Internet/HttpHeaderParser.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "Platform/Text/StrOps.h"

namespace {

// Cuts the next line off the text. Empty at the empty line, or when no complete one is left.
std::string_view TakeLine(std::string_view& text) {
    const size_t end = text.find("\r\n");
    if (end == text.npos) return {};
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(end + 2);
    return line;
}

// The number that a value begins with, 0 when there is none.
int64_t ToNumber(const z48PAString& value) {
    return std::strtoll(value.c_str(), nullptr, 10);
}

}  // namespace

void HttpHeaderParser::Clear() {
    m_headers.clear();
    // Known names are present with empty values from the start, so a parse with knownOnly can
    // recognise them by a look into the map.
    for (const char* name : kKnownHeaders) m_headers.emplace(name, z48PAString());
    m_gathered.Clear();
}

bool HttpHeaderParser::AppendAndParse(z48PATextRef text) {
    m_gathered.Append(text);
    // Parses from the beginning of the gathered text each time. It must not reset, as Clear would
    // empty m_gathered, the text being parsed.
    return Parse(m_gathered, false, false);
}

bool HttpHeaderParser::Parse(z48PATextRef text, bool knownOnly, bool reset) {
    if (reset) Clear();
    std::string_view rest = text.View();
    if (rest.find("\r\n\r\n") == rest.npos) return false;
    if (rest.size() < 4 || z48strnicmp(rest.data(), "HTTP", 4) != 0) return false;

    std::string_view line = TakeLine(rest);
    // "HTTP/1.1 404 Not Found" leaves "404 Not Found" after trimming, hence code 404 and text "Not
    // Found". Without a space the whole line goes, and the code is 0.
    line.remove_prefix(std::min(line.find(' '), line.size()));
    const z48PAString status(z48Trimmed(line));
    m_statusCode = static_cast<int32_t>(ToNumber(status));
    const int32_t reason = status.FindChar(' ');
    m_statusText = reason < 0 ? z48PAString() : status.Mid(reason + 1);
    m_statusText.TrimLeft();

    for (line = TakeLine(rest); !line.empty(); line = TakeLine(rest)) {
        // The search starts at 1, so a line whose only colon comes first is skipped.
        const size_t colon = line.find(':', 1);
        if (colon == line.npos) continue;
        z48PAString name(z48Trimmed(line.substr(0, colon)));
        name.MakeUpper();
        if (knownOnly && !m_headers.contains(name)) continue;
        // A repeated header replaces the earlier value.
        m_headers.insert_or_assign(std::move(name), z48PAString(z48Trimmed(line.substr(colon + 1))));
    }
    return true;
}

z48PAString HttpHeaderParser::GetHeader(z48PATextRef name) const {
    const auto found = m_headers.find(z48PAString(name));
    return found != m_headers.end() ? found->second : z48PAString();
}

z48PAString HttpHeaderParser::GetHeaderName(uint32_t index) const {
    return index < m_headers.size() ? std::next(m_headers.begin(), index)->first : z48PAString();
}

z48PAString HttpHeaderParser::GetHeaderValue(uint32_t index) const {
    return index < m_headers.size() ? std::next(m_headers.begin(), index)->second : z48PAString();
}

int64_t HttpHeaderParser::GetOffset() const {
    return ToNumber(GetHeader("X-Z48-OFFSET"));
}

int64_t HttpHeaderParser::GetBodySize() const {
    const int64_t fileSize = ToNumber(GetHeader("X-Z48-FINAL-SIZE"));
    // A final size of 1000 with an offset of 400 gives 600 bytes still to come. A missing or zero
    // final size falls back to the content length.
    return fileSize != 0 ? fileSize - GetOffset() : ToNumber(GetHeader("CONTENT-LENGTH"));
}

int64_t HttpHeaderParser::GetUncompressedSize() const {
    const z48PAString size = GetHeader("X-Z48-UNCOMPRESSED-SIZE");
    return size.IsEmpty() ? GetBodySize() : ToNumber(size);
}
