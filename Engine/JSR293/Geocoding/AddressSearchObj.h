// Finds the place of a postal address by going through the steps of a guided search itself: country, city, street,
// house.
//
// Each step takes the result that bears the wanted name, or the only one. Where a city lacks the street, or a street
// the house, the next one of that name is tried. What is delivered is the list of the last step that found something.
#pragma once

#include "Engine/JSR293/Geocoding/GuidedSearchObj.h"

class CAddressSearchObj final : public CSearchCommand {
public:
    CAddressSearchObj(CGeocodingService& host, const ISearchSite& site, z48Api::TCommandPriority priority)
        : CSearchCommand(host, site, priority) {}

    void ResolveAddress(const z48Api::IAddressInfo& address);

    void Announce() override { TellStart(true); }
    TQOfflineCommandStatus Start() override;
    TQOfflineCommandStatus Step() override;
    void Cancel() override;

private:
    enum class EStage { Countries, Cities, Streets, Houses };

    // These start the next step, if there is one.
    void TakeCountries();
    void ListAllCountries();
    void SearchStreetsOfNextCity();
    void TakeStreets();
    void SearchHousesOfNextStreet();
    void TakeHouses();
    void FinishStep();
    // The step gets its choice and its list from the caller.
    template <class SetUp>
    void StartStep(EStage stage, const z48Api::IString& text, uint16_t scenario, SetUp setUp);

    int32_t FindCountryOfCode() const;
    void OnComplete();
    z48Api::EApiResult Deliver();

    z48ApiImpl::CStringImpl m_strCountry, m_strCity, m_strStreet, m_strHouse;

    int32_t m_nCountry = -1;  // row of the world map's table
    CAdminAreaList m_countries;
    z48Api::IAdminAreaList* m_pCountries = &m_countries;
    z48ApiImpl::CLandmarkList m_cities, m_streets, m_houses;
    int32_t m_nCity = -1;  // those that are being tried
    int32_t m_nStreet = -1;

    EStage m_nStage = EStage::Countries;
    std::unique_ptr<CGuidedSearchObj> m_pGuided;  // while a step runs
};
