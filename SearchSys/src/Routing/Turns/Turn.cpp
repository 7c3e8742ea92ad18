/*
 * Measures how far the route turns at a junction and which roads lie beside it. MeasureTurn first
 * looks along the roads; if IsMisledByCurves doubts the result, it measures again with the
 * bearings right at the junction, and that result stands. Within a pass the angles come first,
 * then the branches are reduced to the nearest road on either side, and the rules for ramps and
 * turn-offs build on both. Angles are in degrees, negative to the left.
 */
#include "SearchSys/src/Routing/Turns/Turn.h"

#include "SearchSys/src/Routing/PathLink.h"

namespace {

using std::abs;

double GetMeanAngle(double a, double b) {
    return GetTurnAngle(a, GetTurnAngle(a, b) / 2);
}

// Two small angles tell the same; their mean is the better measure.
bool AreBothSmall(double a, double b) {
    return abs(a) < 45 && abs(b) < 45;
}

// Then the last metres of the road before are not those of the junction's approach.
bool LeavesCarriagewayOrRamp(const TJunction& junction) {
    const TRoadTraits in = junction.in.traits, out = junction.out.traits;
    return (in.IsCarriageway() && !out.IsCarriageway()) || (in.IsRamp() && !out.IsRamp());
}

// The sign of nearly 180 degrees says little. The side to which the route has moved says more.
double SignReversal(double angle, const TApproach& approach, const CRoadShape& taken) {
    // The side is unknown when the road taken starts where the approach was measured, so the angle
    // stays. Otherwise only its sign may change: 178 with a shift to the left becomes -178.
    if (!IsNearReversal(angle) || approach.position == taken.GetFirst()) return angle;
    const double aside = GetTurnAngle(approach.bearings.near, taken.GetBearing(approach.position, taken.GetFirst()));
    return aside <= 0 ? -abs(angle) : abs(angle);
}

class CTurnMeter {
public:
    CTurnMeter(const TJunction& junction, const TApproach& approach, const TOpenDecision& decision,
               const TTurnRules& rules)
        : m_junction(junction),
          m_in(junction.in),
          m_out(junction.out),
          m_approach(approach),
          m_decision(decision),
          m_rules(rules) {}

    // Straightened, the roads are taken to go on as they do at the junction.
    TTurn Measure(bool isStraightened) {
        // A second pass starts afresh, apart from m_seesLikeRoad. That may stay, since IsLikeRoad
        // uses nothing that straightening changes.
        m_turn = {};
        m_isStraightened = isStraightened;
        MeasureAngles();
        SetAngle(SignReversal(m_turn.angle, m_approach, m_out.shape));
        // Taken before the branches, because LookForCrossRoad may change the angle, but applied
        // after them, because ConsiderRampAngle asks for the roads on both sides.
        const std::optional<double> rampAngle = isStraightened ? std::nullopt : GetRampAngle();
        for (const TBranch& branch : m_junction.branches) AddBranch(branch);
        if (rampAngle) ConsiderRampAngle(*rampAngle);
        m_turn.isTurnOff = IsTurnOff();
        return m_turn;
    }

private:
    // With near in place of far, the three angles that MeasureAngles finds come out the same in a
    // straightened pass.
    double GetFar(const TBearings& bearings) const { return m_isStraightened ? bearings.near : bearings.far; }
    // Drivers turn around across the oncoming traffic: to the right where they keep left,
    // otherwise to the left.
    const TSideKinds& GetTurnAroundSide() const { return m_out.leftHandTraffic ? kRightKinds : kLeftKinds; }

