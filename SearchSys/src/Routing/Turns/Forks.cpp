/*
 * Settles what the side roads make of a turn whose kind and angles are already known. RefineTurn
 * sharpens a plain left or right, and JudgeFork lets CForkJudge confirm, silence or replace the
 * kind, leaving its verdict in turn.fork. FindExit, PassesExit and IsFastFork change nothing and
 * answer from the same turn; IsFastFork reads turn.fork, so the fork has to be judged before it.
 * Angles are negative to the left and positive to the right, and a higher score or road class
 * means a lesser road.
 */
#include "SearchSys/src/Routing/Turns/Forks.h"

namespace {

using std::abs;

// Gives the bear, the sharp or the plain kind of one side. "Beyond" is the neighbour on the side
// to which the route turns, "before" the one on its other side. The order of the tests matters: a
// road beyond that could be mistaken for the turn makes a bear before a sharp turn is considered.
EManoeuvre RefineToSide(const TTurn& turn, const TSideKinds& side, const TJunction& junction,
                        const TOpenDecision& decision) {
    const TSideRoad &beyond = turn.On(side), &before = turn.Opposite(side);
    const double angle = abs(turn.angle), beyondAngle = std::min(beyond.GetTurn(), beyond.GetNear());
    // With the route at 60 degrees and an enterable road beyond it at 100, departing by 40, "turn"
    // would fit both, so the route bears. Once the route itself turns 90 or more, the road beyond
    // has to depart by less than 45 to have that effect.
    if (beyond.isEnterable && beyond.departure < 90 && beyondAngle < 112.5 && (angle < 90 || beyond.departure < 45)) {
        return side.bear;
    }
    // The mirrored case: the route turns more than 90 degrees and passes a road that also turns
    // clearly, by more than 56.25. The plain turn would be taken for that road, so the route's
    // becomes the sharp one.
    if (before.isEnterable && !before.traits.Has(TRoadTraits::Connector) && !junction.in.traits.IsTurnLane() &&
        before.departure < 56.25 && before.GetTurn() > 56.25 && angle > 90) {
        return side.sharp;
    }
    const bool isPartOfJunction =
        beyond.traits.Has(TRoadTraits::Connector | TRoadTraits::InJunction) && junction.out.traits.IsCarriageway();
    // A slight turn bears even if the road beyond must not be entered, since isEnterable is not
    // asked here. The limits are wider than in the first test because the route's own angle is
    // already small.
    if (angle < 56.25 && !decision.isUnmarked && !isPartOfJunction && beyond.departure < 112.5 && beyondAngle < 157.5) {
        return side.bear;
    }
    return side.turn;
}

// Weighs the route against one rival on each side. The rivals are copies made on construction, and
// GetRival may have emptied them, whereas m_turn keeps the roads as they were found. Judge writes
// kind, fork and ledOntoLesserRoad back into the caller's turn, so an object serves for one
// judgement.
class CForkJudge {
public:
    CForkJudge(TTurn& turn, const TJunction& junction, const TOpenDecision& decision, const TTurnRules& rules)
        : m_turn(turn),
          m_in(junction.in),
          m_out(junction.out),
          m_decision(decision),
          m_rules(rules),
          m_angle(abs(turn.angle)),
          m_near(abs(turn.nearAngle)),
          m_far(abs(turn.farAngle)),
          m_left(GetRival(kLeftKinds)),
          m_right(GetRival(kRightKinds)) {}

