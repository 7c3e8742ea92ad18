/*
 * Turns a found route into the segments that guidance tells, and completes its path links on the
 * way. Build() follows the links in travel order, and for each one ProcessStep() begins a leg or
 * judges the junction, attaches traffic, adds up distance and time, and arrives. A manoeuvre is
 * appended, merged into the last segment or left untold. m_milestone holds what has been travelled
 * so far, and m_entry the place where a junction of several links was entered. Finish() then goes
 * backwards to fill in what depends on the following segment.
 */
#include "SearchSys/src/Routing/Turns/SegmentBuilder.h"

#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Routing/SameTurns.h"
#include "SearchSys/src/Routing/Turns/Roundabouts.h"
#include "SearchSys/src/Routing/Turns/TurnTexts.h"

namespace {

// Neither None nor Silent adds a segment, but ChooseKind() may still turn None into Continue,
// while Silent, used on a ring, prevents that.
bool IsTold(EManoeuvre kind) {
    return kind != EManoeuvre::None && kind != EManoeuvre::Silent;
}

EManoeuvre GetFerryKind(const TRoad& ferry) {
    return ferry.roadClass == kFerryClass ? EManoeuvre::Ferry : EManoeuvre::TrainFerry;
}

// A speed of 0 counts as 1 metre per second, so that 120 m take 120 s.
int32_t GetTravelTime(const TLinkPathData& link, int32_t metres) {
    return z48Round<int32_t>(metres / (link.speed == 0 ? 1 : link.speed / kKmhPerMs));
}

// The flag may be several bits at once; the others are kept.
void SetLinkFlag(TLinkPathData& link, uint16_t flag, bool isSet) {
    link.flags = static_cast<uint16_t>(isSet ? link.flags | flag : link.flags & ~flag);
}

// Those flags of a segment that tell of the road which it takes.
uint8_t GetRoadFlags(const TLinkPathData& link, const TRoad& road) {
    uint8_t flags = 0;
    if (link.flags & TLinkPathData::Restricted) flags |= TPathSegment::OntoRestrictedLink;
    if (road.traits.Has(TRoadTraits::Marked)) flags |= TPathSegment::OntoMarkedLink;
    return flags;
}

TTurnRules GetTurnRules(const CRoutingEngine& engine) {
    return {engine.GetDBReader()->GetReader()->GetDataSupplier(), engine.GetChoices().IsWalking(),
            z48Platform::GetEdition().onlyMotorwaysHaveExits};
}

}  // namespace

// False without a database reader, when the map can't be read, on cancelling and when memory runs
// out. The last two also set the result code of the route.
bool CRoutingEngine::BuildPathSegments(CPathLinkArray& links, CPathSegmentArray& segments) {
    try {
        return HasDBReader() && CSegmentBuilder(*this, links, segments).Build();
    } catch (const std::bad_alloc&) {
        Z48_LOG(Error, "arrPathSegments.push_back() failed! STL allocation error!");
        m_route.info.result = TAlgErrors::NoMemoryForRoute;
        return false;
    }
}

CSegmentBuilder::CSegmentBuilder(CRoutingEngine& engine, CPathLinkArray& links, CPathSegmentArray& segments)
    : m_engine(engine),
      m_map(*engine.GetDBReader()),
      m_links(links),
      m_segments(segments),
      m_rules(GetTurnRules(engine)),
      m_walk(engine, links),
      m_junctions(m_rules),
      m_signs(links, m_rules) {}

bool CSegmentBuilder::Build() {
    // Cleared for all links beforehand, because a step also marks the link ahead of it, and
    // clearing link by link would lose that mark.
    for (TLinkPathData& link : m_links) {
        SetLinkFlag(link, TLinkPathData::Exit | TLinkPathData::InsideManoeuvre | TLinkPathData::NearManoeuvre, false);
        link.leftTurns = link.rightTurns = 0;
    }
    int32_t reported = -1;
    for (double done = 0; !m_engine.IsCancelRequested(); ++done) {
        // Asked before the division below, so a route without links ends here.
        if (m_walk.IsAtEnd()) {
            Finish();
            return true;
        }
        const auto percent = z48Round<int32_t>(done / static_cast<double>(m_links.size()) * 100);
        // Reported when the rounded percentage changes, with 1000 links at about every tenth step.
        // The initial -1 lets 0 be reported.
        if (std::exchange(reported, percent) != percent) m_engine.GetProgress().ReportSegments(percent);
        if (!m_walk.Advance()) return false;
        ProcessStep(m_walk.GetStep());
    }
    Z48_LOG(Error, "User exit");
    m_engine.m_route.info.result = TAlgErrors::RouteCancelled;
    return false;
}

