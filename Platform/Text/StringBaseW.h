// Wide strings: UTF-16, the engine's own text. See Platform/Text/StringBase.h for what the classes share.
#pragma once

#include <span>

#include "Platform/Text/FormatArg.h"
#include "Platform/Text/StringBase.h"

struct TLanguageCode;

class z48PWStringBase : public z48PStringBase<char16_t> {
public:
    // From UTF-8. A fixed string that is too small becomes empty.
    bool AssignA(z48PATextRef utf8) { return AssignOther(utf8); }
    bool AssignAN(const char* utf8, uint32_t count) { return AssignOther({utf8, count}); }
    z48PWStringBase& Append(z48PWTextRef text) {
        AppendText(text);
        return *this;
    }
    z48PWStringBase& AppendChar(char16_t unit) { return Append({&unit, 1}); }
    z48PWStringBase& AppendA(z48PATextRef utf8);
    z48PWStringBase& operator+=(z48PWTextRef text) { return Append(text); }

    int32_t FindLastChar(char16_t unit) const { return ReverseFindChar(unit); }
    uint32_t GetBufferSizeBytes() const { return m_capacity * 2; }

    // The engine's own wide format, see z48vsnwprintf. True when the result is not empty; what does not fit a fixed
    // string is cut. The format is the program's own: texts from files go through z48FillPlaceholders.
    template <class... Args>
    bool Format(const char16_t* format, const Args&... args) {
        const z48PFormatArg list[] = {args..., z48PFormatArg()};
        return FormatV(format, {list, sizeof...(args)});
    }
    bool FormatV(const char16_t* format, std::span<const z48PFormatArg> args);

    // The same with the decimal separator of the language.
    template <class... Args>
    bool FormatLocalized(const TLanguageCode& language, const char16_t* format, const Args&... args) {
        const z48PFormatArg list[] = {args..., z48PFormatArg()};
        return FormatLocalizedV(language, format, {list, sizeof...(args)});
    }
    bool FormatLocalizedV(const TLanguageCode& language, const char16_t* format, std::span<const z48PFormatArg> args);

    // "1.50MiB" with binary units, "12.5KB" without.
    bool FormatSize(uint64_t bytes, bool binary);

    using z48PStringBase::operator=;

protected:
    using z48PStringBase::z48PStringBase;

private:
    bool FormatWith(char16_t decimalSeparator, const char16_t* format, std::span<const z48PFormatArg> args);
};
