/*
 * Turns the bit masks of the evaluated lanes into the lists that the API hands out. Build picks
 * the left, normal or right list by the opening bits of a lane, and MakeLane lists its directions
 * from left to right. A direction is listed if arrows or advice have it, but only advice gives it
 * a suggestion.
 */
#include "Engine/Navigation/Instruction/LaneInfo.h"

#include <new>

namespace {

CLaneItem MakeLane(uint16_t arrows, uint16_t advice, bool leftHandTraffic) {
    using ESuggestion = z48Api::Lane::TDirection::ESuggestion;
    constexpr int32_t kUTurnLeft = 6, kUTurnRight = 12;
    constexpr int32_t kShapesFromLeft[] = {kUTurnLeft, 5, 4, 3, 2, 1, 0, 7, 8, 9, 10, 11, kUTurnRight};

    const ESuggestion suggestion = advice & TEvaluatedLanes::kChosen ? ESuggestion::StronglyRecommended
                                   : advice & TLaneInfo::kUsable     ? ESuggestion::Recommended
                                                                     : ESuggestion::None;
    CLaneItem lane;
    for (const int32_t shape : kShapesFromLeft) {
        // The map has one U-turn, which crosses the oncoming traffic.
        if (shape == (leftHandTraffic ? kUTurnLeft : kUTurnRight)) continue;
        // Both U-turn shapes share bit 6: in left-hand traffic shape 12 is left, and is tested
        // with 1 << 6 = 64.
        const int32_t bit = 1 << (shape == kUTurnRight ? kUTurnLeft : shape);
        if ((arrows | advice) & bit) lane.Append({advice & bit ? suggestion : ESuggestion::None, shape});
    }
    return lane;
}

}  // namespace

void CLaneInfo::Clear() {
    for (CLaneList* list : {&m_left, &m_normal, &m_right}) list->Clear();
}

void CLaneInfo::Build(const TEvaluatedLanes& lanes) {
    Clear();
    for (size_t i = 0; const uint16_t arrows : lanes.Get()) {
        const uint16_t advice = lanes.advice[i++], both = arrows | advice;
        CLaneList& list = both & TLaneInfo::kOpensLeft ? m_left : both & TLaneInfo::kOpensRight ? m_right : m_normal;
        try {
            if (both & TLaneInfo::kArrows) list.Append(MakeLane(arrows, advice, lanes.leftHandTraffic));
        } catch (const std::bad_alloc&) {
        }
    }
}
