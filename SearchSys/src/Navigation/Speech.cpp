/*
 * Works out the words for the next two manoeuvres and the distances at which they fall due.
 * PlanSpeech first takes over speed, pace and distances, then derives the warning distance and how
 * close two manoeuvres must be to be told together. PlanNext and PlanFollowing choose the words
 * and may replace some of these values, so the defaults have to stand before they run. A last step
 * can turn the following manoeuvre into a note about the side on which the road goes on.
 */
#include "SearchSys/src/Navigation/Speech.h"

namespace {

// Chooses the words for the next manoeuvre and corrects its distance by the lead of its kind. For
// exits and some forks it replaces the prepareAt that PlanSpeech took from the speed; other kinds
// keep that one.
void PlanNext(TSpeech& speech, const TNavPartners& partners) {
    const TRoutePosition& place = speech.place;
    const EManoeuvre kind = speech.next;
    speech.distance = std::max(speech.metres - place.GetTurnLead(kind), 0);
    if (IsExit(kind)) {
        speech.prepareAt = TSpeech::kExitPrepare;
    } else if (IsFork(kind) && !place.hasLateForks) {
        const bool isMotorway = place.classAfter == kMotorwayClass;
        if (place.isTurnOff && isMotorway && !place.isRampAfter) speech.prepareAt = TSpeech::kExitPrepare;
        if (!place.isTurnOff && (isMotorway || place.isRampAfter)) speech.prepareAt = TSpeech::kMostPrepare;
    }

    if (kind == EManoeuvre::Arrival) {
        const bool isOnTheWay = partners.prompt->IsTextMode() && partners.routing->GetWaypoints().GetCount() > 1;
        speech.nextWords.Add(isOnTheWay ? Sound::kWaypoint : Sound::kDestination);
    } else if (TSpeech::HasTwoTurns(kind)) {
        speech.nextWords.Add(kind == EManoeuvre::LeftThenRight ? Sound::kLeftThenRight : Sound::kRightThenLeft);
    } else if (IsExit(kind) || IsRoundaboutExit(kind)) {
        const int32_t before = place.sameTurns.all;
        const uint16_t exit = GetExitSound(before + 1);
        const bool isLeft = ClassifyTurnSide(kind) == ETurnSide::Left;
        // From more than 700 m away an exit is named without a number, even with others before it.
        // Nearer, two side roads before it ask for the sound of number 3, and a sound of 0 falls
        // back to the side.
        if (IsExit(kind) && (before == 0 || speech.distance > TSpeech::kExitPrepare))
            speech.nextWords.Add(Sound::kExit);
        else
            speech.nextWords.Add(exit ? exit : isLeft ? Sound::kAfterLeft : Sound::kAfterRight);
    } else if (const uint16_t sound = GetManoeuvreSound(kind)) {
        speech.nextWords.Add(sound);
    }
}

// Chooses what is said of the manoeuvre after the next. It sets between before the early returns,
// because PlanSpeech goes on to use the told distance even where no words are added.
void PlanFollowing(TSpeech& speech, const TNavPartners& partners) {
    const TRoutePosition& place = speech.place;
    const EManoeuvre kind = speech.following;
    const uint16_t aside = ClassifyTurnSide(kind) == ETurnSide::Left ? Sound::kAfterLeft : Sound::kAfterRight;
    speech.between = place.GetToldDistanceBetween(kind);
    // One that tells of two turns is enough, and the way into a roundabout tells of the way out.
    if (TSpeech::HasTwoTurns(speech.next)) return;
    if (IsRoundaboutExit(kind) && speech.next == EManoeuvre::EnterRoundabout) return;

    CSounds& words = speech.followingWords;
    if (kind == EManoeuvre::Start || kind == EManoeuvre::Arrival) {
        // If the next manoeuvre is an arrival as well, two waypoints are used up by then: with 2
        // in the list this one is the destination, with 3 it is on the way.
        const int32_t told = speech.next == EManoeuvre::Arrival ? 2 : 1;
        const bool isOnTheWay = partners.routing->GetWaypoints().GetCount() > told;
        words.Add(isOnTheWay ? Sound::kWaypointReached : Sound::kDestinationReached);
    } else if (TSpeech::HasTwoTurns(kind)) {
        words.Add(aside);
    } else if (kind == EManoeuvre::EnterRoundabout) {
        const uint16_t exit = GetExitSound(speech.info.following.exitNumber);
        words.Add(Sound::kRoundabout);
        words.Add(exit ? exit : Sound::kFollowRoad);
    } else if (IsRoundaboutExit(kind)) {
        const uint16_t exit = GetExitSound(speech.info.next.exitNumber);
        words.Add(exit ? exit : aside);
    } else if (IsExit(kind)) {
        const int32_t before = place.followingSameTurns.all;
        const uint16_t exit = before == 0 ? Sound::kExit : GetExitSound(before + 1);
        words.Add(exit ? exit : aside);
    } else if (const uint16_t sound = GetManoeuvreSound(kind)) {
        words.Add(sound);
    }
}

}  // namespace

