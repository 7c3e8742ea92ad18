#include "Engine/Managers/Labels/Fitting/Bends.h"

#include <algorithm>
#include <optional>

namespace {

// As distances between directions: 60 degrees from the letter before; and from that letter's upright, a few degrees
// more or less than a right angle.
constexpr double kMostLetterTurn = 1;
constexpr double kMostDownwardLean = 1.45;
constexpr double kMostUpwardLean = 1.35;
// In ascents, at the height of the line. A word whose letters part by as much as a blank reads as two.
constexpr double kWidestGapInWord = 0.3;

// Octagonal directions are a little longer or shorter than 1.
TSegmentDir Normalized(const TSegmentDir& dir) {
    return TSegmentDir::Exact({}, dir.unit);
}

// Counter-clockwise on the screen: the top of the text is the inside of the bend.
bool TurnsUpward(const TSegmentDir& before, const TSegmentDir& behind) {
    return before.unit.Cross(behind.unit) < 0;
}

bool IsTall(char16_t letter, std::u16string_view tallSmallLetters) {
    return (letter >= u'A' && letter <= u'Z') || tallSmallLetters.find(letter) != tallSmallLetters.npos;
}

// Heights above the line; those below it are negative.
struct TLetterReach {
    double joint;  // where it touches the letter before it
    double top;    // at its end
    double bottom;
};

TLetterReach GetReach(const TCharAtBend& letter, bool turnsUpward, const TTextBand& band) {
    if (turnsUpward) {
        return {HasAscenderClash(letter.text, letter.index) ? band.GetHalfAscent() : band.GetSmallTop(),
                HasAscenderClashAfter(letter.text, letter.index) ? band.GetHalfAscent() : band.GetSmallTop(),
                -band.GetHalfAscent()};
    }
    const double bottom = HasDescenderClash(letter.text, letter.index) ? band.GetBottom() : band.GetHalfAscent();
    return {-bottom, band.GetSmallTop(), -bottom};
}

// Where a circle meets a line, farther along it.
std::optional<vec2d> MeetLine(const vec2d& centre, double radius, const vec2d& onLine, const vec2d& along) {
    const vec2d foot = onLine + along * (centre - onLine).Dot(along);
    const double distance = centre.GetDistance(foot);
    if (distance > radius) return {};
    return foot + along * std::sqrt(radius * radius - distance * distance);
}

// Whether that letter and the one before it belong to one word.
bool IsInsideWord(std::u16string_view text, size_t index) {
    return index > 0 && index < text.size() && text[index - 1] != u' ' && text[index] != u' ';
}

bool LeansAgainstTurn(const TCharAtBend& letter, const TSegmentDir& turned, const TSegmentDir& before, bool upward) {
    if (!IsInsideWord(letter.text, letter.index)) return false;
    const double fromUpright = turned.unit.GetDistance(before.GetUp());
    return upward ? fromUpright > kMostDownwardLean : fromUpright < kMostUpwardLean;
}

// Whether the word falls apart in front of that letter.
bool TearsWord(std::u16string_view text, size_t index, double gap, const TTextBand& band) {
    return IsInsideWord(text, index) && gap > kWidestGapInWord * band.ascent;
}

}  // namespace

double BendAllowance(const TSegmentDir& before, const TSegmentDir& behind, const TTextBand& band) {
    constexpr double kStraight = 0.99999, kStraightCotangent = 250;
    const double cosine = (Normalized(before).unit + Normalized(behind).unit).GetLength() / 2;  // of half the turn
    if (before == behind || cosine == 0) return band.GetHalfAscent() / 2;
    const double cotangent = cosine > kStraight ? kStraightCotangent : cosine / std::sqrt(1 - cosine * cosine);
    return (TurnsUpward(before, behind) ? band.GetHalfAscent() : band.GetBottom()) / cotangent;
}

bool HasAscenderClash(std::u16string_view text, size_t index) {
    return index > 0 && IsTall(text[index], u"bfhkltji") && IsTall(text[index - 1], u"dfltjir");
}

bool HasAscenderClashAfter(std::u16string_view text, size_t index) {
    return index + 1 < text.size() && IsTall(text[index], u"dfltjir") && IsTall(text[index + 1], u"bfhkltjir");
}

bool HasDescenderClash(std::u16string_view text, size_t index) {
    constexpr std::u16string_view kHangLeft = u"gjp", kHangRight = u"gjq";
    return index > 0 && kHangLeft.find(text[index]) != text.npos && kHangRight.find(text[index - 1]) != text.npos;
}

TBendFit FitCharAcrossBend(const TCharAtBend& letter, const TSegment& next, double usable, const TTextBand& band) {
    const TSegmentDir before = Normalized(letter.before.dir), behind = Normalized(next.dir);
    const bool upward = TurnsUpward(before, behind);
    const TLetterReach reach = GetReach(letter, upward, band);

    const vec2d joint = letter.before.GetEnd() + before.GetUp() * reach.joint;
    const std::optional<vec2d> endJoint =
        MeetLine(joint, letter.advance, next.start + behind.GetUp() * reach.joint, behind.unit);
    if (!endJoint) return {};
    const TSegmentDir turned = TSegmentDir::Exact(joint, *endJoint);
    if (turned.length == 0 || turned.unit.GetDistance(before.unit) > kMostLetterTurn) return {};
    if (LeansAgainstTurn(letter, turned, before, upward)) return {};

    const TSegment line = {joint - turned.GetUp() * reach.joint, turned};
    const auto getOffset = [&](double height) {
        return (line.GetEnd() + turned.GetUp() * height - next.start).Dot(behind.unit) / behind.length;
    };
    constexpr double kHalfPixel = 0.5, kNearlyWhole = 1.0 / 256;
    const double farther = std::max(getOffset(reach.top), getOffset(reach.bottom));
    if (farther < -kHalfPixel) return {};
    const double offset = std::max(farther, 0.0);
    if (offset > usable) return {TBendFit::EResult::NextTooShort};

    const double goesOn = std::floor(offset + kNearlyWhole);
    if (TearsWord(letter.text, letter.index, letter.before.GetEnd().GetDistance(line.start), band) ||
        TearsWord(letter.text, letter.index + 1, line.GetEnd().GetDistance(next.start + next.dir.unit * goesOn),
                  band)) {
        return {};
    }
    return {TBendFit::EResult::Fits, line, goesOn};
}
