// A request of the API that takes long: it waits for its turn, and is then stepped by the server's timer.
#pragma once

#include <cstdint>

#include "Engine/Api/Types.h"
#include "Platform/Core/Z48MemMgr.h"

enum class TQCommandType : int32_t { Search = 0, Route = 1 };
enum class TQOfflineCommandStatus : int32_t { Running = 1, Finished = 2, Failed = 3 };

class TQueuedCommand : public z48PHeapObject {
public:
    virtual ~TQueuedCommand() = default;

    virtual TQOfflineCommandStatus Start() = 0;
    // Until it no longer runs.
    virtual TQOfflineCommandStatus Step() = 0;
    // The host gives up all searches. A route is cancelled where it was asked for.
    virtual void Cancel() {}

    virtual z48Api::TCommandPriority GetPriority() const = 0;
    // Such a command reads no maps of the device, and may take long.
    virtual bool IsForServer() const { return false; }
    // As the log tells it.
    virtual TQCommandType GetType() const = 0;
};
