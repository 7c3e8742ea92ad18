// What voice guidance has to say of the next two manoeuvres, and when.
#pragma once

#include "SearchSys/src/Navigation/PromptSounds.h"
#include "SearchSys/src/Navigation/RoutePosition.h"
#include "SearchSys/src/Navigation/Vehicle.h"

// What there is to say, and how far ahead of it the vehicle is.
struct TSpeech {
    static constexpr int32_t kMostPrepare = 500, kExitPrepare = 700;  // metres before a manoeuvre

    // What is near, in metres.
    struct TPace {
        int32_t prepare;   // before a manoeuvre that there is time to look out for
        int32_t now;       // before one that is told as being here
        int32_t atOnce;    // between two that are told in one breath
        int32_t follow;    // between two that are told together
        int32_t clear;     // behind a side road that nobody takes for the manoeuvre
        int32_t sideRoad;  // before one that can still be told of
        int32_t passing;   // before one that lies behind when the prompt has been heard
    };

    const TRoutePosition& place;
    const TNavInfo& info;

    EManoeuvre next = EManoeuvre::None;
    EManoeuvre following = EManoeuvre::None;
    CSounds nextWords{};
    CSounds followingWords{};
    uint16_t laneSound = 0;

    double speed = 0;  // km/h
    int32_t fixSeconds = 1;
    int32_t metres = 0;    // to the next manoeuvre, as the route counts them
    int32_t distance = 0;  // as they are told
    int32_t between = INT32_MAX;
    TPace pace{.prepare = 300, .now = 70, .atOnce = 126, .follow = 250, .clear = 125, .sideRoad = 60, .passing = 20};
    int32_t prepareAt = 0;
    bool isExtra = false;  // the driver has asked early: the usual warning is still to come
    int32_t nowAt = 0;
    int32_t followWithin = 0;  // the following manoeuvre is told, too
    bool isBeforeTunnel = false;
    uint16_t motorwayNote = 0;
    // Warnings that have not been given yet, and whether one must not wait for the manoeuvre to be told.
    bool isRestrictedNoteDue = false;
    bool isMarkedNoteDue = false;
    bool isNotePending = false;

    // Two turns in one manoeuvre. Where it is told with the one before it, only the first of them is.
    static bool HasTwoTurns(EManoeuvre kind) {
        return kind == EManoeuvre::LeftThenRight || kind == EManoeuvre::RightThenLeft;
    }

    bool IsNoteDue() const { return isRestrictedNoteDue || isMarkedNoteDue; }
    // Those that could be taken for the one that is meant.
    int32_t GetSideRoads() const { return IsFork(next) ? place.sameTurns.likely : place.sameTurns.all; }
    // Where the side roads before it need no counting.
    bool IsPlainWayOut() const { return IsExit(next) || (IsFork(next) && place.sameTurns.likely == 0); }

    // What the vehicle covers before the driver can act. Where fixes are seldom, he is told half the time between two
    // earlier: the one at which it is due comes as much too late, on average.
    int32_t GetReaction() const {
        const int32_t late = z48Round<int32_t>(speed / kKmhPerMs * (fixSeconds - 1) / 2);
        return z48Round<int32_t>(speed / 4) + 2 * std::max(z48Round<int32_t>(speed - 40), 0) + late;
    }
};

// Nothing is due by it yet: that hangs on what has been said already.
TSpeech PlanSpeech(const TNavPartners& partners, const CVehicle& vehicle, const TRoutePosition& place,
                   const TNavInfo& info);
