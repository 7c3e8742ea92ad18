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

// Five Hebrew letters have a form of their own for the end of a word. Positive when that letter, at the edge of a word,
// is where it begins; negative when it is where it ends. Foreign words may end in a plain Pe, which so tells nothing.
int32_t WeighHebrewEdge(char16_t outside, char16_t letter, char16_t inside) {
    constexpr std::u16string_view kFinal = u"\u05DA\u05DD\u05DF\u05E3\u05E5", kNeverFinal = u"\u05DB\u05DE\u05E0\u05E6";
    constexpr std::u16string_view kEdges =
        u" -\u05BE,;/()[]";  // no full stop or apostrophe: they end words that are cut
    if (kEdges.find(outside) == kEdges.npos || !IsHebrewLetter(inside)) return 0;
    return kFinal.find(letter) != kFinal.npos ? -2 : kNeverFinal.find(letter) != kNeverFinal.npos;
}

// What the letters of a name tell of its order.
class COrderSigns {
public:
    void Read(std::u16string_view text) {
        constexpr char16_t kRightToLeftMark = 0x200F;
        for (size_t i = 0; i < text.size(); ++i) {
            m_hasJoinedForm = m_hasJoinedForm || IsJoinedArabicForm(text[i]);
            if (text[i] == kRightToLeftMark) ++m_forReading;
            if (!IsHebrewLetter(text[i])) continue;
            m_hasHebrew = true;
            const char16_t before = i > 0 ? text[i - 1] : u' ', behind = i + 1 < text.size() ? text[i + 1] : u' ';
            m_forReading += WeighHebrewEdge(before, text[i], behind) - WeighHebrewEdge(behind, text[i], before);
        }
    }

    ETextOrder GetOrder(ETextOrder usual) const {
        if (m_hasJoinedForm) return ETextOrder::Drawing;
        if (!m_hasHebrew || m_forReading > 0) return ETextOrder::Reading;
        return m_forReading < 0 ? ETextOrder::Drawing : usual;
    }

private:
    bool m_hasJoinedForm = false;
    bool m_hasHebrew = false;
    int32_t m_forReading = 0;
};

}  // namespace

ETextOrder FindTextOrder(z48PWTextRef text, ETextOrder usual) {
    COrderSigns signs;
    signs.Read(text.View());
    return signs.GetOrder(usual);
}

bool IsDrawnShaped(z48PWTextRef text) {
    return IsDrawnShaped(text, text);
}

bool IsDrawnShaped(z48PWTextRef part, z48PWTextRef name) {
    return IsDrawnShaped(part, FindTextOrder(name));
}

bool IsDrawnShaped(z48PWTextRef part, ETextOrder order) {
    return order == ETextOrder::Reading && !part.IsEmpty() && StrOps::HasComplexScript(part);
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

void OrderAsRead(TTextList& words, ETextOrder usual) {
    COrderSigns signs;
    for (int32_t i = 0; i < words.Count(); ++i) signs.Read(words.Get(i));
    if (signs.GetOrder(usual) == ETextOrder::Drawing) words.Reverse();
}

void BalanceTwoLines(const CRenderer& renderer, int32_t width, TTextList& words, ELineBreak lineBreak,
                     ETextOrder usual) {
    if (words.Count() > 2) {
        const bool isBalanced = lineBreak == ELineBreak::Balanced;
        JoinIntoTwoLines(words, isBalanced ? CountWordsOfFirstLine(renderer, width, words) : words.Count() - 1);
    }
    OrderAsRead(words, usual);
}
