// Of symbols that stand close together one is drawn for all: the representative of their group.
//
// A group is the candidates that name the same representative. They are of its kind and its tile, and stay with it from
// frame to frame, until the view has pulled them apart or the representative has gone.
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"

class CPoiGroups {
public:
    struct TView {
        vec2i symbolSize;  // those that are nearer to each other on both axes group
        int32_t scale = 1;
        bool isTilted = false;  // far enough for distances on the screen to change as the map moves
        bool hasZoomedIn = false;
    };

    // The candidates are sorted, and the points of interest among them know their pixels.
    void GroupPoiIcons(CLabelCandidates& candidates, const TView& view);
    // All of the label's group, the representative first. Nothing for a symbol that stands alone.
    static void FindPoiGroup(const CLabelCandidates& candidates, const CNodeLabel& label,
                             z48std::vector<const CNodeLabel*>& group);

private:
    // The screen is cut into cells of the size of a symbol, so that each is compared with its neighbours only.
    struct TEntry {
        std::pair<int32_t, int32_t> cell;  // row, column
        CNodeLabel* label;
    };

    void UpdatePoiGroups(CLabelCandidates& candidates, const TView& view);
    bool TakeInNeighbours(const CNodeLabel& label, const TView& view);

    z48std::vector<CNodeLabel*> m_pois;
    z48std::vector<TEntry> m_cells;  // those that are in no other's group, by cell
    bool m_hasChanged = false;
};
