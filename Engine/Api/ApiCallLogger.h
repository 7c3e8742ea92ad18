// The host's log.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Core/Log.h"

namespace z48Api {

class IApiCallLogger {
public:
    using TLogLevel = ELogLevel;

    virtual ~IApiCallLogger() = default;
    virtual void Log(const IString& text) = 0;
    // One line of the engine, UTF-8, on whatever thread wrote it.
    virtual void EngineLog(TLogLevel level, const char* text, uint32_t length) = 0;
    // Lines below this level are not made.
    virtual TLogLevel GetLogLevel() const = 0;
};

}  // namespace z48Api
