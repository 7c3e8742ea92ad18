// The traffic messages, their links, and the road blocks that routes avoid.
//
// Messages of the server and road blocks of the user are kept apart, so that a download leaves the user's alone. The
// road blocks of both are one list, which routes search by their links.
//
// The engine thread changes all this, and only under the lock; it may read without. Other threads read under the lock.
#pragma once

#include <array>

#include "SearchSys/src/Traffic/TrafficMessage.h"

class CTmcStore final : public ITmcBlocks {
public:
    using TMessages = z48std::deque<TTrafficMessageEx>;
    using TLinks = z48std::vector<TTmcLink>;

    z48PMutex& GetLock() const override { return m_lock; }
    std::span<const TRoadBlock> GetTmcBlocks() const override { return m_blocks; }
    int32_t GetMessageCount(ESet set) const override { return static_cast<int32_t>(GetMessages(set).size()); }
    // An empty one for an index outside the list.
    TMessage GetMessage(ESet set, int32_t index) const override;

    const TMessages& GetMessages(ESet set) const { return Get(set).messages; }
    // In the order of their messages.
    const TLinks& GetLinks(ESet set) const { return Get(set).links; }

    // Under the lock.
    TMessages& ChangeMessages(ESet set) { return Get(set).messages; }
    TLinks& ChangeLinks(ESet set) { return Get(set).links; }
    z48std::vector<TRoadBlock>& ChangeBlocks() { return m_blocks; }
    void SortRoadBlocks() { std::ranges::stable_sort(m_blocks, {}, &TRoadBlock::link); }

    // With its links and road blocks.
    void Clear(ESet set);

private:
    struct TSet {
        TMessages messages;
        TLinks links;
    };
    TSet& Get(ESet set) { return m_sets[static_cast<size_t>(set)]; }
    const TSet& Get(ESet set) const { return m_sets[static_cast<size_t>(set)]; }

    mutable z48PMutex m_lock;
    std::array<TSet, 2> m_sets;
    z48std::vector<TRoadBlock> m_blocks;
};
