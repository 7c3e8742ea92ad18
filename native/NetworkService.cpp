/*
 * Keeps count of who wants the engine's connection and turns that count, together with the user's
 * online mode, into the engine's permission to connect. Opening counts at once, closing only after
 * a delay. What the engine reports comes in through the overrides and goes on to Java and to a
 * fixed table of listeners; speed reports and the check at each tick share one downloading flag.
 * Requests for tiles fill a ring of country codes, from which a frequent country is proposed to
 * Java.
 */
#include "native/NetworkService.h"

#include <algorithm>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/CountryInfoService.h"
#include "Engine/Api/List.h"
#include "Engine/Api/MapService.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Time/Clock.h"
#include "Platform/Time/Time.h"
#include "native/JNIEngine.h"
#include "native/Jni/JNIBundle.h"
#include "native/Jni/JavaArrays.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingManager.h"

using namespace z48Api;

namespace {

// Null marks a free slot. The table doesn't own its listeners: their constructor enters them and
// their destructor takes them out.
std::array<NetworkServiceListener*, 16> pNetworkListener{};

constexpr int32_t kCloseDelayMs = 60000;
// The engine's timer runs for so long after the connection was forbidden, so that it can end in order.
constexpr int64_t kLastTicksMs = 10000;
// One and a half seconds without a speed report count as the end of a download.
constexpr int64_t kSilence = 1500 * z48PTime::kPerMillisecond;
constexpr int64_t kLookForRoomAfter = 10 * z48PTime::kPerSecond;

// So many of the last tiles of one country are worth a proposal.
constexpr int64_t kManyTiles = 10;
// Java gets these as plain numbers, so a changed value has to be changed there as well.
enum EMapNotice : int32_t { kUnsupportedMaps = 1, kViewedCountry = 2 };

// Goes by slot, not by age, since a freed slot is taken again by a later listener. The array never
// moves, so a listener may come or go during the call without upsetting the loop.
template <class TTell>
void TellListeners(TTell tell) {
    for (NetworkServiceListener* listener : pNetworkListener) {
        if (listener) tell(*listener);
    }
}

// The two lists run in parallel: the name at an index belongs to the code at the same index.
void sendMapDownloadNotify(const JNIEngine& engine, EMapNotice kind, const std::vector<TString>& codes,
                           const std::vector<TString>& names) {
    const auto makeArray = [&](const std::vector<TString>& texts) {
        return NewJavaArray(engine.GetJava().GetEnv(), texts, std::identity(), [](const char*) {});
    };
    const auto codeArray = makeArray(codes), nameArray = makeArray(names);
    // If either array comes out null, Java isn't called at all.
    if (codeArray && nameArray) {
        engine.GetCallbacks().Call("sendMapDownloadNotify", int32_t{kind}, codeArray.Get(), nameArray.Get());
    }
}

}  // namespace

NetworkServiceListener::NetworkServiceListener() {
    // The first free slot is taken. When there is none, m_slot stays -1 and the listener hears
    // nothing.
    const auto slot = std::ranges::find(pNetworkListener, nullptr);
    if (slot == pNetworkListener.end()) return;
    *slot = this;
    m_slot = static_cast<int32_t>(slot - pNetworkListener.begin());
    BRIDGE_LOG("NetworkServiceListener() register callback on slot (%d)", m_slot);
}

NetworkServiceListener::~NetworkServiceListener() {
    if (m_slot < 0) return;
    BRIDGE_LOG("NetworkServiceListener() unregister callback on slot (%d)", m_slot);
    pNetworkListener[static_cast<size_t>(m_slot)] = nullptr;
}

NetworkService::NetworkService(JNIEngine& engine) : m_engine(engine) {
    // This drops the listeners that are already in the table, so they have to be constructed after
    // the service.
    pNetworkListener = {};
    resetMapTileCounting();
    if (ICommonSettings* settings = engine.GetServicesManager().GetCommonSettings())
        settings->SetOffboardListener(this);
}

NetworkService::~NetworkService() {
    pNetworkListener = {};
}

// --- Who wants the connection

