/*
 * Keeps the settings that the host makes for the whole engine and passes each change on to the
 * parts that work with it. The map server, the renderer, the traffic counter and the offboard
 * connection may be absent, so they are looked up at each use and skipped when null; the value
 * kept here holds regardless. Voice operations first rebuild the list of voices and then find the
 * one in use again. For the network this object stands in the middle: it asks the host's provider
 * for a connection, listens for the outcome, and hands that to the offboard connection and the
 * HTTP layer.
 */
#include "Engine/ApiImpl/CommonSettingsImpl.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Internet/HttpEngine.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

using TInstalledLanguage = CStringResourceManager::TLanguage;

// Online mode needs this much room, so no limit may be lower.
constexpr int32_t kLeastTilesKb = 10 * 1024;

// Names on the map as they are written on the spot.
constexpr TLanguageCode kNativeNames = {.language = TLanguageCode::Pack("qaa")};

// Nothing when a code has not as many letters as its kind needs. Only the language may not be empty.
std::optional<TLanguageCode> MakeCode(const ILanguageCode& language, const ILanguageCode& country,
                                      const ILanguageCode& script, int32_t variant) {
    using EKind = ILanguageCode::EKind;
    if (!language.IsKind(EKind::ThreeLetters)) return std::nullopt;
    // A code of 0 means that none was given, so its letters are not checked.
    if (country.GetCode() != 0 && !country.IsKind(EKind::ThreeLetters)) return std::nullopt;
    if (script.GetCode() != 0 && !script.IsKind(EKind::FourLetters)) return std::nullopt;
    TLanguageCode code = {.language = static_cast<int32_t>(language.GetCode()),
                          .region = static_cast<int32_t>(country.GetCode()),
                          .script = static_cast<int32_t>(script.GetCode()),
                          .variant = variant};
    code.Normalize(0);
    return code;
}

// A list for the host, with what the function makes of each of the sources.
template <class Item, class T, class Sources, class Convert>
EApiResult MakeList(IList<T>*& result, const Sources& sources, Convert convert) {
    // The list belongs to this function until it is complete. If an Add fails, the half-filled
    // list is deleted and the result is left untouched, which is why the callers set it to null
    // beforehand.
    auto list = std::make_unique<CListImpl<T, Item>>();
    for (const auto& source : sources) {
        if (const EApiResult code = list->Add(convert(source))) return code;
    }
    result = list.release();
    return KNoError;
}

void EndWaitingForServer() {
    CJSRServer* const server = z48GetJSRServer();
    CNavigationService* const navigation = server ? server->GetClient().GetNavigationService(false) : nullptr;
    if (navigation) navigation->GetGuidance().OnConnectionForbidden();
}

// The same voice in its present file: a new version replaces that, or has another one.
const CVoiceImpl* FindAgain(std::span<const CVoiceImpl> voices, const CVoiceImpl& old) {
    const auto getFile = [](const CVoiceImpl& voice) -> auto& {
        return voice.GetFile().Text();
    };
    const auto getName = [](const CVoiceImpl& voice) -> auto& {
        return voice.GetName().Text();
    };
    // The file is tried first, through the whole list, and the name only when no voice has that
    // file. The pointer leads into the given voices, so it is good only until they are rebuilt.
    auto found = std::ranges::find(voices, getFile(old), getFile);
    if (found == voices.end()) found = std::ranges::find(voices, getName(old), getName);
    return found == voices.end() ? nullptr : &*found;
}

}  // namespace

// The build tag is read as a hexadecimal number up to the first character that isn't a digit of
// one: "1a" becomes 26. The two timeouts already have their values as members; calling the setters
// brings them to the HTTP engine as well.
CCommonSettingsImpl::CCommonSettingsImpl(CEngine& engine)
    : m_engine(engine),
      m_applicationName(u"ZORVA 48 Maps"),
      m_version{z48GetVersionMajor(), z48GetVersionMinor(),
                static_cast<int32_t>(std::strtol(z48PSystem::GetBuildTag(), nullptr, 16))} {
    SetConnectTimeout(m_connectTimeout);
    SetTimeout(m_timeout);
}