    void Judge() {
        // Has to be asked before the fork is reconciled: IsNearFork wants a kind of None, and the
        // next lines may replace it.
        const bool isNearFork = IsNearFork();
        m_turn.fork = FindFork();
        // A fork without a value leaves the kind alone. A fork of None is a verdict too: it
        // overwrites the kind, so that a turn found before is no longer told.
        if (m_turn.fork) m_turn.kind = Reconcile(*m_turn.fork);
        if ((m_turn.fork == EManoeuvre::None || isNearFork) && LeadsOntoLesserRoad()) {
            m_turn.kind = GetKindOntoLesserRoad();
            m_turn.ledOntoLesserRoad = true;
        }
    }

private:
    // A road that must not be entered is no rival, unless it is a more important one and the route turns away from it.
    TSideRoad GetRival(const TSideKinds& side) const {
        const TSideRoad& road = m_turn.On(side);
        if (road.isEnterable || m_turn.isTurnOff) return road;
        // A road that must not be entered is kept if the route's far end points away from its
        // side, there is a road on the other side as well, and its secondAngle is below 45. This
        // overrules isIgnored, and so it stays a rival even with a positive score.
        const bool hidesAnother = m_turn.Opposite(side).Exists() && m_turn.farAngle * side.sign < 0 &&
                                  road.secondAngle < 45 && !m_decision.followsDecision && !m_decision.isUnmarked &&
                                  (m_in.traits.IsCarriageway() || !m_out.traits.IsCarriageway());
        // With a score of 0 and a route that turns 50 degrees, the road stays a rival, but coming
        // from a turn lane it is dropped, as 50 is below 67.5.
        const bool isIgnored = road.score > 0 || m_angle < (m_in.traits.IsTurnLane() ? 67.5 : 45);
        return isIgnored && !hidesAnother ? TSideRoad() : road;
    }

    // The rule is put to a side without a rival as well. What a default TSideRoad answers
    // therefore decides there, and a new rule has to hold for it.
    template <class Rule>
    bool Both(Rule rule) const {
        return rule(m_left) && rule(m_right);
    }

    // One road that is as good as the route's leaves beside it, and the route is the straighter of the two.
    bool IsNearFork() const {
        if (m_turn.kind != EManoeuvre::None || m_decision.IsInside() || m_decision.HasPutOff() || m_turn.isCrossRoad ||
            m_turn.isCrossRoadTurn || m_left.Exists() == m_right.Exists()) {
            return false;
        }
        const TSideRoad& road = m_left.Exists() ? m_left : m_right;
        // If the route leaves at 10 degrees, the rival has to turn by more than 10 and less than
        // 50. Judge then tries the lesser road even where FindFork did not answer None.
        return road.score <= 0 && road.GetTurn() > m_near && road.GetTurn() - m_near < 40 && road.GetWidth() < 45;
    }

    // There are three sorts of answer: no value when the fork has nothing to say, None when the
    // driver needs no word, and otherwise the kind to keep to. Close rivals are tried first; only
    // when neither is close, or both are clearly lesser, does IsMainWay decide.
    std::optional<EManoeuvre> FindFork() const {
        if (m_in.traits.IsRamp() && m_out.traits.IsRamp() && !m_turn.HasEnterableSideRoad() &&
            !m_decision.HasPutOff()) {
            return std::nullopt;
        }
        // By class alone, a main road would be less than the ramp that leaves it for a motorway.
        const bool areBothLesser =
            m_rules.supplier == TTurnRules::kSupplier2 &&
            !m_in.traits.Has(TRoadTraits::Ramp | TRoadTraits::InJunction) &&
            Both([&](const TSideRoad& road) { return road.roadClass > m_out.roadClass && road.score > 0; });
        if (m_angle < 45 && std::min(m_left.GetWidth(), m_right.GetWidth()) < 45 && !areBothLesser) {
            // One rival that is close and tempting is enough to have the fork told, whatever the
            // other is like.
            const bool isObvious =
                Both([&](const TSideRoad& road) { return road.GetWidth() >= 45 || IsNoTemptation(road); });
            return isObvious ? EManoeuvre::None : GetKeepKind();
        }
        if (IsMainWay()) return EManoeuvre::None;
        return std::nullopt;
    }

