// Recorded tracks and their replay.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// A file of positions. It also serves as a list of their coordinates, which can't be changed.
class IPositionStream {
public:
    virtual ~IPositionStream() = default;
    // Refuses positions that are not valid.
    virtual EApiResult Append(const IPosition& position) = 0;
    virtual int32_t GetCount() const = 0;
    // Valid until the next read; null when it can't be read.
    virtual const IPosition* GetPosition(int32_t index) = 0;
    virtual IList<ICoordinates>& GetCoordinatesList() = 0;
    virtual void Release() = 0;
};

class ITimeIntervalListener {
public:
    virtual ~ITimeIntervalListener() = default;
    virtual void OnEndOfStream() = 0;
};

// Plays a stream again at 1 to 15 times its speed.
class ITimeInterval {
public:
    virtual ~ITimeInterval() = default;

    // Also goes on after a pause. The listener may be null.
    virtual EApiResult Start(ITimeIntervalListener* listener) = 0;
    virtual EApiResult Pause() = 0;
    virtual EApiResult Stop() = 0;
    // The position of this moment of the replay.
    virtual const IPosition* Update() = 0;

    virtual int32_t GetSpeed() const = 0;
    virtual EApiResult SetSpeed(int32_t factor) = 0;
    virtual int32_t GetMaxSpeed() const = 0;
    // 0, or 2 while no valid position is known.
    virtual int32_t GetStatus() const = 0;
    // The shortest time between two positions of the stream, in milliseconds.
    virtual int32_t GetTimeStep() const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