    void MeasureAngles() {
        if (m_junction.turnsBack) {
            m_turn.nearAngle = m_turn.farAngle = m_turn.angle = m_out.leftHandTraffic ? -180 : 180;
            return;
        }
        const TBearings entry{m_approach.bearings.near, GetFar(m_approach.bearings)};
        const double near = GetTurnAngle(entry.near, m_out.start.near);
        double far = GetTurnAngle(entry.far, m_out.start.near);
        const bool isAveraged = AreBothSmall(near, far);
        if (isAveraged) far = GetMeanAngle(near, far);

        const size_t branches = m_junction.branches.size();
        double ahead = branches == 0 && !m_decision.goesOn ? far : GetTurnAngle(entry.far, GetFar(m_out.start));
        // Here the view back along the road before is given up for its last bearing. If the result
        // then points to the other side than far, far is taken instead.
        if ((!isAveraged || branches > 1) && !LeavesCarriagewayOrRamp(m_junction)) {
            ahead = GetTurnAngle(entry.near, GetFar(m_out.start));
            if (ahead * far < 0) ahead = far;
        }
        m_turn.nearAngle = near;
        m_turn.farAngle = far;
        m_turn.angle = ahead;
        if (!AreBothSmall(ahead, far) && !m_in.traits.LeadsThroughJunction()) return;
        m_turn.angle = GetMeanAngle(ahead, far);
        // The average must not hide a turn: 50 ahead and 30 far would give 40 and are held at 45,
        // unless the near angle is within 10.
        if (abs(near) > 10 && abs(ahead) > 45 && abs(m_turn.angle) < 45) m_turn.angle = std::copysign(45, m_turn.angle);
    }

    bool IsTurnAround(double angle) const {
        if (m_junction.turnsBack) return true;
        if (!IsNearReversal(angle, 22.5)) return false;
        const bool isInOneJunction = m_decision.metresInside < 40 || m_in.traits.IsTurnLane();
        // The bend has to go to the side on which one turns around; a bend the other way, or none,
        // does not count here.
        if (m_decision.IsInside() && isInOneJunction && m_junction.bend * GetTurnAroundSide().sign > 0) return true;
        // Where two carriageways meet in a point.
        const auto isCarriageway = [](TRoadTraits road) { return road.IsCarriageway() && road.IsOneWay(); };
        return m_rules.supplier == TTurnRules::kSupplier3 && !m_decision.IsDeferred() && m_junction.bend == 0 &&
               isCarriageway(m_in.traits) && isCarriageway(m_out.traits);
    }

    void SetAngle(double angle) {
        m_turn.angle = angle;
        const TSideKinds& side = angle < 0 ? kLeftKinds : kRightKinds;
        // Spread over two junctions, a turn does not feel as sharp.
        const bool isSpread = m_decision.HasPutOff() || (m_decision.IsInside() && m_out.traits.IsRamp());
        // 140 is sharp at a single junction but a plain turn when it is spread; there it takes
        // more than 150.
        const bool isSharp = isSpread ? abs(angle) > 150 : abs(angle) >= 135;
        m_turn.kind = abs(angle) < 30 ? EManoeuvre::None : isSharp ? side.sharp : side.turn;
        if (!IsTurnAround(angle)) return;
        m_turn.kind = GetTurnAroundSide().turnAround;
        // The kind has settled the side, so the sign follows it: in right-hand traffic 170 becomes
        // -170.
        if (!m_junction.turnsBack) m_turn.angle = GetTurnAroundSide().sign * abs(angle);
    }

