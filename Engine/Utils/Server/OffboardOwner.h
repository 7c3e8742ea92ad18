// What the client of the map server asks of the engine around it: what the host has set, the state of the online mode,
// and where the answers go. CEngineForServer implements it.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Api/Forward.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Engine/Utils/Server/OnlineState.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

class CInstalledMapsList;
class CMapDB;
class z48PStream;

namespace z48Api {
class ICommandLogObserver;
class IConnectionBroker;
}  // namespace z48Api

// Where the map servers are.
struct TServerEndpoint {
    z48PWString address;      // "host:port"
    bool isExplicit = false;  // it is a map server; any other one is asked for the addresses of them
    z48Api::IConnectionBroker* broker = nullptr;
};

class IOffboardOwner {
public:
    // --- What the host has set. Objects that it need not give may be null.

    virtual z48Api::IOffboardListener* GetOffboardListener() const = 0;
    virtual z48Api::INetworkProvider* GetNetworkProvider() const = 0;
    virtual z48Api::ICommandLogObserver* GetFrameRecorder() const = 0;
    virtual TServerEndpoint GetServerEndpoint() const = 0;
    virtual z48PWString GetApplicationName() const = 0;
    virtual TLanguageCode GetLanguage() const = 0;

    // While locked no frame runs: for calls of the host.
    virtual void SetUpdateLock(bool lock) = 0;
    // The phone's data connection. False when it refuses at once.
    virtual bool RequestConnection() = 0;
    // No server is to be had: the user has to allow the connection again.
    virtual void EndOnlineMode() = 0;

    // --- The online mode

    virtual EOnlineState GetOnlineState() const = 0;
    virtual void SetOnlineState(EOnlineState state) = 0;
    // The user moves the map: answers are read in smaller steps.
    virtual bool IsBusy() const = 0;

    // --- Answers

    // Null while the engine starts.
    virtual CInstalledMapsList* GetMapsList() const = 0;
    // The package of a map, from the byte that tells its contents.
    virtual bool StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks) = 0;
    virtual void OnMapStored(uint32_t mapId) = 0;
    // The server has no package for it, or one that could not be stored.
    virtual void OnMapRefused(uint32_t mapId) = 0;
    // Null for a map that is not open.
    virtual CMapDB* FindOpenMap(uint32_t mapId) const = 0;
    virtual bool CanStoreSquares() const = 0;
    // A satellite square as its files have it.
    virtual bool AddSquareData(uint64_t square, std::span<const uint8_t> record) = 0;
    // Tiles or squares have been stored.
    virtual void OnContentStored() = 0;
    // A request for tiles is over. Those that have not been stored will not come.
    virtual void OnTilesEnded(uint32_t mapId, std::span<const TTileId> tiles) = 0;
    // A request for squares is over. Those that have not been stored will not come.
    virtual void OnSquaresEnded(std::span<const uint64_t> squares) = 0;
    // The map view has had to wait, and may ask for tiles again.
    virtual void OnTilePlacesFree() = 0;

protected:
    ~IOffboardOwner() = default;
};
