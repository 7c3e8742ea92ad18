/*
 * Resolves an address by a chain of guided searches, one running at a time in m_pGuided. Start
 * begins with the countries; Step polls the running search and, once it is done, lets FinishStep
 * read its list and start the next. When no new search has been started, the chain is over and the
 * longest way that it got is delivered. m_nResult is shared by all steps: the first code other
 * than KNoError ends the chain.
 */
#include "Engine/JSR293/Geocoding/AddressSearchObj.h"

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Text/StrOps.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

namespace Resolving {
constexpr uint16_t kCountries = TSearchInput::AddressMode | TSearchInput::TextForAreas | TSearchInput::AllNames;
constexpr uint16_t kStreetsOfCountry = TSearchInput::TextForPlaces | TSearchInput::PlacesWithoutText;
constexpr uint16_t kCities = TSearchInput::AddressMode | kStreetsOfCountry | TSearchInput::AddressPlaces;
constexpr uint16_t kStreets = TSearchInput::AddressMode | kStreetsOfCountry | TSearchInput::AddressStreets;
constexpr uint16_t kHouses =
    TSearchInput::AddressMode | TSearchInput::SubAreas | TSearchInput::PlacesWithoutText | TSearchInput::HouseNumbers;
constexpr uint16_t kHousesOfCountry = TSearchInput::PlacesWithoutText | TSearchInput::HouseNumbers;
}  // namespace Resolving

// The first from that index on whose text is the wanted one, or the only one. -1 for none.
template <class Item, class GetText>
int32_t FindNamed(const IList<Item>& list, int32_t from, const CStringImpl& wanted, GetText getText) {
    // Without a wanted text not even a single entry counts as found.
    if (wanted.GetLength() == 0) return -1;
    for (int32_t i = from; i < list.GetCount(); ++i) {
        // A single entry is taken whatever its name, but only while from is 0: a second try starts
        // at 1 and ends with -1, so the same entry is not searched twice.
        if (list.GetCount() == 1 || wanted.Text().CompareNoCase(TextOf(getText(*list.Get(i)))) == 0) return i;
    }
    return -1;
}

template <class Item>
int32_t FindNamed(const IList<Item>& list, int32_t from, const CStringImpl& wanted) {
    return FindNamed(list, from, wanted, [](const Item& item) -> const IString& { return item.GetName(); });
}

// By its code, or by its name in English or in the phone's language. -1 for none.
int32_t FindCountry(const z48PWStringBase& text) {
    // Only a text of three characters is tried as a code. If the table does not know it, it is
    // still compared with the names below.
    const int32_t withCode = text.GetLength() == 3 ? CZ48WwmReader::FindCountryByIso3(z48PAString(text)) : -1;
    if (withCode >= 0) return withCode;
    z48PWString name;
    for (uint8_t country = 0; country < CZ48WWmInfo::eID_LastCountry; ++country) {
        CZ48WwmReader::GetCountryDisplayName(country, name);
        const z48PWString english{z48PATextRef(CZ48WwmReader::GetCountryName(country))};
        if (text.CompareNoCase(name) == 0 || text.CompareNoCase(english) == 0) return country;
    }
    return -1;
}

}  // namespace

// Must run before Start, which reads the country from here. A country given as text wins over the
// code, and the code is not looked at then, even if the text is not in the table and m_nCountry
// stays -1.
void CAddressSearchObj::ResolveAddress(const IAddressInfo& address) {
    constexpr size_t kCodeLength = 3;
    m_strCountry.Text() = TextOf(address.GetField(IAddressInfo::Country));
    m_strCity.Text() = TextOf(address.GetField(IAddressInfo::City));
    m_strStreet.Text() = TextOf(address.GetField(IAddressInfo::Street));
    m_strHouse.Text() = TextOf(address.GetField(IAddressInfo::HouseNumber));
    // A street without a city is searched among the places of the country, which must not be its points of interest.
    m_preferences.findsAddresses = true;

    if (m_strCountry.GetLength() > 0) {
        m_nCountry = FindCountry(m_strCountry.Text());
        return;
    }
    // A longer code is cut to its first three characters; an empty one stays empty.
    const z48PWTextRef code = TextOf(address.GetField(IAddressInfo::CountryCode)).View().substr(0, kCodeLength);
    m_nCountry = CZ48WwmReader::FindCountryByIso3(z48PAString(code));
    // The first step searches by text, so the code is turned into a name. If the code is unknown,
    // too, the text stays empty and Start begins no step.
    if (m_nCountry >= 0) CZ48WwmReader::GetCountryDisplayName(static_cast<uint8_t>(m_nCountry), m_strCountry.Text());
}

