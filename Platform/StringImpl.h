// The engine's own text of the API.
#pragma once

#include "Platform/Api/String.h"
#include "Platform/DString.h"

namespace z48ApiImpl {

// Puts a heap string behind the API's text interface. Both ways of assigning end in the one that
// takes a pointer and a length, so its rules hold for copies of other texts, too.
class CStringImpl : public z48PHeapObject, public z48Api::IString {
public:
    CStringImpl() = default;
    explicit CStringImpl(z48PWTextRef text) : m_text(text) {}
    CStringImpl(const z48Api::IString& other) { Assign(other); }

    z48Api::EApiResult Assign(const z48Api::IString& other) override {
        return Assign(other.GetData(), other.GetLength());
    }
    z48Api::EApiResult Assign(const char16_t* text, int32_t length) override {
        // A null pointer or a length below 1 gives an empty text. The text ends before its first
        // zero unit: of "ab\0c" with length 4 only "ab" is kept.
        const std::u16string_view view(text, text && length > 0 ? static_cast<size_t>(length) : 0);
        return m_text.Assign(view.substr(0, view.find(u'\0'))) ? z48Api::KNoError : z48Api::KOutOfMemory;
    }
    const char16_t* GetData() const override { return m_text.c_str(); }
    int32_t GetLength() const override { return m_text.GetLength(); }
    int32_t CompareCaseInsensitive(const z48Api::IString& other) const override {
        return m_text.CompareNoCase(other.GetData());
    }

private:
    z48PWString m_text;
};

}  // namespace z48ApiImpl
