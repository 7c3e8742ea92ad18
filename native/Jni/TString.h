// The bridge's own text, for all that it gives to the engine and gets from it. It needs no running engine.
#pragma once

#include <string>
#include <string_view>

#include "Platform/Api/String.h"

namespace z48Api {

// Surrogates become three bytes each, as everywhere in the engine.
std::string ToUtf8(std::u16string_view text);
inline std::string ToUtf8(const IString& text) {
    return ToUtf8(text.GetData());
}

// Wherever a count goes with a text, 0 takes it up to its zero, and a null text is empty.
class TString : public IString {
public:
    TString() = default;
    TString(const char16_t* text, int32_t count = 0);
    // Bytes that are no proper UTF-8 give wrong or no characters, but the rest stays.
    explicit TString(const char* utf8, int32_t count = 0);
    explicit TString(const std::string& utf8) : TString(utf8.c_str()) {}
    explicit TString(const IString& other) : TString(other.GetData()) {}

    [[nodiscard]] EApiResult Assign(const IString& other) override {
        return Assign(other.GetData(), other.GetLength());
    }
    [[nodiscard]] EApiResult Assign(const char16_t* text, int32_t count) override;
    const char16_t* GetData() const override { return m_units.c_str(); }
    int32_t GetLength() const override;
    // Only A to Z have a case here.
    int32_t CompareCaseInsensitive(const IString& other) const override;

    friend bool operator==(const TString& a, const IString& b) {
        return std::u16string_view(a.GetData()) == b.GetData();
    }
    friend bool operator==(const TString& a, const TString& b) { return a == static_cast<const IString&>(b); }

private:
    std::u16string m_units;
};

}  // namespace z48Api
