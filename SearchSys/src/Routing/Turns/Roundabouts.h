// Makes two manoeuvres of a roundabout: one that enters it and tells which exit to take, and one that leaves it.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Turns/Turn.h"

struct TRoundaboutExit {
    static constexpr int32_t kUnknown = -1;

    EManoeuvre kind = EManoeuvre::None;
    int32_t number = kUnknown;  // from 1 on
    bool isPlain = false;       // told as leaving the ring, and as no turn of its own
};

// The kind at a junction that leads onto a ring.
EManoeuvre EnterRoundabout(const TTurn& turn, const TJunction& junction);
// Whether a road leaves the ring at a junction within it.
bool HasRoundaboutExit(const TJunction& junction, const TTurnRules& rules);
// Just entered: the junction before has told the entry.
TRoundaboutExit LeaveRoundabout(const TTurn& turn, const TJunction& junction, int32_t exitsPassed, bool isJustEntered,
                                const TTurnRules& rules);
