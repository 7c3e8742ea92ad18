// The engine's own text of the API.
#pragma once

#include <algorithm>

#include "Platform/Api/String.h"
#include "Platform/Text/DString.h"

class z48PStream;

namespace z48ApiImpl {

// The text of any implementation. Valid until it changes.
inline z48PWTextRef TextOf(const z48Api::IString& text) {
    return {text.GetData(), static_cast<size_t>(std::max(text.GetLength(), 0))};
}

class CStringImpl final : public z48Api::IString, public z48PHeapObject {
public:
    CStringImpl() = default;
    CStringImpl(const z48Api::IString& text) : m_text(text.GetData(), text.GetLength()) {}
    explicit CStringImpl(z48PWTextRef text) : m_text(text) {}

    [[nodiscard]] z48Api::EApiResult Assign(const z48Api::IString& other) override {
        return Assign(other.GetData(), other.GetLength());
    }
    // Refuses a negative length.
    [[nodiscard]] z48Api::EApiResult Assign(const char16_t* text, int32_t length) override;
    const char16_t* GetData() const override { return m_text.c_str(); }
    int32_t GetLength() const override { return m_text.GetLength(); }
    int32_t CompareCaseInsensitive(const z48Api::IString& other) const override;

    // The string inside, for the engine to work on.
    z48PWString& Text() { return m_text; }
    const z48PWString& Text() const { return m_text; }

    // As UTF-8 behind its length, a compact integer. After a failed read the text is empty.
    bool ReadFromStream(z48PStream& stream);
    bool WriteToStream(z48PStream& stream) const;

private:
    z48PWString m_text;
};

// What operations answer that have no text to give.
const CStringImpl& NoText();

}  // namespace z48ApiImpl