int32_t NetworkService::OpenConnection() {
    ++m_connections;
    BRIDGE_LOG("NetworkService: connection reference count %d: OpenConnection", m_connections);
    // While online mode is off only the count rises, and the engine's permission stays as it is.
    if (m_connections > 0 && m_engine.GetSettingManager().GetBoolean(kOnlineModeKey)) {
        m_engine.GetServicesManager().GetCommonSettings()->SetAllowConnection(true);
    }
    return m_connections;
}

// The number returned still includes the caller, since the count falls only when the posted task
// runs.
int32_t NetworkService::CloseConnection() {
    m_engine.PostDelay([this](JNIBundle&) { return RunDelayedClose(); }, JNIBundle(), kCloseDelayMs);
    return m_connections;
}

// Someone who opens again during the delay keeps the connection up. With one user who closes at 0
// s and another who opens at 30 s, the count goes from 1 to 2 and at 60 s back to 1, so nothing is
// shut.
int32_t NetworkService::RunDelayedClose() {
    --m_connections;
    BRIDGE_LOG("NetworkService: connection reference count %d: close connection", m_connections);
    if (m_connections == 0) {
        // A pending look for room would otherwise allow the connection again although nobody has
        // it open.
        m_nextLookForRoom.reset();
        m_engine.GetServicesManager().GetCommonSettings()->SetAllowConnection(false);
        m_engine.EnableTimerForPeriod(kLastTicksMs);
    }
    return 1;
}

// The reference count is left alone, so delayed closes that are still to come count down as
// before.
void NetworkService::setConnectionStatus1(bool isWanted) {
    BRIDGE_LOG("NetworkService()::setConnectionStatus() connection=(%d)", isWanted);
    ICommonSettings& settings = *m_engine.GetServicesManager().GetCommonSettings();
    const bool isAllowed = settings.GetAllowConnection();
    if (isWanted && isAllowed && m_isOnline) return;
    // This case is only logged; neither of the two steps below applies to it.
    if (!isWanted && !isAllowed) {
        BRIDGE_LOG("NetworkService()::setConnectionStatus() to false when connection is already closed");
    }
    // When the connection is allowed but offline and is wanted, both steps run: the permission
    // goes off and on again, where setting it to true alone would change nothing.
    if (isAllowed) settings.SetAllowConnection(false);
    if (isWanted) settings.SetAllowConnection(true);
}

// --- How it goes

void NetworkService::OnDataRequested() {
    BRIDGE_LOG("NetworkService::OnDataRequested()");
}

void NetworkService::OnDataReceived() {
    BRIDGE_LOG("NetworkService::OnDataReceived()");
}

void NetworkService::OnDataTransferred(int32_t upload, int32_t download) {
    BRIDGE_LOG("NetworkService::OnDataTransferred(): upload=(%d), download=(%d)", upload, download);
}

bool NetworkService::OnServerConnectionRequired() {
    BRIDGE_LOG("NetworkService::OnServerConnectionRequired()");
    return true;
}

void NetworkService::OnConnectionStatusUpdate(bool isOnline) {
    // Stored before the listeners are told, so that one that asks getConnectionStatus in its
    // callback gets the new state.
    m_isOnline = isOnline;
    BRIDGE_LOG("NetworkService::OnConnectionStatusUpdate( %s )", isOnline ? "Online" : "Offline");
    TellListeners([&](NetworkServiceListener& listener) { listener.OnConnectionStatusUpdate(isOnline); });
}

void NetworkService::OnOnlineModeFailed(TOnlineFailReason reason) {
    BRIDGE_LOG("NetworkService::OnOnlineModeFailed(%d)", static_cast<int>(reason));
    // Told after any failure, even if Java already took the download for ended.
    TellDownloading(false);
    // Only a lack of space sets this time, and without it ResumeAfterFullCard does nothing.
    if (reason == TOnlineFailReason::NoSpaceForTiles) m_nextLookForRoom = z48PClock::Steady() + kLookForRoomAfter;
    using TReason = NetworkServiceListener::TNSOnlineFailReason;
    TellListeners([&](NetworkServiceListener& listener) { listener.OnOnlineModeFailed(static_cast<TReason>(reason)); });
}

