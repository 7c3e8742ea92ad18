// Street names that lie straight on one segment of their link: all of them while the flat map turns with the vehicle,
// and those in Chinese and Japanese always.
//
// A name keeps its segment, its place on the ground and, within a few degrees, its angle from frame to frame. The rank
// tells whether it has one line (odd) or two. Engine thread only.
#pragma once

#include "Engine/Graphics/TextList.h"
#include "Engine/Managers/Labels/LabelFrame.h"
#include "Engine/Managers/Labels/Words/StreetNameAlternatives.h"

// Where such a name is to lie, in pixels.
struct TStraightPlace {
    vec2i middle;
    TSegmentDir road;                      // to the right, and as long as the segment
    EPlacement before = EPlacement::None;  // in the last frame

    bool IsNew() const { return before == EPlacement::None; }
    // A line of that length through the middle, or so far above it.
    TSegment GetLine(double length, double above = 0) const;
};

// Whether the name stands near one of the ends of its line. One that is held in its place does not mind.
bool IsRepeatedAtEnds(const CLabelFrame& frame, z48PWTextRef name, const TStraightPlace& place, const TSegment& line);

// The line, made longer by a margin at both ends, and the four edges of the band around it.
std::array<TSegment, 5> BuildTextOutline(const TSegment& line, double margin, double halfHeight);

class CStraightNames {
public:
    explicit CStraightNames(CNameVariants& variants) : m_variants(variants) {}

    EPlacement DrawStreetName(CLabelFrame& frame, CRoadLabel& label);

private:
    EPlacement PlaceStraightName(CLabelFrame& frame, const CRoadLabel& label, const TStraightPlace& place);
    EPlacement DrawStraightName(CLabelFrame& frame, const CRoadLabel& label, const TStraightPlace& place);
    bool BreakIntoTwoLines(const CLabelFrame& frame, int32_t width);
    bool DrawLines(CLabelFrame& frame, const CRoadLabel& label, const TStraightPlace& place,
                   std::span<const z48PWTextRef> texts) const;

    CNameVariants& m_variants;
    z48PWString m_name;  // as it is written
    TTextList m_lines;
};
