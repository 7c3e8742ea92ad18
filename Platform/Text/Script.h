// Which script a text is written in and how it runs. Scripts are ISO 15924 codes packed as in TLanguageCode.
#pragma once

#include <cstdint>

#include "Platform/Text/TextRef.h"

class z48PWStringBase;

// Hebrew, Arabic, Syriac and their neighbours, with the presentation forms.
bool IsRTLChar(char16_t unit);
bool HasRTLChar(z48PWTextRef text);
// Marks that stand on the letter before them, in right-to-left scripts and in Thai.
bool IsRTLCombiningChar(char16_t unit);
// Han, Kana and Hangul with their punctuation.
bool IsCJKChar(char16_t unit);
bool IsHangulChar(char16_t unit);

namespace StrOps {

// The script of the first unit that belongs to one, "Zyyy" when there is none.
int32_t GetScript(z48PWTextRef text);
// Whether the text must be shaped before it is drawn.
bool HasComplexScript(z48PWTextRef text);
// Replaces the digits 0 to 9 by those of the script, if it has its own.
void LocalizeDigits(z48PWStringBase& text, int32_t script);

}  // namespace StrOps
