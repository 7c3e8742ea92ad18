// What the roads beside the route make of a turn: a bear or a sharp one, a fork, an exit, or nothing worth telling.
#pragma once

#include "SearchSys/src/Routing/Turns/Turn.h"

// "Turn left" will not do where there are two roads on the left.
void RefineTurn(TTurn& turn, const TJunction& junction, const TOpenDecision& decision);
// Whether a driver who is told nothing could go wrong, also where the route goes straight on.
void JudgeFork(TTurn& turn, const TJunction& junction, const TOpenDecision& decision, const TTurnRules& rules);

// These answer the kind that is given where it is no exit.
enum class ESignedExit : uint8_t { None, Numbered, Unnumbered };
EManoeuvre FindExit(EManoeuvre kind, const TTurn& turn, const TJunction& junction, ESignedExit sign,
                    const TTurnRules& rules);
// The route stays on a main road while a ramp leaves it.
bool PassesExit(const TTurn& turn, const TJunction& junction, const TTurnRules& rules);
// TPathSegment::TurnOff: a manoeuvre at speed, which guidance tells early.
bool IsFastFork(const TTurn& turn, const TJunction& junction, int32_t metresInside);