// The order matters. Until Travel() the milestone stands at the start of the link, where
// manoeuvres and traffic are placed; afterwards it stands where an arrival belongs. Travel() also
// needs m_boardsFerry as the leg or the junction has set it.
void CSegmentBuilder::ProcessStep(TRouteStep& step) {
    CompleteLink(step);
    ReadName(step);
    m_boardsFerry = false;
    if (step.departure) {
        BeginLeg(step);
    } else if (!step.endsLegOnOneLink && step.road.index + 1 < std::ssize(m_links)) {
        PassJunction(step);
    }
    m_signs.CompleteRoadNumbers(m_name.numbers, m_segments);
    AttachTraffic(step);
    Travel(step);
    if (step.arrival) Arrive(step);
}

void CSegmentBuilder::CompleteLink(const TRouteStep& step) {
    TLinkPathData& link = m_links[step.road.index];
    const TRoadTraits traits = step.road.traits;
    SetLinkFlag(link, TLinkPathData::InJunction, traits.Has(TRoadTraits::InJunction));
    SetLinkFlag(link, TLinkPathData::Connector, traits.Has(TRoadTraits::Connector));
    SetLinkFlag(link, TLinkPathData::Ramp, traits.IsRamp());
    SetLinkFlag(link, TLinkPathData::ControlledAccess, traits.IsControlled());
    SetLinkFlag(link, TLinkPathData::Tunnel, traits.IsCarTunnel());
    if (traits.Has(TRoadTraits::Roundabout | TRoadTraits::Ramp | TRoadTraits::Connector | TRoadTraits::InJunction)) {
        // Added but not cleared, since the step before may have marked this link already.
        link.flags |= TLinkPathData::NearManoeuvre;
    }
    link.roadClass = step.road.roadClass;
    link.box = m_map.ToAbsolute(step.box);
    link.firstPoint = m_map.ToAbsolute(step.road.shape.GetFirst());
    m_box.Union(step.box);
    // The points are those of the whole link, though the box covers just the part that is used.
    m_pointCount += static_cast<uint32_t>(step.data.points.size());
}

void CSegmentBuilder::ReadName(TRouteStep& step) {
    constexpr int32_t kMostNumbers = 16;
    const TLinkAllData& data = step.data;
    const CHelperFunctions::TNamedLink source{m_map, data.link, data.roadClass, data.traits, data.countryCode};
    m_name.text = data.name;
    // Gives the call room to write into; the list is then cut to the count it returns, and a
    // negative count leaves it empty.
    m_name.numbers.resize(kMostNumbers);
    const int32_t numbers = CHelperFunctions::_ProcessLinkName(m_name.text, &source, m_name.numbers);
    m_name.numbers.resize(static_cast<size_t>(std::clamp(numbers, 0, kMostNumbers)));
    // The great roads are called by their numbers.
    m_name.voice.AssignA(numbers > 0 && data.roadClass <= 1 ? z48PATextRef("") : data.voiceName);
}

