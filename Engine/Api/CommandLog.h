// Lets a host watch the frames that go to the map server and come from it.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Api/Forward.h"

namespace z48Api {

// Valid during the observer's call.
class ICommandLogRecord {
public:
    static constexpr int32_t kTimeCount = 7;

    virtual ~ICommandLogRecord() = default;
    virtual uint32_t GetId() const = 0;  // of the command or the reply
    virtual uint32_t GetSequence() const = 0;
    virtual bool IsSent() const = 0;
    virtual const ITime& GetTime(int32_t index) const = 0;
    virtual std::span<const uint8_t> GetFrame() const = 0;
    // All bytes up to the length, combined by exclusive or.
    virtual uint8_t GetChecksum() const = 0;
    virtual uint32_t GetChecksumLength() const = 0;
};

class ICommandLogObserver {
public:
    virtual ~ICommandLogObserver() = default;
    virtual void OnCommand(const ICommandLogRecord& record) = 0;
};

class IFrameRecorderSettings {
public:
    static constexpr int32_t kExtensionId = 20091215;

    virtual ~IFrameRecorderSettings() = default;
    virtual void SetFrameRecorder(ICommandLogObserver* observer) = 0;
};

}  // namespace z48Api
