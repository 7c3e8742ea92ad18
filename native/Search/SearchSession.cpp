/*
 * Lends each search what outlives it: the engine's search services, a private copy of the places
 * found last, and the network connection. The search service is made at its first use and then
 * kept, while the step search is looked up anew at each call. The coverage of a position and the
 * name of the map language go together into the lookup that GetAdminLookup builds. OpenConnection
 * and CloseConnection share one flag, so this session opens and closes the network service in
 * pairs.
 */
#include "native/Search/SearchSession.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/CountryInfoService.h"
#include "Engine/Api/Language.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/NetworkService.h"

using namespace z48Api;

SearchSession::~SearchSession() {
    // With no command held there is nothing to cancel, and the engine's services are left alone.
    if (m_atWork.empty()) return;
    if (auto* steps = m_engine.GetServicesManager().GetExtension<IStepSearch>()) steps->Cancel();
}

ISearchService& SearchSession::GetSearchApi() {
    if (!m_searchApi) m_searchApi = ProduceValue<ISearchService>();
    return *m_searchApi;
}

IStepSearch& SearchSession::GetStepSearchApi() const {
    auto* steps = m_engine.GetServicesManager().GetExtension<IStepSearch>();
    if (!steps) throw std::bad_alloc();
    return *steps;
}

void SearchSession::setPOILocResultList(const ILandmarkList* places) {
    // The old list goes first, so a null argument or a failed copy leaves no places rather than
    // outdated ones.
    m_places.Reset();
    if (!places) return;
    auto copy = ProduceValue<ILandmarkList>();
    if (copy->Assign(*places) != KNoError) throw std::bad_alloc();
    m_places = std::move(copy);
}

int32_t SearchSession::getMapCoverge(TSearchPosition position) const {
    // The coverage is the index into these texts, so they stand in the order of EMapCoverage: 2
    // picks the one with MAP_ON_LINE.
    constexpr const char* kLines[] = {" mapcoverage MAP_OFF_LINE", "mapcoverage = MAP_TILES_ONLY",
                                      "mapcoverage = MAP_ON_LINE", "mapcoverage = MAP_UNKNOWN"};
    BRIDGE_LOG("getMapCoverge (%f, %f)", position.latitude, position.longitude);
    if (!position.IsValid()) {
        BRIDGE_LOG("WRONG geo-code");
        return MAP_UNKNOWN;
    }
    const TypeImplementation<ICoordinates> coordinates;
    ICountryInfoService* mapDetails = m_engine.GetServicesManager().GetCountryInfo();
    if (!coordinates || !mapDetails) {
        BRIDGE_LOG("can not get coordinates");
        return MAP_UNKNOWN;
    }
    coordinates->Set(position.latitude, position.longitude, 0);
    const auto coverage = static_cast<int32_t>(mapDetails->GetMapAvailability(*coordinates));
    BRIDGE_LOG("%s", kLines[coverage]);
    BRIDGE_LOG(" mapcoverage %d ", coverage);
    return coverage;
}

TAdminLookup SearchSession::GetAdminLookup(TSearchPosition position) const {
    const ICommonSettings& settings = *m_engine.GetServicesManager().GetCommonSettings();
    CApiPtr<ILanguage> language;
    settings.GetLanguage(language.Out());
    std::u16string name = language ? language->GetName().GetData() : u"";
    // Native names set the lookup apart from one in the plain language: "English" becomes "English
    // native".
    if (settings.GetMapLanguage() == ICommonSettings::ENativeLanguage) name += u" native";
    return {position, std::move(name), getMapCoverge(position)};
}

bool SearchSession::IsInCountry(TSearchPosition position, const IString& countryCode) const {
    ICountryInfoService* countries = m_engine.GetServicesManager().GetCountryInfo();
    TString code;
    if (countries) countries->GetCountryCodeAt(code, *ProduceCoordinates(position.latitude, position.longitude));
    // An empty code, as when the service is missing, matches nothing, not even an empty
    // countryCode.
    return code.GetLength() > 0 && code == countryCode;
}

bool SearchSession::OpenConnection() {
    // The exchange sets the flag and yields its old value, so only the first call opens. Later
    // ones just ask for the status, until CloseConnection clears the flag.
    if (!std::exchange(m_isOpenConnection, true)) {
        BRIDGE_LOG("SearchManager::OpenConnection()");
        m_engine.GetNetworkService().OpenConnection();
    }
    return m_engine.GetNetworkService().getConnectionStatus();
}

bool SearchSession::IsConnectionAllowed() const {
    return m_engine.GetServicesManager().GetCommonSettings()->GetAllowConnection();
}

void SearchSession::CloseConnection() {
    BRIDGE_LOG("SearchManager::CloseConnection() : isOpenConnection = %d", m_isOpenConnection);
    if (std::exchange(m_isOpenConnection, false)) m_engine.GetNetworkService().CloseConnection();
}
