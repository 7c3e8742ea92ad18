/*
 * Makes text fit by cutting, shortening or wrapping it, and measures each attempt with the
 * renderer. Cutting only answers a count and a width, shortening changes the caller's string, and
 * wrapping fills up to three lines. Cutting applies the renderer's font itself; the other two do
 * not call ApplyFont.
 */
#include "Engine/Graphics/TextFitting.h"

#include <algorithm>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Text/CharClassTable.h"
#include "Platform/Text/Script.h"

namespace {

constexpr std::u16string_view kEllipsis = u"...";

int32_t ResolveWidthLimit(const CRenderer& renderer, int32_t limit) {
    return limit < 0 ? renderer.GetScreenRect().GetWidth() : limit;
}

// How many of the first characters end with a word; all of them when they are one word.
int32_t BackOffToWordEnd(const z48PWString& text, int32_t count) {
    // Of "Main Street" cut to 7 characters, "Main St", the search stops at the space and keeps 5.
    for (int32_t end = count; end > 0; --end) {
        const char16_t last = text[end - 1];
        if (CCharClassTable::IsSpace(last) || CCharClassTable::IsPunct(last)) return end;
    }
    return count;
}

}  // namespace

TFittedText FitTextToWidth(CRenderer& renderer, z48PWTextRef text, int32_t limit, EKeptEnd kept) {
    renderer.ApplyFont();
    limit = ResolveWidthLimit(renderer, limit);
    if (const int32_t width = renderer.MeasureText(text); width <= limit) {
        return {z48Saturate<int32_t>(text.size()), width};
    }
    z48PWString copy(text);
    // Measuring counts from the front. With the text turned round, the count and the step back to
    // a word's end work from the end that stays.
    if (kept == EKeptEnd::End) copy.Reverse();
    int32_t count = 0;
    renderer.MeasureText(copy, limit, &count);
    count = BackOffToWordEnd(copy, count);
    // Letters that join are as wide as they will be drawn only in their own order.
    const auto length = static_cast<size_t>(count);
    return {count, renderer.MeasureText(text.View().substr(kept == EKeptEnd::End ? text.size() - length : 0, length))};
}

int32_t TruncateWithEllipsis(const CRenderer& renderer, z48PWString& text, int32_t limit, EKeptEnd kept) {
    limit = ResolveWidthLimit(renderer, limit);
    int32_t fitting = 0;
    int32_t width = renderer.MeasureText(text, limit, &fitting);
    if (fitting >= text.GetLength() || text.GetLength() < 2) return width;

    // The string is built anew in each round below, so the pieces have to come from a copy.
    const z48PWString whole = text;
    const bool keepsEnd = kept == EKeptEnd::End && HasRTLChar(text);
    const std::u16string_view all = whole.View();
    // The measured count is from the front and says nothing about the end, so a kept end starts
    // with all but one character and shrinks from there.
    size_t count = keepsEnd ? all.size() - 1 : static_cast<size_t>(std::max(fitting - 1, 1));
    do {
        text.Assign(keepsEnd ? kEllipsis : all.substr(0, count));
        text.Append(keepsEnd ? all.substr(all.size() - count) : kEllipsis);
        width = renderer.MeasureText(text);
    } while (width > limit && --count > 0);
    return width;
}

void WrapText(const CRenderer& renderer, z48PWTextRef text, int32_t lineHeight, int32_t boxWidth,
              TWrappedText& wrapped) {
    for (z48PWString& line : wrapped.lines) line.Clear();
    wrapped.lineCount = 1;
    wrapped.width = renderer.MeasureText(text);
    wrapped.height = lineHeight;
    const std::u16string_view all = text.View();
    // At least 1, as the width is divided by it.
    const int32_t half = std::max(std::abs(boxWidth / 2), 1);
    if (wrapped.width < half || all.find(u' ') == all.npos) {
        wrapped.lines[0] = text;
        return;
    }

    const int32_t halves = wrapped.width / half;
    // In a box of 200, a text of 150 aims at 150 / 2 = 75 a line, one of 250 at 250 / 3 = 83, and
    // one of 350 at 350 / 3 = 116.
    const int32_t target = wrapped.width / (halves < 3 ? halves + 1 : halves);
    z48PWString* line = &wrapped.lines.front();
    for (size_t start = all.find_first_not_of(u' '); start != all.npos;) {
        const std::u16string_view word = all.substr(start, all.find(u' ', start) - start);
        // The last line takes whatever remains, and an empty line takes its first word however
        // wide that is.
        const bool mayBreak = line != &wrapped.lines.back() && !line->IsEmpty();
        if (mayBreak && renderer.MeasureText(*line) + renderer.MeasureText(word) > target) {
            ++line;
            ++wrapped.lineCount;
        }
        if (!line->IsEmpty()) line->AppendChar(u' ');
        line->Append(word);
        start = all.find_first_not_of(u' ', start + word.size());
    }
    wrapped.width = 0;
    for (const z48PWString& each : wrapped.lines) wrapped.width = std::max(wrapped.width, renderer.MeasureText(each));
    wrapped.height *= wrapped.lineCount;
}