// The host's provider is not told: it may have gone before the engine.
CCommonSettingsImpl::~CCommonSettingsImpl() {
    // SetOffboardListener has registered this object with the counter, which would otherwise go on
    // reporting to it after its end.
    if (z48PTrafficCounter* counter = z48PTrafficCounter::Instance()) counter->SetListener(nullptr);
}

// --- The screen

EApiResult CCommonSettingsImpl::SetDpi(int32_t x, int32_t y) {
    if (!CRenderer::IsValidScreenDpi(x, y)) return KBadArgument;
    m_dpi = {x, y};
    // The new value must be stored before this, as the renderer and the labels are made to adapt
    // to it. Without a renderer or server it is merely kept.
    if (CRenderer* renderer = z48GetRenderer()) renderer->RequestScreenAdjust();
    if (CJSRServer* server = z48GetJSRServer()) {
        server->InvalidateAllMapLabels();
        server->RedrawAllMapServices();
    }
    return KNoError;
}

// The scale bar tells it at once, also on a map at rest.
void CCommonSettingsImpl::SetUseMetric(bool metric) {
    // Setting the same unit again costs no redraw.
    if (metric == m_useMetric) return;
    m_useMetric = metric;
    if (CJSRServer* server = z48GetJSRServer()) server->RedrawAllMapServices();
}

void CCommonSettingsImpl::GetDpi(int32_t& x, int32_t& y) const {
    x = m_dpi.x;
    y = m_dpi.y;
}

// --- Languages

EApiResult CCommonSettingsImpl::GetLanguage(ILanguage*& language) const {
    return Make<CLanguageImpl>(language, m_engine.GetSceneMgr().GetUILanguage(), u"");
}

EApiResult CCommonSettingsImpl::GetLanguages(IList<ILanguage>*& languages) {
    languages = nullptr;
    return CatchOutOfMemory([&] {
        CStringResourceManager& strings = m_engine.GetSceneMgr().GetStringResources();
        // Looks for the installed languages anew, so that the host also sees those that came or
        // went while the engine was running.
        strings.RefreshAvailableLanguages();
        return MakeList<CLanguageImpl>(languages, strings.GetAvailableLanguages(),
                                       [](const TInstalledLanguage& one) { return CLanguageImpl(one.code, one.name); });
    });
}

EApiResult CCommonSettingsImpl::GetBestLanguage(ILanguage*& best, const ILanguageCode& language,
                                                const ILanguageCode& country, const ILanguageCode& script,
                                                int32_t variant) {
    best = nullptr;
    const std::optional<TLanguageCode> wanted = MakeCode(language, country, script, variant);
    if (!wanted) return KBadArgument;
    return CatchOutOfMemory([&] {
        CStringResourceManager& strings = m_engine.GetSceneMgr().GetStringResources();
        strings.RefreshAvailableLanguages();
        std::optional<TLanguageCode> winner;
        // Starting at 0 leaves out candidates that don't match at all, and only a higher score
        // replaces the winner. With scores of 0, 3, 5 and 5 the third language wins, as the first
        // of the equal ones.
        int32_t highest = 0;
        for (const TInstalledLanguage& candidate : strings.GetAvailableLanguages()) {
            const int32_t score = TLanguageCode::MatchScore(*wanted, candidate.code);
            if (score <= highest) continue;
            highest = score;
            winner = candidate.code;
        }
        return winner ? Make<CLanguageImpl>(best, *winner, u"") : KResourceMissing;
    });
}

