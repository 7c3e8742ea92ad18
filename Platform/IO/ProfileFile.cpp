/*
 * Holds a text of sections, keys and comments in memory, either to be searched or to be written.
 * OpenRead loads the file and takes off its mask; SetSection then picks the section that the
 * lookups scan, from its start each time. After Create, the same SetSection appends a header
 * instead, and the Write methods add lines behind it, so a section has to be set before its keys.
 * The file is only written by Close, which the destructor calls as well.
 */
#include "Platform/IO/ProfileFile.h"

#include <algorithm>
#include <cstdlib>

#include "Platform/Core/Exception.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/StrOps.h"

namespace {

// A masked file begins with this word and the mask byte.
constexpr uint16_t kMaskedMark = 0xFFA5;
constexpr uint32_t kMaskedHeader = 3;
constexpr uint32_t kFirstCapacity = 5120;

// Cuts off the first line together with all line ends behind it, so "\r\n" and "\n" serve alike
// and blank lines drop out: "a\r\n\r\nb" gives "a" and leaves "b". A text that is not empty gets
// shorter with each call, which ends the loops built on this.
std::string_view TakeLine(std::string_view& text) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(text.find_first_not_of("\r\n", end), text.size()));
    return z48Trimmed(line);
}

struct TKey {
    std::string_view name;
    std::string_view value;
};

// The next key of the section that the text begins in; false at its end.
bool NextKey(std::string_view& text, TKey& key) {
    while (!text.empty()) {
        const std::string_view line = TakeLine(text);
        if (line.starts_with('[')) return false;
        // The first '=' divides the line, so a value may contain more of them: "a = b=c" has the
        // name "a" and the value "b=c".
        const size_t equals = line.find('=');
        if (line.starts_with('*') || equals == line.npos) continue;
        key = {z48Trimmed(line.substr(0, equals)), z48Trimmed(line.substr(equals + 1))};
        return true;
    }
    return false;
}

}  // namespace

z48PProfileFile::~z48PProfileFile() {
    // Nobody learns here whether saving worked; a caller that needs to know calls Close itself.
    z48PTryStep([this] { Close(); });
}

bool z48PProfileFile::OpenRead() {
    Close();
    z48PBinFile file(m_path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) {
        Z48_RAISE(excFileRead, 0);
        return false;
    }
    if (!m_data.CopyFrom(file, 0, 0, 0)) {
        m_data.Close();
        Z48_RAISE(excMemory, 0);
        return false;
    }
    uint16_t mark = 0;
    m_data.SeekToBegin();
    // Without the mark the file is plain text, and the mask stays 0.
    if (!m_data.Read(mark) || mark != kMaskedMark) return true;
    if (!m_data.Read(m_mask)) {
        m_data.Close();
        Z48_RAISE(excFileRead, 0);
        return false;
    }
    m_textStart = m_sectionStart = kMaskedHeader;
    // The bytes are unmasked in place, so all lookups see plain text. The header stays in the
    // buffer, which is why the text starts behind it.
    for (uint8_t& byte : std::span(m_data.GetData(), m_data.GetBytes().size()).subspan(kMaskedHeader)) byte ^= m_mask;
    return true;
}

bool z48PProfileFile::Create(bool scramble) {
    Close();
    if (!m_data.Create(kFirstCapacity, true)) return false;
    m_writing = true;
    if (!scramble) return true;
    // Between 0x80 and 0xFF, so never 0, and the mask changes each byte it is applied to.
    m_mask = static_cast<uint8_t>(0x80 | (1 + lrand48() % 255));
    // The header goes straight to the stream, because WriteText would mask it and OpenRead could
    // not find the mark.
    return m_data.Write(kMaskedMark) && m_data.Write(m_mask);
}

bool z48PProfileFile::Close() {
    // Must come before the buffer is closed. An empty text is not saved, which counts as success
    // and leaves a file at the path alone. If saving fails, the text is dropped all the same.
    const bool saved = !m_writing || m_data.GetSize() == 0 || Save();
    m_data.Close();
    m_writing = false;
    m_textStart = m_sectionStart = 0;
    m_mask = 0;
    return saved;
}

bool z48PProfileFile::Save() {
    z48PFileReplacement file(m_path);
    return file.IsOpen() && m_data.CopyTo(file.GetFile(), 0, 0, 0) && file.Commit();
}

std::string_view z48PProfileFile::TextFrom(uint32_t offset) const {
    const std::string_view text(reinterpret_cast<const char*>(m_data.GetData()), m_data.GetBytes().size());
    // Limited to the size, because substr throws for a start behind the end.
    return text.substr(std::min<size_t>(offset, text.size()));
}