// Adds a Start segment, and a second one if the leg boards a ferry or turns back at once. A
// junction still pending from the leg before is dropped.
void CSegmentBuilder::BeginLeg(const TRouteStep& step) {
    const TRoad& road = step.road;
    const bool isFirst = road.index + 1 == std::ssize(m_links);
    m_junctions.Abandon();
    m_signs.ForgetSigns();
    m_signs.Read(step.data, road.index, std::nullopt);
    m_signs.EndLink(false);
    m_signs.ForgetSigns();
    AppendWaypoint(EManoeuvre::Start, *step.departure, step);
    // Nothing of this link is travelled, so the angle stays open until PassJunction() sees the
    // next one.
    if (step.isEmpty) m_segments.back().angle = TPathSegment::kUnknownAngle;
    MarkNearManoeuvre(road.index);
    m_previousKind = EManoeuvre::None;
    // A leg that begins on a ring counts its exits from there, but a count already running goes on
    // past the waypoint.
    if (road.traits.IsRoundabout() && !m_exitsPassed) m_exitsPassed = 0;

    m_boardsFerry = isFirst && road.IsFerry() && !step.isEmpty;
    const bool turnsAround = !step.isEmpty && m_walk.TurnsBack(road.index);
    if (!m_boardsFerry && !turnsAround) return;
    // One turns round to the right where traffic keeps left, and to the left elsewhere.
    const EManoeuvre kind =
        m_boardsFerry ? GetFerryKind(road) : (road.leftHandTraffic ? kRightKinds : kLeftKinds).turnAround;
    TPathSegment& segment = Append(kind, {road.index, m_milestone, road.roadClass}, step);
    segment.position = step.departure->match.matchedPosition;
    // A turn round is told in the direction of the arrival, which is that of the step before.
    segment.angle = turnsAround ? m_walk.GetPrevious().waypointBearing : step.waypointBearing;
    NameRoad(segment);
}

void CSegmentBuilder::PassJunction(const TRouteStep& step) {
    TJunction junction = m_walk.GetJunction();
    junction.metresSinceManoeuvre = m_milestone.metres - (m_segments.empty() ? 0 : m_segments.back().distanceFromStart);
    TDecision decision = m_junctions.Decide(junction);
    const TOpenDecision& state = decision.state;
    // While a decision is deferred the entry stays where the junction began, so that a manoeuvre
    // settled some links later can still be placed there.
    if (!state.IsDeferred()) m_entry = {step.road.index, m_milestone, junction.in.roadClass};

    if (!junction.in.traits.IsRoundabout() && !state.goesOn && !state.IsInside()) m_signs.ForgetSigns();
    m_signs.Read(step.data, step.road.index, decision.turn.nearAngle);
    EManoeuvre kind = ChooseKind(decision, junction);
    m_boardsFerry = !step.isEmpty && (kind == EManoeuvre::Ferry || kind == EManoeuvre::TrainFerry);
    // The map has overruled the judged turn, so whatever was pending is dropped and the manoeuvre
    // is placed at this junction, not at the entry.
    if (kind != decision.turn.kind) {
        m_junctions.Abandon();
        decision.isAtEntry = decision.isInside = false;
        decision.approach = {junction.in.end, step.road.shape.GetFirst()};
    }

    // Nothing is told of a link that is not travelled, but a turn on the way to it that was put off is.
    if (step.isEmpty && !(state.HasPutOff() && decision.isAtEntry)) kind = EManoeuvre::None;
    // A leg that begins at a junction begins on the link after it.
    if (!m_segments.empty() && m_segments.back().angle == TPathSegment::kUnknownAngle) {
        // The Start segment takes its bearing and name from this link. An ordinary turn is then
        // not told, as no road was travelled from which to turn.
        m_segments.back().angle = step.road.start.near;
        NameRoad(m_segments.back());
        m_junctions.Abandon();
        if (!m_boardsFerry && kind != EManoeuvre::EnterRoundabout) kind = EManoeuvre::None;
    }

    MarkLinks(kind, decision, junction);
    // Tried before appending, as it compares with the last segment, which must still be the
    // earlier manoeuvre.
    if (const std::optional<EManoeuvre> combined = FindCombination(kind, decision, junction)) {
        Combine(*combined, step.road.index);
    } else if (IsTold(kind)) {
        AppendManoeuvre(kind, decision, junction);
    }
    // The road of a manoeuvre is the first one after it that has a name.
    if (!m_segments.empty() && m_segments.back().road.IsEmpty() && !state.goesOn && !step.isEmpty)
        NameRoad(m_segments.back());
    m_signs.EndLink(m_junctions.IsDeferred() && (state.IsDeferred() || m_signs.HasLaneToAvoid()));
}

