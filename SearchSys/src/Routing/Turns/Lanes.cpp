/*
 * Turns the lane signs of a link into the words that tell the driver which lane to take.
 * ReadLaneArrangement unpacks the sign text, EvaluateLanes marks the lanes that serve the
 * manoeuvre and prepare the next one, ChooseLane picks one of them and decides from which edge to
 * count, and GetLaneText finds the string. From the unpacked form on, index 0 is the leftmost lane
 * in both kinds of traffic.
 */
#include "SearchSys/src/Routing/Turns/Lanes.h"

#include <algorithm>
#include <span>

#include "Engine/StringRes/UIString.h"
#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

// Sides are told as in right-hand traffic.
uint16_t MirrorOpening(uint16_t lane) {
    if (lane & TLaneInfo::kOpensLeft) return (lane & ~TLaneInfo::kOpensLeft) | TLaneInfo::kOpensRight;
    if (lane & TLaneInfo::kOpensRight) return (lane & ~TLaneInfo::kOpensRight) | TLaneInfo::kOpensLeft;
    return lane;
}

// The side on which a manoeuvre is best begun, after the one that the lanes are for.
ETurnSide GetSideToPrepare(EManoeuvre following) {
    // A double manoeuvre is prepared by its second half: left then right asks for the rightmost of
    // the suitable lanes.
    if (following == EManoeuvre::LeftThenRight) return ETurnSide::Right;
    if (following == EManoeuvre::RightThenLeft) return ETurnSide::Left;
    return ClassifyTurnSide(following);
}

}  // namespace

bool IsLaneArrangement(z48PWTextRef signText) {
    return signText.View().starts_with(u'\x07');
}

// The first character is skipped unchecked, so IsLaneArrangement has to be asked before. The
// second holds the flags and the count: 0xA3 means against the link, the first flag and 3 lanes,
// and needs 12 hex digits after it. A sign for the other direction or one that is too short gives
// no value.
std::optional<TLaneInfo> ReadLaneArrangement(z48PWTextRef signText, bool againstLink, bool leftHandTraffic) {
    enum EHeader : uint8_t { Count = 0x0F, SecondFlag = 0x10, FirstFlag = 0x20, AgainstLink = 0x80 };
    constexpr size_t kHeaderLength = 2, kLaneDigits = 4, kDistanceDigits = 2;
    constexpr uint32_t kDistanceUnit = 10;  // metres

    std::u16string_view text = signText.View();
    if (text.size() < kHeaderLength) return std::nullopt;
    const auto header = static_cast<uint8_t>(text[1]);
    text.remove_prefix(kHeaderLength);
    const size_t count = header & Count;
    // The length is checked here for all lanes at once, which lets the loop cut off four digits
    // each time without a check.
    if (((header & AgainstLink) != 0) != againstLink || text.size() < count * kLaneDigits) return std::nullopt;

    TLaneInfo info;
    info.count = static_cast<int32_t>(count);
    info.firstFlag = header & FirstFlag;
    info.secondFlag = header & SecondFlag;
    info.leftHandTraffic = leftHandTraffic;
    for (size_t i = 0; i < count; ++i, text.remove_prefix(kLaneDigits)) {
        const auto lane = static_cast<uint16_t>(CHelperFunctions::HexToUInt(text.substr(0, kLaneDigits)));
        if (leftHandTraffic) {
            // In left-hand traffic the text runs from the right, so the lanes are stored in
            // reverse: the first of three goes to index 2.
            info.lanes[count - 1 - i] = MirrorOpening(lane);
        } else {
            info.lanes[i] = lane;
        }
    }
    // The distance is optional and is read only if exactly two digits remain: "0F" gives 150
    // metres.
    if (text.size() == kDistanceDigits) {
        info.distance = static_cast<int32_t>(CHelperFunctions::HexToUInt(text) * kDistanceUnit);
    }
    return info;
}