bool z48PProfileFile::SetSection(z48PATextRef name) {
    if (!IsOpen()) return false;
    z48PAString header("[");
    header.Append(name).Append("]");
    if (m_writing) {
        // Section "Main" is written as "[MAIN]" after a line break. Reading ignores case, so it is
        // found under either spelling.
        header.MakeUpper();
        header.Insert("\r\n", 0);
        return WriteText(header.Append("\r\n"));
    }
    for (std::string_view text = TextFrom(m_textStart); !text.empty();) {
        if (z48CompareNoCase(TakeLine(text), header.View()) != 0) continue;
        // The text now begins behind the header's line: of 100 bytes with 40 left, the section
        // starts at 60. If a name occurs twice, the first one counts.
        m_sectionStart = static_cast<uint32_t>(m_data.GetBytes().size() - text.size());
        return true;
    }
    // After a failed search, lookups see the keys that stand before the first header, not those of
    // the section set earlier.
    m_sectionStart = m_textStart;
    return false;
}

uint32_t z48PProfileFile::CountKeys() const {
    uint32_t count = 0;
    std::string_view text = TextFrom(m_sectionStart);
    for (TKey key; NextKey(text, key);) ++count;
    return count;
}

void z48PProfileFile::GetKeyName(uint32_t index, z48PAStringBase& name) const {
    name.Clear();
    std::string_view text = TextFrom(m_sectionStart);
    for (TKey key; NextKey(text, key); --index) {
        // The index counts down with each key passed. If it is too high, the keys run out and the
        // name stays empty.
        if (index > 0) continue;
        name.Assign(key.name);
        return;
    }
}

bool z48PProfileFile::FindKey(z48PATextRef name, z48PAString& value) const {
    std::string_view text = TextFrom(m_sectionStart);
    for (TKey key; NextKey(text, key);) {
        // The first key of that name wins, whatever its case. The value is copied into a string
        // because the number parsers need a closing 0, which a view into the text lacks.
        if (z48CompareNoCase(key.name, name.View()) == 0) return value.Assign(key.value);
    }
    return false;
}

bool z48PProfileFile::GetString(z48PATextRef name, z48PAStringBase& value) const {
    z48PAString text;
    return FindKey(name, text) && value.Assign(text);
}

bool z48PProfileFile::GetInt(z48PATextRef name, int32_t& value) const {
    z48PAString text;
    if (!FindKey(name, text)) return false;
    // Read in 64 bits and then cut, so that large unsigned values survive: "4294967295" is -1 here
    // and 4294967295 again in GetUInt. A value that is no number gives 0 and still counts as
    // found.
    value = static_cast<int32_t>(std::strtoll(text.c_str(), nullptr, 10));
    return true;
}

bool z48PProfileFile::GetUInt(z48PATextRef name, uint32_t& value) const {
    int32_t number;
    if (!GetInt(name, number)) return false;
    value = static_cast<uint32_t>(number);
    return true;
}

bool z48PProfileFile::GetFloat(z48PATextRef name, float& value) const {
    double number;
    if (!GetDouble(name, number)) return false;
    value = static_cast<float>(number);
    return true;
}

bool z48PProfileFile::GetDouble(z48PATextRef name, double& value) const {
    z48PAString text;
    if (!FindKey(name, text)) return false;
    value = StrToDouble(text.c_str());
    return true;
}

bool z48PProfileFile::WriteText(const z48PAStringBase& text) {
    if (!m_writing) return false;
    const uint32_t length = static_cast<uint32_t>(text.GetLength());
    const int64_t start = m_data.GetSize();
    if (m_data.Write(text.c_str(), length) != length) return false;
    // Only the new bytes are masked; a mask of 0 leaves them plain. The data pointer is fetched
    // after the write, which may have moved the buffer.
    for (uint8_t& byte : std::span(m_data.GetData() + start, length)) byte ^= m_mask;
    return true;
}

bool z48PProfileFile::WriteKey(z48PATextRef name, z48PATextRef value, const char* lineEnd) {
    z48PAString line(name);
    // NextKey trims the spaces around '=' again. Spaces at either end of a value are therefore
    // lost when it is read.
    line.Append(" = ").Append(value).Append(lineEnd);
    return WriteText(line);
}

bool z48PProfileFile::WriteString(z48PATextRef name, z48PATextRef value) {
    return WriteKey(name, value, "\r\n");
}

bool z48PProfileFile::WriteInt(z48PATextRef name, int32_t value) {
    z48PAString text;
    return text.Format("%d", value) && WriteKey(name, text, "\r\n");
}

bool z48PProfileFile::WriteUInt(z48PATextRef name, uint32_t value) {
    z48PAString text;
    return text.Format("%u", value) && WriteKey(name, text, "\r\n");
}

bool z48PProfileFile::WriteFloat(z48PATextRef name, float value, int32_t precision) {
    return WriteDouble(name, static_cast<double>(value), precision);
}

// These lines have always ended in a line feed alone.
bool z48PProfileFile::WriteDouble(z48PATextRef name, double value, int32_t precision) {
    z48PAString text;
    return text.Format("%.*f", precision, value) && WriteKey(name, text, "\n");
}

bool z48PProfileFile::WriteComment(z48PATextRef text) {
    // NextKey skips lines that begin with '*'. The text must be a single line, as whatever follows
    // a line break in it would be read as a line of its own.
    z48PAString line("*");
    line.Append(text).Append("\r\n");
    return WriteText(line);
}
