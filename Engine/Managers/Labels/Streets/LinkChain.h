// Which links of a road follow each other? They are joined end to end into as few lines as a walk finds.
#pragma once

#include "Engine/Managers/Labels/Candidates/Label.h"
#include "Platform/Core/Z48Std.h"

// Whether the box of a's link is smaller than that of b's, by width and height together.
bool LinkExtentLess(const CRoadLabel& a, const CRoadLabel& b);

// Links are found by their ends in a sorted table, so that a motorway of a thousand links costs no more for each than a
// lane of three. The memory stays from one road to the next.
class CLinkChain {
public:
    // Their links have points. They are tried in this order, and must stay.
    void Begin(std::span<CRoadLabel* const> labels);
    // The next line: from the first link that is left, it grows at both ends. Empty when none is left.
    std::span<const vec2i> ChainRoadLinks();
    // Those of that line, as they have joined it.
    std::span<CRoadLabel* const> GetChained() const { return m_chained; }

private:
    static constexpr uint32_t kNoLink = UINT32_MAX;

    struct TEnd {
        std::pair<int32_t, int32_t> point;
        uint32_t link;

        auto operator<=>(const TEnd&) const = default;
    };

    uint32_t FindLinkAt(const vec2i& point) const;
    std::span<const vec2i> Take(uint32_t link);

    std::span<CRoadLabel* const> m_labels;
    z48std::vector<TEnd> m_ends;
    z48std::vector<uint8_t> m_isTaken;
    uint32_t m_firstLeft = 0;

    z48std::vector<vec2i> m_line;
    z48std::vector<vec2i> m_backward;  // from the line's first point to what lies before it
    z48std::vector<CRoadLabel*> m_chained;
};
