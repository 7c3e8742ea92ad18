#include "Engine/Managers/Labels/Words/Words.h"

#include <algorithm>

#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Platform/Text/Script.h"

namespace {

constexpr size_t kShortestOwnWord = 3;

int32_t CountWordsOfFirstLine(const CRenderer& renderer, int32_t width, const TTextList& words) {
    const int32_t half = (width + 1) / 2, blank = renderer.MeasureText(u" ");
    int32_t count = 1;
    for (int32_t without = MeasureName(renderer, words.First()); count < words.Count() - 1; ++count) {
        const int32_t with = without + blank + MeasureName(renderer, words.Get(count));
        const bool isDash = std::u16string_view(words.Get(count)) == u"-";  // which begins no line
        if (!isDash && with > half && half - without < with - half) break;
        without = with;
    }
    return count;
}

// The words lie one behind the other in the list's buffer, so the zeros between them only have to become blanks.
void JoinIntoTwoLines(TTextList& words, int32_t inFirst) {
    char16_t* const text = words.GetText();
    const ptrdiff_t second = words.Get(inFirst) - text;
    std::replace(text, text + (words.Last() - text), u'\0', u' ');
    if (!words.SetText(text)) return;
    words.GetText()[second - 1] = 0;
    words.AddStart(words.GetText());
    words.AddStart(words.GetText() + second);
}

bool IsJoinedArabicForm(char16_t unit) {
    return (unit >= 0xFB50 && unit <= 0xFDFF) || (unit >= 0xFE70 && unit <= 0xFEFC);
}

bool IsHebrewLetter(char16_t unit) {
    return unit >= 0x05D0 && unit <= 0x05EA;
}

// Hebrew has no joined forms, but five letters that stand only at the end of a word.
bool HasHebrewWordEnding(std::u16string_view text) {
    constexpr std::u16string_view kFinalLetters = u"\u05DA\u05DD\u05DF\u05E3\u05E5";
    for (size_t i = 1; i < text.size(); ++i) {
        if (IsHebrewLetter(text[i - 1]) && kFinalLetters.find(text[i]) != text.npos) return true;
    }
    return false;
}

}  // namespace

bool IsInDrawingOrder(z48PWTextRef text) {
    if (text.IsEmpty() || !HasRTLChar(text)) return false;
    const std::u16string_view units = text.View();
    return std::any_of(units.begin(), units.end(), IsJoinedArabicForm) ||
           (std::any_of(units.begin(), units.end(), IsHebrewLetter) && !HasHebrewWordEnding(units));
}

bool IsDrawnShaped(z48PWTextRef text) {
    return IsDrawnShaped(text, text);
}

bool IsDrawnShaped(z48PWTextRef part, z48PWTextRef name) {
    return !part.IsEmpty() && StrOps::HasComplexScript(part) && !IsInDrawingOrder(name);
}

int32_t SplitWords(z48PWTextRef text, TTextList* words) {
    if (words) words->Clear();
    const std::u16string_view all = text.View();
    int32_t count = 0;
    size_t shortest = all.size();
    for (size_t start = all.find_first_not_of(u' '); start != all.npos; ++count) {
        const size_t end = std::min(all.find(u' ', start), all.size());
        if (words && !words->Append(all.substr(start, end - start))) break;
        shortest = std::min(shortest, end - start);
        start = all.find_first_not_of(u' ', end);
    }
    return count == 2 && shortest < kShortestOwnWord ? 1 : count;
}

int32_t MeasureName(const CRenderer& renderer, z48PWTextRef text, z48std::vector<int32_t>* advances) {
    if (advances) advances->assign(text.size(), 0);
    CFontManagerHW* const fonts = renderer.GetFontManager();
    if (!fonts || text.IsEmpty()) return 0;
    int32_t* const widths = advances ? advances->data() : nullptr;
    return IsDrawnShaped(text) ? fonts->MeasureShapedText(text, 0, nullptr, widths)
                               : fonts->MeasureText(text, 0, nullptr, widths);
}

void OrderAsRead(TTextList& words) {
    for (int32_t i = 0; i < words.Count(); ++i) {
        if (IsDrawnShaped(words.Get(i))) return;
    }
    for (int32_t i = 0; i < words.Count(); ++i) {
        if (IsInDrawingOrder(words.Get(i))) return words.Reverse();
    }
}

void BalanceTwoLines(const CRenderer& renderer, int32_t width, TTextList& words, ELineBreak lineBreak) {
    if (words.Count() > 2) {
        const bool isBalanced = lineBreak == ELineBreak::Balanced;
        JoinIntoTwoLines(words, isBalanced ? CountWordsOfFirstLine(renderer, width, words) : words.Count() - 1);
    }
    OrderAsRead(words);
}
