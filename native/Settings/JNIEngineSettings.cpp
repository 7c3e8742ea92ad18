// The settings on their way: from the file at the start, to the engine and to each new surface, and back at the stop.
#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/DebugInfo.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Map/MapRenderManager.h"
#include "native/NetworkProvider.h"
#include "native/Positions/PositionManager.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingManager.h"
#include "native/Settings/SettingsFile.h"
#include "native/Util.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

// In binary this is fifteen ones. LoadFilters gives bit i to category i, so without a stored value
// each category with an index below 15 starts with the flag 1.
constexpr int32_t kDefaultPoiFilter = 32767;
constexpr int32_t kConnectSeconds = 30;

// LoadFilters and SaveFilters both walk this table, so a layer that is added here is read and
// written alike. The keys are the names in the file: a renamed one no longer finds the value that
// was stored under the old name.
constexpr struct {
    const char16_t* key;
    MapFilters::ELayer layer;
} kLayerKeys[] = {
    {u"Wendmark filter", MapFilters::ELayer::Wendmarks},         {u"Contact filter", MapFilters::ELayer::Contacts},
    {u"GreenPin filter", MapFilters::ELayer::GreenPins},         {u"Traffic filter", MapFilters::ELayer::Traffic},
    {u"SafetyCamera filter", MapFilters::ELayer::SafetyCameras},
};

void LogPath(const SettingsFile& file) {
    BRIDGE_LOG("m_settingsServiceFilename path:%s", ToUtf8(file.GetPath()).c_str());
}

}  // namespace

// Hands Java the sizes as the native code has them. The count of categories is also the one that
// LoadFilters and SaveFilters loop over.
void JNIEngine::InitializeVariables() const {
    m_java.Call(m_java.FindMethod("SetNumOfZoomLevel", "(I)V"), kZoomLevelCount);
    m_java.Call(m_java.FindMethod("SetNumOfLandmarkCategory", "(I)V"), MapFilters::kCategoryCount);
}

// Leaves m_settingsPath as it was when Java lacks the method or returns no string. It has to run
// before a SettingsFile is made from that path, which is why loadMapSettings begins with it.
void JNIEngine::GetSettingFilePath() {
    const LogBracket bracket("GetSettingFilePath");
    const jmethodID method = m_java.FindMethod("getSettingFileName", "()Ljava/lang/String;");
    if (!BRIDGE_ASSERT(method, "method_getFileDir")) return;
    const LocalRef<jstring> path = m_java.Call<jstring>(method);
    if (BRIDGE_ASSERT(path, "objPath")) ReadJavaString(m_java.GetEnv(), path.Get(), m_settingsPath);
}

void JNIEngine::loadMapSettings() {
    BRIDGE_LOG("ARM-JNIEngine::loadMapSettings() been called");
    GetSettingFilePath();
    SettingsFile file(m_settingsPath);
    LogPath(file);

    // Each key is read with the member's present value as the fallback. Clearing the struct first
    // makes that fallback the default and not what an earlier load has left behind.
    m_settings = {};
    ForEachKey(m_settings, [&](const char16_t* key, auto& value) { value = file.Get(key, value); });
    // This has to precede LoadFilters, which copies the manager's answer about 3D buildings into
    // the filters.
    m_settingManager->Set3DBuilding(file.Get(TString(kBuildingsKey), false));
    LoadVoice(file);
    LoadFilters(file);
    // The file holds megabytes and the engine is given kilobytes: a stored 64 becomes 64 << 10 =
    // 65536.
    const int32_t kilobytes = file.Get(TString(kTileSpaceKey), kDefaultTileMegabytes) << 10;
    m_services->GetCommonSettings()->SetTilesMaxSpace(kilobytes);
    BRIDGE_LOG("ARM-JNIEngine::loadMapSettings() SetTilesMaxSpace=(%d)", kilobytes);

    LogPath(file);
    BRIDGE_LOG(
        "ARM-JNIEngine::loadMapSettings() been called, bSettingsEnableSafetyCamera=(%d), "
        "bSettingsApplyPOIFilter=(%d), iSettingsEnableLanguageIndex=(%d)",
        m_settings.warnsOfSafetyCameras, m_settings.appliesPoiFilter, m_settings.mapLanguage);
}

