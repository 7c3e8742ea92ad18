// A name in two or three lines that follow its road one above the other, where the road is too short for one.
#pragma once

#include "Engine/Managers/Labels/Fitting/RunLayout.h"
#include "Engine/Managers/Labels/Words/Words.h"

enum class ESecondLine : uint8_t { None, Above, Below };

// The corners around a line of text, the upper ones from left to right before the lower ones. They leave room for a
// second line, which is not wider.
std::array<vec2d, 4> GetLineBox(const TSegment& line, const TTextBand& band,
                                ESecondLine secondLine = ESecondLine::None);

class CStackedName {
public:
    explicit CStackedName(CRunLayout& layout) : m_layout(layout) {}

    // Without a line break each word is a line, of which there may be three.
    bool PlaceStacked(TLabelPath& run, z48PWTextRef text, std::optional<ELineBreak> lineBreak);
    // The same in a row of the screen, which grows to both sides when it is too short. It leaves the lines to the
    // caller, in the layout's list, where the one in the row comes first, and answers their boxes in that order. These
    // are good until the next call. None when there is no room.
    std::span<const recti> LayoutInRow(const vec2i& start, int32_t width, z48PWTextRef text,
                                       std::optional<ELineBreak> lineBreak);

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
    TLabelPath m_row;
    std::array<recti, 3> m_boxes;
};
