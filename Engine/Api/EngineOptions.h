// Switches of the engine itself.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

struct TEngineOption {
    int32_t id = 0;
    int32_t parameters[3] = {};
    bool fixed = false;
    bool on = false;
    int32_t value = -1;
};

class IEngineOptions {
public:
    virtual ~IEngineOptions() = default;
    virtual const IList<TEngineOption>& GetOptions() const = 0;
    // False when there is no such option.
    virtual bool SetOption(int32_t id, bool on, int32_t value) = 0;
};

}  // namespace z48Api