    // A ramp that leaves gently and then curves away is a turn.
    std::optional<double> GetRampAngle() const {
        constexpr int32_t kSight = 180;
        const double angle = m_turn.angle;
        if (!m_out.traits.IsRamp() || m_in.traits.IsTurnLane() || 180 - abs(angle) <= 30) return std::nullopt;
        const TRoad& ramp = m_junction.next && m_out.usedLength < kSight ? *m_junction.next : m_out;
        if (ramp.traits.IsControlled() || (!ramp.traits.IsRamp() && m_out.usedLength >= 60)) return std::nullopt;

        double curve = GetTurnAngle(m_approach.bearings.near, ramp.shape.GetBearingOver(kSight));
        // A ramp that swings to the other side in the long view may still begin on the side of the
        // turn, so half its length is tried.
        if (curve * angle < 0) {
            curve = GetTurnAngle(m_approach.bearings.near, ramp.shape.GetBearingOver(ramp.shape.GetLength() / 2.0));
        }
        // An angle of 10 needs a curve above 55; from just over 22.5 a curve above 45 is enough.
        const bool curvesAway = abs(curve) - abs(angle) > 45 || (abs(curve) > 45 && abs(angle) > 22.5);
        if (curve * angle <= 0 || !curvesAway) return std::nullopt;
        // An angle of 10 becomes 56 and one of 60 becomes 90, both past the 30 from which SetAngle
        // names a turn.
        return std::copysign(abs(angle) < 56 ? 56 : 90, angle);
    }

    void ConsiderRampAngle(double rampAngle) {
        // If there already is a road on that side, the curve of the ramp is not used and the far
        // angle decides.
        if (m_decision.IsInside() || (rampAngle < 0 ? m_turn.left : m_turn.right).Exists()) {
            return SetAngle(m_turn.farAngle);
        }
        const bool leavesMainRoad =
            (m_in.roadClass < m_out.roadClass || m_in.traits.IsControlled()) && !m_in.traits.IsRamp();
        m_turn.tookRampAngle =
            leavesMainRoad || abs(rampAngle) > 56 || m_turn.left.traits.IsRamp() || m_turn.right.traits.IsRamp();
        if (m_turn.tookRampAngle) {
            SetAngle(rampAngle);
        } else if (abs(m_turn.angle) <= abs(m_turn.farAngle)) {
            SetAngle(m_turn.farAngle);
        }
    }

    void AddBranch(const TBranch& branch) {
        TSideRoad road = MeasureBranch(branch);
        m_turn.smallestAngle = std::min(m_turn.smallestAngle, road.GetNear());
        if (!m_decision.goesOn) LookForCrossRoad(road);
        m_seesLikeRoad |= IsLikeRoad(road);

        // Footpaths and tracks are nothing that a driver takes for a road.
        const bool isRoad =
            m_rules.isWalking || (branch.traits.Has(TRoadTraits::ForCars) && branch.roadClass != kUnpavedClass);
        const bool isComparable = isRoad || branch.roadClass <= m_in.roadClass || branch.roadClass == kPedestrianClass;
        m_turn.comparableCount += isComparable;
        // Sides are seen from the route, not from the road before: with the route at -50 a branch
        // at -20 lies on the right.
        const bool isRight = road.nearAngle >= m_turn.nearAngle;
        const bool isTrack = branch.roadClass == kUnpavedClass || branch.roadClass == kPathClass;
        // The right side takes only comparable roads; the left side drops no more than unpaved
        // roads and paths, and not even these for walkers.
        if (isRight ? !isComparable : !isRoad && isTrack) return;

        TSideRoad& nearest = isRight ? m_turn.right : m_turn.left;
        road.secondAngle = nearest.secondAngle;
        // The nearer road wins, and a tie leaves the earlier one. After the swap the local road is
        // the loser, whose width may become the second angle: with departures of 60 and then 20,
        // the later branch is kept and the earlier one gives its width.
        if (road.departure < nearest.departure) std::swap(road, nearest);
        nearest.secondAngle = std::min(nearest.secondAngle, road.GetWidth());
    }

