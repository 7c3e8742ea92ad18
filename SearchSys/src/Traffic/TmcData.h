// Traffic messages, between those who keep them and the map that shows them. Engine thread only.
#pragma once

#include <memory>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Traffic/TrafficMessage.h"

// What stands for a message on the map.
class ITmcItem {
public:
    virtual ~ITmcItem() = default;
    // The position is in absolute map units.
    virtual void SetMessage(int32_t icon, const vec2i& position, z48PWTextRef text) = 0;
};

// A stretch of road that a message speaks of.
struct TRoadBlockItem {
    uint32_t link = UINT32_MAX;  // its record
    uint8_t roadClass = 0;
    uint8_t value = 0;  // percent of the speed that are left
};

class ITmcData {
public:
    using ESet = ETmcSet;

    struct TMessage {
        bool isActive = false;  // it has been matched to the map
        bool hasLinks = false;  // and some were found
        recti box;              // of its links
        ITmcItem* item{};       // made by the observer; null when that has failed
    };

    virtual int32_t GetShownCount(ESet set) const = 0;
    virtual TMessage GetShownMessage(ESet set, int32_t index) const = 0;
    // Adds those whose tiles are there.
    virtual bool GetMessageLinks(ESet set, int32_t index, z48std::vector<TRoadBlockItem>& links) const = 0;
    virtual std::span<const TTmcLink> GetRoads(ESet set, int32_t index) const = 0;
    // Where these begin and end, in absolute map units, as far as their tiles are there.
    virtual void GetRoadEnds(ESet set, int32_t index, z48std::vector<vec2i>& ends) const = 0;

protected:
    ~ITmcData() = default;
};

class ITmcObserver {
public:
    enum class TUpdateType : int32_t {
        Changed = 0,
        Clearing = 1,
        Attached = 2,
        DownloadStarted = 3,
        DownloadFinished = 4,
        DownloadFailed = 5,
        Unchanged = 6,
    };

    // After Changed and Clearing nothing refers to the items of the messages: only then may they be deleted.
    virtual void Update(TUpdateType type) = 0;
    virtual std::unique_ptr<ITmcItem> CreateItem() = 0;

protected:
    ~ITmcObserver() = default;
};