// At the first start the storage card may tell which voice the phone was sold with.
void JNIEngine::LoadVoice(SettingsFile& file) {
    const TString key(kVoiceKey);
    // A file without the flag counts as a first start. The flag is cleared at the end even when no
    // voice was found, so later starts return here.
    if (!file.Get(u"firsttime", true)) return;
    BRIDGE_LOG("first time init, load voice guidance");
    // A voice on the card wins over the one in the settings file, which is read only when the card
    // gives an empty text.
    TString voice = SettingsFile().GetText(key);
    if (voice.GetLength() > 0) {
        CLogTick("loadMapSettings").LogD("load voice %s from sdcard", ToUtf8(voice).c_str());
    } else {
        voice = file.GetText(key);
    }
    if (voice.GetLength() > 0) {
        // The manager takes the voice by its English name, and what it then calls its voice is
        // written back. The file can therefore end up with a different text from the one just
        // read.
        m_settingManager->SetString(kEnglishVoiceKey, voice);
        file.SetText(key, m_settingManager->GetVoiceName());
    }
    file.Set(u"firsttime", false);
}

void JNIEngine::LoadFilters(SettingsFile& file) {
    MapFilters& filters = m_mapRenderManager->GetFilters();
    const int32_t bits = file.Get(u"POI filter", kDefaultPoiFilter);
    uint8_t flags[MapFilters::kCategoryCount];
    // The shift binds before the mask, so flag i is bit i alone: with bits = 5 the categories 0
    // and 2 get 1 and category 1 gets 0. SaveFilters packs them in the same order.
    for (int32_t i = 0; i < MapFilters::kCategoryCount; ++i) flags[i] = bits >> i & 1;
    filters.SetPOIFilterArray(flags);
    // A layer whose key is missing from the file counts as shown.
    for (const auto& [key, layer] : kLayerKeys) filters.SetLayerFilter(layer, file.Get(key, true));
    filters.Set3DBuildingFilter(m_settingManager->Get3DBuilding());
}

// Relies on loadMapSettings having filled m_settings and m_settingsPath. The addresses and the
// switch for position logs are no members, so they are read from the file again here.
void JNIEngine::applyCommonSettings() {
    ICommonSettings& common = *m_services->GetCommonSettings();
    common.SetUseMetric(m_settings.isMetric);
    common.SetNetworkProvider(m_networkProvider.get());
    m_settingManager->UpdateLanguage();
    m_settingManager->FindVoice();
    common.SetConnectTimeout(kConnectSeconds);
    common.SetTimeout(0);
    SettingsFile file(m_settingsPath);
    const TString mapServer = file.GetText(TString(kMapServerKey));
    const TString services = file.GetText(TString(kServicesHostKey));
    auto* const endpoint = m_services->GetExtension<IServicesEndpoint>();
    // An address that is empty in the file is not passed on, and the engine keeps the one it has.
    if (endpoint && mapServer.GetLength() > 0) endpoint->SetServerAddress(&mapServer, true);
    if (endpoint && services.GetLength() > 0) endpoint->SetServicesHost(&services);
    const bool hasPositionLogs = file.Get(TString(kPositionLogsKey), false);
    m_positionManager->SetHasLogs(hasPositionLogs);
    // The track log needs both the switch in the file and the debug service, which may be absent.
    if (hasPositionLogs && m_debug) m_debug->StartTrackLog();
}

