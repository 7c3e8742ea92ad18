// One junction of a route, measured: how far the route turns there, and what the roads beside it are like.
//
// The near angle is the one at the junction itself, the far one that of the road as it was before, and the angle that
// decides also looks along the road that is taken. Within a complex junction all of them count from where that was
// entered, which is why a junction and its approach are two things.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "SearchSys/src/Routing/PathSegment.h"
#include "SearchSys/src/Routing/Turns/Road.h"

// What holds for all junctions of a route.
struct TTurnRules {
    // Makers of maps draw junctions in different ways. These are the ones that have rules of their own.
    enum ESupplier : int32_t { kSupplier2 = 2, kSupplier3 = 3, kSupplier13 = 13 };

    int32_t supplier = 0;
    bool isWalking = false;
    bool onlyMotorwaysHaveExits = false;  // unless a signpost tells its number
};

struct TJunction {
    const TRoad& in;
    const TRoad& out;
    const TRoad* next = nullptr;  // after out, on the same leg
    std::span<const TBranch> branches{};
    uint8_t turnFlags = 0;   // of TConLinkInfo, for out
    bool turnsBack = false;  // out is in once more
    bool nextHasBranches = false;
    // How far the route has turned along in. For a short link that includes the turn into it.
    double bend = 0;
    int64_t metresSinceManoeuvre = 0;
};

// The end of the road by which a manoeuvre is reached.
struct TApproach {
    TBearings bearings;
    vec2i position;
};

// From the approach into the link after out.
struct TNextTurn {
    double angle = 0;
    double nearAngle = 0;
};

// What a junction has to do with those around it, where several make one turn. See ComplexJunction.h.
struct TOpenDecision {
    // How far the turn has been told when the junction is reached.
    enum class EProgress : uint8_t {
        Outside,  // it begins here, if at all
        Told,     // as far as it was to be seen
        Silent,   // nothing was to be seen of it yet
        PutOff,   // something was, and the junction before has left it to this one
    };

    EProgress progress = EProgress::Outside;
    bool goesOn = false;           // the next junction belongs to it, too
    bool isUnmarked = false;       // which the map does not tell
    bool stepsAside = false;       // the route only crosses a divided road, and goes on behind it as it came
    bool followsDecision = false;  // the junction before has decided a deferred one
    int32_t metresInside = 0;      // since it was entered, while it is deferred
    std::optional<TNextTurn> nextTurn;
    EManoeuvre predictedBear = EManoeuvre::None;  // at the entry

    bool IsInside() const { return progress != EProgress::Outside; }
    bool IsDeferred() const { return progress >= EProgress::Silent; }
    bool HasPutOff() const { return progress == EProgress::PutOff; }
};

// The branch that is nearest to the route on one side. Where there is none, it is one that is as far away and as
// unimportant as can be, so that most rules need not ask.
struct TSideRoad {
    static constexpr double kNoAngle = INT32_MAX;

    double nearAngle = kNoAngle;
    double turnAngle = kNoAngle;
    double departure = kNoAngle;    // from the road that the route takes
    double secondAngle = kNoAngle;  // the width of the next branch on this side
    int32_t score = INT32_MAX;      // below 0: more important than the road that the route takes
    int32_t rawScore = INT32_MAX;
    TRoadTraits traits;
    uint8_t roadClass = UINT8_MAX;
    uint8_t flags = 0;
    bool isEnterable = false;

    bool Exists() const { return nearAngle != kNoAngle; }
    double GetNear() const { return std::abs(nearAngle); }
    double GetTurn() const { return std::abs(turnAngle); }
    double GetWidth() const { return std::max(GetNear(), GetTurn()); }
};

// The kinds of one side.
struct TSideKinds {
    double sign;
    EManoeuvre keep, bear, turn, sharp, turnAround, exit;

    bool IsTurn(EManoeuvre kind) const { return kind == turn || kind == sharp; }
};
inline constexpr TSideKinds kLeftKinds{-1,
                                       EManoeuvre::KeepLeft,
                                       EManoeuvre::BearLeft,
                                       EManoeuvre::TurnLeft,
                                       EManoeuvre::SharpLeft,
                                       EManoeuvre::TurnAroundLeft,
                                       EManoeuvre::ExitLeft};
inline constexpr TSideKinds kRightKinds{1,
                                        EManoeuvre::KeepRight,
                                        EManoeuvre::BearRight,
                                        EManoeuvre::TurnRight,
                                        EManoeuvre::SharpRight,
                                        EManoeuvre::TurnAroundRight,
                                        EManoeuvre::ExitRight};
inline constexpr TSideKinds kBothSides[] = {kLeftKinds, kRightKinds};

struct TTurn {
    EManoeuvre kind = EManoeuvre::None;
    double nearAngle = 0;
    double farAngle = 0;
    double angle = 0;
    bool tookRampAngle = false;

    TSideRoad left;
    TSideRoad right;
    int32_t comparableCount = 0;                 // branches that could be taken for the route's road
    double smallestAngle = TSideRoad::kNoAngle;  // of all branches
    bool isCrossRoad = false;
    bool isCrossRoadTurn = false;  // and the crossing road may be entered
    bool isTurnOff = false;        // one of two like roads is left

    // Of the rules that follow the measuring.
    bool isRefined = false;          // into a bear or a sharp turn
    std::optional<EManoeuvre> fork;  // what the rules for forks have found, if they had a say
    bool ledOntoLesserRoad = false;

    const TSideRoad& On(const TSideKinds& side) const { return side.sign < 0 ? left : right; }
    const TSideRoad& Opposite(const TSideKinds& side) const { return side.sign < 0 ? right : left; }
    bool HasSideRoad() const { return left.Exists() || right.Exists(); }
    bool HasEnterableSideRoad() const { return left.isEnterable || right.isEnterable; }
    // The room between the route and the nearest branch.
    double GetGap(const TSideKinds& side) const;
};

bool MayEnter(uint8_t connectionFlags);

// With the kind that the angle alone gives.
TTurn MeasureTurn(const TJunction& junction, const TApproach& approach, const TOpenDecision& decision,
                  const TTurnRules& rules);
std::optional<TNextTurn> MeasureNextTurn(const TJunction& junction, const TApproach& approach);

// How a side road that is passed counts on the way to the next manoeuvre: TLinkPathData::rightTurns and ::leftTurns.
enum ESideMark : uint8_t {
    kLikelySideRoad = 0x01,  // easily taken for the manoeuvre
    kSideRoad = 0x02,
    kSideRoadInJunction = 0x04,
};
// The angle by which it counts; none when it does not.
std::optional<double> GetMarkAngle(const TSideRoad& road, const TJunction& junction, const TTurnRules& rules);