// Takes the name as GetLanguages hands it out, and searches the list as it was last refreshed.
// KNotFound stands for an unknown name as well as for texts that can't be loaded; in both cases
// nothing is applied.
EApiResult CCommonSettingsImpl::SetLanguage(const IString& name) {
    return CatchOutOfMemory([&] {
        const auto& installed = m_engine.GetSceneMgr().GetStringResources().GetAvailableLanguages();
        const auto found = std::find_if(installed.begin(), installed.end(),
                                        [&](const TInstalledLanguage& one) { return one.name == TextOf(name); });
        // The code is copied because found points into the resource manager's own list, which
        // loading need not leave as it is.
        if (found == installed.end() || !LoadLanguage(TLanguageCode(found->code))) return KNotFound;
        ApplyLanguage();
        return KNoError;
    });
}

// A file that can't be read leaves no texts, and one that has gone those of some other language: back to the old ones.
bool CCommonSettingsImpl::LoadLanguage(const TLanguageCode& language) {
    CStringResourceManager& strings = m_engine.GetSceneMgr().GetStringResources();
    // A copy, since the current language is about to be replaced and this is the way back.
    const TLanguageCode previous = strings.GetCurrentLanguage().code;
    if (strings.SetCurrentLanguage(language) && strings.GetCurrentLanguage().code == language) return true;
    strings.SetCurrentLanguage(previous);
    return false;
}

TLanguageCode CCommonSettingsImpl::GetLabelLanguage() const {
    // Any choice but the automatic one gives the native names; automatic is an empty code.
    return m_mapLanguage == EAutomaticLanguage ? TLanguageCode() : kNativeNames;
}

void CCommonSettingsImpl::SetMapLanguage(EMapLanguage language) {
    m_mapLanguage = language;
    // Runs even when the choice is the same as before, so each call costs a full refresh.
    ApplyLanguage();
}

// Everyone who has kept a name or a text fetches it anew.
void CCommonSettingsImpl::ApplyLanguage() {
    // Before there is a server, only the parts below have texts to renew.
    if (CJSRServer* server = z48GetJSRServer()) {
        server->GetClient().ForEachMapService([](CMapService& service) { service.OnLanguageChanged(); });
        if (CNavigationService* routes = server->GetClient().GetNavigationService(false)) routes->UpdateTurnTexts();
    }
    CSceneMgr& scene = m_engine.GetSceneMgr();
    if (CInstalledMapsList* maps = scene.GetMaps().GetList()) maps->UpdateStrings();
    scene.GetMaps().GetOpenMaps().RefreshBuildings();
    scene.GetExtensions().GetManager().UpdateStrings();
    z48GetServicesManager()->ResetPoiCategorySchemes();
    // The result is not looked at: the new language stays in force even when no voices can be
    // read.
    RebuildVoices();
    z48GetServicesManager()->RefreshInstalledItemTexts();
}

// --- Voices

EApiResult CCommonSettingsImpl::GetVoice(IVoice*& voice) const {
    return Make<CVoiceImpl>(voice, m_voice);
}

EApiResult CCommonSettingsImpl::GetVoices(IList<IVoice>*& voices) {
    voices = nullptr;
    // Reads the voices afresh, which may also replace the data of the current one.
    if (const EApiResult code = RebuildVoices()) return code;
    return CatchOutOfMemory([&] {
        return MakeList<CVoiceImpl>(
            voices, m_voices.Get(), [](const CVoiceImpl& voice) -> auto& { return voice; });
    });
}

EApiResult CCommonSettingsImpl::FindVoices(IList<IVoice>*& voices, const ILanguageCode& language,
                                           const ILanguageCode& country) {
    voices = nullptr;
    if (const EApiResult code = RebuildVoices()) return code;
    std::optional<TLanguageCode> wanted = MakeCode(language, country, CLanguageCodeImpl(), 0);
    if (!wanted) return KBadArgument;
    // The country "ZZZ" is treated like none at all. MakeCode has let it pass because it has three
    // letters.
    if (wanted->region == TLanguageCode::Pack("ZZZ")) wanted->region = 0;
    return CatchOutOfMemory([&] {
        // These are pointers into m_voices, so the list must not be rebuilt before the result has
        // been made from them.
        const z48std::vector<const CVoiceImpl*> chosen = ChooseVoices(m_voices.Get(), *wanted);
        if (chosen.empty()) return KNotFound;
        return MakeList<CVoiceImpl>(
            voices, chosen, [](const CVoiceImpl* voice) -> auto& { return *voice; });
    });
}

