/*
 * Edits ranges of narrow text and formats it through the C library. Range edits come down to
 * ReplaceRange, which bounds its indices before Splice changes the text. Formatting writes into a
 * temporary and assigns it at the end, so a failed conversion leaves the string alone.
 * FormatLocalized marks the "%f" conversions, formats with a point and then swaps that point
 * inside the marks only.
 */
#include "Platform/Text/StringBaseA.h"

#include <algorithm>
#include <cstdio>

#include "Platform/Text/CLocale.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

namespace {

// Stands around a number in a text under way. No text of the engine holds it.
constexpr char kMark = '\x01';

// Encloses every "%...f" of the format in marks.
void MarkDecimals(z48PAString& format) {
    static constexpr char kBetween[] = "#0- +123456789.*hlL";
    for (int32_t at = format.FindChar('%'); at >= 0; at = format.FindChar('%', at + 1)) {
        int32_t end = at + 1;
        while (format[end] && std::string_view(kBetween).find(format[end]) != std::string_view::npos) ++end;
        if (format[end] == 'f') {
            // The closing mark goes in first, because an insertion at the front would shift its
            // index: "%.1f" gets it at 4, then the other at 0.
            format.Insert({&kMark, 1}, end + 1);
            format.Insert({&kMark, 1}, at);
            end += 2;
        }
        // The search resumes behind this unit, so the second sign of "%%" starts no conversion and
        // "%%f" stays unmarked.
        at = end;
    }
}

// Takes the marks away and gives the numbers between them the separator.
void LocalizeDecimals(z48PAString& text, char separator) {
    for (int32_t open = text.FindChar(kMark); open >= 0; open = text.FindChar(kMark, open)) {
        text.DeleteChar(open);
        const int32_t close = text.FindChar(kMark, open);
        if (close < 0) return;
        text.DeleteChar(close);
        const int32_t point = text.FindChar('.', open);
        // A number without a point, such as "inf", may be followed by text that has one, so only a
        // point before close counts.
        if (point >= 0 && point < close) text.Overwrite({&separator, 1}, point);
        open = close;
    }
}

}  // namespace

z48PAStringBase& z48PAStringBase::AppendW(z48PWTextRef text) {
    return Append(z48PAString(text));
}

bool z48PAStringBase::AppendSub(z48PATextRef text, int32_t start, int32_t count) {
    return ReplaceRange(GetLength(), 0, text, start, count);
}

bool z48PAStringBase::ReplaceRange(int32_t index, int32_t count, z48PATextRef text, int32_t start, int32_t textCount) {
    const uint32_t from = Clamp(index);
    const uint32_t to = count < 0 ? m_length : Clamp(int64_t(from) + count);
    // A start past the end becomes the end, as substr would throw beyond it.
    const size_t textStart = std::min<size_t>(static_cast<uint32_t>(std::max(start, 0)), text.size());
    const size_t textLength = textCount < 0 ? std::string_view::npos : static_cast<uint32_t>(textCount);
    return Splice(from, to - from, text.View().substr(textStart, textLength));
}

bool z48PAStringBase::DeleteRange(int32_t index, int32_t count) {
    return ReplaceRange(index, count, "");
}

bool z48PAStringBase::Format(const char* format, ...) {
    va_list args;
    va_start(args, format);
    const bool result = FormatV(format, args);
    va_end(args);
    return result;
}

// The text is written beside this string, which may be one of its arguments.
bool z48PAStringBase::FormatV(const char* format, va_list args) {
    const z48PCLocaleScope locale;
    va_list first;
    // The first call uses up its list, and a long result needs the arguments a second time.
    va_copy(first, args);
    char shortText[512];
    const int length = vsnprintf(shortText, sizeof shortText, format, first);
    va_end(first);
    if (length < 0) return false;
    // The length leaves out the zero: 511 bytes still fit here, 512 go to the heap.
    if (static_cast<size_t>(length) < sizeof shortText)
        return AssignFormatted({shortText, static_cast<size_t>(length)});
    z48PAString text;
    text.Resize(length, ' ');
    vsnprintf(text.Units().data(), static_cast<size_t>(length) + 1, format, args);
    text.ReleaseBuffer(static_cast<uint32_t>(length));
    return AssignFormatted(text);
}

bool z48PAStringBase::FormatLocalized(const TLanguageCode& language, const char* format, ...) {
    z48PAString marked(format);
    MarkDecimals(marked);
    z48PAString text;
    va_list args;
    va_start(args, format);
    const bool formatted = text.FormatV(marked.c_str(), args);
    va_end(args);
    if (!formatted) return false;
    LocalizeDecimals(text, language.GetDecimalSeparator());
    return AssignFormatted(text);
}
