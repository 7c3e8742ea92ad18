// Opens and closes the engine's connection to the map server and tells Java how downloads go.
#pragma once

#include <cstdint>

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class NetworkServiceListener {
public:
    enum class TNSOnlineFailReason : int32_t {};

    virtual ~NetworkServiceListener() = default;
    virtual void OnDownloadSpeedUpdate(int32_t bytesPerSecond) = 0;
    virtual void OnConnectionStatusUpdate(bool isOnline) = 0;
    virtual void OnOnlineModeFailed(TNSOnlineFailReason reason) = 0;
};

class NetworkService {
public:
    explicit NetworkService(JNIEngine&) { Z48_UNBUILT(); }

    void OpenConnection() { Z48_UNBUILT(); }
    void CloseConnection() { Z48_UNBUILT(); }
    bool getConnectionStatus() const { Z48_UNBUILT(false); }
    void checkDownloadStatus() { Z48_UNBUILT(); }
    void resetDownloadStatus() { Z48_UNBUILT(); }
    void resetMapTileCounting() { Z48_UNBUILT(); }
};