    TSideRoad MeasureBranch(const TBranch& branch) const {
        TSideRoad road;
        road.traits = branch.traits;
        road.roadClass = branch.roadClass;
        road.flags = branch.flags;
        road.isEnterable = MayEnter(branch.flags) && !branch.traits.Has(TRoadTraits::Private);
        road.nearAngle = GetTurnAngle(m_approach.bearings.near, branch.bearings.near);
        road.turnAngle = GetTurnAngle(GetFar(m_approach.bearings), GetFar(branch.bearings));
        if (AreBothSmall(road.nearAngle, road.turnAngle)) road.turnAngle = GetMeanAngle(road.nearAngle, road.turnAngle);
        const double departure = GetTurnAngle(m_out.start.near, branch.bearings.near);
        road.departure = abs(departure);
        if (CutsCorner(branch, road)) {
            // Doubling makes the half turn whole, within limits: 20 would give 40 and becomes
            // 67.5, 30 gives 60, and 50 would give 100 and becomes 90.
            const double doubled = 2 * road.turnAngle;
            road.turnAngle = abs(doubled) < 45   ? std::copysign(67.5, departure)
                             : abs(doubled) > 90 ? std::copysign(90, departure)
                                                 : doubled;
        }
        Score(road);
        return road;
    }

    // Such a link makes only half of the turn that it is there for.
    bool CutsCorner(const TBranch& branch, const TSideRoad& road) const {
        return !m_out.traits.IsTurnLane() && branch.traits.Has(TRoadTraits::Connector) &&
               !branch.traits.Has(TRoadTraits::InJunction) &&
               (m_decision.IsInside() || m_turn.farAngle < road.nearAngle) &&
               (branch.isShort || (m_rules.supplier == TTurnRules::kSupplier2 && road.GetTurn() < 45));
    }

    // A branch is the less important the less it has of what the route's road has, and the more so when it is the one
    // that goes on as the road was.
    void Score(TSideRoad& road) const {
        const TRoadTraits in = m_in.traits, out = m_out.traits, own = road.traits;
        const auto onlyItLacks = [&](uint16_t trait) { return !own.Has(trait) && in.Has(trait) && out.Has(trait); };
        const auto onlyItHas = [&](uint16_t trait) { return own.Has(trait) && !in.Has(trait) && !out.Has(trait); };
        const auto itKeeps = [&](uint16_t trait) { return own.Has(trait) && in.Has(trait) && !out.Has(trait); };
        constexpr uint16_t kOneWay = TRoadTraits::OnlyAlong | TRoadTraits::OnlyAgainst;

        // A higher class is a lesser road: a branch of class 5 beside a route on class 3 starts at
        // 2.
        int32_t score = road.roadClass - m_out.roadClass, doubt = 0;
        if (m_out.roadClass == kMotorwayClass && out.IsRamp() && !out.IsControlled()) score -= 2;
        if (road.roadClass != kMotorwayClass && onlyItHas(TRoadTraits::Ramp) && !own.IsCarriageway() &&
            !own.IsControlled())
            ++score;
        if (onlyItLacks(TRoadTraits::Carriageway) || onlyItLacks(TRoadTraits::ControlledAccess)) {
            ++score;
        } else if (onlyItHas(kOneWay)) {
            doubt = 1;
        } else if (road.flags & TConLinkInfo::Stub) {
            score += 2;
        } else if (own.Has(TRoadTraits::NoThroughTraffic) && !in.Has(TRoadTraits::NoThroughTraffic)) {
            doubt = m_rules.isWalking || !out.Has(TRoadTraits::NoThroughTraffic);
        }
        const bool keepsBothWays = m_rules.supplier != TTurnRules::kSupplier13 && !own.IsOneWay() && !in.IsOneWay() &&
                                   out.IsOneWay() && (in.IsCarriageway() || !out.IsCarriageway());
        const bool goesOn =
            itKeeps(TRoadTraits::Carriageway) || itKeeps(TRoadTraits::ControlledAccess) || keepsBothWays;
        // The doubt and the bonus for going on stay out of the raw score, which IsTurnOff reads;
        // IsMisledByCurves reads the full one. A road of equal class that alone is one-way has 0
        // raw and 1 in full, unless it goes on as the road before.
        road.rawScore = score;
        road.score = score + doubt - goesOn;
    }

