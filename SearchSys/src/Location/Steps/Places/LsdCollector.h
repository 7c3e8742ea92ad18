// Collects all that an area has in the selected file, from the lists that tell where each record lies.
#pragma once

#include "SearchSys/src/Location/Steps/Places/PlaceCandidates.h"

class CLsdCollector {
public:
    CLsdCollector(CSearchContext& context, CWantedRanges& ranges, CStepCandidates& found)
        : m_context(context), m_ranges(ranges), m_found(found) {}

    [[nodiscard]] bool CollectLsdCandidates();

private:
    bool CollectList(ELocationClass of);
    bool Refill();
    int32_t ReadNearestCell();

    CSearchContext& m_context;
    CWantedRanges& m_ranges;
    CStepCandidates& m_found;

    uint32_t m_position = 0;  // of the window
    uint32_t m_unread = 0;    // bytes behind it
    z48PByteCursor m_from;
    std::array<uint8_t, 8192> m_window;
};
