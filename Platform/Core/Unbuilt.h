// Marks an operation whose turn has not come. It logs once and answers what lets its caller go on:
//     bool CThing::Prepare() { Z48_UNBUILT(true); }
#pragma once

#include "Platform/Core/Log.h"

#define Z48_UNBUILT(result)                                                                  \
    do {                                                                                     \
        [[maybe_unused]] static const bool told = (Z48_LOG(Warning, "Not built yet"), true); \
        return result;                                                                       \
    } while (false)