// What the map says of the roads goes before their shape.
EManoeuvre CSegmentBuilder::ChooseKind(const TDecision& decision, const TJunction& junction) {
    const TRoad &in = junction.in, &out = junction.out;
    const bool isAtRoundabout = in.traits.IsRoundabout() || out.traits.IsRoundabout();
    EManoeuvre kind = decision.turn.kind;
    if (isAtRoundabout) {
        // Called even when a ferry follows, because it also keeps the count of exits and the entry
        // segment up to date.
        kind = PassRoundabout(decision, junction);
    } else if (!decision.state.IsInside()) {
        kind = FindExit(kind, decision.turn, junction, m_signs.GetExit(), m_rules);
    }
    // Going from one ferry link to the next is no boarding, unless the link before was not
    // travelled, as when the leg begins at its end.
    if (out.IsFerry()) return in.IsFerry() && !m_walk.GetPrevious().isEmpty ? EManoeuvre::None : GetFerryKind(out);
    if (kind != EManoeuvre::None) return kind;
    // Pedestrians find their way by the names of the streets.
    const bool isNewStreet = m_rules.isWalking && !decision.state.goesOn && !decision.state.HasPutOff() &&
                             m_name.text.GetLength() > 1 && !(m_name.text == m_announcedName);
    // Leaving a ferry is told even without a turn, and pedestrians also hear of a street whose
    // name differs from the one announced last.
    return in.IsFerry() || isNewStreet ? EManoeuvre::Continue : EManoeuvre::None;
}

// Entering a ring starts the count at 0, passing along it may raise the count and stays silent,
// and leaving takes the count and clears it.
EManoeuvre CSegmentBuilder::PassRoundabout(const TDecision& decision, const TJunction& junction) {
    if (!junction.in.traits.IsRoundabout()) {
        m_roundaboutEntry.reset();
        // The route does not leave this ring, so no count is started and the plain turn is told.
        if (m_walk.IsInLastRoundabout()) return decision.turn.kind;
        m_exitsPassed = 0;
        return EnterRoundabout(decision.turn, junction);
    }
    if (junction.out.traits.IsRoundabout()) {
        if (m_exitsPassed && HasRoundaboutExit(junction, m_rules)) ++*m_exitsPassed;
        return EManoeuvre::Silent;
    }

    const std::optional<size_t> entry = std::exchange(m_roundaboutEntry, std::nullopt);
    // The entry segment lies on the first link of the ring. If that is the link being left, a
    // single link of the ring was travelled.
    const bool isJustEntered = entry && m_segments[*entry].link == junction.in.index;
    const int32_t exitsPassed = std::exchange(m_exitsPassed, std::nullopt).value_or(0);
    const TRoundaboutExit exit = LeaveRoundabout(decision.turn, junction, exitsPassed, isJustEntered, m_rules);
    if (!exit.isPlain && exit.number == 1 && isJustEntered && m_segments.size() >= 2) {
        // The ring is hardly touched, and the turn says more.
        m_segments.pop_back();
        // The mark holds the number of segments. With five, removing one and appending the exit
        // gives five again, and the same message would pass for told although its segment is gone.
        m_lastTraffic.reset();
    } else if (entry) {
        // The number is not known until the ring is left, so it is written back into the segment
        // told at the entry.
        m_segments[*entry].exitNumber = exit.number;
        m_segments[*entry].flags = GetSegmentFlags(decision, junction);
    }
    return exit.kind;
}

