// Narrow strings: bytes, as a rule UTF-8, for the edges of the engine. See Platform/Text/StringBase.h for what the
// classes share.
#pragma once

#include <cstdarg>

#include "Platform/Text/StringBase.h"

struct TLanguageCode;

class z48PAStringBase : public z48PStringBase<char> {
public:
    // From UTF-16. A fixed string that is too small becomes empty.
    bool AssignW(z48PWTextRef text) { return AssignOther(text); }
    bool AssignWN(const char16_t* text, uint32_t count) { return AssignOther({text, count}); }
    z48PAStringBase& Append(z48PATextRef text) {
        AppendText(text);
        return *this;
    }
    z48PAStringBase& AppendChar(char unit) { return Append({&unit, 1}); }
    z48PAStringBase& AppendW(z48PWTextRef text);
    z48PAStringBase& operator+=(z48PATextRef text) { return Append(text); }

    // Parts of a text: a negative count means up to its end.
    bool AppendSub(z48PATextRef text, int32_t start, int32_t count = -1);
    bool ReplaceRange(int32_t index, int32_t count, z48PATextRef text, int32_t start = 0, int32_t textCount = -1);
    bool DeleteRange(int32_t index, int32_t count = -1);

    // The C library's format, whatever the process locale.
    bool Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    bool FormatV(const char* format, va_list args) __attribute__((format(printf, 2, 0)));
    bool FormatLocalized(const TLanguageCode& language, const char* format, ...) __attribute__((format(printf, 3, 4)));

    using z48PStringBase::operator=;

protected:
    using z48PStringBase::z48PStringBase;
};