    // A lesser road that turns away from a route that goes on nearly straight. The less it is, the less it has to turn.
    bool IsNoTemptation(const TSideRoad& road) const {
        if (m_turn.isTurnOff || PartsInTheMiddle(road)) return false;
        // An uncontrolled ramp leaving a road that is no ramp gets a rule of its own, without
        // regard to its score, provided that the route is fairly straight and does not go on as a
        // lesser road.
        const bool passesRamp =
            road.traits.IsRamp() && !road.traits.IsControlled() && !m_in.traits.IsRamp() && !m_out.traits.IsRamp();
        const bool isThroughRoad = m_out.traits.IsControlled() || road.GetNear() > m_near;
        if (passesRamp && isThroughRoad && m_angle < 30 && m_out.roadClass <= m_in.roadClass) return true;
        struct TCase {
            int32_t leastScore;
            double mostAngle;
            double leastExcess;
        };
        // Any one row is enough. Take a route with all its angles at 8: a road of score 1 that
        // turns 20 has an excess of 12 and passes the second row, while one of score 0 would need
        // more than 30. In the last row a road of score 4 may even be straighter than the route,
        // by less than 30 degrees.
        constexpr TCase kCases[] = {{0, 9, 30}, {1, 9, 5}, {1, 22.5, 10}, {2, 22.5, 5}, {3, 30, 0}, {4, 30, -30}};
        const double excess = road.GetTurn() - std::min(m_near, m_far);
        return std::ranges::any_of(kCases, [&](const TCase& rule) {
            return road.score >= rule.leastScore && m_angle < rule.mostAngle && excess > rule.leastExcess;
        });
    }

    // The route goes to one side and the other road as far to the other: neither is straight on, whatever their
    // classes.
    bool PartsInTheMiddle(const TSideRoad& road) const {
        constexpr double kClearly = 10, kAlike = 10;
        // A negative product means opposite sides. With the route at 15 degrees to the right and
        // the other road at 15 to the left, both reach 10, and a width under 25 makes it a
        // parting. IsNoTemptation then refuses before its table is read.
        return road.nearAngle * m_turn.nearAngle < 0 && std::min(m_near, m_angle) >= kClearly &&
               std::min(road.GetNear(), road.GetTurn()) >= kClearly && road.GetWidth() < m_near + kAlike;
    }

    EManoeuvre GetKeepKind() const {
        const double near = m_turn.nearAngle;
        // Between two close rivals neither side would be right, so the answer is Continue. With
        // more than two comparable roads the far end has to be nearly straight as well.
        const bool isMiddle = m_left.GetNear() < 45 && m_right.GetNear() < 45 && m_left.nearAngle < near &&
                              near < m_right.nearAngle && (m_turn.comparableCount <= 2 || m_far < 22.5);
        if (isMiddle) return EManoeuvre::Continue;
        // The left rival is asked first if it is close, otherwise the right one. With the left one
        // at -20 and the route at 5, the route keeps right. On equal angles the side on which the
        // rival is listed settles it: the route keeps right of a left rival and left of a right
        // one.
        const bool keepsRight = m_left.GetWidth() < 45 ? near >= m_left.nearAngle : m_right.nearAngle < near;
        return keepsRight ? EManoeuvre::KeepRight : EManoeuvre::KeepLeft;
    }

    // The more the route turns, the less important and the further away the others must be.
    bool IsMainWay() const {
        if (m_angle >= 67.5 || m_far >= 67.5 || m_in.traits.IsTurnLane()) return false;
        const auto scoreAbove = [&](int32_t score) {
            return Both([&](const TSideRoad& road) { return road.score > score; });
        };
        const auto departBeyond = [&](double angle) {
            return Both([&](const TSideRoad& road) { return road.departure > angle; });
        };
        const auto turnBeyond = [&](double angle) {
            return Both([&](const TSideRoad& road) { return road.GetTurn() > angle; });
        };
        const auto areApart = [](const TSideRoad& road) {
            return road.departure > 45 || road.traits.Has(TRoadTraits::Connector);
        };
        // The rules below trade these against each other: a straight route gets by with weaker
        // conditions on the others, and a bending one has to stay within narrower angles and not
        // be a cross road turn.
        const bool isStraight = m_angle < 30, mayBend = !m_turn.isCrossRoadTurn;
        const double widest = std::max(m_angle, m_far);

        const bool isOnlyWay = !m_left.isEnterable && !m_right.isEnterable && !m_turn.isCrossRoad;
        if (isOnlyWay && (m_angle < 45 || turnBeyond(m_near + 45))) return true;
        if ((isStraight || (mayBend && m_angle > 45 && m_far < 45)) && scoreAbove(-1) && Both(areApart) &&
            turnBeyond(m_near + 25))
            return true;
        // Scores are whole numbers, so scoreAbove(0) asks for at least 1 on both sides. With the
        // far end at 40 degrees, both others then have to turn more than 55 and depart by more
        // than 67.5.
        if (mayBend && widest < 56.25 && scoreAbove(0) && departBeyond(67.5) && turnBeyond(m_far + 15)) return true;
        if ((isStraight || (mayBend && m_rules.supplier != TTurnRules::kSupplier13 && widest < 46)) && scoreAbove(1) &&
            departBeyond(45) && turnBeyond(m_near))
            return true;
        // The one rule for side roads that may be entered which does not look at scores: even a
        // more important road is no rival if it lies this far off.
        return (isStraight || (mayBend && widest < 45)) && departBeyond(67.5) && turnBeyond(m_far + 45);
    }

