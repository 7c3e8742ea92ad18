/*
 * Finds the point of a road line at which a turn arrow ends, by trying percentages of the line's
 * length until one suits. Each try turns a percentage into a segment and an offset on it, moves
 * the offset away from a bend that is too near, and is given up if less than kFromBend remains
 * behind it.
 */
#include "Engine/MapRes/Route/ArrowCut.h"

#include <algorithm>

namespace {

constexpr double kFromBend = 10;  // as close to a point of the road as the arrow may end

enum class EFit {
    Strict,
    Relaxed,
    Any,  // the last resort
};

struct TPlace {
    size_t segment = 0;
    double offset = 0;  // on that segment
    double length = 0;  // of it
};

// The offset stays below the segment's length, so segments without length are passed over. On
// segments of 40 and 60, 50 percent is 10 on the second.
std::optional<TPlace> FindPlace(std::span<const vec2i> line, double percent) {
    const auto measure = [&](size_t i) { return vec2d(line[i + 1] - line[i]).GetLength(); };
    double total = 0;
    for (size_t i = 0; i + 1 < line.size(); ++i) total += measure(i);
    double left = total * percent / 100;
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        const double length = measure(i);
        if (left < length) return TPlace{i, left, length};
        left -= length;
    }
    return std::nullopt;
}

bool GoesStraightOn(std::span<const vec2i> line, const TPlace& place) {
    constexpr double kShortBoth = 14, kStraight = 0.1;
    if (place.segment + 2 >= line.size()) return false;
    const vec2d way(line[place.segment + 1] - line[place.segment]);
    const vec2d next(line[place.segment + 2] - line[place.segment + 1]);
    const double length = next.GetLength();
    // Compares directions of length 1, where a difference of 0.1 is a turn of about 6 degrees.
    return length + place.length > kShortBoth && length > 0 &&
           (way * (1 / place.length) - next * (1 / length)).GetLength() <= kStraight;
}

// Away from the bend behind it. What stays below kFromBend is no place for an end.
double LeaveLastBend(std::span<const vec2i> line, const TPlace& place, EFit fit) {
    constexpr double kLongEnough = 14;
    if (fit == EFit::Relaxed && place.length > 49) return 30;
    if (fit == EFit::Relaxed && place.length > 29) return 20;
    if (fit == EFit::Relaxed && place.length > 19) return 15;
    const bool hasRoom = place.length > kLongEnough || fit == EFit::Any || GoesStraightOn(line, place);
    // A short segment before a real bend keeps its offset below kFromBend, which makes TryPercent
    // refuse it.
    return hasRoom ? kFromBend : place.offset;
}

// Away from the next bend.
double LeaveNextBend(const TPlace& place) {
    // On a segment of 40, an offset of 37 goes back to 25. No case here ends below kFromBend.
    if (place.offset <= place.length - 5 || place.length < 15) return place.offset;
    if (place.length >= 35) return place.length - 15;
    if (place.length >= 25) return place.length - 10;
    return place.length - (place.length >= 20 ? 7.5 : 5);
}

std::optional<TArrowCut> TryPercent(std::span<const vec2i> line, double percent, EFit fit) {
    std::optional<TPlace> place = FindPlace(line, percent);
    if (!place) return std::nullopt;
    place->offset = place->offset < kFromBend ? LeaveLastBend(line, *place, fit) : LeaveNextBend(*place);
    if (place->offset < kFromBend) return std::nullopt;
    const vec2i &from = line[place->segment], &to = line[place->segment + 1];
    // As a last resort the offset can exceed a very short segment; the arrow then ends at the
    // segment's end.
    return TArrowCut{from + vec2i(vec2d(to - from) * std::min(place->offset / place->length, 1.0)), place->segment};
}

}  // namespace

std::optional<TArrowCut> getPointFromPercent(std::span<const vec2i> line, double percent, bool isRelaxed) {
    constexpr double kHighest = 95, kLowest = 5, kReach = 10;
    const EFit fit = isRelaxed ? EFit::Relaxed : EFit::Strict;
    // Strict tries from 40 go up from 41 to 50, then down from 39 to 6.
    const double farthest = isRelaxed ? kHighest : std::min(kHighest, percent + kReach);
    std::optional<TArrowCut> cut = TryPercent(line, percent, fit);
    for (double at = percent + 1; !cut && at <= farthest && at < kHighest; ++at) cut = TryPercent(line, at, fit);
    for (double at = percent - 1; !cut && at > kLowest; --at) cut = TryPercent(line, at, fit);
    return cut ? cut : TryPercent(line, percent, EFit::Any);
}
