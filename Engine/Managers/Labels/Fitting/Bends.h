// How does a word get round a corner of its line?
//
// The letter at the corner is turned on its own. On the inside of the bend it stays joined to the letter before it, so
// that letters neither overlap there nor gape on the outside more than they must. How far inside they are joined
// depends on whether both reach that far: tall letters at the top, descenders at the bottom.
#pragma once

#include <string_view>

#include "Engine/Managers/Labels/Geometry/LabelPath.h"

// The band that a text takes. Its line runs half the ascent above the base line.
struct TTextBand {
    double ascent = 0;
    double descent = 0;

    double GetHalfAscent() const { return ascent / 2; }
    // From the line to the top of small letters, and to the bottom of descenders.
    double GetSmallTop() const { return (ascent - descent) / 2; }
    double GetBottom() const { return ascent / 2 + descent; }
};

// The length that the inner edge of the band loses on either side of the corner between two steps.
double BendAllowance(const TSegmentDir& before, const TSegmentDir& behind, const TTextBand& band);

// Whether that letter and the one before it (or after it) come close at their tops, or at their bottoms.
bool HasAscenderClash(std::u16string_view text, size_t index);
bool HasAscenderClashAfter(std::u16string_view text, size_t index);
bool HasDescenderClash(std::u16string_view text, size_t index);

struct TCharAtBend {
    std::u16string_view text;
    size_t index = 0;
    double advance = 0;
    TSegment before;  // the letters in front of it; of no length when it is the first
};

struct TBendFit {
    enum class EResult : uint8_t { Fits, Refused, NextTooShort };

    EResult result = EResult::Refused;
    TSegment letter = {};
    double offset = 0;  // on the next segment, where the text goes on
};

// `next` begins at the corner; letters may take `usable` of its length.
TBendFit FitCharAcrossBend(const TCharAtBend& letter, const TSegment& next, double usable, const TTextBand& band);
