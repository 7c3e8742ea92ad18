#include "Engine/JSR293/Geocoding/GuidedSearchObj.h"

#include <algorithm>

#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Assert.h"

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
    area.countryCode.SetText(CStringImpl(name.Mid(1, close - 1)));
    name.Delete(0, close + 1);
    name.Trim();
}

// A name may be followed by those of the areas above it, the nearest first. Each ends with a mark.
void TakeParentsFromName(CAdminAreaImpl& area) {
    constexpr char16_t kMark = 7;
    const std::u16string_view name = area.name.Text().View();
    if (std::ranges::count(name, kMark) < 2) return;
    const size_t first = name.find(kMark);
    size_t begin = first + 1;
    for (auto parent = area.levelNames.rbegin(); parent != area.levelNames.rend(); ++parent) {
        const size_t end = name.find(kMark, begin);
        if (end == name.npos) break;
        parent->Text() = name.substr(begin, end - begin);
        begin = end + 1;
    }
    area.name.Text().SetLength(static_cast<int32_t>(first));
}

// Maps come and go while somebody chooses: another one may have the area's country by now.
uint32_t FindCountry(const CInstalledMapsList& maps, uint32_t known) {
    const auto row = static_cast<uint8_t>(known);
    const int32_t index = maps.FindCountryRegion(row);
    if (index < 0 || maps.HasRegionOf(known >> 8, row)) return known;
    const uint32_t region = maps.GetCountryRegions()[static_cast<size_t>(index)].region;
    return maps.GetRegions()[region]->GetMapId() << 8 | row;
}

}  // namespace

void FillAdminArea(const CAdminItemView& item, CAdminAreaImpl& area) {
    area = {};
    area.coordinates.GetCoordinates() = Vec2iToGeoCoordinates(item.GetPosition());
    area.level = static_cast<IAdminArea::TAdminLevel>(item.GetLevel());
    area.countryCode.SetCode(item.GetTag());
    area.name.Text().Assign(item.GetName());
    TakeCodeFromName(area);
    TakeParentsFromName(area);
    area.SetSecondTexts(CStringImpl(item.GetName2()));
    area.keyA = item.GetCountry();
    area.keyB = static_cast<uint32_t>(item.GetAreaOffset());
    area.codeNumber = static_cast<int32_t>(item.GetAreaSize());
    area.parentId = item.GetRecordRef();
    area.isMatch = item.IsTopMarked();
    area.isLeaf = item.HasRecordFlags();
}

// --- The request

// Positions of results are rounded, not cut: they came from the map, and are to be the same points again.
bool CGuidedSearchObj::Search(const IString& text, uint16_t scenario) {
    if (IsRunning()) return false;
    const std::optional<vec2i> reference = FindReferencePoint();
    if (!reference && !(scenario & TSearchInput::AddressMode)) return Fail(KBadArgument);
    if ((scenario & kStepsFromLandmark) && !m_landmark) return Fail(KBadArgument);

    const bool wantsPois = m_preferences.GetSwitchG() && !m_preferences.GetSwitchB();
    z48PWString wanted(TextOf(text));
    if (scenario & kStepsOnStreet) wanted.AppendChar(u'\r').Append(m_landmark->GetName().Text());
    TRequest request{.type = TSearchInput::Step,
                     .resultMask = wantsPois ? TSearchInput::Pois : TSearchInput::Addresses,
                     .scenario = scenario,
                     .text = wanted,
                     .point = reference.value_or(kNoPlace)};

    m_SearchInput.adminInput.nCountry = TAdminData::kNoCountry;
    const bool isByCode =
        !TakeCountry(scenario) && m_area && m_area->countryCode.IsKind(ILanguageCode::EKind::ThreeLetters);
    if (isByCode) {
        const int32_t country = CZ48WwmReader::FindCountryByIso3(m_area->countryCode.GetTextA());
        if (country < 0) return Fail(KBadArgument);
        CZ48WwmReader::GetCountryCentre(static_cast<uint8_t>(country), request.point);
    }
    if (scenario & kStepsFromLandmark) {
        request.resultMask = TSearchInput::Addresses;
        request.point = m_landmark->GetMapPosition();
    }
    PrepareSearchInput(request);
    TakeSelection();
    if (reference) m_SearchInput.ptSecond = *reference;
    if (reference && isByCode) m_SearchInput.ptRef = *reference;  // the country's centre has only chosen the map
    return true;
}

bool CGuidedSearchObj::SearchAreaAtPoint(const ICoordinates& position) {
    if (IsRunning()) return false;
    PrepareSearchInput(
        {.type = TSearchInput::AroundPoint, .resultMask = TSearchInput::OnlyAreas, .point = ToMapUnits(position)});
    return true;
}