    void LookForCrossRoad(const TSideRoad& road) {
        const double angle = abs(m_turn.angle), near = abs(m_turn.nearAngle), far = abs(m_turn.farAngle);
        const int32_t lesserBy = angle > 45 || far > 45 ? 3 : 1;
        // The branch and the route together must lie about square to the approach: 80 and 70
        // average 75, which is 15 off 90 and passes.
        const bool crosses = abs((road.GetNear() + far) / 2 - 90) <= 22.5 && road.roadClass != kMotorwayClass &&
                             road.roadClass - m_in.roadClass <= lesserBy;
        // Right after a manoeuvre the route may only be straightening out.
        if (!crosses || (m_junction.metresSinceManoeuvre <= 60 && abs(m_junction.bend + m_turn.nearAngle) <= 22.5))
            return;
        const double least = m_rules.supplier == TTurnRules::kSupplier3 ? 45 : 30;
        if ((angle > least && near > least) || near > least * 1.5) {
            m_turn.isCrossRoad |= !m_in.traits.IsCarriageway() || m_out.traits.IsCarriageway();
            m_turn.isCrossRoadTurn |= MayEnter(road.flags);
        }
        // This may raise None to a turn, say from 20 to a far angle of 40, and later branches are
        // compared with the new angle.
        if (m_turn.kind == EManoeuvre::None && angle < far) SetAngle(m_turn.farAngle);
    }

    bool IsLikeRoad(const TSideRoad& road) const {
        return road.GetNear() < 22.5 && road.traits.IsControlled() && !road.traits.Has(TRoadTraits::Connector) &&
               road.roadClass <= m_in.roadClass &&
               !(m_rules.supplier == TTurnRules::kSupplier3 && road.traits.IsRamp());
    }

    bool IsTurnOff() const {
        if (abs(m_junction.bend) > 45) return false;
        if (m_junction.turnFlags & TConLinkInfo::HasRemark) return true;
        const auto speaksAgainst = [](const TSideRoad& road) {
            return road.Exists() && (road.rawScore > 1 || !road.isEnterable);
        };
        return m_seesLikeRoad && m_rules.supplier != TTurnRules::kSupplier2 && !m_out.traits.IsTurnLane() &&
               abs(m_turn.nearAngle) < 45 && m_in.traits.IsControlled() && m_out.traits.IsControlled() &&
               !speaksAgainst(m_turn.left) && !speaksAgainst(m_turn.right);
    }

