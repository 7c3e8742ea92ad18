// The traffic messages, their links, and the road blocks that routes avoid.
//
// Messages of the server and road blocks of the user are kept apart, so that a download leaves the user's alone. The
// road blocks of both are one list, which routes search by their links.
//
// What a download brings is gathered aside until it is whole. Up to then the messages before it hold, and nobody ever
// sees half of them.
//
// The engine thread changes all this, and only under the lock; it may read without. Other threads read under the lock.
#pragma once

#include <array>
#include <memory>

#include "SearchSys/src/Traffic/TmcData.h"
#include "SearchSys/src/Traffic/TrafficMessage.h"

class CTmcStore final : public ITmcBlocks {
public:
    struct TEntry {
        TTrafficMessageEx message;
        std::unique_ptr<ITmcItem> item;  // that stands for it on the map
    };
    struct TSet {
        z48std::vector<TEntry> entries;
        z48std::vector<TTmcLink> links;  // in the order of their messages

        std::span<const TTmcLink> GetLinksOf(const TTrafficMessageEx& message) const {
            return {std::ranges::lower_bound(links, message.index, {}, &TTmcLink::message),
                    std::ranges::upper_bound(links, message.index, {}, &TTmcLink::message)};
        }
    };

    z48PMutex& GetLock() const override { return m_lock; }
    std::span<const TRoadBlock> GetTmcBlocks() const override { return m_blocks; }
    int32_t GetMessageCount(ESet set) const override { return static_cast<int32_t>(Get(set).entries.size()); }
    TMessage GetMessage(ESet set, int32_t index) const override;

    const TSet& Get(ESet set) const { return m_sets[static_cast<size_t>(set)]; }
    // Null for an index outside the list.
    const TEntry* Find(ESet set, int32_t index) const {
        return index >= 0 && index < GetMessageCount(set) ? &Get(set).entries[static_cast<size_t>(index)] : nullptr;
    }

    // What is added to one of the sets.
    struct TAddition {
        z48std::vector<TEntry> entries;
        z48std::vector<TTmcLink> links;
        z48std::vector<TRoadBlock> blocks;
    };
    void Add(ESet set, TAddition&& addition);
    void Gather(TAddition&& addition);
    int32_t GetGatheredCount() const { return static_cast<int32_t>(m_gathered.entries.size()); }
    void DropGathered() { m_gathered = {}; }
    // Exchanges what has been gathered and the messages of the server.
    void SwapGathered();
    // With its links and road blocks.
    void Clear(ESet set);
    void DropItems();
    TUserChanges GetUserChanges() const override;
    void OnUserChangesSent() override;
    void OnUserChangesLost() override;

private:
    TSet& Change(ESet set) { return m_sets[static_cast<size_t>(set)]; }

    mutable z48PMutex m_lock;
    std::array<TSet, 2> m_sets;
    z48std::vector<TRoadBlock> m_blocks;
    TAddition m_gathered;  // the engine thread's own
    bool m_isUserCleared = false;
    bool m_isUserAdded = false;
};
