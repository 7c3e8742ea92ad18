// Decides the manoeuvres of a route, junction by junction.
//
// Where divided roads cross or a lane cuts the corner, the route passes several junctions that make one turn, and the
// driver is told that one, at the place where he enters. A link of such a kind makes a decision pending. If its
// junction has no manoeuvre, or puts it off because more of it is to come, the decision is deferred: the junctions that
// follow are measured from the entry, until one of them decides. After 30 metres in which nothing was put off the entry
// is too far back, and the decision is forced where the route is.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Turns/Turn.h"

struct TDecision {
    TTurn turn;                       // its kind is the one decided; None also while the decision is deferred
    TApproach approach;               // of the manoeuvre
    TOpenDecision state;              // as it was judged
    bool isAtEntry = false;           // the manoeuvre is told where the complex junction was entered
    bool isInside = false;            // the link that is taken lies within a manoeuvre
    bool leavesInsideBehind = false;  // the one before has turned out not to
    uint8_t leftMark = 0;             // of ESideMark
    uint8_t rightMark = 0;
};

class CComplexJunction {
public:
    explicit CComplexJunction(const TTurnRules& rules) : m_rules(rules) {}

    // The junctions in their order.
    TDecision Decide(const TJunction& junction);
    // Whether the next junction belongs to a manoeuvre that began before it.
    bool IsDeferred() const { return m_state.isDeferred; }
    // At a waypoint, and where something else is told in place of what was decided.
    void Abandon();

private:
    // What is gathered from the entry on.
    struct TEntry {
        TApproach approach;
        bool isFromCarriageway = false;
        EManoeuvre firstKind = EManoeuvre::None;
        EManoeuvre carriedKind = EManoeuvre::None;
        std::optional<EManoeuvre> predictedKind{};
        std::optional<int32_t> runningDistance{};  // metres of the links into which the route has turned
        uint8_t leftMarks = 0;                     // of all its links
        uint8_t rightMarks = 0;
    };

    void Enter(const TJunction& junction);
    TDecision Judge(const TJunction& junction, bool isForced);
    TTurn JudgeFromEntry(const TJunction& junction);
    void JudgeWithOwnBranches(TTurn& turn, const TJunction& junction);
    bool JudgeByItself(TTurn& turn, const TJunction& junction) const;

    void LookForInterchange(TTurn& turn, const TJunction& junction);
    void PredictBear(const TTurn& turn, const TJunction& junction);
    bool StaysPending(const TTurn& turn, const TJunction& junction, bool isForced) const;
    bool HidesSideRoad(const TTurn& turn, const TJunction& junction) const;
    bool DoesNextJunctionMatter(const TJunction& junction) const;
    bool IsPutOff(const TTurn& turn, const TJunction& junction) const;
    EManoeuvre AllowForSideRoadsPassed(EManoeuvre kind, const TJunction& junction) const;
    uint8_t GetSideMark(const TTurn& turn, const TSideKinds& side, const TJunction& junction) const;
    bool IsInternal(const TRoad& out) const { return out.traits.IsInternal() || m_state.isInterchange; }

    const TTurnRules m_rules;
    TOpenDecision m_state;
    TEntry m_entry;
    z48std::vector<TBranch> m_entryBranches;
    bool m_wasInterchange = false;
    bool m_keepsApproach = false;  // over a link that is too short to have a direction
};
