// Texts that lie one behind the other in one buffer: the words of a name, to be cut and put in another order.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/TextRef.h"

// Pointers into it are good until it grows.
class TTextList : public z48PHeapObject {
public:
    int32_t Count() const { return static_cast<int32_t>(m_starts.size()); }
    // An empty text where there is none.
    const char16_t* Get(int32_t index) const { return index >= 0 && index < Count() ? &m_text[m_starts[index]] : u""; }
    const char16_t* First() const { return Get(0); }
    const char16_t* Last() const { return Get(Count() - 1); }
    // All of them; each ends in a zero.
    char16_t* GetText() { return m_text.data(); }

    // The memory stays.
    void Clear();
    // The buffer becomes a copy of the text, which AddStart then cuts: there is no text in the list yet.
    bool SetText(z48PWTextRef text);
    bool Append(z48PWTextRef text);
    // A place inside the buffer.
    void AddStart(const char16_t* start);
    void Reverse();

private:
    bool Contains(const char16_t* place) const;
    bool Put(z48PWTextRef text, size_t at);

    z48std::vector<char16_t> m_text;
    z48std::vector<size_t> m_starts;
};
