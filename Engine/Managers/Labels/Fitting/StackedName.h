// A name in two or three lines that follow its road one above the other, where the road is too short for one.
#pragma once

#include "Engine/Managers/Labels/Fitting/RunLayout.h"
#include "Engine/Managers/Labels/Words/Words.h"

class CStackedName {
public:
    explicit CStackedName(CRunLayout& layout) : m_layout(layout) {}

    // Without a line break each word is a line, of which there may be three.
    bool PlaceStacked(TLabelPath& run, z48PWTextRef text, std::optional<ELineBreak> lineBreak);

private:
    bool BreakIntoLines(z48PWTextRef text, std::optional<ELineBreak> lineBreak);
    size_t FindWidestLine() const;
    bool LayoutLines(TLabelPath& run);
    bool TakeStretch(const TLabelPath& run, int32_t width);
    bool LayoutBeside(size_t line, size_t lineOnRoad);

    CRunLayout& m_layout;
    TTextList m_words;
    std::array<TMeasuredText, 3> m_lines;  // from the top
    size_t m_lineCount = 0;
    TLabelPath m_stretch;  // under the widest line
    TLabelPath m_moved;
};
