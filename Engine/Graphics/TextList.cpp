/*
 * Keeps zero-terminated texts in one buffer and their starts as offsets, which still hold when the
 * buffer moves. SetText replaces the buffer for AddStart to mark, while Append adds a text and its
 * start together.
 */
#include "Engine/Graphics/TextList.h"

#include <algorithm>
#include <functional>

#include "Platform/Core/Assert.h"

void TTextList::Clear() {
    m_text.clear();
    m_starts.clear();
}

bool TTextList::SetText(z48PWTextRef text) {
    if (!Put(text, 0)) return false;
    m_starts.clear();
    return true;
}

bool TTextList::Append(z48PWTextRef text) {
    const size_t count = m_starts.size();
    if (!z48std::TryResize(m_starts, count + 1)) return false;
    m_starts.back() = m_text.size();
    if (Put(text, m_text.size())) return true;
    m_starts.pop_back();
    return false;
}

void TTextList::AddStart(const char16_t* start) {
    if (Z48_ASSERT(Contains(start))) m_starts.push_back(static_cast<size_t>(start - m_text.data()));
}

void TTextList::Reverse() {
    // Only the order of the starts changes; the buffer stays as it is.
    std::reverse(m_starts.begin(), m_starts.end());
}

bool TTextList::Contains(const char16_t* place) const {
    return !std::less<>()(place, m_text.data()) && std::less<>()(place, m_text.data() + m_text.size());
}

// The buffer ends with the text, which may be one of its own.
bool TTextList::Put(z48PWTextRef text, size_t at) {
    const bool isOwn = Contains(text.data());
    // Taken before the buffer grows, since growing may move it. It is not shrunk until the text
    // has been moved, or the tail of an own text could be lost.
    const ptrdiff_t offset = isOwn ? text.data() - m_text.data() : 0;
    const size_t end = at + text.size();
    if (!z48std::TryResize(m_text, std::max(m_text.size(), end + 1))) return false;
    std::char_traits<char16_t>::move(&m_text[at], isOwn ? m_text.data() + offset : text.data(), text.size());
    m_text[end] = 0;
    m_text.resize(end + 1);
    return true;
}