    // Whoever clearly turns the wheel is not told to keep to a side.
    EManoeuvre Reconcile(EManoeuvre fork) const {
        if (fork != EManoeuvre::KeepLeft && fork != EManoeuvre::KeepRight) return fork;
        const TSideKinds& side = fork == EManoeuvre::KeepLeft ? kLeftKinds : kRightKinds;
        const TSideRoad& other = fork == EManoeuvre::KeepLeft ? m_right : m_left;
        // Multiplied by the sign, both angles are positive towards the side that is kept to. A
        // route that keeps left while it turns right gets negative values and is not clear.
        const double angle = m_turn.angle * side.sign, near = m_turn.nearAngle * side.sign;
        const bool isClear = (angle > 22.5 && near > 30 && other.departure > 30) || near > 45;
        const bool isApart = other.departure >= 45 && !other.traits.Has(TRoadTraits::Connector);
        // For KeepLeft with angles of 35 and 40 to the left and the right road departing by 50,
        // the route is clear and the road apart: a left turn stays one, and any other kind becomes
        // a bear. With a departure of 35 it is still clear but not apart, so the turn becomes a
        // bear too, unless three or more roads are comparable.
        if (m_turn.kind == side.turn && ((isClear && isApart) || m_turn.comparableCount >= 3)) return side.turn;
        return isClear || m_decision.predictedBear != EManoeuvre::None ? side.bear : side.keep;
    }

    // The road that the route was on turns away, and it goes on straight.
    bool LeadsOntoLesserRoad() const {
        // These are the roads of the turn and not the rivals, because a better road that must not
        // be entered may have been dropped by GetRival and yet be the one that the route leaves.
        const TSideRoad &left = m_turn.left, &right = m_turn.right;
        if (m_turn.isTurnOff || m_in.roadClass >= m_out.roadClass || m_decision.IsInside() ||
            m_in.traits.Has(TRoadTraits::InJunction) || (m_in.traits.IsControlled() && m_out.traits.IsControlled())) {
            return false;
        }
        const auto isPlainRoad = [&](const TSideKinds& side) {
            const TSideRoad& road = m_turn.On(side);
            const bool mayConnect = road.score < -2 && (side.sign > 0 || !m_out.traits.IsTurnLane());
            return !road.traits.Has(TRoadTraits::Private) && (mayConnect || !road.traits.Has(TRoadTraits::Connector)) &&
                   (!road.Exists() || m_turn.GetGap(side) < 112.5);
        };
        const bool leavesBetterRoad =
            left.Exists() && right.Exists() ? left.score < 0 && right.score < 0 : left.score < 1 || right.score < 1;
        const bool staysStraight = !m_decision.nextTurn || abs(m_decision.nextTurn->angle) < 22.5;
        return leavesBetterRoad && std::ranges::all_of(kBothSides, isPlainRoad) && staysStraight &&
               (m_angle < 45 || m_turn.fork == EManoeuvre::None) && m_turn.HasEnterableSideRoad() && m_far < 22.5;
    }

    EManoeuvre GetKindOntoLesserRoad() const {
        const TSideKinds& side = m_turn.nearAngle < 0 ? kLeftKinds : kRightKinds;
        // At 35 degrees to the left, with the road on the right at 50, the route bears left; with
        // that road at 80 it simply continues.
        return m_near >= 30 && m_turn.Opposite(side).GetNear() < 67.5 ? side.bear : EManoeuvre::Continue;
    }

