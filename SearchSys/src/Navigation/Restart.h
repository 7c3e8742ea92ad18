// How much of guidance begins anew. Each of its steps forgets what it knows of that.
#pragma once

#include <cstdint>

enum class ERestart : uint8_t {
    Way = 0x01,                        // to the next manoeuvre, which is told as a new one
    Road = 0x02,                       // the vehicle is on no road that is known
    Route = 0x04 | Way,                // none is followed any more
    Matching = 0x08 | Way | Road,      // the vehicle is looked for on the route that there is
    Vehicle = 0x10 | Route | Matching  // it may be another one, anywhere
};

// Whether so much also means that.
constexpr bool Includes(ERestart extent, ERestart part) {
    return (static_cast<uint8_t>(extent) & static_cast<uint8_t>(part)) == static_cast<uint8_t>(part);
}