void CGuidedSearchObj::TakeSelection() {
    if (m_SearchInput.nScenario & kStepsFromLandmark) return CopyLandmark();
    m_SearchInput.adminInput.nCountry = TAdminData::kNoCountry;
    if (!m_area) return;
    const ICoordinates& centre = m_area->coordinates.GetCoordinates();
    if ((m_SearchInput.nScenario & TSearchInput::AddressPlaces) && centre.IsValid()) {
        m_SearchInput.ptRef = GeoCoordinatesToVec2i(centre);
    }
    TakeArea();
}

void CGuidedSearchObj::CopyArea() {
    TAdminData& chosen = m_SearchInput.adminInput;
    chosen.nCountry = m_area->keyA;
    chosen.nAreaOffset = static_cast<int32_t>(m_area->keyB);
    chosen.nAreaSize = static_cast<uint32_t>(m_area->codeNumber);
    chosen.nLevel = static_cast<uint32_t>(m_area->level);
    chosen.strName.Assign(m_area->name.Text());
    chosen.ptPos = GeoCoordinatesToVec2i(m_area->coordinates.GetCoordinates());
}

void CGuidedSearchObj::CopyLandmark() {
    const TExtendedSearchData data = TExtendedSearchData::Of(*m_landmark);
    TAdminData& chosen = m_SearchInput.adminInput;
    chosen.nCountry = static_cast<uint32_t>(data.country);
    chosen.nAreaOffset = data.area;
    chosen.nLevel = static_cast<uint32_t>(data.level);
}

bool COfflineGuidedSearchObj::TakeCountry(uint16_t scenario) {
    const bool isOfMap = m_area && IsAreaOfMap();
    if (isOfMap) {
        m_area->keyA = FindCountry(GetInstalledMaps(), m_area->keyA);
        m_SearchInput.adminInput.nCountry = m_area->keyA;
    }
    if (m_landmark) {
        Z48_ASSERT_AS(!(scenario & TSearchInput::AddressPlaces), "false");
        if (scenario & TSearchInput::AddressStreets) CopyLandmark();
    }
    if (m_area && (scenario & TSearchInput::AddressAreas)) {
        CopyArea();
        m_SearchInput.adminInput.nAreaSize = m_area->countryCode.GetCode();
    }
    return isOfMap;
}

void COfflineGuidedSearchObj::TakeArea() {
    if (HasCountryNumber()) CopyArea();
}

// Its listeners are used to hearing the start of a step twice.
bool COnlineGuidedSearchObj::Start(bool run) {
    CAtomicSearchObj::Start(run);
    if (!run && m_SearchInput.nSearchType == TSearchInput::Step) TellStart(false);
    return true;
}

bool COnlineGuidedSearchObj::TakeCountry(uint16_t) {
    if (!m_area || HasCountryNumber()) return false;
    m_SearchInput.adminInput.nCountry = m_area->keyA;
    return m_area->keyA != TAdminData::kNoCountry;
}

// What a map on the device knows an area by means nothing to the server.
void COnlineGuidedSearchObj::TakeArea() {
    constexpr uint32_t kMapIdBits = 0x7FFFFF;
    if (IsAreaOfMap()) return;
    CopyArea();
    const uint32_t mapId = m_area->keyA >> 8 & kMapIdBits;
    if (GetInstalledMaps().FindMap(mapId) >= 0) m_SearchInput.nServerMapIndex = static_cast<int32_t>(mapId);
}

// --- The results

int32_t CGuidedSearchObj::GetResultCount() const {
    return m_pModel ? m_pModel->GetCount() : 0;
}

bool CGuidedSearchObj::FillResult(int32_t index, CLandmarkImpl& landmark) {
    return m_pModel->FillResult(index, landmark, ISearchResultSource::kAllFields);
}

int32_t CGuidedSearchObj::GetAdminAreaCount() const {
    return m_pModel ? m_pModel->GetAdminAreaCount() : 0;
}

bool CGuidedSearchObj::DeliverResults() {
    if (GetResultCount() > 0 && !DeliverLandmarks()) return false;
    if (!m_ppAdminAreaList || GetAdminAreaCount() == 0) return true;
    IAdminAreaList*& areas = *m_ppAdminAreaList;
    if (!areas && Make<CAdminAreaList>(areas)) return false;
    CAdminAreaImpl area;
    for (int32_t i = 0; i < GetAdminAreaCount(); ++i) {
        FillAdminArea(m_pModel->GetAdminArea(i), area);
        if (areas->Add(area)) return false;
    }
    return true;
}