void JNIEngine::applyMapSettings() {
    BRIDGE_LOG(
        "ARM-JNIEngine::applyMapSettings() been called, bSettingsEnableSafetyCamera=(%d), bSettingsApplyPOIFilter=(%d)",
        m_settings.warnsOfSafetyCameras, m_settings.appliesPoiFilter);
    const CLogTick log("JNIEngine::applyMapSettings()");
    IMapService& map = GetMapService();
    IMapPreferences& preferences = map.GetPreferences();
    preferences.Set3DMode(m_settings.is3D, false, nullptr);
    preferences.Set3DViewAngle(m_settings.viewAngle);
    // The engine only keeps the redraw flag and the frame rate.
    preferences.SetRedrawFlag(m_settings.hasStreetInfo);
    preferences.SetStoredValue(m_settings.frameRate);
    ApplyOverlays();
    if (m_settings.followsGps) {
        map.StartFollowingPosition(false, nullptr, kSameDetailLevel);
    } else {
        map.StopFollowingPosition();
    }

    // The stored centre is applied whether or not the map follows the position. ApplyColors uses
    // the same place to tell whether it is night there.
    const auto center = ProduceCoordinates(m_settings.latitude, m_settings.longitude, m_settings.altitude);
    ApplyCenter(*center);
    ApplyColors(*center);
    m_settingManager->UpdateTrafficDownload();
    BRIDGE_LOG("bEnableMapTiles %d ", m_settingManager->GetBoolean(kOnlineModeKey));
    m_mapRenderManager->GetFilters().ApplyToNewSurface();
}

void JNIEngine::ApplyOverlays() {
    IMapPreferences& preferences = GetMapService().GetPreferences();
    // The position is set for a hidden feature too. When Java later switches the feature on, which
    // only enables it, it appears at its stored place.
    const auto apply = [&](IMapPreferences::EMapRenderingFeature feature, bool isShown, const TScreenPoint& position) {
        preferences.EnableMapRenderingFeature(feature, isShown);
        preferences.SetMapRenderingFeaturePosition(feature, position);
    };
    apply(IMapPreferences::EMRF_MapScale, m_settings.hasMapScale, m_settings.mapScalePosition);
    apply(IMapPreferences::EMRF_Fps, m_settings.hasFps, m_settings.fpsPosition);
    apply(IMapPreferences::EMRF_Compass, m_settings.hasCompass, m_settings.compassPosition);
    BRIDGE_LOG("#####JNIEngine::applyMapSettings() EMRF_Compass (%d)", m_settings.hasCompass);
}

void JNIEngine::ApplyCenter(const ICoordinates& center) {
    BRIDGE_LOG("#####JNIEngine::applyMapSettings() coordination (%lf,%lf,%lf).(%d)", m_settings.latitude,
               m_settings.longitude, m_settings.altitude, m_settings.detailLevel);
    BRIDGE_LOG("#####JNIEngine::applyMapSettings() cursorposition(%d,%d)", m_settings.cursorPosition.x,
               m_settings.cursorPosition.y);
    // TakeOverView reads the place back at the same anchor. The two must agree, or the map would
    // shift with each save and restore.
    const TScreenPoint point = GetAnchor(m_mapRenderManager->GetViewport(), m_settings.is3D);
    GetMapService().CenterOnCoordinates(center, m_settings.detailLevel, point, IMapService::TAnimation::None, nullptr);
}

void JNIEngine::ApplyColors(const ICoordinates& center) {
    const bool isNight = IsNightAt(center);
    BRIDGE_LOG("Setting light mode %d, IsNight %d", m_settings.hasNightColors, isNight);
    // Night colours need both the user's consent and darkness at the place: with the setting off,
    // midnight still gives day colours.
    const bool isDark = m_settings.hasNightColors && isNight;
    BRIDGE_LOG("SetMapColors %s", isDark ? "EMC_NightColors" : "EMC_DayColors");
    GetMapService().GetPreferences().SetNightMode(isDark);
}

bool JNIEngine::IsNightAt(const ICoordinates& position) const {
    const auto now = ProduceValue<ITime>();
    // The moment is the present universal time, so the answer depends on the place and not on the
    // time zone of the phone.
    SetITimeFromMs(*now, Util::GetUniversalTime());
    return GetMapService().IsNight(position, now.Get());
}

void JNIEngine::updateMapColors(double latitude, double longitude, double altitude) {
    const bool isNight = IsNightAt(*ProduceCoordinates(latitude, longitude, altitude));
    BRIDGE_LOG("JNIEngine::updateMapColors: night color enabled == %d, isNight == %d", m_settings.hasNightColors,
               isNight);
    const bool isDark = m_settings.hasNightColors && isNight;
    IMapPreferences& preferences = GetMapService().GetPreferences();
    // Called again with an unchanged result, this leaves the preferences alone. ApplyColors has no
    // such test and sets the mode each time.
    if (preferences.GetNightMode() == isDark) return;
    BRIDGE_LOG("JNIEngine::updateMapColors: need update color");
    preferences.SetNightMode(isDark);
}

