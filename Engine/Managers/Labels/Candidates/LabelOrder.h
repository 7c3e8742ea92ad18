// Which of two candidates gets the room first?
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"

struct TLabelOrder {
    // How much it counts that a label was shown in the last frame.
    enum class ERanking : uint8_t {
        WithinKind,  // only among equals: the flat map keeps its labels by itself
        Ranked,      // more than the kind, among streets, areas and symbols
        Driving,     // among names, among numbers and among symbols; what names the road comes before symbols
    };

    bool LabelPrecedes(const CLabel& a, const CLabel& b) const;
    // Driving is no strict order. A heap sort is safe with that, and one that is in order stays as it is.
    void SortLabels(CLabelCandidates::TList& labels) const;

    ERanking ranking = ERanking::WithinKind;
    bool landmarksFirst = false;
};
