// Keeps one pass of a search to the roads that matter.
//
// Each side counts the links that it settles, layer by layer. When it has seen enough of one layer it is ready to rise,
// and with the next better road that it reaches it leaves that layer for good. When both sides have seen enough of the
// long-distance network they go over to its composed links. Legs that are too short for all this to set in early keep
// to a corridor towards the other waypoint.
//
// The shortest way takes small roads as readily as great ones. It leaves them behind only for want of memory, and keeps
// to an ellipse around the waypoints, so that this comes late.
#pragma once

#include <array>

#include "SearchSys/src/Routing/Search/SearchContext.h"

class CRoadHierarchy {
public:
    enum class EPass : uint8_t {
        Steep,       // rises early
        Flat,        // rises late, within the corridor
        SecondFlat,  // later still, and without one
        Exhaustive,  // leaves out nothing
    };

    CRoadHierarchy(const TSearchContext& context, const TLeg& leg, EPass pass);

    bool IsSteep() const { return m_pass == EPass::Steep; }

    // A side has taken a link out of its queue. False when it does not go on from there.
    bool Settle(ESearchSide side, const TRoadLink& road);
    // Whether a side looks at a link behind the one that it has settled, and that it has been let in there.
    bool Admits(ESearchSide side, const TRoadLink& from, const TConnection& next);
    void NoteEntered(ESearchSide side, const TRoadLink& from, const TRoadLink& next);
    bool WantsComposedLinks(ESearchSide side) const;
    void NoteComposedMeeting() { m_haveMetOnComposed = true; }

    bool MayTurnRound(ESearchSide side) const { return !m_sides[side].isReady[TRoadLink::kLocalLayer]; }
    bool IsTooFarToWalk() const;

    // Afterwards. A side that has left out nothing has found the best there is.
    bool HasLeftOut(ESearchSide side) const { return m_sides[side].hasLeftOut; }
    // The two sides have found the long-distance network too different for the pass to be trusted.
    bool IsUnbalanced() const;

private:
    static constexpr size_t kLayers = 4;

    struct TLimits {
        std::array<uint32_t, kLayers> settled;  // by layer
        uint32_t mostLocal;                     // whatever the other side has seen
        uint32_t network;
    };
    struct TSide {
        TTileId goal;
        std::array<uint32_t, kLayers> settled{};
        uint32_t settledCount = 0;
        std::array<bool, kLayers> isReady{};  // to leave that layer
        std::array<bool, kLayers> hasLeft{};
        uint8_t lowestLayer = TRoadLink::kLocalLayer;
        // Settled links of the long-distance network: composed ones and their parts.
        uint32_t networkCount = 0;
        uint64_t networkLength = 0;
        // In tiles: how near to the goal it has come, on plain links and on composed ones.
        int64_t nearest = INT32_MAX;
        int64_t nearestComposed = INT32_MAX;
        bool hasLeftOut = false;
    };

    static TLimits GetLimits(EPass pass);
    static TLimits GetLimitsOfShortest(size_t memory);
    bool IsFreeOfRules(const TRoadLink& road) const {
        return m_isWalking || m_pass == EPass::Exhaustive || road.IsFerry();
    }
    void UpdateReadiness(TSide& side, const TSide& other) const;
    bool IsInCorridor(TSide& side, const TRoadLink& from, const TConnection& next) const;
    bool IsInEllipse(TTileId tile) const;
    bool IsInComposedCorridor(TSide& side, TTileId tile) const;
    bool LooksAtAllLayers(const TSide& side, const TSide& other) const;

    const C3DFile& m_map;
    const EPass m_pass;
    const bool m_isShortest;
    const TLimits m_limits;
    const bool m_isWalking;
    int32_t m_corridorWidth = 0;  // in tiles; 0: there is none
    bool m_haveMetOnComposed = false;
    std::array<TSide, 2> m_sides;
};
