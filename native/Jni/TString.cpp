#include "native/Jni/TString.h"

#include <bit>
#include <new>

#include "Platform/Text/StrOps.h"

namespace z48Api {
namespace {

template <class Char>
std::basic_string_view<Char> View(const Char* text, int32_t count) {
    if (!text) return {};
    if (count <= 0) return text;
    return {text, static_cast<size_t>(count)};
}

void Append(std::u16string& units, uint32_t code) {
    constexpr uint32_t kFirstPair = 0x10000, kLastPair = 0x10FFFF;
    if (code >= kFirstPair && code <= kLastPair) {
        units += static_cast<char16_t>(0xD800 | (code - kFirstPair) >> 10);
        code = 0xDC00 | (code & 0x3FF);
    }
    units += static_cast<char16_t>(code);
}

std::u16string utf8_to_utf16(std::string_view utf8) {
    std::u16string units;
    uint32_t code = 0;
    int pending = 0;  // bytes that the open sequence still lacks
    for (const char character : utf8) {
        const auto byte = static_cast<uint8_t>(character);
        const int leadingOnes = std::countl_one(byte);
        if (leadingOnes == 0) {
            Append(units, byte);
            code = 0;
        } else if (leadingOnes == 1) {
            if (pending == 0) continue;
            code = code << 6 | (byte & 0x3Fu);
            if (--pending == 0) Append(units, code);
        } else if (pending > 0) {
            Append(units, code);
            pending = 0;
        } else {
            code = byte & (0xFFu >> leadingOnes);
            pending = leadingOnes - 1;
        }
    }
    return units;
}

char16_t Fold(char16_t unit) {
    return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit - u'A' + u'a') : unit;
}

int32_t wcscmp_nocase(const char16_t* a, const char16_t* b) {
    for (; Fold(*a) == Fold(*b); ++a, ++b) {
        if (*a == 0) return 0;
    }
    return Fold(*a) > Fold(*b) ? 1 : -1;
}

}  // namespace

std::string ToUtf8(std::u16string_view text) {
    if (text.empty()) return {};
    const auto count = static_cast<uint32_t>(text.size());
    std::string utf8(z48Utf16ToUtf8(text.data(), count, nullptr, 0), '\0');
    z48Utf16ToUtf8(text.data(), count, utf8.data(), static_cast<uint32_t>(utf8.size()));
    return utf8;
}

TString::TString(const char16_t* text, int32_t count) : m_units(View(text, count)) {}

TString::TString(const char* utf8, int32_t count) : m_units(utf8_to_utf16(View(utf8, count))) {}

EApiResult TString::Assign(const char16_t* text, int32_t count) {
    try {
        m_units = View(text, count);
        return KNoError;
    } catch (const std::bad_alloc&) {
        return KOutOfMemory;
    }
}

int32_t TString::GetLength() const {
    return static_cast<int32_t>(std::u16string_view(GetData()).size());
}

int32_t TString::CompareCaseInsensitive(const IString& other) const {
    return wcscmp_nocase(GetData(), other.GetData());
}

}  // namespace z48Api
