/*
 * Keeps a code of two to four letters as bytes and as text, and trades it as a 32-bit number made
 * of the same bytes in memory order. Both forms of SetText end in SetCode, which writes letters
 * and text together, so the two can't drift apart.
 */
#include "Engine/ApiImpl/Values/LanguageCodeImpl.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Platform/Text/CharCase.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CLanguageCodeImpl::SetText(const IString& text) {
    const z48PWTextRef units = TextOf(text);
    char letters[4] = {};
    for (size_t i = 0; i < std::min(units.size(), sizeof letters); ++i) letters[i] = static_cast<char>(units.data()[i]);
    // Passes on the full length, not the number of letters copied, so that a text of five is
    // refused instead of cut to four.
    return SetText(letters, static_cast<int32_t>(units.size()));
}

EApiResult CLanguageCodeImpl::SetText(const char* text, int32_t length) {
    uint32_t code = 0;
    const bool fits =
        length >= 2 && length <= 4 && std::cmp_equal(z48PATextRef(text, static_cast<size_t>(length)).size(), length);
    if (fits) std::memcpy(&code, text, static_cast<size_t>(length));
    // A refused text also wipes the earlier code, as the number is still 0 here.
    SetCode(code);
    return fits ? KNoError : KBadArgument;
}

void CLanguageCodeImpl::SetCode(uint32_t code) {
    std::memcpy(m_letters, &code, sizeof code);
    m_text.Text().AssignA(m_letters);
}

uint32_t CLanguageCodeImpl::GetCode() const {
    uint32_t code;
    std::memcpy(&code, m_letters, sizeof code);
    return code;
}

bool CLanguageCodeImpl::IsKind(EKind kind) const {
    // Kind 0 asks for two letters, 1 for three, 2 for four; digits don't count.
    const auto letters = std::count_if(m_letters, m_letters + 4,
                                       [](char byte) { return z48tolower(byte) >= 'a' && z48tolower(byte) <= 'z'; });
    return letters == static_cast<int32_t>(kind) + 2;
}

}  // namespace z48ApiImpl
