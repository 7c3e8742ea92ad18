// A request of the API that takes long: it waits for its turn and is then stepped by the server's timer.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/Api/Types.h"
#include "Platform/Core/Z48MemMgr.h"

// A search, as the server sees it.
class IAsyncSearchCommand {
public:
    virtual ~IAsyncSearchCommand() = default;

    virtual z48Api::TCommandPriority GetPriority() const = 0;
    // False when there is nothing to wait for.
    virtual bool Start(bool run) = 0;
    virtual void Poll() = 0;
    virtual bool IsDone() = 0;
    virtual void OnComplete() = 0;
    virtual void Cancel() = 0;
    // Such a command reads no maps of the device, and may take long.
    virtual bool IsForServer() const { return false; }
};

enum class TQCommandType : int32_t { Search = 0, Route = 1 };
enum class TQOfflineCommandStatus : int32_t { NotStarted = 0, Running = 1, Finished = 2, Failed = 3 };

struct TQueuedCommand : z48PHeapObject {
    static constexpr uint32_t kNoRoute = UINT32_MAX;

    TQOfflineCommandStatus state = TQOfflineCommandStatus::NotStarted;
    TQCommandType type = TQCommandType::Search;
    uint32_t routeId = kNoRoute;
    std::unique_ptr<IAsyncSearchCommand> request;  // of a search
    z48Api::TCommandPriority priority = z48Api::kNormalPriority;
};
