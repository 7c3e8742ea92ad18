/*
 * Keeps the reached links, their costs and a heap of waiting states in one block of lent memory.
 * Reach adds or cheapens a state and PopMin settles the cheapest one, whose neighbours the caller
 * then reaches with it as predecessor. Both find a state by its number, twice the place of its
 * link plus one for travel against it.
 */
#include "SearchSys/src/Routing/Search/SearchTree.h"

#include <algorithm>
#include <functional>

namespace {

template <class T>
std::span<T> Carve(std::span<uint8_t>& memory, size_t count) {
    const std::span<T> part(reinterpret_cast<T*>(memory.data()), count);
    memory = memory.subspan(count * sizeof(T));
    return part;
}

}  // namespace

// The queue comes first for its stricter alignment. Each link takes 32 bytes, 24 of its own and
// two index slots: 1,000,000 bytes leave 800,000 behind the queue, enough for 25,000 links.
CSearchTree::CSearchTree(std::span<uint8_t> memory) {
    m_queue = Carve<uint64_t>(memory, kQueueBytes / sizeof(uint64_t));
    const size_t capacity = memory.size() / (sizeof(TLinkInfo) + 2 * sizeof(uint32_t));
    m_links = Carve<TLinkInfo>(memory, capacity);
    m_index = Carve<uint32_t>(memory, 2 * capacity);
    ResizeIndex(2048);
}

uint32_t& CSearchTree::FindSlot(const TLinkRef& link) const {
    size_t slot = uint64_t{HashLink(link)} * m_indexSize >> 32;
    while (m_index[slot] != kFree && m_links[m_index[slot]].link != link) {
        if (++slot == m_indexSize) slot = 0;
    }
    return m_index[slot];
}

void CSearchTree::ResizeIndex(size_t size) {
    m_indexSize = std::min(size, m_index.size());
    std::ranges::fill(m_index.first(m_indexSize), kFree);
    for (uint32_t i = 0; i < m_linkCount; ++i) FindSlot(m_links[i].link) = i;
}

CSearchTree::TState CSearchTree::Find(const TWayStep& step) const {
    const uint32_t index = FindSlot(step.link);
    if (index == kFree) return kNoState;
    const TState state = 2 * index + step.against;
    return GetLabel(state).cost == kUnreached ? kNoState : state;
}

CSearchTree::TState CSearchTree::Insert(const TWayStep& step) {
    uint32_t& slot = FindSlot(step.link);
    if (slot != kFree) return 2 * slot + step.against;
    if (m_linkCount == m_links.size()) return kNoState;
    const uint32_t index = slot = static_cast<uint32_t>(m_linkCount++);
    // The lent memory holds anything at first, so both directions are set to unreached here.
    m_links[index] = {step.link, {}};
    // This moves the slots, so the reference must not be used afterwards.
    if (2 * m_linkCount > m_indexSize) ResizeIndex(4 * m_indexSize);
    return 2 * index + step.against;
}

CSearchTree::TState CSearchTree::AddRoot(const TWayStep& step, int32_t cost) {
    const TState state = Insert(step);
    if (state != kNoState) GetLabel(state) = {static_cast<uint32_t>(cost), true, kNoState};
    return state;
}

bool CSearchTree::Reach(const TWayStep& step, int32_t cost, TState predecessor) {
    const TState state = Insert(step);
    if (state == kNoState) return false;
    if (IsSettled(state) || GetCost(state) <= cost) return true;
    // Checked before the label changes, or the state would have a cost that no queue entry stands
    // for.
    if (m_queueSize == m_queue.size()) return false;
    GetLabel(state) = {static_cast<uint32_t>(cost), false, predecessor};
    m_queue[m_queueSize++] = uint64_t{static_cast<uint32_t>(cost)} << 32 | state;
    std::push_heap(m_queue.data(), m_queue.data() + m_queueSize, std::greater());
    return true;
}

void CSearchTree::DropFirst() {
    std::pop_heap(m_queue.data(), m_queue.data() + m_queueSize--, std::greater());
}

CSearchTree::TState CSearchTree::PopMin() {
    const auto state = static_cast<TState>(m_queue[0]);
    GetLabel(state).isSettled = true;
    while (HasWaiting() && IsSettled(static_cast<TState>(m_queue[0]))) DropFirst();
    return state;
}
