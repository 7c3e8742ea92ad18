// The phone's network, as the engine asks for it.
#pragma once

#include "Engine/Api/Forward.h"
#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class NetworkProvider {
public:
    explicit NetworkProvider(JNIEngine&) { Z48_UNBUILT(); }

    z48Api::INetworkProvider* GetInterface() { Z48_UNBUILT(nullptr); }
    void NotifyConnectivityChange(bool) { Z48_UNBUILT(); }
};
