// How far the engine has got with the map server.
#pragma once

#include <cstdint>

enum class EOnlineState : int32_t {
    Offline,
    Connecting,  // the server has been greeted
    Online,      // and has told its maps
};
