// What the stored maps need of the engine around them: what the user has set for online mode, and the way out of it.
// The scene implements it.
#pragma once

#include <cstdint>

#include "Engine/Api/Network.h"

class IOnlineMode {
public:
    using TFailure = z48Api::IOffboardListener::TOnlineFailReason;

    virtual ~IOnlineMode() = default;

    virtual bool IsConnectionAllowed() const = 0;
    // Bytes that downloaded tiles may take; 0 sets no limit.
    virtual int64_t GetTilesMaxBytes() const = 0;
    // Whether old tiles make room for new ones.
    virtual bool GetTilesAutoCleanup() const = 0;

    // Takes the permission away.
    virtual void EndOnlineMode() = 0;
    // Tells the host. No frame runs meanwhile.
    virtual void NotifyOnlineModeFailed(TFailure reason) = 0;
};
