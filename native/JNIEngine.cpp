/*
 * Starts the engine, ends it and passes its news to Java. InitEngine goes through storage roots,
 * free space, device id, the engine's services, sound, managers and at last the settings. Most
 * steps that fail end it with a status, but missing sound does not. The destructor copes with
 * whatever was reached: it saves, deletes the managers and only then releases the services that
 * they were built on. The remaining methods mostly turn engine values into arguments for Java
 * methods called by name, or write the engine's messages to the log.
 */
#include "native/JNIEngine.h"

#include <sys/vfs.h>

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <tuple>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/DebugInfo.h"
#include "Engine/Api/Sound.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Text/NumberText.h"
#include "native/Jni/JNIBundle.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Landmarks/WendmarkTable.h"
#include "native/LocalStore/LocalStore.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Map/MapRenderManager.h"
#include "native/Native.h"
#include "native/NetworkProvider.h"
#include "native/Positions/PositionManager.h"
#include "native/Routing/AnimationManager.h"
#include "native/Routing/RoutingManager.h"
#include "native/Search/DisplayTexts.h"
#include "native/Search/SearchManager.h"
#include "native/Settings/SettingManager.h"
#include "native/Store/StoreManager.h"
#include "native/Util.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kAppVariant = 0x600030;
constexpr char kVersionPrefix[] = "Z48-SDK-KVO-android-";

// A field of the application's class, and what the log calls it and its value when they are missing.
struct TPathField {
    const char* name;
    const char* idName;
    const char* valueName;
};

// Reads a static String field of the class. False, with a line in the log, when the field or its
// value is missing.
bool ReadPath(const JavaClass& java, const TPathField& field, TString& path) {
    JNIEnv* env = java.GetEnv();
    const jfieldID id = java.FindField(field.name, "Ljava/lang/String;");
    if (!BRIDGE_ASSERT(id, field.idName)) return false;
    const LocalRef<jstring> value(env, env->GetStaticObjectField(java.Get(), id));
    return BRIDGE_ASSERT(ReadJavaString(env, value.Get(), path), field.valueName);
}

void GetStoragePath(JNIEnv* env, TString& path, TString& path2nd) {
    const JavaClass java(env, kNativeClass);
    if (!BRIDGE_ASSERT(java.Get(), "VelmorNativeClass")) return;
    // Without the first path the second is not even looked for, and both stay as they were.
    if (!ReadPath(java, {"StoragePath", "StoragePathID", "jstrStoragePath"}, path)) return;
    ReadPath(java, {"StoragePath2nd", "StoragePathID2nd", "jstrStoragePath2nd"}, path2nd);
}

int64_t GetFreeSpace() {
    struct statfs volume;
    // Widened before the product, which can pass 32 bits: 4096 bytes times 2000000 blocks is
    // 8192000000.
    if (statfs(Util::GetStorageRoot().c_str(), &volume) == 0) return int64_t{volume.f_bsize} * volume.f_bavail;
    BRIDGE_LOG("statfs() return < 0");
    // Tells a failed query from a full volume, which gives 0.
    return -1;
}

// Whether the file "map_zone.dat1" has the overview of a map, without which its other tiles are not shown. The numbers
// of zones go by their levels.
bool HasOverview(const fs::path& tiles) {
    // 2 << 26 is 134217728, so "world_12.dat1" counts as an overview and "world_134217728.dat1"
    // does not.
    constexpr int64_t kFirstDetailed = 2 << 26;
    const std::string name = tiles.stem();
    const size_t mapEnd = name.find('_');
    // A name without an underscore has no zone number and counts as detailed.
    return mapEnd != name.npos && z48ParseInteger(std::string_view(name).substr(mapEnd + 1)) < kFirstDetailed;
}

