// Traffic messages, between those who keep them and the map that shows them. Engine thread only.
#pragma once

#include <memory>

#include "Engine/QTMap/QTMapMgr.h"

class CRoadBlockItem;

// The store of landmarks that stand for traffic messages, and their category.
inline constexpr int32_t kTrafficCategoryId = 0x9000000;

class ITmcData {
public:
    enum class ESet : uint8_t { Server, User };

    struct TMessage {
        bool isActive = false;   // it has been matched to the map
        bool hasLinks = false;   // and some were found
        recti box;               // of its links
        CRoadBlockItem* item{};  // made by the observer; its id is that of the icon
    };

    virtual uint32_t GetMessageCount(ESet set) const = 0;
    virtual TMessage GetMessage(ESet set, uint32_t index) const = 0;
    // Adds them.
    virtual bool GetAffectedLinks(ESet set, uint32_t index, z48std::vector<TRoadBlockItem>& links) const = 0;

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
    // What stands for a message on the map. Null without memory.
    virtual std::unique_ptr<CRoadBlockItem> CreateItem() = 0;

protected:
    ~ITmcObserver() = default;
};
