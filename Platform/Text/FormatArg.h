// One argument of the wide formatting engine. It knows its own type, so a format that names another one prints
// something odd at worst; it never reads what is not there.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

#include "Platform/Text/TextRef.h"

class z48PFormatArg {
public:
    enum class EKind : uint8_t { None, Integer, Double, Text, Pointer };

    z48PFormatArg() = default;
    template <std::integral T>
    z48PFormatArg(T value) : m_kind(EKind::Integer), m_integer(static_cast<int64_t>(value)) {}
    template <class T>
    requires std::is_enum_v<T> z48PFormatArg(T value) : z48PFormatArg(static_cast<std::underlying_type_t<T>>(value)) {}
    template <std::floating_point T>
    z48PFormatArg(T value) : m_kind(EKind::Double), m_double(value) {}
    z48PFormatArg(z48PWTextRef text)
        : m_kind(EKind::Text), m_length(static_cast<uint32_t>(text.size())), m_text(text.data()) {}
    z48PFormatArg(const char16_t* text) : z48PFormatArg(z48PWTextRef(text)) {}
    z48PFormatArg(std::u16string_view text) : z48PFormatArg(z48PWTextRef(text)) {}
    template <class String>
    requires std::derived_from<String, z48PStringBase<char16_t>> z48PFormatArg(const String& text)
        : z48PFormatArg(z48PWTextRef(text)) {}
    z48PFormatArg(const char*) = delete;  // the engine's texts are wide
    z48PFormatArg(const void* pointer) : m_kind(EKind::Pointer), m_pointer(pointer) {}

    EKind GetKind() const { return m_kind; }
    // The value as the conversion wants it; 0, null or "(null)" when the argument is of another kind.
    int64_t AsInteger() const { return m_kind == EKind::Integer ? m_integer : 0; }
    double AsDouble() const { return m_kind == EKind::Double ? m_double : 0.0; }
    std::u16string_view AsText() const {
        return m_kind == EKind::Text && m_text ? std::u16string_view(m_text, m_length) : u"(null)";
    }
    const void* AsPointer() const { return m_kind == EKind::Pointer ? m_pointer : nullptr; }

private:
    EKind m_kind = EKind::None;
    uint32_t m_length = 0;
    union {
        int64_t m_integer = 0;
        double m_double;
        const char16_t* m_text;
        const void* m_pointer;
    };
};
