// The code of a language, a country or a script.
#pragma once

#include "Engine/Api/Language.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

// Holds one code twice, as letters and as a wide text, so that both getters can hand out
// references without converting. SetCode is the only writer of either.
class CLanguageCodeImpl final : public z48Api::ILanguageCode, public z48PHeapObject {
public:
    CLanguageCodeImpl() = default;
    explicit CLanguageCodeImpl(uint32_t code) { SetCode(code); }
    CLanguageCodeImpl(const z48Api::ILanguageCode& other) { Assign(other); }

    // Goes through the number, which works for every implementation of the interface and does no
    // harm on self-assignment.
    void Assign(const z48Api::ILanguageCode& other) override { SetCode(other.GetCode()); }

    z48Api::EApiResult SetText(const z48Api::IString& text) override;
    z48Api::EApiResult SetText(const char* text, int32_t length) override;
    const CStringImpl& GetText() const override { return m_text; }
    const char* GetTextA() const override { return m_letters; }

    void SetCode(uint32_t code) override;
    uint32_t GetCode() const override;

    bool IsKind(EKind kind) const override;

private:
    // SetCode writes four bytes; the fifth stays zero and ends even a four-letter code.
    char m_letters[5] = {};  // with zeros behind the code
    CStringImpl m_text;
};

}  // namespace z48ApiImpl
