// A language of texts, and a voice that speaks one.
#pragma once

#include "Engine/ApiImpl/Values/LanguageCodeImpl.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/SString.h"

namespace z48ApiImpl {

class CLanguageImpl final : public z48Api::ILanguage, public z48PHeapObject {
public:
    CLanguageImpl() { SetParts({}); }
    // Without a name it gets the one that SetCode gives.
    CLanguageImpl(const TLanguageCode& code, z48PWTextRef name);

    // Takes the name from the string resources: in the language itself, when its texts are installed.
    void SetCode(const TLanguageCode& code);
    // Leaves the name as it is.
    void SetParts(const TLanguageCode& code);
    void SetName(z48PWTextRef name) { m_name.Text().Assign(name); }

    const CStringImpl& GetName() const override { return m_name; }
    const CLanguageCodeImpl& GetLanguage() const override { return m_language; }
    const CLanguageCodeImpl& GetRegion() const override { return m_region; }
    const CLanguageCodeImpl& GetScript() const override { return m_script; }
    int32_t GetVariant() const override { return m_variant; }
    bool IsRightToLeft() const override { return m_isRightToLeft; }
    const CStringImpl& ToText() const override { return m_text; }
    const char* ToTextA() const override { return m_textA.c_str(); }

    void Release() override { delete this; }

private:
    CStringImpl m_name;
    CLanguageCodeImpl m_language;
    CLanguageCodeImpl m_region;
    CLanguageCodeImpl m_script;
    int32_t m_variant = 0;
    bool m_isRightToLeft = false;
    CStringImpl m_text;
    z48PAText<16> m_textA;
};

class CVoiceImpl final : public z48Api::IVoice, public z48PHeapObject {
public:
    CVoiceImpl() = default;
    CVoiceImpl(const TLanguageCode& language, z48PWTextRef name, z48PWTextRef file) : m_name(name), m_file(file) {
        m_language.SetParts(language);
    }

    const CStringImpl& GetName() const override { return m_name; }
    const CLanguageImpl& GetLanguage() const override { return m_language; }
    const CStringImpl& GetFile() const override { return m_file; }

    void Release() override { delete this; }

private:
    CLanguageImpl m_language;
    CStringImpl m_name;
    CStringImpl m_file;
};

}  // namespace z48ApiImpl
