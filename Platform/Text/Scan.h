// Reads fields out of a text as a format says: the engine's small scanf.
//
//     z48sscanf("12:34 km", "%d:%d %s", &hours, &minutes, &unit);
//
// Conversions: %d %i %o %u decimal integer, %x hexadecimal, %e %f %g number with a point, %s word, %c unit, %p the
// place reached. '*' passes over the field, digits give its greatest width, 'h' and 'l' change nothing. Blanks in the
// format pass over blanks in the text; everything else must stand in the text. The outputs know their type: a field
// that does not suit its output ends the scan.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "Platform/Text/TextRef.h"

// Where one field goes.
template <class Char>
class z48PScanArg {
public:
    z48PScanArg() = default;
    z48PScanArg(int32_t* to) : m_kind(EKind::Integer), m_to(to) {}
    z48PScanArg(uint32_t* to) : m_kind(EKind::Integer), m_to(to) {}
    z48PScanArg(float* to) : m_kind(EKind::Float), m_to(to) {}
    z48PScanArg(double* to) : m_kind(EKind::Double), m_to(to) {}
    z48PScanArg(Char* to) : m_kind(EKind::Unit), m_to(to) {}
    z48PScanArg(z48PStringBase<Char>* to) : m_kind(EKind::Text), m_to(to) {}
    z48PScanArg(const Char** to) : m_kind(EKind::Place), m_to(to) {}

    // False when a field of that conversion does not go there.
    bool Store(char conversion, std::basic_string_view<Char> field) const;

private:
    enum class EKind : uint8_t { None, Integer, Float, Double, Unit, Text, Place };

    EKind m_kind = EKind::None;
    void* m_to = nullptr;
};

// These answer the number of fields stored.
int32_t z48vswscanf(z48PWTextRef text, z48PWTextRef format, std::span<const z48PScanArg<char16_t>> outputs);
int32_t z48vsscanf(z48PATextRef text, z48PATextRef format, std::span<const z48PScanArg<char>> outputs);

template <class... Outputs>
int32_t z48swscanf(z48PWTextRef text, z48PWTextRef format, Outputs*... outputs) {
    const z48PScanArg<char16_t> list[] = {outputs..., {}};
    return z48vswscanf(text, format, {list, sizeof...(outputs)});
}

template <class... Outputs>
int32_t z48sscanf(z48PATextRef text, z48PATextRef format, Outputs*... outputs) {
    const z48PScanArg<char> list[] = {outputs..., {}};
    return z48vsscanf(text, format, {list, sizeof...(outputs)});
}

namespace StrOps {

// The units at the start of the text that make a number: a sign, digits and, when allowed, one point. A negative width
// sets no limit.
uint32_t NumberSpan(z48PWTextRef text, int32_t width, bool allowPoint);

}  // namespace StrOps