// What the engine has downloaded for online maps comes again. The oldest go, and overviews last, until there is room
// for more than a start.
void DeleteOldTiles() {
    std::vector<std::tuple<bool, fs::file_time_type, fs::path>> tiles;
    // Takes the errors in place of exceptions: a folder that is missing simply yields no files,
    // and a file that can't be removed is passed over.
    std::error_code error;
    const std::string folder = Util::GetStoragePath(Util::TStoragePathType::Engine) + "/Data/Temporary/Tiles";
    for (fs::recursive_directory_iterator file(folder, error), end; file != end; file.increment(error)) {
        const fs::path& path = file->path();
        if (path.extension() != ".dat1" && path.extension() != ".sat") continue;
        // The order of the tuple is the order of deletion: false sorts before true, so detailed
        // tiles come first, and within each group the earlier time. A file whose time can't be
        // read gets the earliest time there is and leads its group.
        tiles.emplace_back(HasOverview(path), fs::last_write_time(path, error), path);
    }
    std::ranges::sort(tiles);
    for (const auto& [hasOverview, time, path] : tiles) {
        // Measured anew before each file, so no more tiles go than are needed.
        if (GetFreeSpace() >= z48PSystem::kSpaceToLeave) return;
        fs::remove(path, error);
    }
}

bool CheckStorageFreeSpace() {
    const int64_t free = GetFreeSpace();
    // Tiles are deleted only when the space is known to be short, not when the query failed.
    if (free >= 0 && free < z48PSystem::kSpaceForStart) DeleteOldTiles();
    // The second query sees what the deletion has freed. A failed first query counts as no room.
    return free >= 0 && GetFreeSpace() >= z48PSystem::kSpaceForStart;
}

}  // namespace

JNIEngine::JNIEngine(JNIEnv* env, jclass nativeClass) : m_java(env, nativeClass) {}

// It goes on when there is no memory for one of its steps.
JNIEngine::~JNIEngine() {
    // After a start that broke off, the settings were perhaps never loaded, and saving them would
    // replace the user's own with defaults.
    if (m_hasStarted && HasManagers()) {
        // Each step has its own try, so that one that runs out of memory does not keep the next
        // from saving.
        z48PTryStep([this] { GetMapService().StopRendering(); });
        z48PTryStep([this] { saveMapSettings(); });
        z48PTryStep([this] { m_wendmarkTable->SaveWendMarkTable(); });
    }
    DeleteManagers();
    z48PTryStep(CloseLocalStore);
    // The service was handed a bare pointer to the player, so it is let go before the player.
    m_soundService.Reset();
    m_soundPlayer.Reset();
    // Comes last, since the managers and the sound objects were made from the services. It is
    // skipped when the start never got that far.
    if (m_services) IServicesManager::ReleaseServicesManager();
}

int32_t JNIEngine::InitEngine(bool plainLines, TLogLevel logLevel) {
    // Set before the services are created, because the engine gets this object as its logger and
    // can ask it for the level.
    m_logLevel = logLevel;
    BRIDGE_LOG("JNIEngine::InitEngine() Z48 log level: %d", static_cast<int>(logLevel));
    Util::Init(m_java.GetEnv());
    CloseLocalStore();  // Java may have used it since the last stop, on another storage
    // CreateServicesManager takes its paths from these roots, so they must be set first.
    SetStorageRoots();
    // Success is KEngineRunning, which has to be zero for the start to go on here. Any other
    // status goes straight to the caller.
    if (const int32_t status = CreateServicesManager(plainLines)) return status;

    BRIDGE_LOG("#####Z48 SDK code base (%s%s)", kVersionPrefix, GetVersion().c_str());
    m_debug = m_services->GetExtension<IDebugInfo>();
    // The extension is optional, and without it only this message is lost.
    if (m_debug) {
        const double kilobytes = m_debug->GetUsedMemory() / 1024.0;
        m_debug->Log(TLogLevel::Verbose,
                     CLogTick::ToBString("Memory used by services manager is %.2fKb", kilobytes).c_str());
    }
    CreateSoundOutput();
    if (!CreateManagers()) {
        BRIDGE_LOG("Create functonal managers fail");
        // The managers made so far stay until the destructor deletes them.
        return KEngineNotCreated;
    }
    m_callbacks.LookUp();
    JNIBundle::Init(m_java.GetEnv());
    JNIString::Init(m_java.GetEnv());

    InitializeVariables();
    // Loaded before they are applied, and both need the managers from above.
    loadMapSettings();
    applyCommonSettings();
    m_wendmarkTable->LoadWendMarkTable();
    // Set only when all is loaded, because the destructor takes it as leave to save.
    m_hasStarted = true;
    return KEngineRunning;
}