    TTurn& m_turn;
    const TRoad& m_in;
    const TRoad& m_out;
    const TOpenDecision& m_decision;
    const TTurnRules& m_rules;
    // Without their signs.
    const double m_angle;
    const double m_near;
    const double m_far;
    // Both rivals have to stay below the other members. Members are initialised in the order of
    // their declaration, and GetRival reads m_turn, m_in, m_out, m_decision and m_angle.
    const TSideRoad m_left;
    const TSideRoad m_right;
};

// The side of the exit that a signpost tells; null when the other roads are ramps as well.
const TSideKinds* FindSignedExitSide(const TTurn& turn, ESignedExit sign) {
    const auto isMainRoad = [&](const TSideRoad& road) {
        return sign == ESignedExit::Unnumbered || !road.traits.IsRamp();
    };
    if (!turn.left.Exists() && turn.right.Exists() && isMainRoad(turn.right)) {
        return turn.farAngle > turn.right.nearAngle ? &kRightKinds : &kLeftKinds;
    }
    if (!isMainRoad(turn.left)) return nullptr;
    return turn.farAngle < turn.left.nearAngle ? &kLeftKinds : &kRightKinds;
}

const TSideKinds* FindUnsignedExitSide(const TTurn& turn, const TJunction& junction, const TTurnRules& rules) {
    const TRoadTraits in = junction.in.traits, out = junction.out.traits;
    const uint8_t roadClass = junction.in.roadClass;
    const bool leavesCarriageway = in.IsCarriageway() && !out.IsCarriageway();
    const bool entersRamp =
        out.IsRamp() && !in.IsRamp() && (leavesCarriageway || (in.IsControlled() && !out.IsControlled()));
    const bool leavesFastRoad =
        (entersRamp && roadClass < 3) ||
        (rules.supplier == TTurnRules::kSupplier3 && leavesCarriageway && roadClass <= 3 && abs(turn.nearAngle) < 45);
    // A motorway may have exits without further proof. Lesser roads need a ramp or a carriageway
    // that is left, and rules.onlyMotorwaysHaveExits shuts them out altogether.
    if (roadClass != kMotorwayClass && (!leavesFastRoad || rules.onlyMotorwaysHaveExits)) return nullptr;
    if (abs(turn.farAngle) >= 45 || turn.left.Exists() == turn.right.Exists()) return nullptr;

    const TSideRoad& main = turn.left.Exists() ? turn.left : turn.right;
    if (!main.traits.Has(TRoadTraits::ControlledAccess | TRoadTraits::Carriageway) || main.traits.IsRamp() ||
        main.rawScore >= 1)
        return nullptr;
    // On equal angles the exit is put on the side away from the main road: to the right of one
    // listed on the left, and to the left of one listed on the right.
    const bool isRight = turn.left.Exists() ? turn.farAngle >= main.nearAngle : turn.farAngle > main.nearAngle;
    return isRight ? &kRightKinds : &kLeftKinds;
}

}  // namespace

// Touches nothing but a plain left or right turn; every other kind passes unchanged. A bear that
// is the straightest way among better roads is turned into Continue, except inside a junction that
// is still being decided. isRefined stays set in that case.
void RefineTurn(TTurn& turn, const TJunction& junction, const TOpenDecision& decision) {
    for (const TSideKinds& side : kBothSides) {
        if (turn.kind != side.turn) continue;
        turn.kind = RefineToSide(turn, side, junction, decision);
        turn.isRefined = turn.kind != side.turn;
        const double angle = abs(turn.angle);
        const bool isStraightest =
            angle < 56.25 && angle < turn.smallestAngle && turn.left.score < 0 && turn.right.score < 0;
        const bool isInsideJunction = decision.IsDeferred() || (decision.goesOn && decision.IsInside());
        if (turn.kind == side.bear && isStraightest && !isInsideJunction) turn.kind = EManoeuvre::Continue;
    }
}

