/*
 * Formats wide text and byte sizes. The formatting calls pass their decimal separator to
 * FormatWith, which tries an array on the stack first and, when that is too small, measures the
 * text and writes it again on the heap. The string itself changes last, through AssignFormatted.
 */
#include "Platform/Text/StringBaseW.h"

#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/StrOps.h"

z48PWStringBase& z48PWStringBase::AppendA(z48PATextRef utf8) {
    return Append(z48PWString(utf8));
}

bool z48PWStringBase::FormatV(const char16_t* format, std::span<const z48PFormatArg> args) {
    return FormatWith(u'.', format, args);
}

bool z48PWStringBase::FormatLocalizedV(const TLanguageCode& language, const char16_t* format,
                                       std::span<const z48PFormatArg> args) {
    return FormatWith(static_cast<char16_t>(language.GetDecimalSeparator()), format, args);
}

// The text is written beside this string, which may be one of its arguments.
bool z48PWStringBase::FormatWith(char16_t decimalSeparator, const char16_t* format,
                                 std::span<const z48PFormatArg> args) {
    char16_t shortText[256];
    uint32_t length = z48vsnwprintf(shortText, std::size(shortText), format, args, decimalSeparator);
    if (length < std::size(shortText)) return AssignFormatted({shortText, length});

    z48PWString text;
    length = z48vsnwprintf(nullptr, 0, format, args, decimalSeparator);
    // The width of a field may come from outside.
    constexpr uint32_t kLongest = 1 << 20;
    // Checked before the allocation; a refused result leaves the string as it was.
    if (length > kLongest) return false;
    text.Resize(static_cast<int32_t>(length), u' ');
    z48vsnwprintf(text.Units().data(), length + 1, format, args, decimalSeparator);
    text.ReleaseBuffer(length);
    return AssignFormatted(text);
}

bool z48PWStringBase::FormatSize(uint64_t bytes, bool binary) {
    if (bytes < 1024) return Format(u"%uB", bytes);

    // For 1572864 bytes unit ends at 1, whole is 1 and fraction 512, so 100 * 512 >> 10 gives 50:
    // "1.50MiB". Fractions are cut, not rounded. The bound of 5 keeps the shifts at 60 or less,
    // within the 64 bits.
    uint32_t unit = 0;
    while (unit < 5 && bytes >> (10 * (unit + 2))) ++unit;
    const uint32_t whole = static_cast<uint32_t>(bytes >> (10 * (unit + 1)));
    const uint32_t fraction = bytes >> (10 * unit) & 1023;
    const char16_t letter = u"KMGTPE"[unit];
    // Only the suffix differs; both forms divide by 1024.
    const char16_t* const end = binary ? u"iB" : u"B";
    if (whole <= 9) return Format(u"%u.%02u%c%s", whole, 100 * fraction >> 10, letter, end);
    if (whole <= 99) return Format(u"%u.%u%c%s", whole, 10 * fraction >> 10, letter, end);
    return Format(u"%u%c%s", whole, letter, end);
}
