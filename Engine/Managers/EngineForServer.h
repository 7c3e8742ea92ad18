// What the client of the map server asks of the engine, and where its answers go.
#pragma once

#include "Engine/Utils/Server/OffboardOwner.h"
#include "Platform/Geometry/Envelope.h"

class CEngine;

class CEngineForServer final : public IOffboardOwner {
public:
    explicit CEngineForServer(CEngine& engine) : m_engine(engine) {}

private:
    z48Api::IOffboardListener* GetOffboardListener() const override;
    z48Api::INetworkProvider* GetNetworkProvider() const override;
    z48Api::ICommandLogObserver* GetFrameRecorder() const override;
    TServerEndpoint GetServerEndpoint() const override;
    z48PWString GetApplicationName() const override;
    TLanguageCode GetLanguage() const override;
    void SetUpdateLock(bool lock) override;
    bool RequestConnection() override;
    void EndOnlineMode() override;

    EOnlineState GetOnlineState() const override;
    void SetOnlineState(EOnlineState state) override;
    bool IsBusy() const override;

    CInstalledMapsList* GetMapsList() const override;
    bool StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks) override;
    void OnMapStored(uint32_t mapId) override;
    void OnMapRefused(uint32_t mapId) override;
    CMapDB* FindOpenMap(uint32_t mapId) const override;
    bool CanStoreSquares() const override;
    bool AddSquareData(uint64_t square, std::span<const uint8_t> record) override;
    void OnContentStored() override;
    void OnTilesEnded(uint32_t mapId, std::span<const TTileId> tiles) override;
    void OnSquaresEnded(std::span<const uint64_t> squares) override;
    void OnTilePlacesFree() override;

    CEngine& m_engine;
    recti m_newSquares;  // where they lie; empty when there are none
};