// Two turns within a few metres leave no time to tell the second.
std::optional<EManoeuvre> CSegmentBuilder::FindCombination(EManoeuvre kind, const TDecision& decision,
                                                           const TJunction& junction) const {
    const TRoadTraits in = junction.in.traits, out = junction.out.traits;
    const TTurn& turn = decision.turn;
    if (m_segments.empty() || turn.isTurnOff || out.IsImproperRing() || turn.tookRampAngle) return std::nullopt;
    const TPathSegment& last = m_segments.back();
    // Measured to where the new manoeuvre would be placed, which may be the entry some links back.
    const int64_t metres =
        decision.isAtEntry ? m_entry.milestone.metres - last.distanceFromStart : junction.metresSinceManoeuvre;

    for (const TSideKinds& second : kBothSides) {
        const bool isLeft = second.sign < 0;
        if (metres >= 30 || !second.IsTurn(kind) || !(isLeft ? kRightKinds : kLeftKinds).IsTurn(last.kind)) continue;
        // It would be mistaken for a road in between.
        for (int32_t link = junction.in.index; link < last.link; ++link) {
            // With the last manoeuvre at link 12 and the road before this junction at 10, links 10
            // and 11 are looked at, on the side of the second turn.
            if (isLeft ? m_links[link].leftTurns : m_links[link].rightTurns) return std::nullopt;
        }
        const bool wasNoTurn = m_forkOfLastSegment == EManoeuvre::None || m_forkOfLastSegment == EManoeuvre::Continue;
        // Opposite turns within 10 m inside a junction are just a sideways shift, so the earlier
        // one becomes Continue.
        if (in.Has(TRoadTraits::InJunction) && metres <= 10 && wasNoTurn) return EManoeuvre::Continue;
        return isLeft ? EManoeuvre::RightThenLeft : EManoeuvre::LeftThenRight;
    }

    const bool crossesMedian =
        m_rules.supplier == TTurnRules::kSupplier3
            ? !decision.state.IsDeferred() && in.LeadsThroughJunction() && !out.IsInternal() && metres < 60
            : out.IsCarriageway() && !decision.state.IsInside() && !decision.state.goesOn && metres < 30;
    const TSideKinds& side = junction.out.leftHandTraffic ? kRightKinds : kLeftKinds;
    // Both turns together must come near a half circle: -88 degrees here and a bend of -84 make
    // 172, and 167.5 is enough. Each must also go to the side on which one turns round.
    const bool turnsAround = std::abs(turn.nearAngle + junction.bend) >= 167.5 && turn.GetGap(side) > 90 &&
                             side.IsTurn(last.kind) && side.IsTurn(kind);
    return crossesMedian && turnsAround ? std::optional(side.turnAround) : std::nullopt;
}

// Rewrites the last segment, so that its place and distance remain those of the first turn while
// the road is that of the second. With the segment at link 12 and the second turn at 10, links 11
// and 12 are marked as inside.
void CSegmentBuilder::Combine(EManoeuvre kind, int32_t link) {
    TPathSegment& segment = m_segments.back();
    segment.kind = kind;
    segment.exitSign.Clear();
    NameRoad(segment);
    m_signs.MoveInto(m_segments);
    for (int32_t between = link + 1; between <= segment.link; ++between)
        m_links[between].flags |= TLinkPathData::InsideManoeuvre;
}

// The place may lie some links back, at the entry of a junction, whereas the road class after it,
// the country and the flags are those of the step.
TPathSegment& CSegmentBuilder::Append(EManoeuvre kind, const TPlace& place, const TRouteStep& step) {
    TPathSegment& segment = m_segments.emplace_back();
    segment.kind = kind;
    segment.isNamedHere = true;
    segment.link = place.link;
    segment.distanceFromStart = place.milestone.metres;
    segment.timeFromStart = place.milestone.seconds;
    segment.roadClassBefore = place.roadClassBefore;
    segment.roadClassAfter = step.road.roadClass;
    segment.country.Assign(step.data.countryCode);
    segment.flags = GetRoadFlags(m_links[step.road.index], step.road);
    return segment;
}

void CSegmentBuilder::AppendManoeuvre(EManoeuvre kind, const TDecision& decision, const TJunction& junction) {
    const TPlace here{junction.out.index, m_milestone, junction.in.roadClass};
    TPathSegment& segment = Append(kind, decision.isAtEntry ? m_entry : here, m_walk.GetStep());
    segment.position = decision.approach.position;
    segment.angle = decision.approach.bearings.near;
    segment.flags = GetSegmentFlags(decision, junction);
    m_forkOfLastSegment = decision.turn.fork;
    // The segment has no road yet. PassJunction() names it from this link or a later one, and
    // until then no name counts as announced.
    m_announcedName.Clear();

    if (IsExit(kind)) segment.exitSign = m_signs.GetExitNumbers();
    // A running count while the road before is not on the ring means that the ring is entered
    // here. PassRoundabout() comes back to this segment on leaving.
    if (m_exitsPassed && !junction.in.traits.IsRoundabout()) m_roundaboutEntry = m_segments.size() - 1;
    m_signs.MoveInto(m_segments);
}