void NetworkService::OnDownloadSpeedUpdate(int32_t bytesPerSecond) {
    BRIDGE_LOG("NetworkService::OnDownloadSpeedUpdate(): Download speed: %.2f KB/s",
               static_cast<double>(bytesPerSecond / 1024));
    TellListeners([&](NetworkServiceListener& listener) { listener.OnDownloadSpeedUpdate(bytesPerSecond); });
    // Each report begins the silence anew, even one with speed 0.
    m_lastSpeedTime = z48PClock::Steady();
    const bool isAvailable = bytesPerSecond > 0;
    // Java hears changes only, and only while online. Starting from false, speeds of 4096, 2048
    // and 0 make one call with true and one with false.
    if (isAvailable == m_isDownloading || !m_isOnline) return;
    BRIDGE_LOG(
        "NetworkService::connectionStatusUpdate(), downloadStatus status change, speed=(%d), bSpeedAvailable=(%d)",
        bytesPerSecond, isAvailable);
    TellDownloading(isAvailable);
}

// The user has not switched it off, and can't know that he would have to switch it on again.
void NetworkService::ResumeAfterFullCard() {
    constexpr int64_t kRoomForTiles = 10 << 20;
    const z48PSystem* const system = z48Platform::GetSystem();
    z48PWString folder;
    // Without a set time there is nothing to resume, which is the usual case at a tick.
    if (!m_nextLookForRoom || z48PClock::Steady() < *m_nextLookForRoom || !system) return;
    // Set before the space is measured, so that a card that is still full is looked at again only
    // ten seconds later.
    m_nextLookForRoom = z48PClock::Steady() + kLookForRoomAfter;
    system->GetAppResBasePathNS(folder, system->GetResourceStorage());
    if (z48PSystem::GetSpaceToFill(folder) < kRoomForTiles) return;
    // The wait is over once there is room, whether or not online mode lets the connection come
    // back.
    m_nextLookForRoom.reset();
    if (!m_engine.GetSettingManager().GetBoolean(kOnlineModeKey)) return;
    BRIDGE_LOG("NetworkService: there is room for tiles again");
    m_engine.GetServicesManager().GetCommonSettings()->SetAllowConnection(true);
}

void NetworkService::checkDownloadStatus() {
    // Has to come before the return below, as it is needed just when nothing is being downloaded.
    ResumeAfterFullCard();
    const int64_t now = z48PClock::Steady();
    // Reports that simply stop would leave Java with the last true it was told, so the silence is
    // measured here.
    if (!m_isDownloading || now - m_lastSpeedTime <= kSilence) return;
    BRIDGE_LOG("NetworkService::connectionStatusUpdate(), downloadStatus timeout (%f) second",
               static_cast<double>(kSilence) / z48PTime::kPerSecond);
    TellDownloading(false);
    m_lastSpeedTime = now;
}

// Flag and call go together here. resetDownloadStatus clears the flag alone, so the next speed
// above 0 while online is told to Java again.
void NetworkService::TellDownloading(bool isDownloading) {
    m_isDownloading = isDownloading;
    m_engine.GetCallbacks().Call("NetworkConnectionStatusUpdate", isDownloading);
}

// --- Which country's map would be worth installing

void NetworkService::resetMapTileCounting() {
    BRIDGE_LOG("NetworkService()::resetMapTileCounting()");
    m_tileCountries = {};
    m_nextTile = 0;
}

