/*
 * Keeps the messages and links of server and user in two sets, and the road blocks of both in one
 * list. Content is either added at once, or gathered aside without the lock and then exchanged for
 * the server's set in one step. Links stay sorted by message, because GetLinksOf searches them by
 * halves, and blocks by link. Two flags and the mark on each link tell which of the user's changes
 * have yet to go out with a request.
 */
#include "SearchSys/src/Traffic/TmcStore.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

namespace {

template <class T>
void MoveBehind(z48std::vector<T>& to, z48std::vector<T>& from) {
    to.insert(to.end(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
}

void SortByMessage(z48std::vector<TTmcLink>& links) {
    std::ranges::stable_sort(links, {}, &TTmcLink::message);
}

// Of those on one link the first counts: a closure, or what leaves the least of the speed, whoever tells of it.
void SortByLink(z48std::vector<TRoadBlock>& blocks) {
    // False sorts before true, so on one link a block with a negative message number leads. Among
    // the others a factor below 0 counts as 0: factors 0.5, -1 and 0.2 end up as -1, 0.2, 0.5.
    std::ranges::stable_sort(blocks, {}, [](const TRoadBlock& block) {
        const float left = block.reduceFactor > 0 ? block.reduceFactor : 0;
        return std::tuple(block.link, block.message >= 0, left);
    });
}

}  // namespace

ITmcBlocks::TMessage CTmcStore::GetMessage(ESet set, int32_t index) const {
    const TEntry* const entry = Find(set, index);
    if (!entry) return {};
    return {entry->message.speedEffect, entry->message.position, entry->message.text, entry->message.time};
}

void CTmcStore::Add(ESet set, TAddition&& addition) {
    z48PMutexLock lock(m_lock);
    if (set == ESet::User && !addition.blocks.empty()) m_isUserAdded = true;
    TSet& to = Change(set);
    MoveBehind(to.entries, addition.entries);
    MoveBehind(to.links, addition.links);
    SortByMessage(to.links);
    MoveBehind(m_blocks, addition.blocks);
    SortByLink(m_blocks);
}

void CTmcStore::Gather(TAddition&& addition) {
    MoveBehind(m_gathered.entries, addition.entries);
    MoveBehind(m_gathered.links, addition.links);
    MoveBehind(m_gathered.blocks, addition.blocks);
}

// All that may run out of memory comes first.
void CTmcStore::SwapGathered() {
    // The exchange below replaces the whole list, so without these copies a download would take
    // the user's road blocks away.
    std::ranges::copy_if(m_blocks, std::back_inserter(m_gathered.blocks), &TRoadBlock::IsOfUser);
    SortByLink(m_gathered.blocks);
    SortByMessage(m_gathered.links);
    z48PMutexLock lock(m_lock);
    // Afterwards m_gathered holds the former content, which has to be dropped before anything new
    // is gathered.
    std::swap(Change(ESet::Server).entries, m_gathered.entries);
    std::swap(Change(ESet::Server).links, m_gathered.links);
    std::swap(m_blocks, m_gathered.blocks);
}

void CTmcStore::Clear(ESet set) {
    z48PMutexLock lock(m_lock);
    if (set == ESet::User) m_isUserCleared = true;
    Change(set) = {};
    // The common list has no sets, so the block itself tells whose it is.
    std::erase_if(m_blocks, [&](const TRoadBlock& block) { return block.IsOfUser() == (set == ESet::User); });
}

void CTmcStore::DropItems() {
    z48PMutexLock lock(m_lock);
    for (TSet& set : m_sets) {
        for (TEntry& entry : set.entries) entry.item.reset();
    }
    for (TEntry& entry : m_gathered.entries) entry.item.reset();
}

ITmcBlocks::TUserChanges CTmcStore::GetUserChanges() const {
    z48PMutexLock lock(m_lock);
    TUserChanges changes = {m_isUserCleared, m_isUserAdded, {}};
    if (!changes.cleared && !changes.added) return changes;
    for (const TTmcLink& link : Get(ESet::User).links) {
        if (!link.isSent) changes.links.push_back({link.link, link.roadClass});
    }
    return changes;
}

void CTmcStore::OnUserChangesSent() {
    z48PMutexLock lock(m_lock);
    if (!m_isUserCleared && !m_isUserAdded) return;
    m_isUserCleared = m_isUserAdded = false;
    for (TTmcLink& link : Change(ESet::User).links) link.isSent = true;
}

void CTmcStore::OnUserChangesLost() {
    z48PMutexLock lock(m_lock);
    z48std::vector<TTmcLink>& links = Change(ESet::User).links;
    for (TTmcLink& link : links) link.isSent = false;
    // Together with the unsent links this makes the next changes a fresh start: clear everything,
    // then add each link there is.
    m_isUserCleared = true;
    m_isUserAdded = !links.empty();
}