// If several voices have the name, each is used in turn and the last one stays. A name that no
// voice has leaves the present voice and answers KNoError, where SetVoiceByFile answers KNotFound.
EApiResult CCommonSettingsImpl::SetVoice(const IString& name) {
    if (const EApiResult code = RebuildVoices()) return code;
    return CatchOutOfMemory([&] {
        for (const CVoiceImpl& voice : m_voices.Get()) {
            if (voice.GetName().Text() == TextOf(name)) UseVoice(voice);
        }
        return KNoError;
    });
}

EApiResult CCommonSettingsImpl::SetVoiceByFile(const IString& file) {
    if (const EApiResult code = RebuildVoices()) return code;
    return CatchOutOfMemory([&] {
        for (const CVoiceImpl& voice : m_voices.Get()) {
            if (voice.GetFile().Text() != TextOf(file)) continue;
            UseVoice(voice);
            return KNoError;
        }
        return KNotFound;
    });
}

// Reads the list again and moves the current voice to its new entry, so that m_voice and the
// prompt follow a changed file. If the voice is no longer there, m_voice keeps its old data, by
// which a later rebuild can find it again.
EApiResult CCommonSettingsImpl::RebuildVoices() {
    return CatchOutOfMemory([&] {
        if (!m_voices.Rebuild()) return KNotFound;
        if (const CVoiceImpl* const voice = FindAgain(m_voices.Get(), m_voice)) UseVoice(*voice);
        return KNoError;
    });
}

// Keeps a copy rather than a pointer, because the entries of m_voices don't outlast the next
// rebuild.
void CCommonSettingsImpl::UseVoice(const CVoiceImpl& voice) {
    if (CJSRServer* server = z48GetJSRServer()) server->GetPrompt().SetVoice(voice.GetFile().Text());
    m_voice = voice;
}

// --- The network

void CCommonSettingsImpl::SetAllowConnection(bool allow) {
    // The step is taken only on a change, and if it fails the old state stays. Forbidding the
    // connection once more skips GoOffline but still ends the waiting below, which comes after
    // m_isOnline has been set.
    if (allow != m_isOnline && !(allow ? GoOnline() : GoOffline())) return;
    m_isOnline = allow;
    if (!allow) EndWaitingForServer();
}

// The order matters: the update of resources starts only once the folder for tiles is ready and
// has room. Init takes bytes, so the least size of 10240 KB is passed as 10485760. A failure at
// either step leaves the engine offline.
bool CCommonSettingsImpl::GoOnline() {
    Z48_LOG(Info, "Go online");
    CTempTilesFolder& folder = m_engine.GetSceneMgr().GetMaps().GetTilesFolder();
    if (!Z48_LOG_UNLESS(folder.Init(kLeastTilesKb * 1024), "Fail to init online data storage manager")) return false;
    if (!folder.MakeRoom(false)) return false;
    m_engine.StartResourceUpdate();
    return true;
}

bool CCommonSettingsImpl::GoOffline() {
    Z48_LOG(Info, "Go offline");
    // Without a provider there is nothing to disconnect and this succeeds. A provider that refuses
    // keeps the engine online.
    return !m_networkProvider || m_networkProvider->Disconnect() == KNoError;
}

// The provider remains the host's. With null, RequestConnection grants its requests by itself.
void CCommonSettingsImpl::SetNetworkProvider(INetworkProvider* provider) {
    m_networkProvider = provider;
    if (provider) provider->SetListener(this);
}

// True means that the request was accepted, not that there is a connection: the provider reports
// that later through OnConnectionRequestCompleted. Without a provider the completion is called
// right here, so callers must be ready for it before this returns.
bool CCommonSettingsImpl::RequestConnection() {
    if (m_networkProvider) return m_networkProvider->Connect() == KNoError;
    OnConnectionRequestCompleted(KNoError);
    return true;
}

