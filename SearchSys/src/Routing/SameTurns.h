// How many side roads could be taken for the next manoeuvre: "take the second on the right".
#pragma once

#include <algorithm>
#include <span>

#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"

// The links are those before a manoeuvre of that kind, the nearest first.
inline void CountSameTurns(std::span<TLinkPathData> links, EManoeuvre kind) {
    const bool isExit = IsExit(kind);
    const ETurnSide side = IsTurningAround(kind) ? ETurnSide::Neither : ClassifyTurnSide(kind);
    constexpr int32_t kMost = 15;
    constexpr uint8_t kLikely = 0x01;
    int32_t all = 0, likely = 0;
    for (TLinkPathData& link : links) {
        link.sameTurns = static_cast<uint8_t>(std::min(all, kMost));
        link.likelySameTurns = static_cast<uint8_t>(std::min(likely, kMost));
        const uint8_t mark = side == ETurnSide::Right ? link.rightTurns : side == ETurnSide::Left ? link.leftTurns : 0;
        if (mark == 0 || (isExit && !(link.flags & TLinkPathData::Exit))) continue;
        ++all;
        if (!isExit && mark & kLikely) ++likely;
    }
}
