// What one user of the map server has sent and received. The server's client counts, the host reads.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/Api/Network.h"

class COffboardCommObserver final : public z48Api::ITransferStatistics {
public:
    struct TCounts {
        uint64_t sentBytes = 0;
        uint64_t receivedBytes = 0;
        int32_t commands = 0;
        int32_t replies = 0;
    };

    int32_t GetSentKB() const override { return static_cast<int32_t>(m_counts->sentBytes / 1024); }
    int32_t GetReceivedKB() const override { return static_cast<int32_t>(m_counts->receivedBytes / 1024); }
    int32_t GetCommandsSent() const override { return m_counts->commands; }
    int32_t GetRepliesReceived() const override { return m_counts->replies; }

    // Requests share them, so that this object may go before they have ended.
    const std::shared_ptr<TCounts>& GetCounts() const { return m_counts; }

private:
    std::shared_ptr<TCounts> m_counts = std::make_shared<TCounts>();
};
