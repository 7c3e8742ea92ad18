// Which roads in view are worth a name or a number? Each of their links gets a candidate for its street name, and one
// for each number. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"
#include "Engine/Managers/Labels/Candidates/LabelSources.h"
#include "Engine/MapRes/RoaTileData.h"

class CRoadLabelCollector {
public:
    void CollectRoadLabels(const TLabelSources& sources, CLabelCandidates& candidates);

private:
    // What the links of one class get.
    struct TWanted {
        uint32_t roadClass = 0;
        bool names = false;
        bool numbers = false;
        std::optional<uint32_t> leastLength = {};  // of all that is in view of a road, in pixels
    };
    struct TRoadLength {
        uint64_t road;
        uint32_t length;
    };

    static TWanted ChooseWanted(const TLabelSources& sources, uint32_t roadClass);
    void AccumulateRoadLengths(const TLabelSources& sources, const TVisibleLinks::TList& links);
    uint32_t GetRoadLength(uint64_t road) const;
    void CollectLink(const TLabelSources& sources, const TWanted& wanted, const TVisibleLinks::TEntry& entry,
                     CLabelCandidates& candidates) const;

    z48std::vector<TRoadLength> m_lengths;  // by road
};