// Up to 999 metres the next manoeuvre narrows the choice to a single lane, the outermost suitable
// one on its side. Further away, or if it has no side, all suitable lanes are chosen. With three
// of them and a left turn next, that is the first lane at 400 metres and all three at 1500.
TEvaluatedLanes EvaluateLanes(const TLaneInfo& lanes, EManoeuvre following, uint32_t metresToFollowing) {
    constexpr uint32_t kFarthestToPrepare = 999;
    const bool isNear = metresToFollowing <= kFarthestToPrepare;

    TEvaluatedLanes result{lanes};
    result.count = static_cast<int32_t>(lanes.Get().size());
    uint16_t *leftmost = nullptr, *rightmost = nullptr;
    for (size_t i = 0; const uint16_t lane : lanes.Get()) {
        uint16_t& advice = result.advice[i++];
        result.openingLeft += (lane & TLaneInfo::kOpensLeft) != 0;
        result.openingRight += (lane & TLaneInfo::kOpensRight) != 0;
        if (!(lane & TLaneInfo::kUsable) || !(lane & TLaneInfo::kArrows)) continue;
        advice = lane & (isNear ? TLaneInfo::kArrows | TLaneInfo::kUsable : TLaneInfo::kArrows);
        if (!leftmost) leftmost = &advice;
        rightmost = &advice;
    }

    const ETurnSide side = isNear ? GetSideToPrepare(following) : ETurnSide::Neither;
    // Null if no lane is suitable, but then no advice is set either and nothing gets marked.
    const uint16_t* const best = side == ETurnSide::Left ? leftmost : rightmost;
    for (uint16_t& advice : result.advice) {
        if (advice && (side == ETurnSide::Neither || &advice == best)) advice |= TEvaluatedLanes::kChosen;
    }
    return result;
}

TEvaluatedLanes EvaluateLanes(const CPathSegmentArray& segments, size_t index) {
    const TPathSegment& segment = segments[index];
    // The last segment has nothing to prepare for. The huge distance puts it beyond the limit, so
    // all its suitable lanes are chosen.
    if (index + 1 == segments.size()) return EvaluateLanes(segment.lanes, EManoeuvre::None, INT32_MAX);
    return EvaluateLanes(segment.lanes, segments[index + 1].kind, segment.distance);
}

std::optional<TLaneChoice> ChooseLane(const TEvaluatedLanes& lanes, EManoeuvre kind) {
    const auto count = static_cast<int32_t>(lanes.Get().size());
    int32_t chosen = 0, toTheLeft = 0;
    for (int32_t i = 0; i < count; ++i) {
        if (!(lanes.advice[static_cast<size_t>(i)] & TEvaluatedLanes::kChosen)) continue;
        // Of several, the one nearest to the kerb.
        if (++chosen == 1 || !lanes.leftHandTraffic) toTheLeft = i;
    }
    if (chosen == 0) return std::nullopt;

    using ECounted = TLaneChoice::ECounted;
    constexpr int32_t kMostCounted = 3;
    const int32_t toTheRight = count - 1 - toTheLeft;
    // Only from nine lanes on: the fifth of nine has four on either side, whereas the fourth of
    // seven can still be counted from an edge.
    if (toTheLeft > kMostCounted && toTheLeft == toTheRight)
        return TLaneChoice{ECounted::Middle, toTheLeft, chosen > 1};

    // From the nearer edge. A lane in the middle is counted from the side of the manoeuvre, or from the kerb.
    const ETurnSide side = ClassifyTurnSide(kind);
    const bool prefersLeft = side == ETurnSide::Neither ? lanes.leftHandTraffic : side == ETurnSide::Left;
    // The second lane of four has one to its left and two to its right. That is near enough to the
    // middle to count from the right for a right turn; for a left turn it is counted from the
    // left.
    const bool fromRight = toTheRight < toTheLeft || (!prefersLeft && toTheRight - toTheLeft <= 1);
    return TLaneChoice{fromRight ? ECounted::FromRight : ECounted::FromLeft, fromRight ? toTheRight : toTheLeft,
                       chosen > 1};
}

z48PWString GetLaneText(const TEvaluatedLanes& lanes, EManoeuvre kind, const IUIString& strings) {
    struct TTexts {
        int32_t first;  // of the four that count
        int32_t oneFurther;
        int32_t severalFurther;
    };
    constexpr TTexts kFromLeft{298, 292, 295}, kFromRight{302, 293, 296};
    constexpr int32_t kMiddleLane = 297, kCounted = 4;

    const std::optional<TLaneChoice> choice = ChooseLane(lanes, kind);
    if (!choice) return {};
    if (choice->counted == TLaneChoice::ECounted::Middle) return strings.GetText(kMiddleLane);
    const TTexts& texts = choice->counted == TLaneChoice::ECounted::FromLeft ? kFromLeft : kFromRight;
    // The ids have to stay consecutive: 0 to 3 lanes beside give 298 to 301 from the left and 302
    // to 305 from the right.
    if (choice->lanesBeside < kCounted) return strings.GetText(texts.first + choice->lanesBeside);
    return strings.GetText(choice->isOneOfSeveral ? texts.severalFurther : texts.oneFurther);
}
