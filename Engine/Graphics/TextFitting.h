// How does a text get into a width? It is cut, shortened or wrapped, as the renderer's font measures it.
#pragma once

#include <array>

#include "Platform/Text/DString.h"

class CRenderer;

// The end of a text that stays when not all of it fits.
enum class EKeptEnd : uint8_t { Start, End };

struct TFittedText {
    int32_t count = 0;  // characters
    int32_t width = 0;
};

// In both, a negative limit is the width of the screen.

// How much of the text fits, without half a word unless there is no whole one.
TFittedText FitTextToWidth(CRenderer& renderer, z48PWTextRef text, int32_t limit, EKeptEnd kept = EKeptEnd::Start);
// Puts "..." in place of what does not fit; one character always stays. Only a text with right-to-left letters can keep
// its end. Answers the width.
int32_t TruncateWithEllipsis(const CRenderer& renderer, z48PWString& text, int32_t limit,
                             EKeptEnd kept = EKeptEnd::Start);

struct TWrappedText {
    std::array<z48PWString, 3> lines;
    int32_t lineCount = 1;
    int32_t width = 0;  // of the widest line
    int32_t height = 0;
};

// Breaks a text that takes half the width of its box, or more, into lines of nearly the same width.
void WrapText(const CRenderer& renderer, z48PWTextRef text, int32_t lineHeight, int32_t boxWidth,
              TWrappedText& wrapped);
