// The engine around a client of the map server. It writes down what the client does to it.
#pragma once

#include <string>
#include <vector>

#include "Engine/Api/Network.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/IO/StreamBase.h"

// Owner and listener in one object, so that calls from both sides land in the same record. The
// fields down to state steer the answers, and those after it collect what was called.
class TestServerOwner final : public IOffboardOwner, public z48Api::IOffboardListener {
public:
    // The getter is const but the listener it returns must be writable, since its notifications
    // append to activity and speeds.
    z48Api::IOffboardListener* GetOffboardListener() const override { return const_cast<TestServerOwner*>(this); }
    z48Api::INetworkProvider* GetNetworkProvider() const override { return nullptr; }
    z48Api::ICommandLogObserver* GetFrameRecorder() const override { return recorder; }
    TServerEndpoint GetServerEndpoint() const override { return endpoint; }
    z48PWString GetApplicationName() const override { return u"Maps & more"; }
    TLanguageCode GetLanguage() const override { return TLanguageCode::FromString("deu"); }
    // Counts locks rather than keeping a flag: matched calls come back to 0, and a surplus release
    // shows as a negative number.
    void SetUpdateLock(bool lock) override { locks += lock ? 1 : -1; }
    bool RequestConnection() override {
        // The completion reaches the client before this request has returned, so client must be
        // set by then. With canConnect false there is only the refusal and no completion.
        if (canConnect) client->ConnectionRequestCompleted(0);
        return canConnect;
    }
    void EndOnlineMode() override { hasEndedOnlineMode = true; }
    EOnlineState GetOnlineState() const override { return state; }
    void SetOnlineState(EOnlineState to) override { state = to; }
    bool IsBusy() const override { return false; }
    CInstalledMapsList* GetMapsList() const override { return nullptr; }
    bool StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks) override {
        // Takes everything from the stream's present position to its end, not from its beginning.
        std::string bytes(static_cast<size_t>(blocks.GetRemaining()), '\0');
        blocks.Read(bytes.data(), static_cast<uint32_t>(bytes.size()));
        // The contents byte goes in front of the data: contents 3 with the bytes "ab" makes a
        // string of three characters, and an empty stream still makes one of one.
        packages.push_back({mapId, static_cast<char>(contents) + bytes});
        return true;
    }
    void OnMapStored(uint32_t mapId) override { storedMaps.push_back(mapId); }
    void OnMapRefused(uint32_t mapId) override { refusedMaps.push_back(mapId); }
    // The same map answers for every id, and null until a test sets one.
    CMapDB* FindOpenMap(uint32_t) const override { return map; }
    bool CanStoreSquares() const override { return true; }
    bool AddSquareData(uint64_t square, std::span<const uint8_t>) override {
        // Noted before the answer, so refused squares are in the list too.
        squares.push_back(square);
        return !refusesSquares;
    }
    void OnContentStored() override { ++storedContents; }
    // A running total over all calls: lists of 3 and 2 tiles give 5.
    void OnTilesEnded(uint32_t, std::span<const TTileId> tiles) override { endedTiles += tiles.size(); }
    void OnSquaresEnded(std::span<const uint64_t> ended) override { endedSquares += ended.size(); }
    void OnTilePlacesFree() override { ++freePlaces; }

    void OnDataRequested() override { activity += 'r'; }
    void OnDataReceived() override { activity += 'd'; }
    void OnDataTransferred(int32_t, int32_t) override {}
    void OnDownloadSpeedUpdate(int32_t bytesPerSecond) override { speeds.push_back(bytesPerSecond); }
    // Writes 'c' only while exactly one update lock is held; with none or two it writes '?', so a
    // test that compares activity also checks the locking.
    void OnConnectionStatusUpdate(bool) override { activity += locks == 1 ? 'c' : '?'; }
    void OnOnlineModeFailed(TOnlineFailReason) override {}
    bool OnMapTileRequired(const z48Api::IString&) override { return true; }
    bool OnlineModeAction(TOnlineModeAction, const z48Api::IList<z48Api::IString>&) override { return true; }
    bool OnServerConnectionRequired() override { return true; }

    COffboardComm* client = nullptr;
    TServerEndpoint endpoint;
    z48Api::ICommandLogObserver* recorder = nullptr;
    CMapDB* map = nullptr;
    bool canConnect = true;
    bool refusesSquares = false;
    EOnlineState state = EOnlineState::Offline;

    int32_t locks = 0;
    bool hasEndedOnlineMode = false;
    std::vector<std::pair<uint32_t, std::string>> packages;
    std::vector<uint32_t> storedMaps, refusedMaps;
    std::vector<uint64_t> squares;
    size_t endedTiles = 0, endedSquares = 0;
    int32_t storedContents = 0;
    int32_t freePlaces = 0;
    // One letter per event in order of arrival: "crdd" is a status update under the lock, a
    // request and two receptions.
    std::string activity;
    std::vector<int32_t> speeds;
};
