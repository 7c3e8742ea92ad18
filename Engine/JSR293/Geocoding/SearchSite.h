// Where the maps are that a search asks: on the device, or at the map server. One of each serves all searches.
#pragma once

#include <memory>
#include <optional>

#include "Engine/ApiImpl/Values/AdminAreaImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "SearchSys/inc/Location/SearchInput.h"

class CEngine;
class CInstalledMapsList;
class CMapLocationsSearchModel;
class COffboardCommObserver;

namespace z48ApiImpl {
class CRouteImpl;
}

// What the caller has chosen among the results of the step before.
struct TStepChoice {
    std::optional<z48ApiImpl::CAdminAreaImpl> area;
    std::optional<z48ApiImpl::CLandmarkImpl> landmark;

    // As the map server has them, or the device.
    bool HasCountryNumber() const { return static_cast<int32_t>(area->keyA) >= 0; }
    // Otherwise it is a country that is known by its code.
    bool IsAreaOfMap() const { return HasCountryNumber() && static_cast<int32_t>(area->keyB) != -2; }

    void CopyArea(TAdminData& to) const;
    void CopyLandmark(TAdminData& to) const;
};

class ISearchSite {
public:
    virtual bool IsForServer() const = 0;
    // False when nothing more will come from there.
    virtual bool IsReachable() const = 0;

    // Of a request that is otherwise complete.
    virtual void ChooseMap(TSearchInput& request, const z48ApiImpl::CRouteImpl& route) const = 0;
    // Null when it can't be made. It looks at the request for as long as it lives.
    virtual std::unique_ptr<CMapLocationsSearchModel> CreateModel(const TSearchInput& request,
                                                                  const z48ApiImpl::CRouteImpl& route) const = 0;

    // Puts as much of the choice into the request of a step as it takes to find the map. False when that is left to
    // the code of the area's country.
    virtual bool TakeCountry(TStepChoice& choice, uint16_t scenario, TSearchInput& request) const = 0;
    // There is a chosen area.
    virtual void TakeArea(const TStepChoice& choice, TSearchInput& request) const = 0;

protected:
    ~ISearchSite() = default;
};

class COfflineSearchSite final : public ISearchSite {
public:
    explicit COfflineSearchSite(CEngine& engine) : m_engine(engine) {}

    bool IsForServer() const override { return false; }
    bool IsReachable() const override { return true; }
    void ChooseMap(TSearchInput& request, const z48ApiImpl::CRouteImpl& route) const override;
    std::unique_ptr<CMapLocationsSearchModel> CreateModel(const TSearchInput& request,
                                                          const z48ApiImpl::CRouteImpl& route) const override;
    bool TakeCountry(TStepChoice& choice, uint16_t scenario, TSearchInput& request) const override;
    void TakeArea(const TStepChoice& choice, TSearchInput& request) const override;

private:
    const CInstalledMapsList& GetInstalledMaps() const;
    int32_t FindNearestMap(const TSearchInput& request) const;
    void CheckInstalledMaps() const;

    CEngine& m_engine;
};

class COnlineSearchSite final : public ISearchSite {
public:
    COnlineSearchSite(CEngine& engine, COffboardCommObserver& transfers) : m_engine(engine), m_transfers(transfers) {}

    bool IsForServer() const override { return true; }
    bool IsReachable() const override;
    void ChooseMap(TSearchInput&, const z48ApiImpl::CRouteImpl&) const override {}
    std::unique_ptr<CMapLocationsSearchModel> CreateModel(const TSearchInput& request,
                                                          const z48ApiImpl::CRouteImpl& route) const override;
    bool TakeCountry(TStepChoice& choice, uint16_t scenario, TSearchInput& request) const override;
    void TakeArea(const TStepChoice& choice, TSearchInput& request) const override;

private:
    CEngine& m_engine;
    COffboardCommObserver& m_transfers;
};
