// One step towards an address: the countries, the areas of a country, the streets of an area, the houses or crossings
// of a street. A result carries what the map knows it by, and the caller hands the one that he chooses to the next
// step.
#pragma once

#include "Engine/JSR293/Geocoding/AtomicSearchObj.h"

class CAdminItemView;

using CAdminAreaList = z48ApiImpl::CListImpl<z48Api::IAdminArea, z48ApiImpl::CAdminAreaImpl>;

void FillAdminArea(const CAdminItemView& item, z48ApiImpl::CAdminAreaImpl& area);

class CGuidedSearchObj final : public CAtomicSearchObj {
public:
    using CAtomicSearchObj::CAtomicSearchObj;

    // Either list is made only when there is something to put into it.
    void SetAdminAreaList(z48Api::IAdminAreaList*& areas) { m_ppAdminAreaList = &areas; }
    // What the step before has chosen. Both are copied.
    void SetAdminArea(const z48Api::IAdminArea& area) { m_choice.area.emplace().Assign(area); }
    void SetLandmark(const z48Api::ILandmark& landmark) { m_choice.landmark.emplace(landmark); }

    // The scenario is a sum of TSearchInput::EScenario.
    bool Search(const z48Api::IString& text, uint16_t scenario);
    bool SearchAreaAtPoint(const z48Api::ICoordinates& position);

    void Announce() override;

private:
    void TakeSelection();

    // Results come straight from the map, in its order.
    int32_t GetResultCount() const override;
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark) override;
    int32_t GetAdminAreaCount() const override;
    bool DeliverResults() override;

    TStepChoice m_choice;
    z48Api::IAdminAreaList** m_ppAdminAreaList = nullptr;
};