// The application names two storages, but all data lies on the first.
void JNIEngine::SetStorageRoots() const {
    TString path, unusedPath;
    GetStoragePath(m_java.GetEnv(), path, unusedPath);
    Util::SetStorageRoot(path.GetData());
    Util::SetStorageRoot2nd(path.GetData());
}

TString JNIEngine::GetDeviceId() const {
    const LocalRef<jstring> answer = m_java.Call<jstring>(m_java.FindMethod("getDeviceId", "()Ljava/lang/String;"));
    // A missing id is only logged here; CreateServicesManager finds the empty text and stops.
    static_cast<void>(BRIDGE_ASSERT(answer, "strDeviceId"));
    return ReadJavaString(m_java.GetEnv(), answer.Get());
}

int32_t JNIEngine::CreateServicesManager(bool plainLines) {
    const TString phonePath(Util::GetStoragePath(Util::TStoragePathType::Engine));
    const TString cardPath(Util::GetStoragePath2nd(Util::TStoragePathType::Engine));
    PrintIString(phonePath);
    PrintIString(cardPath);
    // Checked before the engine is created, while old tiles can still be deleted without it
    // running.
    if (!CheckStorageFreeSpace()) {
        BRIDGE_LOG("not enough free space in storage path");
        return KEngineStorageFull;
    }
    const TString deviceId = GetDeviceId();
    if (deviceId.GetLength() == 0) {
        BRIDGE_LOG("deviceId is empty, can't init engine yet");
        // Differs from the failures around it: no engine was created, and a later start may find
        // an id.
        return KEngineNotStarted;
    }

    const IServicesManager::TStartOptions options = {.timerService = this,
                                                     .logger = this,
                                                     .phonePath = &phonePath,
                                                     .cardPath = &cardPath,
                                                     .deviceId = &deviceId,
                                                     .appVariant = kAppVariant,
                                                     .plainLines = plainLines};
    if (const EApiResult code = IServicesManager::CreateServicesManager(options)) {
        BRIDGE_LOG("CreateServicesManager() error=(%d)", code);
        // The engine's own error goes up with its sign turned, so a code of 5 is answered as -5.
        return -code;
    }
    m_services = IServicesManager::ServicesManager(true);
    if (!m_services) {
        BRIDGE_LOG("Servicesmanager is NULL");
        return KEngineNotCreated;
    }
    return KEngineRunning;
}

// Failure is only logged. The start goes on without sound, and GetSoundPlayingService then answers
// null.
void JNIEngine::CreateSoundOutput() {
    m_services->Produce(m_soundService.Out());
    if (!m_soundService) {
        BRIDGE_LOG("Can't create the soundPlayingService");
        return;
    }
    m_services->Produce(m_soundPlayer.Out());
    m_soundService->SetPlayer(m_soundPlayer.Get(), ISoundSource::EKind::Ogg);
}

bool JNIEngine::CreateManagers() {
    try {
        m_networkService = std::make_unique<NetworkService>(*this);
        m_mapRenderManager = std::make_unique<MapRenderManager>(*this);
        m_searchManager = std::make_unique<SearchManager>(*this);
        m_positionManager = std::make_unique<PositionManager>(*this);
        // Leaves before the other managers are made, as without a map service the start has failed
        // anyway.
        if (!m_mapRenderManager->HasMapService()) return false;
        m_landmarkManager = std::make_unique<LandmarkManager>(*this);
        m_storeManager = std::make_unique<StoreManager>(*this, m_services->GetOnlineServicesManager());
        m_settingManager = std::make_unique<SettingManager>(*this);
        m_animationManager = std::make_unique<AnimationManager>(*this);
        m_routingManager = std::make_unique<RoutingManager>(*this);
        m_networkProvider = std::make_unique<NetworkProvider>(*this);
        // A new manager belongs above this line, or HasManagers could hold while that one is still
        // missing.
        m_wendmarkTable = std::make_unique<WendmarkTable>();
    } catch (const std::bad_alloc&) {
        // Running out of memory becomes an ordinary failure, so no exception leaves InitEngine
        // from here.
        return false;
    }
    return HasManagers() && m_services->GetCommonSettings();
}

