// The links that one side of a search has reached, and the queue of those that it has yet to go on from. It lives in
// memory that it is lent, and touches no more of that than it fills.
//
// A link is reached in each direction of travel for itself: these are its two states. A state is waiting while its cost
// may still fall, and settled once it has left the queue. Predecessors are settled states, so their chains never change
// and never form a ring.
#pragma once

#include <cstdint>
#include <span>

#include "SearchSys/src/Routing/Search/RoadLink.h"

class CSearchTree {
public:
    using TState = uint32_t;
    static constexpr TState kNoState = UINT32_MAX;
    static constexpr size_t kQueueBytes = 200000;
    static constexpr size_t kLeastBytes = kQueueBytes + 5000;

    // At least kLeastBytes, aligned as the heap does it.
    explicit CSearchTree(std::span<uint8_t> memory);

    // Where the side begins: settled at once. None when there is no room.
    TState AddRoot(const TWayStep& step, int32_t cost);
    // Queues a state, unless it has been reached as cheaply. False when there is no room.
    [[nodiscard]] bool Reach(const TWayStep& step, int32_t cost, TState predecessor);

    bool HasWaiting() const { return m_queueSize > 0; }
    size_t GetWaitingCount() const { return m_queueSize; }
    // Only while there are some.
    int32_t GetLeastCost() const { return static_cast<int32_t>(m_queue[0] >> 32); }
    TState PopMin();

    // Their states are numbered in the order in which they were reached, two for each.
    size_t GetLinkCount() const { return m_linkCount; }
    bool HasReached(const TLinkRef& link) const { return FindSlot(link) != kFree; }
    TState Find(const TWayStep& step) const;
    TWayStep GetStep(TState state) const { return {m_links[state / 2].link, state % 2 != 0}; }
    int32_t GetCost(TState state) const { return GetLabel(state).cost; }
    bool IsSettled(TState state) const { return GetLabel(state).isSettled; }
    TState GetPredecessor(TState state) const { return GetLabel(state).predecessor; }

private:
    static constexpr uint32_t kFree = UINT32_MAX;
    static constexpr uint32_t kUnreached = INT32_MAX;

    struct TLabel {
        uint32_t cost : 31 = kUnreached;
        uint32_t isSettled : 1 = false;
        TState predecessor = kNoState;
    };
    struct TLinkInfo {
        TLinkRef link;
        TLabel labels[2];
    };
    static_assert(sizeof(TLinkInfo) == 24, "how far a search can get in its memory depends on it");

    TLabel& GetLabel(TState state) const { return m_links[state / 2].labels[state % 2]; }
    uint32_t& FindSlot(const TLinkRef& link) const;
    TState Insert(const TWayStep& step);
    void ResizeIndex(size_t size);
    void DropFirst();

    // A heap of cost and state, the least first. A state whose cost falls is added again; what it leaves behind is
    // dropped when it comes to the top.
    std::span<uint64_t> m_queue;
    size_t m_queueSize = 0;
    std::span<TLinkInfo> m_links;  // in the order in which they were reached
    size_t m_linkCount = 0;
    std::span<uint32_t> m_index;  // of the links, by open addressing; at most half full
    size_t m_indexSize = 0;
};
