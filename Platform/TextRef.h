// A text that an operation is given to read: a C string, a view or one of the string classes. It may be null, which
// the operations report and survive.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

template <class Char>
class z48PTextRef {
public:
    constexpr z48PTextRef(std::nullptr_t = nullptr) {}
    constexpr z48PTextRef(const Char* text) : m_text(text), m_length(text ? Length(text) : 0) {}
    constexpr z48PTextRef(const Char* text, size_t length) : m_text(text), m_length(text ? length : 0) {}
    constexpr z48PTextRef(std::basic_string_view<Char> view) : m_text(view.data()), m_length(view.size()) {}

    constexpr bool IsNull() const { return m_text == nullptr; }
    constexpr const Char* data() const { return m_text; }
    constexpr size_t size() const { return m_length; }
    constexpr std::basic_string_view<Char> View() const { return {m_text, m_length}; }

private:
    static constexpr size_t Length(const Char* text) { return std::char_traits<Char>::length(text); }

    const Char* m_text = nullptr;
    size_t m_length = 0;
};

using z48PWTextRef = z48PTextRef<char16_t>;
using z48PATextRef = z48PTextRef<char>;
