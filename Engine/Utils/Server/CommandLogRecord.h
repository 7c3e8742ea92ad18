// Tells whoever records the conversation with the map server of one frame. The client has one record and uses it for
// every frame.
#pragma once

#include <array>

#include "Engine/Api/CommandLog.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"

class CCommandLogRecord final : public z48Api::ICommandLogRecord {
public:
    // The checksum covers that many bytes of the frame. The times say when the frame was sent and answered, and what
    // the server tells of its own work; 0 where there is none.
    struct TFrame {
        uint32_t id = 0;
        uint32_t sequence = 0;
        bool isSent = false;
        std::array<z48PTime, kTimeCount> times{};
        std::span<const uint8_t> bytes{};
        uint32_t checksumLength = 0;
    };
    void Notify(const TFrame& frame, z48Api::ICommandLogObserver* observer);

    uint32_t GetId() const override { return m_frame.id; }
    uint32_t GetSequence() const override { return m_frame.sequence; }
    bool IsSent() const override { return m_frame.isSent; }
    const z48Api::ITime& GetTime(int32_t index) const override {
        return m_times[static_cast<size_t>(index) % m_times.size()];
    }
    std::span<const uint8_t> GetFrame() const override { return m_frame.bytes; }
    uint8_t GetChecksum() const override { return m_checksum; }
    uint32_t GetChecksumLength() const override { return m_frame.checksumLength; }

private:
    TFrame m_frame;
    std::array<z48ApiImpl::CTimeImpl, kTimeCount> m_times;
    uint8_t m_checksum = 0;
};
