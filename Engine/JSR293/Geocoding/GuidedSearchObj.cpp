/*
 * Turns one step of a guided address search into a request and hands its results back. Search
 * checks the step against the area and landmark chosen before, lets the site work out the country,
 * prepares the input and then has TakeSelection write the choices into it. SearchAreaAtPoint needs
 * no choice and asks only for the areas around a point. Once the model has results, DeliverResults
 * fills the landmark list and then the area list, for which FillAdminArea unpacks names that carry
 * codes and parents.
 */
#include "Engine/JSR293/Geocoding/GuidedSearchObj.h"

#include <algorithm>

#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

constexpr uint16_t kStepsOnStreet = TSearchInput::HouseNumbers | TSearchInput::Crossings;
constexpr uint16_t kStepsFromLandmark = kStepsOnStreet | TSearchInput::AddressStreets;

// "[CHE] Schweiz"
void TakeCodeFromName(CAdminAreaImpl& area) {
    z48PWString& name = area.name.Text();
    const int32_t close = name.FindChar(u']');
    if (name[0] != u'[' || close < 0) return;
    // For "[CHE] Schweiz" close is 4: Mid takes the three letters, Delete removes five characters
    // and Trim the space that is left in front.
    area.countryCode.SetText(CStringImpl(name.Mid(1, close - 1)));
    name.Delete(0, close + 1);
    name.Trim();
}

// A name may be followed by those of the areas above it, the nearest first. Each ends with a mark.
void TakeParentsFromName(CAdminAreaImpl& area) {
    constexpr char16_t kMark = 7;
    const std::u16string_view name = area.name.Text().View();
    // A parent needs a mark before it and one behind it, so a name with fewer than two marks is
    // left whole.
    if (std::ranges::count(name, kMark) < 2) return;
    const size_t first = name.find(kMark);
    size_t begin = first + 1;
    // Level names are filled from the back. With the mark written as a slash,
    // "Bern/Mittelland/Schweiz/" puts Mittelland into the last one and Schweiz into the one before
    // it. Parents beyond the number of level names are dropped.
    for (auto parent = area.levelNames.rbegin(); parent != area.levelNames.rend(); ++parent) {
        const size_t end = name.find(kMark, begin);
        if (end == name.npos) break;
        parent->Text() = name.substr(begin, end - begin);
        begin = end + 1;
    }
    // Cut last, because the view that the loop reads from points into this very text.
    area.name.Text().SetLength(static_cast<int32_t>(first));
}

}  // namespace

void FillAdminArea(const CAdminItemView& item, CAdminAreaImpl& area) {
    // DeliverResults reuses one object for its whole list, so whatever the item before has left
    // must go first.
    area = {};
    area.coordinates.GetCoordinates() = Vec2iToGeoCoordinates(item.GetPosition());
    area.level = static_cast<IAdminArea::TAdminLevel>(item.GetLevel());
    // Set before the name is unpacked, so that a code in brackets there has the last word.
    area.countryCode.SetCode(item.GetCountryCode());
    area.name.Text().Assign(item.GetName());
    TakeCodeFromName(area);
    TakeParentsFromName(area);
    area.SetSecondTexts(CStringImpl(item.GetSecondText()));
    area.keyA = item.GetCountry();
    area.keyB = static_cast<uint32_t>(item.GetAreaOffset());
    area.codeNumber = static_cast<int32_t>(item.GetAreaSize());
    area.parentId = item.GetParentRef();
    area.isMatch = item.IsTopMarked();
    area.isLeaf = item.HasRecordFlags();
}

// --- The request

