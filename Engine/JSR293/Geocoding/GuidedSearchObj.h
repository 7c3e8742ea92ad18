// One step towards an address: the countries, the areas of a country, the streets of an area, the houses or crossings
// of a street. A result carries what the map knows it by, and the caller hands the one that he chooses to the next
// step.
#pragma once

#include "Engine/ApiImpl/Values/AdminAreaImpl.h"
#include "Engine/JSR293/Geocoding/OfflineAtomicSearchObj.h"
#include "Engine/JSR293/Geocoding/OnlineAtomicSearchObj.h"

class CAdminItemView;

using CAdminAreaList = z48ApiImpl::CListImpl<z48Api::IAdminArea, z48ApiImpl::CAdminAreaImpl>;

void FillAdminArea(const CAdminItemView& item, z48ApiImpl::CAdminAreaImpl& area);

class CGuidedSearchObj : public virtual CAtomicSearchObj {
public:
    // Either list is made only when there is something to put into it.
    void SetAdminAreaList(z48Api::IAdminAreaList*& areas) { m_ppAdminAreaList = &areas; }
    // What the step before has chosen. Both are copied.
    void SetAdminArea(const z48Api::IAdminArea& area) { m_area.emplace().Assign(area); }
    void SetLandmark(const z48Api::ILandmark& landmark) { m_landmark.emplace(landmark); }

    // The scenario is a sum of TSearchInput::EScenario.
    bool Search(const z48Api::IString& text, uint16_t scenario);
    bool SearchAreaAtPoint(const z48Api::ICoordinates& position);

protected:
    // Puts as much of the choice into the request as it takes to find the map. False when that is left to the code of
    // the area's country.
    virtual bool TakeCountry(uint16_t scenario) = 0;
    // There is a chosen area.
    virtual void TakeArea() = 0;

    void CopyArea();
    void CopyLandmark();
    // As the map server has them, or the device.
    bool HasCountryNumber() const { return static_cast<int32_t>(m_area->keyA) >= 0; }
    // Otherwise it is a country that is known by its code.
    bool IsAreaOfMap() const { return HasCountryNumber() && static_cast<int32_t>(m_area->keyB) != -2; }

    std::optional<z48ApiImpl::CAdminAreaImpl> m_area;
    std::optional<z48ApiImpl::CLandmarkImpl> m_landmark;

private:
    void TakeSelection();

    // Results come straight from the map, in its order.
    int32_t GetResultCount() const override;
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark) override;
    int32_t GetAdminAreaCount() const override;
    bool DeliverResults() override;

    z48Api::IAdminAreaList** m_ppAdminAreaList = nullptr;
};

class COfflineGuidedSearchObj final : public COfflineAtomicSearchObj, public CGuidedSearchObj {
public:
    COfflineGuidedSearchObj(CGeocodingService& host, z48Api::TCommandPriority priority)
        : CAtomicSearchObj(host, priority), COfflineAtomicSearchObj(host, priority) {}

private:
    bool TakeCountry(uint16_t scenario) override;
    void TakeArea() override;
};

class COnlineGuidedSearchObj final : public COnlineAtomicSearchObj, public CGuidedSearchObj {
public:
    COnlineGuidedSearchObj(CGeocodingService& host, z48Api::TCommandPriority priority)
        : CAtomicSearchObj(host, priority), COnlineAtomicSearchObj(host, priority) {}

    bool Start(bool run) override;

private:
    bool TakeCountry(uint16_t scenario) override;
    void TakeArea() override;
};
