#include "Platform/Core/Unbuilt.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"

std::unique_ptr<IGpsAndNav> IGpsAndNav::Create() {
    Z48_UNBUILT(nullptr);
}
