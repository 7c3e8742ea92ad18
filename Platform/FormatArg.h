// One argument of the wide formatting engine. It knows its own type, so a format that names another one prints
// something odd at worst; it never reads what is not there.
#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <type_traits>

template <class Char>
class z48PStringBase;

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
    z48PFormatArg(const char16_t* text) : m_kind(EKind::Text), m_text(text) {}
    template <class String>
    requires std::derived_from<String, z48PStringBase<char16_t>> z48PFormatArg(const String& text)
        : z48PFormatArg(text.c_str()) {}
    z48PFormatArg(const char*) = delete;  // the engine's texts are wide
    z48PFormatArg(const void* pointer) : m_kind(EKind::Pointer), m_pointer(pointer) {}

    EKind GetKind() const { return m_kind; }
    // The value as the conversion wants it; 0 or null when the argument is of another kind.
    int64_t AsInteger() const { return m_kind == EKind::Integer ? m_integer : 0; }
    double AsDouble() const { return m_kind == EKind::Double ? m_double : 0.0; }
    const char16_t* AsText() const { return m_kind == EKind::Text ? m_text : nullptr; }
    const void* AsPointer() const { return m_kind == EKind::Pointer ? m_pointer : nullptr; }

private:
    EKind m_kind = EKind::None;
    union {
        int64_t m_integer = 0;
        double m_double;
        const char16_t* m_text;
        const void* m_pointer;
    };
};