    const TJunction& m_junction;
    const TRoad& m_in;
    const TRoad& m_out;
    const TApproach& m_approach;
    const TOpenDecision& m_decision;
    const TTurnRules& m_rules;
    bool m_isStraightened = false;
    TTurn m_turn;
    bool m_seesLikeRoad = false;
};

// Looking along the roads evens out the kinks that maps have at junctions. On winding roads it sees turns that are only
// curves, and misses real ones after which the road swings back.
bool IsMisledByCurves(const TTurn& turn) {
    const double near = abs(turn.nearAngle);
    // A rival can be entered, is no lesser road than that of the route, and goes about as straight
    // or straighter: with the route at 40, anything below 55.
    const auto isAsStraight = [&](const TSideRoad& road) {
        return road.isEnterable && road.score <= 0 && road.GetNear() < near + 15;
    };
    const auto forks = [](const TSideRoad& road) { return road.isEnterable && road.GetWidth() < 45; };
    const bool isFork = forks(turn.left) || forks(turn.right);
    const bool hasRival = !isFork && (isAsStraight(turn.left) || isAsStraight(turn.right));
    // No turn was found. That is doubted where a rival goes on or, away from forks, where the
    // route bends by 45 or more at the junction itself.
    if (turn.kind == EManoeuvre::None) return hasRival || (!isFork && near >= 45);
    // With nowhere else to drive, what is below 45 at the junction is taken for a curve.
    if (!turn.HasEnterableSideRoad() && near < 45) return true;
    // From 30 on the near angle is a turn by itself. The long view is then doubted only when it
    // points to the other side, or when it sees less than 45 where the near angle has 45 or more
    // and there is a rival.
    if (near >= 30) return turn.nearAngle * turn.angle < 0 || (hasRival && near >= 45 && abs(turn.farAngle) < 45);
    // It is a turn all the same when it leaves a road that goes on.
    const TSideRoad& onward = turn.angle < 0 ? turn.right : turn.left;
    return !onward.isEnterable || onward.GetNear() >= 45;
}

bool BlocksSideMark(const TSideRoad& road, const TJunction& junction, const TTurnRules& rules) {
    const TRoadTraits in = junction.in.traits, out = junction.out.traits;
    const bool isWrongWay = road.flags & TConLinkInfo::WrongWay;
    if (road.flags & TConLinkInfo::Gate) return true;
    constexpr uint16_t kNeedsEntry =
        TRoadTraits::Ramp | TRoadTraits::Private | TRoadTraits::Connector | TRoadTraits::Carriageway;
    if (road.traits.Has(kNeedsEntry) && !road.isEnterable) return true;
    // Roads inside a junction are settled here, so a forbidden turn alone does not block them
    // below.
    if (road.traits.Has(TRoadTraits::InJunction)) {
        return isWrongWay && (in.LeadsThroughJunction() || in.IsTurnLane() || out.IsInternal() || out.IsTurnLane());
    }
    const bool entersJunction =
        out.IsInternal() && (rules.supplier == TTurnRules::kSupplier3 || rules.supplier == TTurnRules::kSupplier13);
    // An ordinary one-way street that comes towards the driver keeps its mark at a plain crossing;
    // a forbidden turn loses it.
    return road.flags & TConLinkInfo::ForbiddenTurn ||
           (isWrongWay && (in.Has(TRoadTraits::InJunction) || in.IsTurnLane() || entersJunction));
}

}  // namespace

bool MayEnter(uint8_t connectionFlags) {
    return !(connectionFlags & (TConLinkInfo::ForbiddenTurn | TConLinkInfo::WrongWay));
}

double TTurn::GetGap(const TSideKinds& side) const {
    if (!On(side).Exists()) return TSideRoad::kNoAngle;
    const double clamped = angle >= right.GetTurn()   ? right.GetTurn() + 1
                           : angle <= -left.GetTurn() ? -left.GetTurn() - 1
                                                      : 0;
    return abs(clamped - side.sign * On(side).GetTurn());
}

TTurn MeasureTurn(const TJunction& junction, const TApproach& approach, const TOpenDecision& decision,
                  const TTurnRules& rules) {
    CTurnMeter meter(junction, approach, decision, rules);
    const TTurn turn = meter.Measure(false);
    return IsMisledByCurves(turn) ? meter.Measure(true) : turn;
}

std::optional<TNextTurn> MeasureNextTurn(const TJunction& junction, const TApproach& approach) {
    if (!junction.next) return std::nullopt;
    const TRoad& next = *junction.next;
    const double entry = LeavesCarriagewayOrRamp(junction) ? approach.bearings.far : approach.bearings.near;
    const double far = next.shape.GetBearingOver(GetSightDistance(next.traits, junction.out.roadClass));
    // Both angles run from the road before to the road after the one taken, so they hold the turns
    // of two junctions together; only the first has its sign corrected.
    return TNextTurn{SignReversal(GetTurnAngle(entry, far), approach, next.shape),
                     GetTurnAngle(entry, next.start.near)};
}

std::optional<double> GetMarkAngle(const TSideRoad& road, const TJunction& junction, const TTurnRules& rules) {
    // Connectors are the roads whose turn angle MeasureBranch may have doubled, so for them the
    // near angle is the measured one.
    const double angle = road.traits.Has(TRoadTraits::Connector) ? road.GetNear() : road.GetTurn();
    if (angle >= 135 || BlocksSideMark(road, junction, rules)) return std::nullopt;
    return angle;
}