// Builds the step aside and moves it to m_pGuided only when its search has been accepted. After a
// failure m_pGuided stays null and m_nResult holds the code, which is how Step learns that the
// chain is over. setUp runs before Search, so that the choice and the result list are in place by
// then.
template <class SetUp>
void CAddressSearchObj::StartStep(EStage stage, const IString& text, uint16_t scenario, SetUp setUp) {
    m_nResult = CatchOutOfMemory([&] {
        auto step = std::make_unique<CGuidedSearchObj>(m_host, m_site, GetPriority());
        if (!step->SetPreferences(m_preferences)) return KOutOfMemory;
        setUp(*step);
        if (!step->Search(text, scenario)) return step->GetResult();
        step->Announce();
        step->Start();
        m_nStage = stage;
        m_pGuided = std::move(step);
        return KNoError;
    });
}

// Answers Running even when no step was started; the next Step then finds m_pGuided null and tells
// the end.
TQOfflineCommandStatus CAddressSearchObj::Start() {
    if (m_nResult == KNoError && m_strCountry.GetLength() > 0) {
        StartStep(EStage::Countries, m_strCountry, Resolving::kCountries,
                  [this](CGuidedSearchObj& step) { step.SetAdminAreaList(m_pCountries); });
    }
    return TQOfflineCommandStatus::Running;
}

// The running step is not deleted here. Step goes on until it is done, and FinishStep then starts
// no other because of KCancelled.
void CAddressSearchObj::Cancel() {
    if (m_pGuided) m_pGuided->Cancel();
    m_nResult = KCancelled;
}

// One tick either polls the step or finishes it. FinishStep may have filled m_pGuided anew, so it
// is looked at again before the end is told.
TQOfflineCommandStatus CAddressSearchObj::Step() {
    if (m_pGuided && m_pGuided->IsDone()) {
        FinishStep();
    } else if (m_pGuided) {
        m_pGuided->Poll();
    }
    if (m_pGuided) return TQOfflineCommandStatus::Running;
    OnComplete();
    return TQOfflineCommandStatus::Finished;
}

// The step that has ended holds nothing any more.
void CAddressSearchObj::FinishStep() {
    // Moved out first, since the Take methods put the next step into m_pGuided. It lives to the
    // end of this method.
    const std::unique_ptr<CGuidedSearchObj> step = std::move(m_pGuided);
    step->OnComplete();
    // A code that is already there, such as KCancelled, is kept. KTooManyResults ends the chain as
    // well, but OnComplete still delivers then.
    if (m_nResult == KNoError) m_nResult = step->GetResult();
    if (m_nResult != KNoError) return;
    switch (m_nStage) {
        case EStage::Countries:
            return TakeCountries();
        case EStage::Cities:
            return SearchStreetsOfNextCity();
        case EStage::Streets:
            return TakeStreets();
        case EStage::Houses:
            return TakeHouses();
    }
}

// The map may know the country by its own language's name alone: then all are listed, and the code tells which it is.
void CAddressSearchObj::ListAllCountries() {
    if (m_nCountry < 0 || m_strCountry.GetLength() == 0) return;
    // The empty text asks for all countries. It also stops a second round: if the code is not in
    // the full list either, the check above returns and the chain ends.
    m_strCountry.Text().Clear();
    m_countries.Clear();
    StartStep(EStage::Countries, m_strCountry, Resolving::kCountries,
              [this](CGuidedSearchObj& step) { step.SetAdminAreaList(m_pCountries); });
}

int32_t CAddressSearchObj::FindCountryOfCode() const {
    const std::string_view code = CZ48WwmReader::GetCountryIso3(static_cast<uint8_t>(m_nCountry));
    for (int32_t i = 0; i < m_countries.GetCount(); ++i) {
        if (z48CompareNoCase(code, m_countries.Get(i)->GetCountryCode().GetTextA()) == 0) return i;
    }
    return -1;
}

