// The vehicle on a route, and the traffic around it.
#pragma once

#include "SearchSys/src/Routing/RoadBlocks.h"
#include "tests/support/map/RouteNet.h"

// Stands in for both the matcher and the traffic source. Tests fill the public lists, and what the
// engine tells about the old route can be read from oldTotals.
class TestVehicle final : public IRouteMatcher, public ITmcBlocks {
public:
    std::vector<TRoadBlock> blocks;
    std::vector<TMessage> messages;
    std::vector<TLinkRef> candidates;
    TTotals oldTotals;

    ITmcBlocks* GetTmc() const override { return const_cast<TestVehicle*>(this); }
    // An empty match, so the engine learns nothing here about where the vehicle is.
    TMatch GetMatch() const override { return {}; }
    bool IsCandidate(const TLinkRef& link) const override { return std::ranges::count(candidates, link) > 0; }
    void SetOldTotals(const TTotals& totals) override { oldTotals = totals; }
    void RestartMatching() override {}
    void OnSegmentsChanged() override {}

    z48PMutex& GetLock() const override { return m_lock; }
    std::span<const TRoadBlock> GetTmcBlocks() const override { return blocks; }
    int32_t GetMessageCount(ESet set) const override {
        return set == ESet::Server ? static_cast<int32_t>(messages.size()) : 0;
    }
    // The index counts within messages whatever the set, and at() throws if it is out of range.
    TMessage GetMessage(ESet, int32_t index) const override { return messages.at(index); }

private:
    // Mutable because GetLock() is const but has to hand out a lock that can be taken.
    mutable z48PMutex m_lock;
};
