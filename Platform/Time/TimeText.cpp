// Times as text and back.
#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StrOps.h"
#include "Platform/Time/Time.h"

namespace {

// The value of the digits that a text begins with, blanks aside.
int16_t ReadNumber(std::u16string_view text) {
    while (text.starts_with(u' ')) text.remove_prefix(1);
    int32_t value = 0;
    // The cap applies at each digit, not at the end, so a long run of digits stays at 32767
    // instead of overflowing value. A text without a digit in front gives 0.
    for (size_t i = 0; i < text.size() && z48IsDigit(text[i]); ++i)
        value = std::min(value * 10 + text[i] - u'0', INT16_MAX);
    return static_cast<int16_t>(value);
}

// Takes numbers off the front of a text, with whatever separates them.
class CNumberReader {
public:
    explicit CNumberReader(std::u16string_view text) : m_text(text) {}

    // The next number must have so many digits and lie in the range. A text that has ended reads as 0 digits.
    bool Read(int16_t& number, size_t minDigits, size_t maxDigits, int16_t lowest, int16_t highest) {
        // The digits in front stop at end, and the following number begins at next, so a run of
        // separators goes in one step: "2024-3-5" leaves "3-5".
        const auto end = std::find_if_not(m_text.begin(), m_text.end(), z48IsDigit<char16_t>);
        const auto next = std::find_if(end, m_text.end(), z48IsDigit<char16_t>);
        const auto digits = static_cast<size_t>(end - m_text.begin());
        // Stored before the checks below, so the caller's field holds the number even when it is
        // refused.
        number = ReadNumber(m_text);
        m_text.remove_prefix(static_cast<size_t>(next - m_text.begin()));
        return digits >= minDigits && digits <= maxDigits && number >= lowest && number <= highest;
    }

private:
    // Only a view: the characters must outlive the reader.
    std::u16string_view m_text;
};

bool FormatTm(z48PWStringBase& text, const char16_t* format, const tm& fields) {
    constexpr uint32_t kLongest = 128;
    char16_t buffer[kLongest + 1];
    // A result of 0 counts as a failure and leaves the caller's text as it was.
    return z48wcsftime(buffer, kLongest + 1, format, fields) != 0 && text.Assign(buffer);
}

}  // namespace

bool z48PTime::FormatIso(z48PWStringBase& text) const {
    const z48PSystemTime fields = GetSystemTime();
    return text.Format(u"%d-%d-%dT%d:%d:%d", fields.year, fields.month, fields.day, fields.hour, fields.minute,
                       fields.second);
}

bool z48PTime::FormatStyle(z48PWStringBase& text, EStyle style) const {
    // Indexed by EStyle, so the order here must follow that of the enum.
    constexpr const char16_t* kFormats[] = {u"%x", u"%c", u"%#x", u"%#c", u"%H:%M:%S"};
    return FormatTm(text, kFormats[static_cast<size_t>(style)], GetTm());
}

bool z48PTime::FormatAsc(z48PWStringBase& text) const {
    return FormatTm(text, u"%a %b %e %H:%M:%S %Y", GetTm());
}

bool FormatSystemTime(z48PWStringBase& text, const z48PSystemTime& fields, char16_t dateSep, char16_t timeSep,
                      bool timeOnly) {
    if (timeOnly) {
        return text.Format(u"%02d%c%02d%c%02d", fields.hour, timeSep, fields.minute, timeSep, fields.second);
    }
    return text.Format(u"%4d%c%02d%c%02d %02d%c%02d%c%02d", fields.year, dateSep, fields.month, dateSep, fields.day,
                       fields.hour, timeSep, fields.minute, timeSep, fields.second);
}

bool ParseDateTime(z48PWTextRef text, z48PSystemTime& fields, bool timeOnly) {
    fields = {};
    // The fields of a time accept 0 digits, so without this check an empty text or one of letters
    // would pass as midnight when timeOnly is set.
    if (text.size() == 0 || !z48IsDigit(text.data()[0])) return false;
    CNumberReader reader(text.View());
    if (!timeOnly) {
        if (!reader.Read(fields.year, 4, 4, 1000, 9999) || !reader.Read(fields.month, 1, 2, 1, 12) ||
            !reader.Read(fields.day, 1, 2, 1, 31)) {
            return false;
        }
    }
    // The minimum of 0 digits lets the text end early: "2024-3-5 7" gives 7:00:00. The first
    // refused number ends the reading, and the fields after it stay 0.
    return reader.Read(fields.hour, 0, 2, 0, 23) && reader.Read(fields.minute, 0, 2, 0, 59) &&
           reader.Read(fields.second, 0, 2, 0, 59);
}

bool ParseIsoDateTime(z48PWTextRef text, z48PSystemTime& fields) {
    if (!Z48_ASSERT_AS(!text.IsNull(), "pszStr != NULL")) return false;

    // Each separator ends one field; the seconds end where the zone begins, which nobody needs to find.
    std::u16string_view rest = text.View();
    // Collected here first, so that a missing separator leaves the caller's fields untouched.
    int16_t numbers[6] = {};
    size_t count = 0;
    for (const char16_t separator : std::u16string_view(u"--T::")) {
        const size_t end = rest.find(separator);
        if (end == std::u16string_view::npos) return false;
        numbers[count++] = ReadNumber(rest.substr(0, end));
        rest.remove_prefix(end + 1);
    }
    // Reading stops at the first character that is not a digit, so "09+02:00" gives 9.
    numbers[count] = ReadNumber(rest);

    // The day of the week and the milliseconds keep what the caller had in them.
    fields.year = numbers[0];
    fields.month = numbers[1];
    fields.day = numbers[2];
    fields.hour = numbers[3];
    fields.minute = numbers[4];
    fields.second = numbers[5];
    return true;
}
