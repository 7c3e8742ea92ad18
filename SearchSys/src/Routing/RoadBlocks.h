// What routes know of the traffic. The store of traffic messages, CTmc, implements it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Time/Time.h"
#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Routing/RouteChoices.h"

// A link on which the traffic is slow, or which is closed.
struct TRoadBlock {
    enum EVehicles : int32_t { FirstVehicle = 1, SecondVehicle = 2, All = 3 };

    TLinkRef link;
    float reduceFactor = 1;  // what is left of the speed
    int32_t uniqueId = 0;    // negative for those of the user
    int32_t message = -1;    // in its set; none: the link is closed
    int32_t vehicles = All;
    uint8_t tmcClass = UINT8_MAX;  // the category of the event

    bool IsOfUser() const { return uniqueId < 0; }
    // What the user blocks is as good as closed.
    bool IsClosed() const { return IsOfUser() || message < 0 || !(reduceFactor > 0); }
    // Messages tell of vehicles: those on foot get through.
    bool Concerns(uint32_t transportMode) const {
        if (transportMode == TRouteChoices::Walking) return vehicles == All && (IsOfUser() || message < 0);
        return vehicles == All || (vehicles == FirstVehicle && transportMode == TRouteChoices::FirstVehicle) ||
               (vehicles == SecondVehicle && transportMode == TRouteChoices::SecondVehicle);
    }
};

enum class ETmcSet : uint8_t { Server, User };

class ITmcBlocks {
public:
    using ESet = ETmcSet;

    struct TMessage {
        uint8_t speedEffect = 0;  // percent of the speed that are left
        vec2i position;           // in absolute map units
        z48PWTextRef text{};
        z48PTime time;
    };

    // Any thread may ask while it holds this lock; what it is answered is good for as long. The map is not read
    // meanwhile.
    virtual z48PMutex& GetLock() const = 0;
    // In the order of their links.
    virtual std::span<const TRoadBlock> GetTmcBlocks() const = 0;
    virtual int32_t GetMessageCount(ESet set) const = 0;
    virtual TMessage GetMessage(ESet set, int32_t index) const = 0;

    // What the user has blocked, and no longer blocks, since the map server was told last.
    struct TUserChanges {
        struct TLink {
            TLinkRef link;
            uint8_t roadClass = 0;
        };
        bool cleared = false;
        bool added = false;
        z48std::vector<TLink> links;
    };
    virtual TUserChanges GetUserChanges() const { return {}; }
    virtual void OnUserChangesSent() {}
    // It may have heard of them or not: it is told of all road blocks anew.
    virtual void OnUserChangesLost() {}

    // The first one of a link, null when it has none.
    const TRoadBlock* FindBlock(const TLinkRef& link) const {
        return FindBlockIf(link, [](const TRoadBlock&) { return true; });
    }
    // The first one that concerns who travels like that.
    const TRoadBlock* FindBlock(const TLinkRef& link, uint32_t transportMode) const {
        return FindBlockIf(link, [&](const TRoadBlock& block) { return block.Concerns(transportMode); });
    }
    std::optional<TMessage> FindMessage(const TRoadBlock& block) const {
        const ESet set = block.IsOfUser() ? ESet::User : ESet::Server;
        if (block.message < 0 || block.message >= GetMessageCount(set)) return std::nullopt;
        return GetMessage(set, block.message);
    }

protected:
    ~ITmcBlocks() = default;

private:
    const TRoadBlock* FindBlockIf(const TLinkRef& link, const auto& isWanted) const {
        const auto blocks = GetTmcBlocks();
        auto at = std::ranges::lower_bound(blocks, link, {}, &TRoadBlock::link);
        for (; at != blocks.end() && at->link == link; ++at) {
            if (isWanted(*at)) return &*at;
        }
        return nullptr;
    }
};
