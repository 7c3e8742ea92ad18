// The phone's data connection, and what the engine tells about its use.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The engine's ear for the phone's connection.
class INetworkListener {
public:
    virtual ~INetworkListener() = default;
    // KNoError, or why there is no connection.
    virtual void OnConnectionRequestCompleted(int32_t code) = 0;
    // A connection that stood is gone.
    virtual void OnNetworkFailed(int32_t reason) = 0;
};

// The host's access to the network. Country codes are the mobile ones, or KNotSupported.
class INetworkProvider {
public:
    virtual ~INetworkProvider() = default;
    virtual void SetListener(INetworkListener* listener) = 0;
    // May tell the listener before it returns.
    virtual EApiResult Connect() = 0;
    // The engine stays online when this fails.
    virtual EApiResult Disconnect() = 0;
    virtual bool AccessPointsAvailable() = 0;

    virtual int32_t GetSimMobileCountryCode() const = 0;
    virtual int32_t GetMobileCountryCode() const = 0;
    virtual const IString& GetSimOperator() const = 0;
    virtual const IString& GetNetworkOperator() const = 0;
    virtual const IString& GetNetworkIMSI() const = 0;
};

// Hears of the engine's conversation with the map server. Countries are told by their three-letter codes.
class IOffboardListener {
public:
    enum class TOnlineFailReason : int32_t { Lost = 0, NoSpaceForTiles = 1, NoMaps = 2 };
    // What to do with maps on the device that are older than those of the server.
    enum class TOnlineModeAction : int32_t {
        EOnlineModeUpdateOldData = 0,
        EOnlineModeUpdateUnsupportedOldData = 1,
        EOnlineModeDeleteUnsupportedOldData = 2,
    };

    virtual ~IOffboardListener() = default;
    // The first request of several, and the last answer.
    virtual void OnDataRequested() = 0;
    virtual void OnDataReceived() = 0;
    // Kilobytes since the session began.
    virtual void OnDataTransferred(int32_t sent, int32_t received) = 0;
    virtual void OnDownloadSpeedUpdate(int32_t bytesPerSecond) = 0;
    // Kilobytes over HTTP since the engine started.
    virtual void OnTrafficReport(int32_t, int32_t) {}

    virtual void OnConnectionStatusUpdate(bool online) = 0;
    virtual void OnOnlineModeFailed(TOnlineFailReason reason) = 0;

    // These ask: false refuses.
    virtual bool OnMapTileRequired(const IString& countryCode) = 0;
    virtual bool OnlineModeAction(TOnlineModeAction action, const IList<IString>& countryCodes) = 0;
    virtual bool OnServerConnectionRequired() = 0;
};

// What one service has sent to the map server and received from it.
class ITransferStatistics {
public:
    virtual ~ITransferStatistics() = default;
    virtual int32_t GetSentKB() const = 0;
    virtual int32_t GetReceivedKB() const = 0;
    virtual int32_t GetCommandsSent() const = 0;
    virtual int32_t GetRepliesReceived() const = 0;
};

}  // namespace z48Api