void CSegmentBuilder::AppendWaypoint(EManoeuvre kind, const TWayPoint& waypoint, const TRouteStep& step) {
    constexpr int32_t kNamelessWaypoint = 97;  // its icon
    TPathSegment& segment = Append(kind, {step.road.index, m_milestone, step.road.roadClass}, step);
    segment.position = waypoint.match.matchedPosition;
    segment.angle = step.waypointBearing;
    // Keeps Finish() from replacing the address by the text of a turn.
    segment.isNamedHere = false;
    if (kind == EManoeuvre::Arrival || waypoint.iconId != kNamelessWaypoint) {
        m_map.GetReader()->GetWaypointAddressText(waypoint, segment.text);
    }
    NameRoad(segment);
}

void CSegmentBuilder::NameRoad(TPathSegment& segment) {
    // Both are set together, so that ChooseKind() does not tell pedestrians again of the street
    // just named.
    segment.road = m_announcedName = m_name.text;
    segment.roadVoice = m_name.voice;
}

uint8_t CSegmentBuilder::GetSegmentFlags(const TDecision& decision, const TJunction& junction) const {
    uint8_t flags = GetRoadFlags(m_links[junction.out.index], junction.out);
    if (IsFastFork(decision.turn, junction, decision.state.metresInside)) flags |= TPathSegment::TurnOff;
    return flags;
}

void CSegmentBuilder::MarkLinks(EManoeuvre kind, const TDecision& decision, const TJunction& junction) {
    const int32_t index = junction.out.index;
    const TTurn& turn = decision.turn;
    TLinkPathData& link = m_links[index];
    link.leftTurns = decision.leftMark;
    link.rightTurns = decision.rightMark;
    if (PassesExit(turn, junction, m_rules)) {
        // A road beside the exit is marked if it can be entered and leaves at 45 degrees or less.
        const auto getMark = [](const TSideRoad& road) -> uint8_t {
            return road.isEnterable && road.GetNear() <= 45 ? kSideRoad : 0;
        };
        link.flags |= TLinkPathData::Exit;
        if (!turn.left.Exists()) link.rightTurns = getMark(turn.right);
        if (!turn.right.Exists()) link.leftTurns = getMark(turn.left);
    }
    SetLinkFlag(link, TLinkPathData::InsideManoeuvre, decision.isInside);
    if (decision.wasOutside) SetLinkFlag(m_links[index + 1], TLinkPathData::InsideManoeuvre, false);

    const int32_t manoeuvreLink = decision.isAtEntry ? m_entry.link : index;
    const TRoadTraits traits = junction.out.traits;
    // The exchange stands first so that the kind is remembered at every junction, whatever the
    // other conditions give.
    if (std::exchange(m_previousKind, kind) != kind || turn.ledOntoLesserRoad ||
        (manoeuvreLink != index && traits.Has(TRoadTraits::InJunction)) ||
        traits.Has(TRoadTraits::Roundabout | TRoadTraits::Connector | TRoadTraits::Ramp)) {
        MarkNearManoeuvre(manoeuvreLink);
    }
}

// Marks the link and its neighbours within the route; for link 0 these are 0 and 1. The lower
// neighbour is the next one in travel order.
void CSegmentBuilder::MarkNearManoeuvre(int32_t link) {
    for (int32_t i = std::max(link - 1, 0); i <= link + 1 && i < std::ssize(m_links); ++i) {
        m_links[i].flags |= TLinkPathData::NearManoeuvre;
    }
}

// A message is told once for each segment, at the first link that it concerns.
void CSegmentBuilder::AttachTraffic(const TRouteStep& step) {
    const ITmcBlocks* const traffic = m_engine.GetChoices().usesTraffic ? m_engine.GetTmc() : nullptr;
    if (!traffic || m_segments.empty()) return;
    // Held to the end, as the block is read until then.
    z48PMutexLock lock(traffic->GetLock());
    const TRoadBlock* const block = traffic->FindBlock(step.data.link, m_engine.GetChoices().transportMode);
    if (!block) return;
    const TTrafficMark mark{m_segments.size(), block->IsOfUser(), block->message};
    // The number of segments is part of the mark, so a jam that reaches beyond a manoeuvre is
    // attached to the next segment too, while further links of the same segment add nothing.
    if (std::exchange(m_lastTraffic, mark) == mark) return;

    TPathSegment& segment = m_segments.back();
    segment.trafficClass = block->tmcClass;
    segment.trafficPercent = z48Round<uint8_t>(block->reduceFactor * 100);
    segment.trafficPosition = m_map.ToAbsolute(step.road.shape.GetFirst());
    // The milestone still stands at the start of this link, so this is the way from the manoeuvre
    // to that point.
    segment.distanceToTraffic = m_milestone.metres - segment.distanceFromStart;
    segment.trafficText.Clear();
    const std::optional<ITmcBlocks::TMessage> message = traffic->FindMessage(*block);
    if (message && block->IsOfUser()) message->time.FormatAsc(segment.trafficText);
    if (message && !block->IsOfUser()) segment.trafficText.Assign(message->text);
}

