/*
 * Splits a language code into its parts and joins them again into one text. The parts are set
 * before the name, because the lookup of the display name is handed this very object.
 */
#include "Engine/ApiImpl/Values/LanguageImpl.h"

#include <cstdlib>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"

namespace z48ApiImpl {

namespace {

// Codes of another length than the field is made for stay empty.
void SetPart(CLanguageCodeImpl& part, int32_t letters, int32_t length) {
    // The result can be dropped: on failure SetText has already emptied the part.
    part.SetText(reinterpret_cast<const char*>(&letters), length);
}

}  // namespace

CLanguageImpl::CLanguageImpl(const TLanguageCode& code, z48PWTextRef name) {
    if (name.IsEmpty()) {
        SetCode(code);
    } else {
        SetParts(code);
        SetName(name);
    }
}

void CLanguageImpl::SetCode(const TLanguageCode& code) {
    SetParts(code);
    CStringResourceManager* resources = z48GetStringResourceManager();
    SetName(resources ? TextOf(resources->GetLanguageDisplayName(*this)) : nullptr);
}

void CLanguageImpl::SetParts(const TLanguageCode& code) {
    SetPart(m_language, code.language, 3);
    SetPart(m_region, code.region, 3);
    // The script number may be negative, and its sign would spoil the letters.
    SetPart(m_script, std::abs(code.script), 4);
    m_variant = code.variant == 256 || code.variant == 512 ? code.variant : 0;
    m_isRightToLeft = code.IsRightToLeft();
    // Language "eng", region "USA", no script and variant 256 give "eng-USA--1". The longest text
    // has 14 characters, which fits the 16 of m_textA.
    m_textA.Format("%s-%s-%s-%d", m_language.GetTextA(), m_region.GetTextA(), m_script.GetTextA(), m_variant / 256);
    m_text.Text().AssignA(m_textA);
}

}  // namespace z48ApiImpl
