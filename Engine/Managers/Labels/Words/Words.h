// The words of a name, and how they are shared between two lines.
//
// Names that run from the right come in two forms. Maps store them ready to be drawn: turned round, with their letters
// joined. Other texts are in the order in which they are read, and are shaped when they are drawn.
#pragma once

#include "Engine/Graphics/TextList.h"

class CRenderer;

enum class ETextOrder : uint8_t {
    Reading,
    Drawing,  // it runs from the right and is stored from its left end
};

// Arabic always shows its order, Hebrew only by some letters. Without them it is in the order that is usual where it
// comes from: that of a map, unless the caller knows better.
ETextOrder FindTextOrder(z48PWTextRef text, ETextOrder usual = ETextOrder::Drawing);
// What DrawRotatedText is to be told. Such a text can only be drawn as a whole.
bool IsDrawnShaped(z48PWTextRef text);
// The same for a word or a line of a name, which alone may not tell in which order it is.
bool IsDrawnShaped(z48PWTextRef part, z48PWTextRef name);
bool IsDrawnShaped(z48PWTextRef part, ETextOrder order);

// Answers how many words stand between the blanks. Two, of which one has fewer than three letters, count as one and are
// not to be parted; the list gets them all the same.
int32_t SplitWords(z48PWTextRef text, TTextList* words = nullptr);

// The width as it is drawn in the renderer's font, in pixels; and that of each character.
int32_t MeasureName(const CRenderer& renderer, z48PWTextRef text, z48std::vector<int32_t>* advances = nullptr);

// Puts the word or line that is read first at the front.
void OrderAsRead(TTextList& words, ETextOrder usual = ETextOrder::Drawing);

enum class ELineBreak : uint8_t {
    Balanced,        // two lines of nearly the same width
    BeforeLastWord,  // the second line is one word
};

// The words of a name of that width, as SplitWords has left them, become two lines, the upper one first. Two words are
// a line each.
void BalanceTwoLines(const CRenderer& renderer, int32_t width, TTextList& words,
                     ELineBreak lineBreak = ELineBreak::Balanced, ETextOrder usual = ETextOrder::Drawing);