// Positions of results are rounded, not cut: they came from the map, and are to be the same points again.
bool CGuidedSearchObj::Search(const IString& text, uint16_t scenario) {
    if (IsRunning()) return false;
    const std::optional<vec2i> reference = FindReferencePoint();
    // Only a scenario with an AddressMode bit can do without a reference point; its request then
    // carries kNoPlace.
    if (!reference && !(scenario & TSearchInput::AddressMode)) return Fail(KBadArgument);
    if ((scenario & kStepsFromLandmark) && !m_choice.landmark) return Fail(KBadArgument);

    const bool wantsPois = m_preferences.findsPlaces && !m_preferences.findsAddresses;
    z48PWString wanted(TextOf(text));
    // The street's name follows the typed text after a carriage return, so both travel in one
    // string. The check above has made sure of the landmark.
    if (scenario & kStepsOnStreet) wanted.AppendChar(u'\r').Append(m_choice.landmark->GetName().Text());
    TRequest request{.type = TSearchInput::Step,
                     .resultMask = wantsPois ? TSearchInput::Pois : TSearchInput::Addresses,
                     .scenario = scenario,
                     .text = wanted,
                     .point = reference.value_or(kNoPlace)};

    // Clears a country left by an earlier search, since TakeCountry sets one only in some cases.
    m_SearchInput.area.country = TAdminData::kNoCountry;
    const std::optional<CAdminAreaImpl>& area = m_choice.area;
    // TakeCountry stands first so that it runs even without an area, as it may also copy the
    // landmark's keys. The code of three letters counts only when the site has not settled the
    // country.
    const bool isByCode = !m_site.TakeCountry(m_choice, scenario, m_SearchInput) && area &&
                          area->countryCode.IsKind(ILanguageCode::EKind::ThreeLetters);
    if (isByCode) {
        const int32_t country = CZ48WwmReader::FindCountryByIso3(area->countryCode.GetTextA());
        if (country < 0) return Fail(KBadArgument);
        CZ48WwmReader::GetCountryCentre(static_cast<uint8_t>(country), request.point);
    }
    if (scenario & kStepsFromLandmark) {
        request.resultMask = TSearchInput::Addresses;
        // Replaces a country's centre that may have been set above.
        request.point = m_choice.landmark->GetMapPosition();
    }
    PrepareSearchInput(request);
    // TakeSelection reads the scenario from m_SearchInput, so the request has to be in there by
    // now.
    TakeSelection();
    // This is the caller's own point, not the landmark's position or the country's centre that
    // request.point may hold.
    if (reference) m_SearchInput.houseOrigin = *reference;
    if (reference && isByCode) m_SearchInput.place = *reference;  // the country's centre has only chosen the map
    return true;
}

bool CGuidedSearchObj::SearchAreaAtPoint(const ICoordinates& position) {
    if (IsRunning()) return false;
    PrepareSearchInput(
        {.type = TSearchInput::AroundPoint, .resultMask = TSearchInput::OnlyAreas, .point = ToMapUnits(position)});
    return true;
}

void CGuidedSearchObj::TakeSelection() {
    if (m_SearchInput.scenario & kStepsFromLandmark) return m_choice.CopyLandmark(m_SearchInput.area);
    m_SearchInput.area.country = TAdminData::kNoCountry;
    if (!m_choice.area) return;
    const ICoordinates& centre = m_choice.area->coordinates.GetCoordinates();
    // The centre of the chosen area takes the place of the request's point. Without a valid centre
    // that point stays.
    if ((m_SearchInput.scenario & TSearchInput::AddressPlaces) && centre.IsValid()) {
        m_SearchInput.place = GeoCoordinatesToVec2i(centre);
    }
    m_site.TakeArea(m_choice, m_SearchInput);
}

// Those who listen to a step at the server are used to hearing its start twice.
void CGuidedSearchObj::Announce() {
    CAtomicSearchObj::Announce();
    if (IsForServer() && m_SearchInput.type == TSearchInput::Step) TellStart(false);
}

// --- The results

int32_t CGuidedSearchObj::GetResultCount() const {
    return m_pModel ? m_pModel->GetCount() : 0;
}

bool CGuidedSearchObj::FillResult(int32_t index, CLandmarkImpl& landmark) {
    // The index must be below GetResultCount, which is 0 without a model; the model is not tested
    // again here.
    return m_pModel->FillResult(index, landmark, ISearchResultSource::kAllFields);
}

int32_t CGuidedSearchObj::GetAdminAreaCount() const {
    return m_pModel ? m_pModel->GetAdminAreaCount() : 0;
}

bool CGuidedSearchObj::DeliverResults() {
    if (GetResultCount() > 0 && !DeliverLandmarks()) return false;
    if (!m_ppAdminAreaList || GetAdminAreaCount() == 0) return true;
    IAdminAreaList*& areas = *m_ppAdminAreaList;
    // Make and Add answer zero for success, so a true condition means failure. A list already
    // behind the pointer is used as it is.
    if (!areas && Make<CAdminAreaList>(areas)) return false;
    CAdminAreaImpl area;
    for (int32_t i = 0; i < GetAdminAreaCount(); ++i) {
        FillAdminArea(m_pModel->GetAdminArea(i), area);
        if (areas->Add(area)) return false;
    }
    return true;
}