// Picks the country for the next step. With a known row of the table only the entry with its code
// will do. Otherwise the name decides if there is a city, and without one the first entry is
// taken. With no match, ListAllCountries tries once more, provided that the row is known.
void CAddressSearchObj::TakeCountries() {
    const bool hasCity = m_strCity.GetLength() > 0;
    int32_t country = m_countries.GetCount() > 0 ? 0 : -1;
    if (m_nCountry >= 0) {
        country = FindCountryOfCode();
    } else if (hasCity) {
        country = FindNamed(m_countries, 0, m_strCountry);
    }
    if (country < 0) return ListAllCountries();
    const auto setUp = [&](CGuidedSearchObj& step) {
        step.SetAdminArea(*m_countries.Get(country));
        step.SetResultList(hasCity ? m_cities : m_streets);
    };
    if (hasCity) {
        StartStep(EStage::Cities, m_strCity, Resolving::kCities, setUp);
    } else {
        StartStep(EStage::Streets, m_strStreet, Resolving::kStreetsOfCountry, setUp);
    }
}

void CAddressSearchObj::SearchStreetsOfNextCity() {
    // Goes on behind the city tried last; m_nCity begins at -1, so the first try starts at 0. If
    // the entries 0 and 2 of three bear the name, the calls give 0, 2 and then -1, which ends the
    // chain with the cities as the result. The same happens at once when no street is wanted.
    m_nCity = FindNamed(m_cities, m_nCity + 1, m_strCity);
    if (m_nCity < 0 || m_strStreet.GetLength() == 0) return;
    StartStep(EStage::Streets, m_strStreet, Resolving::kStreets, [this](CGuidedSearchObj& step) {
        step.SetLandmark(*m_cities.Get(m_nCity));
        step.SetResultList(m_streets);
    });
}

// No street leads to the next city of that name. If the street was searched without a city,
// m_strCity is empty, FindNamed answers -1 and the chain ends.
void CAddressSearchObj::TakeStreets() {
    if (m_streets.GetCount() == 0) {
        SearchStreetsOfNextCity();
    } else if (m_strHouse.GetLength() > 0) {
        SearchHousesOfNextStreet();
    }
}

void CAddressSearchObj::SearchHousesOfNextStreet() {
    // Works through streets of the same name as SearchStreetsOfNextCity does through cities. When
    // none is left, the streets themselves are what is delivered.
    m_nStreet = FindNamed(m_streets, m_nStreet + 1, m_strStreet);
    if (m_nStreet < 0) return;
    // Only a street that was found in a city carries what the address mode needs.
    const uint16_t scenario = m_nCity < 0 ? Resolving::kHousesOfCountry : Resolving::kHouses;
    StartStep(EStage::Houses, m_strHouse, scenario, [this](CGuidedSearchObj& step) {
        step.SetLandmark(*m_streets.Get(m_nStreet));
        step.SetResultList(m_houses);
    });
}

void CAddressSearchObj::TakeHouses() {
    if (m_houses.GetCount() == 0) return SearchHousesOfNextStreet();
    const int32_t house = FindNamed(m_houses, 0, m_strHouse, [](const ILandmark& place) -> const IString& {
        return place.GetAddressInfo().GetField(IAddressInfo::HouseNumber);
    });
    // Without the exact number all houses found stay in the list.
    if (house < 0) return;
    // Backwards, so that removing an entry does not shift those still to be visited: of four
    // houses with number 1 wanted, 3, 2 and 0 go.
    for (int32_t i = m_houses.GetCount() - 1; i >= 0; --i) {
        if (i != house) m_houses.Remove(i);
    }
}

void CAddressSearchObj::OnComplete() {
    // Results that were cut off or came late are still delivered. A code from Deliver replaces
    // m_nResult; a success leaves it, so the listener still learns of KTooManyResults.
    if (m_nResult == KNoError || m_nResult == KTooManyResults || m_nResult == KSearchTimedOut) {
        if (const EApiResult code = Deliver()) m_nResult = code;
    }
    TellEnd();
}

// Takes the most precise list that is not empty: houses, then streets, then cities. With nothing
// found it is a success, and the target is not even asked for its list. With a search area, places
// outside are left out one by one.
EApiResult CAddressSearchObj::Deliver() {
    const CLandmarkList& found = m_houses.GetCount() > 0 ? m_houses : m_streets.GetCount() > 0 ? m_streets : m_cities;
    if (found.GetCount() == 0) return KNoError;
    ILandmarkList* const list = m_target.Get();
    if (!list) return KOutOfMemory;
    if (!m_pSearchArea) return list->Assign(found);
    for (const ILandmark& place : found) {
        if (!m_pSearchArea->Contains(place.GetQualifiedCoordinates().GetCoordinates())) continue;
        if (const EApiResult code = list->Add(place)) return code;
    }
    return KNoError;
}
