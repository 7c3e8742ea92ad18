// Fetches the tiles of some areas from the map server. First the packages of the maps that are not on the device, one
// after the other, then the tiles that are missing, a few at a time.
//
// Engine thread only. It may be deleted at any time, also by its listener when that hears of the end.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/Downloads.h"
#include "Engine/Managers/Engine.h"
#include "Engine/QTMap/HeldMap.h"
#include "Engine/Utils/OffboardCommObserver.h"
#include "Platform/Text/StringImpl.h"

class CMapDownloaderServiceImpl final : public z48Api::IMapDownloaderService,
                                        public z48PHeapObject,
                                        private IEngineListener {
    using EApiResult = z48Api::EApiResult;

public:
    explicit CMapDownloaderServiceImpl(CEngine& engine) : m_engine(engine) {}
    ~CMapDownloaderServiceImpl() override { Reset(); }

    int32_t GetMaxArea() const override { return m_maxArea; }
    void SetMaxArea(int32_t squareKilometres) override { m_maxArea = squareKilometres; }
    EApiResult StartDownload(const z48Api::IList<z48Api::IRectangleGeographicArea>& areas,
                             z48Api::IProgressListener* listener, z48Api::IList<z48Api::IString>* fileNames) override;
    // The listener hears of the end when the tiles that are on their way have come.
    void Cancel() override { m_isCancelled = true; }
    const z48Api::ITransferStatistics& GetTransferStatistics() const override { return m_transfers; }

private:
    struct TMap {
        uint32_t id = 0;
        z48std::vector<recti> areas;
        bool isAwaited = false;          // its package
        std::unique_ptr<CHeldMap> held;  // once its tiles are listed
        z48std::vector<TTileId> tiles;   // still to come; those in flight are in front
        size_t inFlight = 0;
    };

    void OnServerData(uint32_t mapId, int32_t status) override;
    void OnTileReceived(uint32_t mapId, TTileId tile, int32_t status) override;
    void OnOnlineStateChanged(bool isLive) override;

    bool FindMaps(const recti& area);
    void Proceed();
    // Whichever it is. Answers the code with which the download has ended, if it has.
    std::optional<EApiResult> TakeNextStep();
    bool ListTiles(TMap& map);
    bool RequestTiles();
    size_t CountInFlight() const;
    void AddFileName(z48PWTextRef path);
    void AddTileFile(const TMap& map, TTileId tile);
    void End(EApiResult code);
    void Reset();

    CEngine& m_engine;
    int32_t m_maxArea = 20000;
    COffboardCommObserver m_transfers;

    bool m_isRunning = false;
    bool m_isCancelled = false;
    z48Api::IProgressListener* m_listener = nullptr;
    z48Api::IList<z48Api::IString>* m_fileNames = nullptr;
    z48std::vector<TMap> m_maps;
    size_t m_total = 0;
    size_t m_remaining = 0;
};