// The result holds references to place and info, so both have to outlive it.
TSpeech PlanSpeech(const TNavPartners& partners, const CVehicle& vehicle, const TRoutePosition& place,
                   const TNavInfo& info) {
    constexpr double kLeadSeconds = 20;
    constexpr TSpeech::TPace kOnFoot{
        .prepare = 100, .now = 20, .atOnce = 25, .follow = 60, .clear = 40, .sideRoad = 15, .passing = 3};
    const CGPSInfo::TRoad& road = vehicle.GetRoad();
    TSpeech speech{.place = place, .info = info};
    speech.next = info.next.kind;
    speech.following = info.following.kind;
    speech.speed = vehicle.GetFix().speed;
    speech.fixSeconds = vehicle.GetMotion().fixSeconds;
    speech.metres = place.distanceToTurn;
    speech.between = place.distanceBetween;
    if (partners.IsWalking()) speech.pace = kOnFoot;
    speech.followWithin = speech.pace.follow;
    // At 72 km/h, 20 seconds are 400 m. At 30 km/h they would be 167 m, which the pace for driving
    // raises to 300; from 90 km/h on it stays at 500.
    speech.prepareAt = std::clamp(z48Round<int32_t>(kLeadSeconds * speech.speed / kKmhPerMs), speech.pace.prepare,
                                  TSpeech::kMostPrepare);
    speech.laneSound =
        GetLaneSound(EvaluateLanes(info.lanes, speech.following, static_cast<uint32_t>(speech.between)), speech.next);

    // Compares the distance as the route counts it; PlanFollowing replaces it with the told one
    // later.
    const bool isLoose = !partners.IsWalking() && speech.between > speech.followWithin &&
                         (place.isWithoutCrossings || IsExit(speech.next));
    if (isLoose) speech.followWithin = 350;
    // The later of these lines win over the earlier ones, so their order matters.
    if (road.roadClass == kMotorwayClass) speech.followWithin = 1000;
    if (road.traits.IsRamp() && (road.roadClass == 1 || road.roadClass == 2)) speech.followWithin = 500;
    PlanNext(speech, partners);
    PlanFollowing(speech, partners);

    // Beyond the following manoeuvre the road goes on to one side only.
    const int32_t noteWithin = road.roadClass == kMotorwayClass ? 2000 : isLoose ? 1000 : 0;
    const ETurnSide side = ClassifyTurnSide(speech.following);
    // On a motorway with 1500 m between the two, followWithin goes from 1000 to 1501, so that the
    // note counts as near enough to be told along. The upper bound also keeps the default of
    // INT32_MAX from overflowing in the addition.
    if (speech.laneSound == 0 && road.roadClass <= 1 && place.isWithoutCrossings &&
        speech.between > speech.followWithin && speech.between < noteWithin && side != ETurnSide::Neither) {
        speech.followingWords.Set(side == ETurnSide::Left ? Sound::kMotorwayLeft : Sound::kMotorwayRight);
        speech.followWithin = speech.between + 1;
    }
    return speech;
}
