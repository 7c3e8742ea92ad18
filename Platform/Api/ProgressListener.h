// Told how an asynchronous operation goes, on the engine thread.
#pragma once

#include <cstdint>

namespace z48Api {

class IString;

class IProgressListener {
public:
    virtual ~IProgressListener() = default;
    // Whether the percentage will be known.
    virtual void NotifyStart(bool determinate) = 0;
    virtual void NotifyProgress(int32_t percent) = 0;
    // 0 or a negative code, with a text or null.
    virtual void NotifyComplete(int32_t code, const IString* text) = 0;
};

}  // namespace z48Api
