// A text that an operation is given to read: a C string, a view or one of the string classes. It may be null, which
// the operations report and survive. It never holds a zero unit: a longer array ends at its first one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

template <class Char>
class z48PStringBase;

template <class Char>
class z48PTextRef {
    using Traits = std::char_traits<Char>;

public:
    constexpr z48PTextRef(std::nullptr_t = nullptr) {}
    constexpr z48PTextRef(const Char* text) : m_text(text), m_length(text ? Traits::length(text) : 0) {}
    constexpr z48PTextRef(const Char* text, size_t length) : m_text(text), m_length(text ? length : 0) {
        if (const Char* zero = m_length ? Traits::find(text, length, Char(0)) : nullptr) m_length = zero - text;
    }
    // A view is never null, even when it shows nothing.
    constexpr z48PTextRef(std::basic_string_view<Char> view)
        : z48PTextRef(view.data() ? view.data() : &kNothing, view.size()) {}
    template <class Allocator>
    constexpr z48PTextRef(const std::basic_string<Char, Traits, Allocator>& text)
        : z48PTextRef(std::basic_string_view<Char>(text)) {}

    constexpr bool IsNull() const { return m_text == nullptr; }
    constexpr bool IsEmpty() const { return m_length == 0; }
    constexpr const Char* data() const { return m_text; }
    constexpr size_t size() const { return m_length; }
    constexpr std::basic_string_view<Char> View() const { return {m_text, m_length}; }

private:
    friend class z48PStringBase<Char>;
    // The text of a string, which is known to hold no zero.
    struct TWhole {};
    constexpr z48PTextRef(TWhole, const Char* text, size_t length) : m_text(text), m_length(length) {}

    static constexpr Char kNothing = 0;

    const Char* m_text = nullptr;
    size_t m_length = 0;
};

using z48PWTextRef = z48PTextRef<char16_t>;
using z48PATextRef = z48PTextRef<char>;