// A link keeps the distance and time from where it begins, also when a leg begins further on: guidance takes away what
// lies behind the vehicle.
void CSegmentBuilder::Travel(const TRouteStep& step) {
    constexpr int32_t kBoardingSeconds = 900;
    TLinkPathData& link = m_links[step.road.index];
    const int32_t used = step.road.usedLength;
    // The time a link comes with is added to its travel time; an arrival that has no way of its
    // own drops it.
    if (step.arrival && (step.isEmpty || step.endsLegOnOneLink)) link.time = 0;
    if (m_boardsFerry) link.time += kBoardingSeconds;
    // The first path link of such a leg has brought in its whole length already. The sum is made
    // before link.time is completed below, or the travel time would count twice. For a leg that
    // begins 50 m before the end of a 200 m link, the milestone grows by 50 while the link keeps
    // 200.
    if (!step.endsLegOnOneLink) {
        m_milestone.metres += static_cast<uint32_t>(used);
        m_milestone.seconds += static_cast<uint32_t>(link.time + GetTravelTime(link, used));
    }
    link.distance = step.arrival ? used : link.linkLength;
    link.time += GetTravelTime(link, link.distance);
}

void CSegmentBuilder::Arrive(const TRouteStep& step) {
    AppendWaypoint(EManoeuvre::Arrival, *step.arrival, step);
    if (step.isEmpty) m_segments.back().angle = step.road.start.near;
}

// Each segment reaches up to the next, and each link knows the manoeuvre that it leads to.
void CSegmentBuilder::Finish() {
    const auto count = static_cast<int32_t>(m_segments.size());
    int32_t nextWaypoint = count - 1;
    // Going backwards, each segment knows the next arrival, and an arrival refers to itself.
    for (int32_t n = count - 1; n >= 0; --n) {
        TPathSegment& segment = m_segments[n];
        if (segment.isNamedHere) segment.text = GetTurnText(segment, m_map);
        if (segment.kind == EManoeuvre::Arrival) nextWaypoint = n;
        segment.nextWaypoint = nextWaypoint;
        if (n > 0) {
            TPathSegment& before = m_segments[n - 1];
            before.distance = segment.distanceFromStart - before.distanceFromStart;
            before.time = segment.timeFromStart - before.timeFromStart;
        }
        // The links that lead to this manoeuvre, from the one where the segment before lies. With
        // segments at links 12 and 8 these are 9 to 12, and two segments on one link leave none
        // between them.
        const int32_t end = n > 0 ? m_segments[n - 1].link + 1 : static_cast<int32_t>(m_links.size());
        const std::span<TLinkPathData> before(m_links.begin() + segment.link + 1, m_links.begin() + end);
        for (TLinkPathData& link : before) link.nextTurn = n;
        CountSameTurns(before, segment.kind);
    }
    // The ranges above leave out the link of their own segment, so that of the last one is set
    // here.
    if (count > 0) m_links[m_segments.back().link].nextTurn = count - 1;
    PlaceConnectors(m_links);

    const CSSWaypoints& waypoints = m_engine.GetWaypoints();
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        const TWaypointMatchData& match = waypoints.GetWaypoint(i)->match;
        // A waypoint can lie away from its road, so the box takes in both its own position and the
        // matched one.
        if (match.routingPossible) m_box.ExtendByPoints(std::array{match.ownPosition, match.matchedPosition});
    }
    TRouteResult& result = m_engine.m_route.result;
    result.box = m_box;
    result.pointCount = m_pointCount;
    result.currentTurn = 0;
}