void JudgeFork(TTurn& turn, const TJunction& junction, const TOpenDecision& decision, const TTurnRules& rules) {
    // A place without branches still counts if it belongs to a manoeuvre, follows a decision or
    // took its angle from a ramp. Otherwise nothing is judged, and kind and fork stay as they
    // were.
    const bool isJunction =
        !junction.branches.empty() || decision.IsInside() || decision.followsDecision || turn.tookRampAngle;
    if (isJunction && !junction.in.isStretched && !IsTurningAround(turn.kind))
        CForkJudge(turn, junction, decision, rules).Judge();
}

EManoeuvre FindExit(EManoeuvre kind, const TTurn& turn, const TJunction& junction, ESignedExit sign,
                    const TTurnRules& rules) {
    if (kind == EManoeuvre::None || IsTurningAround(kind)) return kind;
    // An unnumbered sign that fails these conditions is not the end: the unsigned test gets its
    // turn, as if there were no sign.
    const bool isSigned = sign == ESignedExit::Numbered ||
                          (sign == ESignedExit::Unnumbered && abs(turn.farAngle) < 45 && !rules.onlyMotorwaysHaveExits);
    const TSideKinds* const side =
        isSigned ? FindSignedExitSide(turn, sign) : FindUnsignedExitSide(turn, junction, rules);
    // What leaves on the side of the oncoming traffic is told as a fork.
    if (side != (junction.out.leftHandTraffic ? &kLeftKinds : &kRightKinds)) return kind;
    // A signed turn-off that is a real turn, say a plain right, keeps its kind. A bear or a keep
    // to that side becomes the exit.
    return isSigned && turn.isTurnOff && kind != side->bear && kind != side->keep ? kind : side->exit;
}

bool PassesExit(const TTurn& turn, const TJunction& junction, const TTurnRules& rules) {
    const TRoadTraits in = junction.in.traits, out = junction.out.traits;
    // The higher number is the lesser road, so both have to qualify: class 1 that goes on as class
    // 3 counts as 3 and is not divided enough, except by the wider limit for kSupplier3.
    const uint8_t roadClass = std::max(junction.in.roadClass, junction.out.roadClass);
    const bool isSupplier3 = rules.supplier == TTurnRules::kSupplier3;
    const bool isDivided =
        in.IsCarriageway() && out.IsCarriageway() && roadClass < (isSupplier3 && turn.right.GetNear() < 45 ? 4 : 3);
    if (in.IsRamp() || out.IsRamp() || !((in.IsControlled() && out.IsControlled()) || isDivided || roadClass < 2))
        return false;
    const auto isExit = [](const TSideRoad& road) { return road.traits.IsRamp() && !road.traits.IsControlled(); };
    return isExit(turn.left) || isExit(turn.right) ||
           (isSupplier3 && turn.right.Exists() && !turn.right.traits.IsCarriageway());
}

bool IsFastFork(const TTurn& turn, const TJunction& junction, int32_t metresInside) {
    const TRoad &in = junction.in, &out = junction.out;
    const bool isFork = turn.fork == EManoeuvre::KeepLeft || turn.fork == EManoeuvre::KeepRight;
    if (!isFork && !turn.isTurnOff) return false;
    const auto isOtherRoad = [](const TSideRoad& road) { return road.Exists() && road.roadClass != kMotorwayClass; };
    if (isFork && (metresInside > 20 || (out.roadClass <= 1 && isOtherRoad(turn.left) && isOtherRoad(turn.right))))
        return false;
    // A turn-off onto a motorway is decided by length alone, and the tests below are not reached.
    if (turn.isTurnOff && out.roadClass == kMotorwayClass && !out.traits.IsRamp())
        return out.usedLength > 200 && in.length > 200;

    const auto isFast = [](const TRoad& road) { return road.traits.IsCarriageway() && road.traits.IsControlled(); };
    const auto differsFromNext = [&](const TRoad& road) {
        return road.traits.IsControlled() != junction.next->traits.IsControlled();
    };
    // junction.next may be null, and differsFromNext reads through it, so the check has to stay in
    // front.
    return (isFast(in) && isFast(out)) ||
           (junction.next && !out.traits.IsRamp() && (differsFromNext(in) || differsFromNext(out)));
}
