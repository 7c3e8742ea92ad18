// Strings of a fixed capacity: over an array of the caller, or with an array of their own.
#pragma once

#include "Platform/Text/StringBaseA.h"
#include "Platform/Text/StringBaseW.h"

// Works on the text that stands in the caller's array. The capacity counts the terminator.
class z48PWSString : public z48PWStringBase {
public:
    // The array stays the caller's and must outlive this object.
    z48PWSString(char16_t* array, uint32_t capacity) : z48PWStringBase(array, capacity) {}
    // Declaring this hides the base's other assignments, which the using line brings back.
    z48PWSString& operator=(const z48PWSString&) = default;
    using z48PWStringBase::operator=;
};

class z48PASString : public z48PAStringBase {
public:
    z48PASString(char* array, uint32_t capacity) : z48PAStringBase(array, capacity) {}
    z48PASString& operator=(const z48PASString&) = default;
    using z48PAStringBase::operator=;
};

// Room for N units, the terminator included.
template <uint32_t N>
class z48PWText : public z48PWStringBase {
public:
    // The base is built before m_array and so gets just its address; the terminator is written
    // afterwards. The other constructors delegate here, so their Assign finds an empty, terminated
    // text.
    z48PWText() : z48PWStringBase(TEmpty(), m_array, N) { m_array[0] = 0; }
    z48PWText(z48PWTextRef text) : z48PWText() { Assign(text); }
    z48PWText(const char16_t* text) : z48PWText() { Assign(text); }
    explicit z48PWText(z48PATextRef utf8) : z48PWText() { AssignA(utf8); }
    // Written out so that the base stands on this object's own m_array and the units are copied
    // into it.
    z48PWText(const z48PWText& text) : z48PWText() { Assign(text); }
    z48PWText& operator=(const z48PWText& text) {
        Assign(text);
        return *this;
    }
    // Naming the reference type sends the text straight to the overload below, without a temporary
    // z48PWText.
    z48PWText& operator=(const char16_t* text) { return *this = z48PWTextRef(text); }
    z48PWText& operator=(z48PWTextRef text) {
        Assign(text);
        return *this;
    }

private:
    char16_t m_array[N];
};

// N counts char units, so a UTF-8 letter of two bytes takes two places of the capacity.
template <uint32_t N>
class z48PAText : public z48PAStringBase {
public:
    z48PAText() : z48PAStringBase(TEmpty(), m_array, N) { m_array[0] = 0; }
    z48PAText(z48PATextRef text) : z48PAText() { Assign(text); }
    z48PAText(const char* text) : z48PAText() { Assign(text); }
    // Explicit, so that a change of encoding has to be spelt out at the call.
    explicit z48PAText(z48PWTextRef text) : z48PAText() { AssignW(text); }
    z48PAText(const z48PAText& text) : z48PAText() { Assign(text); }
    z48PAText& operator=(const z48PAText& text) {
        Assign(text);
        return *this;
    }
    z48PAText& operator=(const char* text) { return *this = z48PATextRef(text); }
    z48PAText& operator=(z48PATextRef text) {
        Assign(text);
        return *this;
    }

private:
    char m_array[N];
};
