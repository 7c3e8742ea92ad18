// The strings that grow on the engine heap, and what cuts them into parts.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/CharSet.h"
#include "Platform/Text/StringBaseA.h"
#include "Platform/Text/StringBaseW.h"

class z48PAString;

class z48PWString : public z48PWStringBase {
public:
    z48PWString() = default;
    z48PWString(const char16_t* text) { Assign(text); }
    z48PWString(const char16_t* text, int32_t count);
    z48PWString(int32_t count, char16_t fill) { Resize(count, fill); }
    explicit z48PWString(z48PWTextRef text) { Assign(text); }
    explicit z48PWString(z48PATextRef utf8) { AssignA(utf8); }
    z48PWString(const char* utf8, int32_t count);
    z48PWString(const z48PWString& text) : z48PWStringBase() { Assign(text); }
    z48PWString(const z48PWStringBase& text) { Assign(text); }
    z48PWString(z48PWString&& text) noexcept { TakeFrom(text); }
    z48PWString& operator=(const z48PWString& text) {
        Assign(text);
        return *this;
    }
    z48PWString& operator=(z48PWString&& text) noexcept {
        TakeFrom(text);
        return *this;
    }
    z48PWString& operator=(const char16_t* text) { return *this = z48PWTextRef(text); }
    z48PWString& operator=(z48PWTextRef text) {
        Assign(text);
        return *this;
    }

    void AssignFrom(const z48PWStringBase& text) { Assign(text); }

    z48PWString Left(int32_t count) const;
    z48PWString Right(int32_t count) const;
    z48PWString Mid(int32_t start) const;
    z48PWString Mid(int32_t start, int32_t count) const;

    // Appends the parts between the delimiters to the list. Skipping leaves empty parts out.
    bool Split(z48std::deque<z48PWString>* parts, z48PWTextRef delimiters, bool skipEmpty) const;
};

z48PWString operator+(const z48PWString& a, z48PWTextRef b);

class z48PAString : public z48PAStringBase {
public:
    z48PAString() = default;
    z48PAString(const char* text) { Assign(text); }
    z48PAString(const char* text, int32_t count);
    z48PAString(int32_t count, char fill) { Resize(count, fill); }
    explicit z48PAString(z48PATextRef text) { Assign(text); }
    explicit z48PAString(z48PWTextRef text) { AssignW(text); }
    z48PAString(const char16_t* text, int32_t count);
    z48PAString(const z48PAString& text) : z48PAStringBase() { Assign(text); }
    z48PAString(const z48PAStringBase& text) { Assign(text); }
    z48PAString(z48PAString&& text) noexcept { TakeFrom(text); }
    z48PAString& operator=(const z48PAString& text) {
        Assign(text);
        return *this;
    }
    z48PAString& operator=(z48PAString&& text) noexcept {
        TakeFrom(text);
        return *this;
    }
    z48PAString& operator=(const char* text) { return *this = z48PATextRef(text); }
    z48PAString& operator=(z48PATextRef text) {
        Assign(text);
        return *this;
    }

    z48PAString Left(int32_t count) const;
    z48PAString Right(int32_t count) const;
    z48PAString Mid(int32_t start) const;
    z48PAString Mid(int32_t start, int32_t count) const;

    bool Split(z48std::deque<z48PAString>* parts, z48PATextRef delimiters, bool skipEmpty) const;
};

z48PAString operator+(const z48PAString& a, z48PATextRef b);

// Hands out the parts of a text one by one; null after the last one. Nothing stands behind a closing delimiter.
template <class String, class Char>
class z48PStringTokenizer {
public:
    z48PStringTokenizer(z48PTextRef<Char> text, z48PTextRef<Char> delimiters, bool skipEmpty);
    z48PStringTokenizer(const z48PStringTokenizer&) = delete;
    z48PStringTokenizer& operator=(const z48PStringTokenizer&) = delete;

    // Valid as long as the tokenizer lives.
    const Char* NextToken();
    // The same, with the delimiters that stand before the part: the one that ended the last part and those passed over.
    const Char* NextTokenWithDelimiters(String& delimiters);

private:
    String m_text;  // cut into parts in place
    String m_delimiters;
    z48PCharSet<Char> m_set;
    Char* m_next;
    Char* m_end;
    Char m_lastDelimiter = 0;
    bool m_skipEmpty;
};

using z48PWStringTokenizer = z48PStringTokenizer<z48PWString, char16_t>;
using z48PAStringTokenizer = z48PStringTokenizer<z48PAString, char>;
