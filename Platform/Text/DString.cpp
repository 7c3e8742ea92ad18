/*
 * Cuts pieces out of the growing strings, joins them and splits them at delimiters. The wide and
 * the byte string share templates: the Left, Right and Mid forms end in MidOf, which clips the
 * range, and Split drives a tokenizer. The tokenizer works on its own copy of the text and ends a
 * part by writing a zero over the delimiter behind it, so the pointers it hands out lead into that
 * copy.
 */
#include "Platform/Text/DString.h"

#include <algorithm>
#include <utility>

#include "Platform/Core/Assert.h"

namespace {

template <class String, class Char>
String MidOf(std::basic_string_view<Char> text, int64_t start, int64_t count) {
    // Must come before substr, which throws for a start beyond the end; a negative count would
    // turn into a huge size. A count that is too large is fine: start 4 and count 10 give "ef"
    // from "abcdef".
    if (start < 0 || start >= static_cast<int64_t>(text.size()) || count <= 0) return String();
    return String(z48PTextRef<Char>(text.substr(static_cast<size_t>(start), static_cast<size_t>(count))));
}

template <class String, class Char>
bool SplitOf(const String& text, z48std::deque<String>* parts, z48PTextRef<Char> delimiters, bool skipEmpty) {
    if (!parts || delimiters.IsNull()) return false;
    z48PStringTokenizer<String, Char> tokenizer(text, delimiters, skipEmpty);
    while (const Char* token = tokenizer.NextToken()) parts->emplace_back(token);
    return true;
}

}  // namespace

z48PWString::z48PWString(const char16_t* text, int32_t count) {
    // Clipped while still signed: -1 cast directly would ask for 4294967295 units.
    AssignN(text, static_cast<uint32_t>(std::max(count, 0)));
}

z48PWString::z48PWString(const char* utf8, int32_t count) {
    if (Z48_ASSERT_AS(utf8 != nullptr, "pszStr != NULL")) AssignAN(utf8, static_cast<uint32_t>(std::max(count, 0)));
}

z48PWString z48PWString::Left(int32_t count) const {
    return MidOf<z48PWString>(View(), 0, count);
}

z48PWString z48PWString::Right(int32_t count) const {
    // A count beyond the length starts at 0 and gives the whole text; a negative one starts at the
    // end and gives nothing.
    return Mid(std::max(GetLength() - std::max(count, 0), 0));
}

z48PWString z48PWString::Mid(int32_t start) const {
    return MidOf<z48PWString>(View(), start, GetLength());
}

z48PWString z48PWString::Mid(int32_t start, int32_t count) const {
    Z48_ASSERT_AS(count >= 0, "(int32)nChars >= 0");
    return MidOf<z48PWString>(View(), start, count);
}

bool z48PWString::Split(z48std::deque<z48PWString>* parts, z48PWTextRef delimiters, bool skipEmpty) const {
    return SplitOf(*this, parts, delimiters, skipEmpty);
}

z48PWString operator+(const z48PWString& a, z48PWTextRef b) {
    z48PWString sum(a);
    sum.Append(b);
    return sum;
}

z48PAString::z48PAString(const char* text, int32_t count) {
    AssignN(text, static_cast<uint32_t>(std::max(count, 0)));
}

z48PAString::z48PAString(const char16_t* text, int32_t count) {
    if (Z48_ASSERT_AS(text != nullptr, "pszStr != NULL")) AssignWN(text, static_cast<uint32_t>(std::max(count, 0)));
}

z48PAString z48PAString::Left(int32_t count) const {
    return MidOf<z48PAString>(View(), 0, count);
}

z48PAString z48PAString::Right(int32_t count) const {
    return Mid(std::max(GetLength() - std::max(count, 0), 0));
}

z48PAString z48PAString::Mid(int32_t start) const {
    return MidOf<z48PAString>(View(), start, GetLength());
}

z48PAString z48PAString::Mid(int32_t start, int32_t count) const {
    return MidOf<z48PAString>(View(), start, count);
}

bool z48PAString::Split(z48std::deque<z48PAString>* parts, z48PATextRef delimiters, bool skipEmpty) const {
    return SplitOf(*this, parts, delimiters, skipEmpty);
}

z48PAString operator+(const z48PAString& a, z48PATextRef b) {
    z48PAString sum(a);
    sum.Append(b);
    return sum;
}

template <class String, class Char>
z48PStringTokenizer<String, Char>::z48PStringTokenizer(z48PTextRef<Char> text, z48PTextRef<Char> delimiters,
                                                       bool skipEmpty)
    : m_text(text), m_delimiters(delimiters), m_set(m_delimiters.View()), m_skipEmpty(skipEmpty) {
    m_next = m_text.Units().data();
    m_end = m_next + m_text.GetLength();
}

// With ',' as delimiter "a,,b" gives "a", "" and "b", or just "a" and "b" when empty parts are
// skipped.
template <class String, class Char>
const Char* z48PStringTokenizer<String, Char>::NextToken() {
    while (m_skipEmpty && m_next != m_end && m_set.Has(*m_next)) ++m_next;
    m_lastDelimiter = 0;
    if (m_next == m_end) return nullptr;
    const Char* token = m_next;
    while (m_next != m_end && !m_set.Has(*m_next)) ++m_next;
    // Keeps the delimiter for NextTokenWithDelimiters before the zero replaces it, then steps past
    // it.
    if (m_next != m_end) m_lastDelimiter = std::exchange(*m_next++, Char(0));
    return token;
}

template <class String, class Char>
const Char* z48PStringTokenizer<String, Char>::NextTokenWithDelimiters(String& delimiters) {
    delimiters.Clear();
    // Has to be read before NextToken resets it. The loop below records the delimiters that
    // NextToken would pass over silently.
    if (m_lastDelimiter) delimiters.AppendChar(m_lastDelimiter);
    for (; m_skipEmpty && m_next != m_end && m_set.Has(*m_next); ++m_next) delimiters.AppendChar(*m_next);
    return NextToken();
}

// The members are defined in this source, so others can link to these two forms alone.
template class z48PStringTokenizer<z48PWString, char16_t>;
template class z48PStringTokenizer<z48PAString, char>;
