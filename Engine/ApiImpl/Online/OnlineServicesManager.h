// The online services and the content store. Each service is made when it is first asked for, and is then given the
// installed content of its type.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/OnlineServices.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/OnlineService.h"
#include "Engine/Extras/Store/ContentStoreSession.h"

class CEngine;
class CSafetyCamera;

namespace z48ApiImpl {

class COnlineServicesManager final : public z48PHeapObject,
                                     public z48Api::IOnlineServicesManager,
                                     private IContentOwner,
                                     private IOnlineEngine {
public:
    explicit COnlineServicesManager(CEngine& engine);

    z48Api::IContentStore& GetStoreSessionInterface() override { return m_store; }

    z48Api::IContentDownloadService* GetContentDownloadService() override;
    z48Api::ITravelGuideService* GetTravelGuideService() override;
    z48Api::ITraffic* GetTrafficService() override;
    z48Api::IWeatherService* GetWeatherService() override;
    z48Api::IExtrasList* GetService(z48Api::EExtrasType type, bool create) override;

    z48Api::IExtrasItem* GetInstalledItem(int64_t id) override;
    z48Api::EApiResult AddInstalledItemFromFile(const z48Api::IString& path) override;

    // Files have gone, or the user reads another language.
    void RefreshInstalledItems() { m_store.GetItems().PruneMissingItems(); }
    void RefreshInstalledItemTexts() { m_store.GetItems().RefreshInstalledTexts(); }

private:
    IOnlineService* FindService(z48Api::EExtrasType type) const;
    std::unique_ptr<IOnlineService> MakeService(z48Api::EExtrasType type);
    template <class Interface>
    Interface* GetAs(z48Api::EExtrasType type);

    // For the items
    IOnlineEngine& GetEngine() const override;
    z48Api::IExtrasList* GetRoadMaps() override { return GetService(z48Api::ERoadMap, true); }
    void OnItemAdded(CContentStoreItem& item) override;
    void OnItemRemoved(CContentStoreItem& item) override;

    // For the store and the services
    z48PAString GetServicesUrl() const override;
    z48Api::ICommonSettings& GetSettings() const override;
    z48Api::TDataSavePolicy GetSavePolicy() const override;
    CInstalledMapsList* GetInstalledMaps() const override;
    bool CanUse(int32_t contentType, z48PWTextRef path) const override;
    bool ReloadMaps() override;
    bool ImportExtras(z48PWTextRef path) override;
    bool RemoveDataset(int32_t contentType, z48PWTextRef path) override;
    std::optional<int32_t> FindSafetyCameras(const vec2i& place) const override;
    bool DrainCommands() override;
    bool RelocateFile(z48PWTextRef source, z48PWTextRef target) override;

    CSafetyCamera* GetCameras() const;
    bool CanUseMap(z48PWTextRef path) const;
    void FindVoiceInUse() const;

    CEngine& m_engine;
    CContentStoreSession m_store;
    z48std::map<z48Api::EExtrasType, std::unique_ptr<IOnlineService>> m_services;  // they go before the items
};

}  // namespace z48ApiImpl