// The table is made last and the map's manager goes first.
bool JNIEngine::HasManagers() const {
    return m_wendmarkTable && m_mapRenderManager && m_mapRenderManager->HasMapService();
}

void JNIEngine::DeleteManagers() {
    // From here on HasManagers is false, so whoever asks it first does not reach for a manager
    // that is about to go.
    m_mapRenderManager.reset();
    m_searchManager.reset();
    m_routingManager.reset();
    m_positionManager.reset();
    m_landmarkManager.reset();
    m_storeManager.reset();
    m_animationManager.reset();
    // The engine lives on for a moment and must not call the network's objects.
    if (ICommonSettings* settings = m_services ? m_services->GetCommonSettings() : nullptr) {
        settings->SetOffboardListener(nullptr);
        settings->SetNetworkProvider(nullptr);
    }
    m_networkService.reset();
    m_networkProvider.reset();
    m_settingManager.reset();
    m_wendmarkTable.reset();
}

IMapService& JNIEngine::GetMapService() const {
    return m_mapRenderManager->GetMapService();
}

std::string JNIEngine::GetVersion() const {
    // Needs the services, so it may be called only after CreateServicesManager has succeeded.
    const IServicesManager::TSdkVersion version = m_services->GetSdkVersion();
    return CLogTick::ToBString("%d.%d.%d.%s", version.major, version.minor, version.build, version.revision);
}

LocalRef<jstring> JNIEngine::GetSDKVersion() const {
    return NewJavaString(m_java.GetEnv(), TString(kVersionPrefix + GetVersion()));
}

void JNIEngine::getLocaleString() const {
    m_callbacks.Call("getLocaleString");
}

void JNIEngine::setCommonData(const IString& text, int32_t value) const {
    // The temporary reference to the new string lives until the end of this statement, and so
    // through the call.
    m_callbacks.Call("SetCommonData", NewJavaString(m_java.GetEnv(), text).Get(), value);
}

void JNIEngine::setGeoCode(const ICoordinates& position) const {
    m_callbacks.Call("SetPOIGeoCode", position.GetLatitude(), position.GetLongitude(), position.GetAltitude());
}

void JNIEngine::setScreenXY(const TScreenPoint& point) const {
    m_callbacks.Call("SetScreenXY", point.x, point.y);
}

void JNIEngine::updatetransformLocation(const ICoordinates& position) const {
    // Java gets no altitude here, unlike in setGeoCode.
    m_callbacks.Call("updatetransformLocation", position.GetLatitude(), position.GetLongitude());
}

void JNIEngine::updateAutoZoomLevelChange(int32_t zoomLevel) const {
    m_callbacks.Call("updateAutoZoomLevelChange", zoomLevel);
}

void JNIEngine::sendMapControlNotify(uint32_t animations, int32_t detailLevel, const ICoordinates& position) const {
    // Java has no unsigned int. The cast keeps the bits, so a set top bit arrives as a negative
    // number and the flags can still be tested.
    m_callbacks.Call("sendMapControlNotify", static_cast<jint>(animations), detailLevel, position.GetLatitude(),
                     position.GetLongitude(), position.GetAltitude());
}

void JNIEngine::NotifyStart(bool) {
    BRIDGE_LOG("NotifyStart");
}

// Progress is only logged, and the text that may come with it is dropped.
void JNIEngine::NotifyComplete(int32_t code, const IString*) {
    BRIDGE_LOG("NotifyComplete %i", code);
}

void JNIEngine::EngineLog(TLogLevel, const char* text, uint32_t) {
    // The text is passed as an argument and not as the format, so percent signs in it do no harm.
    // It must end in a zero, as the length is not used.
    BRIDGE_LOG("Z48Log: %s", text);
}
