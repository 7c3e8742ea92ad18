// Chooses the candidates that are read: so many towns, so many points of interest and so many streets that the list is
// full and has some of each.
#pragma once

#include "SearchSys/src/Location/Text/Candidates.h"

struct TLocSortIndex {
    TLocMainIndex candidate;
    TLinkRef address;  // the link of a street that has the house number
};

class CSortIndex {
public:
    CSortIndex(CSearchContext& context, const TTextSearch& search);

    // Of those that are found and those that were saved, in the order of their kinds and records.
    [[nodiscard]] bool BuildSortIndex(TCandidates candidates);
    std::span<const TLocSortIndex> Get() const { return m_index; }

private:
    enum EGroup : uint8_t { Towns, ImportantPois, SimplePois, Streets, kGroups };
    struct TGroup {
        std::span<const TLocMainIndex> candidates;
        int32_t taken = 0;
        bool hasHits = false;            // one that was looked at has a token in its name, or as its category
        uint32_t bound = 0;              // up to that distance it may have more than its quota
        uint32_t farthest = UINT32_MAX;  // of towns
    };

    static EGroup GetGroup(const TLocMainIndex& candidate);
    static bool HasHits(const TLocMainIndex& candidate);

    uint32_t GetReachOf(uint32_t distance) const;
    bool TakeNearest(TCandidates& candidates);
    bool TakeByQuotas(TCandidates& candidates);
    void Select(EGroup which, int32_t quota);
    bool WriteGroup(EGroup which);
    bool Write(const TLocMainIndex& candidate);

    CSearchContext& m_context;
    const TTextSearch& m_search;
    const int32_t m_wanted;
    const int32_t m_townQuota;
    // How far a location may lie from the centre of its cell.
    const uint32_t m_cellRadius;
    std::array<TGroup, kGroups> m_groups;
    z48std::vector<TLocSortIndex> m_index;
};
