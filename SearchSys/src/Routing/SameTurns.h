// How many side roads could be taken for the next manoeuvre: "take the second on the right".
#pragma once

#include <algorithm>
#include <span>

#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"

// The links are those before a manoeuvre of that kind, the nearest first.
inline void CountSameTurns(std::span<TLinkPathData> links, EManoeuvre kind) {
    using enum EManoeuvre;
    const auto isAmong = [&](auto... kinds) { return ((kind == kinds) || ...); };
    const bool isExit = isAmong(ExitRight, ExitLeft);
    const bool right = isAmong(TurnRight, BearRight, SharpRight, LeaveRoundabout, RightThenLeft, KeepRight, ExitRight);
    const bool left =
        isAmong(TurnLeft, BearLeft, SharpLeft, LeaveRoundaboutLeftHand, LeftThenRight, KeepLeft, ExitLeft);
    constexpr int32_t kMost = 15;
    constexpr uint8_t kLikely = 0x01;
    int32_t all = 0, likely = 0;
    for (TLinkPathData& link : links) {
        link.sameTurns = static_cast<uint8_t>(std::min(all, kMost));
        link.likelySameTurns = static_cast<uint8_t>(std::min(likely, kMost));
        const uint8_t mark = right ? link.rightTurns : left ? link.leftTurns : 0;
        if (mark == 0 || (isExit && !(link.flags & TLinkPathData::Exit))) continue;
        ++all;
        if (!isExit && mark & kLikely) ++likely;
    }
}
