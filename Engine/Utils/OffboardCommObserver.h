// What one user of the map server has sent and received. The server's client counts, the host reads.
#pragma once

#include <cstdint>

#include "Engine/Api/Network.h"

class COffboardCommObserver final : public z48Api::ITransferStatistics {
public:
    int32_t GetSentKB() const override { return static_cast<int32_t>(sentBytes / 1024); }
    int32_t GetReceivedKB() const override { return static_cast<int32_t>(receivedBytes / 1024); }
    int32_t GetCommandsSent() const override { return commands; }
    int32_t GetRepliesReceived() const override { return replies; }

    uint64_t sentBytes = 0;
    uint64_t receivedBytes = 0;
    int32_t commands = 0;
    int32_t replies = 0;
};