bool NetworkService::OnMapTileRequired(const IString& countryCode) {
    const TString code(countryCode);
    BRIDGE_LOG("NetworkService::OnMapTileRequired()");
    BRIDGE_LOG("NetworkService::_handleMapTileRequired() countryCode=(%s) , zoom level=(%d)", ToUtf8(code).c_str(),
               m_engine.GetMapService().GetZoomLevel());
    // Once all 20 places are filled this overwrites the oldest entry.
    m_tileCountries[m_nextTile] = code;
    m_nextTile = (m_nextTile + 1) % m_tileCountries.size();

    // Empty texts count as 0, or the free places would win while few tiles have come.
    const auto count = [this](const TString& one) {
        return one.GetLength() == 0 ? 0 : std::ranges::count(m_tileCountries, one);
    };
    // A copy, because the ring is rearranged below while this code is still compared with its
    // entries.
    const TString most = *std::ranges::max_element(m_tileCountries, {}, count);
    BRIDGE_LOG("NetworkService::OnMapTileRequired() MaxCountryCode=(%s) , Max Count=(%d)", ToUtf8(most).c_str(),
               static_cast<int>(count(most)));
    // Nine tiles of one country among the last 20 do nothing yet; the tenth leads on to the
    // proposal.
    if (count(most) < kManyTiles) return true;
    BRIDGE_LOG("NetworkService::OnMapTileRequired() \"notify UI\" MaxCountryCode=(%s) , Max Count=(%d)",
               ToUtf8(most).c_str(), static_cast<int>(count(most)));
    ProposeMap(most);
    // The others move up, and the counting of this country begins anew.
    const auto end = std::remove_if(m_tileCountries.begin(), m_tileCountries.end(),
                                    [&](const TString& one) { return one.GetLength() == 0 || one == most; });
    std::fill(end, m_tileCountries.end(), TString());
    // The free places now lie together at the end, and writing goes on at the first of them. If 10
    // of 14 entries were removed, the other 4 are at 0 to 3 and the next goes to 4. At least ten
    // places are free here, so the index stays within the ring.
    m_nextTile = static_cast<size_t>(end - m_tileCountries.begin());
    return true;
}

// Once while the engine runs.
void NetworkService::ProposeMap(const TString& countryCode) {
    // resetMapTileCounting doesn't clear this list, so a country isn't proposed again after a
    // reset either.
    if (std::ranges::find(m_proposed, countryCode) != m_proposed.end()) {
        BRIDGE_LOG("NetworkService::OnMapTileRequired() don't sendMapDownloadNotify()");
        return;
    }
    BRIDGE_LOG("NetworkService::OnMapTileRequired() sendMapDownloadNotify()");
    sendMapDownloadNotify(m_engine, kViewedCountry, {countryCode}, {GetCountryName(countryCode)});
    m_proposed.push_back(countryCode);
}

TString NetworkService::GetCountryName(const TString& countryCode) const {
    // Stays empty when there is no country service; the notice then goes out with the code and an
    // empty name.
    TString name;
    if (ICountryInfoService* countries = m_engine.GetServicesManager().GetCountryInfo()) {
        countries->GetCountryName(name, countryCode);
    }
    return name;
}

// False keeps old maps, and the server's list is not taken then. Java is told which of them are to be replaced; one
// country's is given up without a word.
bool NetworkService::OnlineModeAction(TOnlineModeAction action, const IList<IString>& countryCodes) {
    BRIDGE_LOG("NetworkService::OnlineModeAction(%d)", static_cast<int>(action));
    if (action == TOnlineModeAction::EOnlineModeUpdateOldData) {
        BRIDGE_LOG("NetworkService::OnlineModeAction( EOnlineModeUpdateOldData )");
        return false;
    }
    if (action == TOnlineModeAction::EOnlineModeUpdateUnsupportedOldData) {
        BRIDGE_LOG("NetworkService::OnlineModeAction( EOnlineModeUpdateUnsupportedOldData )");
    }
    BRIDGE_LOG("NetworkService::OnlineModeAction( EOnlineModeDeleteUnsupportedOldData )");
    static const TString kGivenUp(u"KOR");
    std::vector<TString> codes, names;
    bool hasGivenUp = false;
    // A code enters the list at most once, in the order in which the engine names them.
    for (const IString& code : countryCodes) {
        if (!hasGivenUp && kGivenUp == code) {
            hasGivenUp = true;
        } else if (std::ranges::find(codes, TString(code)) == codes.end()) {
            codes.emplace_back(code);
        }
    }
    if (codes.empty()) {
        BRIDGE_LOG("NetworkService::OnlineModeAction( EOnlineModeDeleteUnsupportedOldData ) delete map tiles");
        // True if the engine named no country at all, false if it named just the one given up.
        return !hasGivenUp;
    }
    BRIDGE_LOG("NetworkService::OnlineModeAction( EOnlineModeDeleteUnsupportedOldData ) delete (%d) country maps",
               static_cast<int>(codes.size()));
    for (const TString& code : codes) names.push_back(GetCountryName(code));
    sendMapDownloadNotify(m_engine, kUnsupportedMaps, codes, names);
    return false;
}