// The code goes to both sides, KNoError for success or the provider's error, so that requests
// waiting in either learn the outcome.
void CCommonSettingsImpl::OnConnectionRequestCompleted(int32_t code) {
    if (COffboardComm* const server = m_engine.GetOffboardComm()) server->ConnectionRequestCompleted(code);
    z48Platform::ResetHttpConnections(false, code);
}

// Closes what the provider still holds and resets the HTTP connections with the reason. The
// permission in m_isOnline stays as it was, for a failure is not the user's wish to be offline.
void CCommonSettingsImpl::OnNetworkFailed(int32_t reason) {
    Z48_LOG(Info, "CCommonSettingsImpl::OnNetworkFailed reason:%d", reason);
    if (COffboardComm* const server = m_engine.GetOffboardComm()) server->OnNetworkFailed();
    if (m_networkProvider) m_networkProvider->Disconnect();
    z48Platform::ResetHttpConnections(true, reason);
}

void CCommonSettingsImpl::SetOffboardListener(IOffboardListener* listener) {
    m_offboardListener = listener;
    // The counter reports to this object, not to the host's listener. That can therefore be
    // exchanged or set to null at any time, and OnTraffic drops the reports while there is none.
    if (z48PTrafficCounter* counter = z48PTrafficCounter::Instance()) counter->SetListener(this);
}

void CCommonSettingsImpl::OnTraffic(int32_t sentKb, int32_t receivedKb) {
    if (m_offboardListener) m_offboardListener->OnTrafficReport(sentKb, receivedKb);
}

// Kept here for the getter and passed on as the default of the HTTP engine; the number isn't
// checked.
void CCommonSettingsImpl::SetConnectTimeout(int32_t seconds) {
    m_connectTimeout = seconds;
    HttpEngine::SetDefaultConnectTimeout(seconds);
}

void CCommonSettingsImpl::SetTimeout(int32_t seconds) {
    m_timeout = seconds;
    HttpEngine::SetDefaultTimeout(seconds);
}

// --- Storage

EApiResult CCommonSettingsImpl::SetTilesMaxSpace(int32_t kilobytes) {
    if (kilobytes < 0) return KBadArgument;
    // 0 is kept as it is, while other values are raised to the least size: 5000 becomes 10240 and
    // 20000 stays.
    m_tilesMaxSpace = kilobytes == 0 ? 0 : std::max(kilobytes, kLeastTilesKb);
    return KNoError;
}

void CCommonSettingsImpl::SetDataSaveLocation(EStorage storage) {
    z48Platform::GetSystem()->SetResourceStorage(storage == EStorage::Primary ? z48PSystem::Primary
                                                                              : z48PSystem::Secondary);
}

ICommonSettings::EStorage CCommonSettingsImpl::GetDataSaveLocation() const {
    // The cast needs EStorage and the platform's storage values to have the same numbers. Whoever
    // changes one of them must change the other.
    return static_cast<EStorage>(z48Platform::GetSystem()->GetResourceStorage());
}

// --- The host

void CCommonSettingsImpl::SetApplicationVersion(int32_t major, int32_t minor, int32_t build) {
    m_version = {major, minor, build};
}

void CCommonSettingsImpl::GetApplicationVersion(int32_t& major, int32_t& minor, int32_t& build) const {
    major = m_version.major;
    minor = m_version.minor;
    build = m_version.build;
}

// The platform keeps the value, not this object. It travels as an unsigned number: -1 is handed
// over as 4294967295, which the cast in GetProcessValue turns into -1 again.
void CCommonSettingsImpl::SetProcessValue(int32_t value) {
    z48Platform::SetContextValueOnce(static_cast<uint32_t>(value));
}

int32_t CCommonSettingsImpl::GetProcessValue() const {
    return static_cast<int32_t>(z48Platform::GetContextValue());
}