// Changes only the members. They reach the file with the next saveMapSettings.
void JNIEngine::assingMapCenter(const ICoordinates& position) {
    m_settings.latitude = position.GetLatitude();
    m_settings.longitude = position.GetLongitude();
    m_settings.altitude = position.GetAltitude();
}

void JNIEngine::resetMapSettings() {
    // Members that are not named here fall back to their defaults in TMapSettings. The volume
    // survives because the new value is built in full, from the old volume, before it is assigned.
    // Nothing is saved or sent to the map at this point.
    m_settings = {.hasNightColors = false,
                  .followsGps = false,
                  .avoidsFerries = false,
                  .hasLaneInfo = false,
                  .warnsOfSafetyCameras = false,
                  .warnsOfSpeed = false,
                  .volume = m_settings.volume};
}

void JNIEngine::saveMapSettings() {
    BRIDGE_LOG("ARM-JNIEngine::saveMapSettings() been called");
    SettingsFile file(m_settingsPath);
    BRIDGE_LOG(
        "ARM-JNIEngine::saveMapSettings() been called, bSettingsEnableSafetyCamera=(%d), bSettingsApplyPOIFilter=(%d)",
        m_settings.warnsOfSafetyCameras, m_settings.appliesPoiFilter);
    LogPath(file);

    // The view has to be taken over before the loop, which would otherwise write the place and
    // zoom level of an earlier moment.
    TakeOverView();
    ForEachKey(m_settings, [&](const char16_t* key, auto value) { file.Set(key, value); });
    // Buildings, voice and filters live outside m_settings, so the loop over its keys does not
    // reach them.
    file.Set(TString(kBuildingsKey), m_settingManager->Get3DBuilding());
    file.SetText(u"Nav voice type", m_settingManager->GetVoiceName());
    SaveFilters(file);
}

// Without a surface there is no view, and the place that was last noted stays.
void JNIEngine::TakeOverView() {
    IMapService& map = GetMapService();
    TScreenPoint cursor{0, 0};
    map.GetCursorPosition(cursor);
    // The cursor rests in the middle, but a tilted map comes back with its place lower down: it would creep northward.
    const TRect viewport = m_mapRenderManager->GetViewport();
    const TScreenPoint point = cursor == GetAnchor(viewport, false) ? GetAnchor(viewport, m_settings.is3D) : cursor;
    const auto position = ProduceCoordinates();
    // All changes to m_settings come after this test, so a failure cannot leave a new cursor
    // beside an old place.
    if (map.ScreenToCoordinates(*position, point) != KNoError) return;
    m_settings.cursorPosition = cursor;
    assingMapCenter(*position);
    m_settings.detailLevel = map.GetZoomLevel();
}

void JNIEngine::SaveSetting(const void* member) {
    // The member is recognised by its address, so the argument must point into m_settings itself.
    // A pointer to a copy, or to a member without a key, matches nothing and writes nothing.
    ForEachKey(m_settings, [&](const char16_t* key, auto& value) {
        if (&value == member) SettingsFile(m_settingsPath).Set(key, value);
    });
}

void JNIEngine::SaveFilters() const {
    SettingsFile file(m_settingsPath);
    SaveFilters(file);
}

void JNIEngine::SaveFilters(SettingsFile& file) const {
    const MapFilters& filters = m_mapRenderManager->GetFilters();
    int32_t bits = 0;
    // With only categories 0 and 3 on, this gives 1 | 8 = 9. GetPOIFilter has to yield 0 or 1,
    // since a larger value would spill into the bits of later categories.
    for (int32_t i = 0; i < MapFilters::kCategoryCount; ++i) bits |= filters.GetPOIFilter(i) << i;
    file.Set(u"POI filter", bits);
    for (const auto& [key, layer] : kLayerKeys) file.Set(key, filters.GetLayerFilter(layer));
}
