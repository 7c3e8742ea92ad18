// Decides the manoeuvres of a route, junction by junction.
//
// Where divided roads cross or a lane cuts the corner, the route passes several junctions that make one turn, and the
// driver is told that one, at the place where he enters. A link between two of them goes on inside. If its junction has
// no manoeuvre, or puts it off because it is only the beginning of one, the decision is deferred: the junctions that
// follow are measured from the entry, until one of them decides. After some metres in which nothing was put off the
// entry is too far back, and the decision is forced where the route is.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Turns/Turn.h"

struct TDecision {
    TTurn turn;               // its kind is the one decided; None also while the decision is deferred
    TApproach approach;       // of the manoeuvre
    TOpenDecision state{};    // as it was judged
    bool isAtEntry = false;   // the manoeuvre is told where the complex junction was entered
    bool isInside = false;    // the link that is taken lies within a manoeuvre
    bool wasOutside = false;  // that before it does not, whatever was said of it
    uint8_t leftMark = 0;     // of ESideMark
    uint8_t rightMark = 0;
};

class CComplexJunction {
public:
    explicit CComplexJunction(const TTurnRules& rules) : m_rules(rules) {}

    // The junctions in their order.
    TDecision Decide(const TJunction& junction);
    // Whether the next junction belongs to a manoeuvre that began before it.
    bool IsDeferred() const { return m_state.IsDeferred(); }
    // At a waypoint, and where something else is told in place of what was decided.
    void Abandon();

private:
    // What is gathered from the entry on.
    struct TEntry {
        TApproach approach;
        z48std::vector<TBranch> branches;
        bool isFromCarriageway = false;
        EManoeuvre putOffKind = EManoeuvre::None;
        uint8_t leftMarks = 0;  // of all its links
        uint8_t rightMarks = 0;
    };

    void Enter(const TJunction& junction);
    TDecision Judge(const TJunction& junction, bool isForced);
    void LookAhead(const TJunction& junction);
    TTurn JudgeFromEntry(const TJunction& junction);
    void CrossDividedRoad(TTurn& turn, const TJunction& junction);
    void JudgeWithOwnBranches(TTurn& turn, const TJunction& junction) const;
    bool JudgeByItself(TTurn& turn, const TJunction& junction) const;

    void PredictBear(const TTurn& turn, const TJunction& junction);
    bool TakesSecondRoad(const TTurn& turn, const TJunction& junction) const;
    bool GoesOn(const TTurn& turn, const TJunction& junction) const;
    bool HidesSideRoad(const TTurn& turn, const TJunction& junction) const;
    bool IsOnlyBeginning(const TTurn& turn, const TJunction& junction) const;
    bool IsTakenBack(const TTurn& turn) const;
    EManoeuvre AllowForSideRoadsPassed(EManoeuvre kind) const;
    uint8_t GetSideMark(const TTurn& turn, const TSideKinds& side, const TJunction& junction) const;
    bool IsInternal(const TRoad& out) const { return out.traits.IsInternal() || m_state.isUnmarked; }

    const TTurnRules m_rules;
    TOpenDecision m_state;
    TEntry m_entry;
    bool m_wasUnmarked = false;                 // at the junction before
    std::optional<TBearings> m_bearingsBefore;  // over a link whose own direction tells nothing
};
