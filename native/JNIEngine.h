// The bridge's one engine object: starts and ends the engine, is its timer and its log, owns the managers that serve
// the natives, keeps the user's settings and calls Java. Only the log may be used by other threads than the one that
// made it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Engine/Api/ApiCallLogger.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Api/TimerService.h"
#include "native/Jni/JavaCallbacks.h"
#include "native/Jni/TString.h"
#include "native/Map/MapSettings.h"

class AnimationManager;
struct CAlarmData;
class JNIBundle;
class LandmarkManager;
class MapRenderManager;
class NetworkProvider;
class NetworkService;
class PositionManager;
class RoutingManager;
class SearchManager;
class SettingManager;
class SettingsFile;
class StoreManager;
struct TGuidanceValues;
class Timer;
class WendmarkTable;
namespace z48Api {
class IDebugInfo;
namespace Lane {
class IInfo;
}
}  // namespace z48Api

struct TTrafficReport {
    int32_t category = -1;
    int64_t time = 0;  // milliseconds since 1970
    z48Api::TString name;
    z48Api::TString description;
};

class JNIEngine final : public z48Api::IProgressListener, public z48Api::ITimerService, public z48Api::IApiCallLogger {
public:
    // The class is the application's, with the callbacks.
    JNIEngine(JNIEnv* env, jclass nativeClass);
    // Saves the settings. Copes with a start that failed at any step.
    ~JNIEngine() override;

    // Answers the engine status. With plainLines the engine draws borders and streams as lines of the graphics library.
    int32_t InitEngine(bool plainLines, TLogLevel logLevel);

    // While this holds, all that is handed out below exists.
    bool HasManagers() const;
    z48Api::IServicesManager& GetServicesManager() const { return *m_services; }
    z48Api::IMapService& GetMapService() const;
    MapRenderManager& GetMapRenderManager() const { return *m_mapRenderManager; }
    SearchManager& GetSearchManager() const { return *m_searchManager; }
    RoutingManager& GetRoutingManager() const { return *m_routingManager; }
    PositionManager& GetPositionManager() const { return *m_positionManager; }
    LandmarkManager& GetLandmarkManager() const { return *m_landmarkManager; }
    StoreManager& GetStoreManager() const { return *m_storeManager; }
    SettingManager& GetSettingManager() const { return *m_settingManager; }
    AnimationManager& GetAnimationManager() const { return *m_animationManager; }
    WendmarkTable& GetWendmarkTable() const { return *m_wendmarkTable; }
    NetworkService& GetNetworkService() const { return *m_networkService; }
    NetworkProvider& GetNetworkProvider() const { return *m_networkProvider; }
    z48Api::ISoundPlayingService* GetSoundPlayingService() const { return m_soundService.Get(); }  // or null
    z48Api::IDebugInfo* GetDebugger() const { return m_debug; }                                    // or null

    // "1.2.3.revision", and the same under the product's name.
    std::string GetVersion() const;
    LocalRef<jstring> GetSDKVersion() const;

    // Landmarks (Landmarks/JNIEngineLandmarks.cpp). While there is a surface, each check puts one of the places
    // that wait on the map. Unless it is forced, that for landmarks only goes on with changes that it has begun.
    void checkPendingWendmark(bool isForced);
    void checkPendingIndicatorPin();
    void notifyStorageIOError(int32_t error) const;
    // What waits is left alone until the card is back. Another one has its own landmarks, searches and places.
    void OnCardGone() { m_isCardGone = true; }
    void TakeCardBack();
    void updateAddress(std::span<const z48Api::TString, 6> fields) const;

    // Traffic (Store/JNIEngineTraffic.cpp). Java hears of the events of a query, or of one that it has asked for.
    void updateTrafficQueryResult(int32_t reason, double latitude, double longitude,
                                  std::span<const TTrafficReport> events) const;
    void updateTrafficEvent(int32_t code, const z48Api::TString& name, const z48Api::TString& date,
                            const z48Api::TString& description) const;

    // Java
    const JavaClass& GetJava() const { return m_java; }
    const JavaCallbacks& GetCallbacks() const { return m_callbacks; }
    void getLocaleString() const;
    void setCommonData(const z48Api::IString& text, int32_t value) const;
    void setGeoCode(const z48Api::ICoordinates& position) const;
    void setScreenXY(const z48Api::TScreenPoint& point) const;
    void updatetransformLocation(const z48Api::ICoordinates& position) const;
    void updateAutoZoomLevelChange(int32_t zoomLevel) const;
    // The animations are those that have just ended or still run, one bit each.
    void sendMapControlNotify(uint32_t animations, int32_t detailLevel, const z48Api::ICoordinates& position) const;

    // Routes (Routing/JNIEngineRouting.cpp). Java hears of a failure as a positive number.
    void showRoutingResult(int32_t kind, int32_t result) const;
    void UpdateProgress(int32_t percent) const;
    void animationComplete(int32_t value, int32_t step) const;
    bool CancelAnimation() const;
    void CallbackSoundPlayingStart() const;
    void CallbackSoundPlayingComplete() const;
    bool getTelephonyInUse() const;

    // Warnings (Routing/JNIEngineAlarms.cpp)
    // The kind is -1 for too slow, 1 for too fast and 0 for neither; the speed counts in metres per second.
    void updateNavigationSpeedAlarm(int32_t kind, double speed) const;
    // All places ahead that the driver is warned of, or that there are none any more.
    void updateNavigationLandmark(std::span<const CAlarmData> alarms) const;
    void updateNavigationLandmarkZero() const;
    // The index is that among Java's itinerary. The lanes may be null.
    void updateNavigationInstruction(const TGuidanceValues& values, int32_t index,
                                     const z48Api::Lane::IInfo* lanes) const;
    void routeUpdated() const { m_callbacks.Call("NaviRouteUpdated"); }
    void destinationReach() const { m_callbacks.Call("NaviDestinationReach"); }
    void navigationError(int32_t code) const { m_callbacks.Call("NaviError", code); }

    // Time (JNIEngineTimer.cpp). Java has the clockwork: it ticks at a rate of its own, whatever period the engine
    // asks.
    void NotifyListener();
    // Asks Java to go on ticking for so long.
    void EnableTimerForPeriod(int64_t milliseconds) const;
    void AddTimer(Timer& timer) { m_timers.push_back(&timer); }
    void RemoveTimer(Timer& timer) { std::erase(m_timers, &timer); }

    // Java keeps the bundle and has the call run with it after the delay. Calls that wait end with this object.
    using TPostedCall = std::function<int32_t(JNIBundle&)>;
    void PostDelay(TPostedCall call, const JNIBundle& bundle, int32_t milliseconds);
    // What the call answers, or KNotFound.
    int32_t RunPostedCall(int32_t handle, JNIBundle& bundle);

    // Settings (JNIEngineSettings.cpp)
    TMapSettings& GetSettings() { return m_settings; }
    const z48Api::IString& GetSettingsPath() const { return m_settingsPath; }
    // To a surface that has just been attached.
    void applyMapSettings();
    // Day or night, by the sun at that place now.
    void updateMapColors(double latitude, double longitude, double altitude);
    void assingMapCenter(const z48Api::ICoordinates& position);
    void resetMapSettings();
    // What the user has changed is saved at once: phones end applications without a word. The first saves one of the
    // numbers and flags of GetSettings.
    void SaveSetting(const void* member);
    void SaveFilters() const;

    // IProgressListener
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    // ITimerService
    void RegisterListener(z48Api::ITimerListener* listener) override { m_timerListener = listener; }
    void UnregisterListener() override;
    int32_t StartTimer(int32_t periodMs) override;
    void StopTimer() override { m_isTimerStarted = false; }
    bool GetTimerListenerStarted() const { return m_isTimerStarted; }

    // IApiCallLogger. The calls of the API are not logged.
    void Log(const z48Api::IString&) override {}
    void EngineLog(TLogLevel level, const char* text, uint32_t length) override;
    TLogLevel GetLogLevel() const override { return m_logLevel; }

private:
    void SetStorageRoots() const;
    z48Api::TString GetDeviceId() const;
    int32_t CreateServicesManager(bool plainLines);
    void CreateSoundOutput();
    bool CreateManagers();
    void DeleteManagers();

    void InitializeVariables() const;
    void GetSettingFilePath();
    void loadMapSettings();
    void LoadVoice(SettingsFile& file);
    void LoadFilters(SettingsFile& file);
    void applyCommonSettings();
    void ApplyOverlays();
    void ApplyCenter(const z48Api::ICoordinates& center);
    void ApplyColors(const z48Api::ICoordinates& center);
    bool IsNightAt(const z48Api::ICoordinates& position) const;
    void saveMapSettings();
    void TakeOverView();
    void SaveFilters(SettingsFile& file) const;

    JavaClass m_java;
    JavaCallbacks m_callbacks{m_java};
    TLogLevel m_logLevel = TLogLevel::Verbose;

    z48Api::IServicesManager* m_services = nullptr;
    z48Api::IDebugInfo* m_debug = nullptr;
    bool m_isCardGone = false;
    z48Api::CApiPtr<z48Api::ISoundPlayer> m_soundPlayer;
    z48Api::CApiPtr<z48Api::ISoundPlayingService> m_soundService;

    std::unique_ptr<NetworkService> m_networkService;
    std::unique_ptr<MapRenderManager> m_mapRenderManager;
    std::unique_ptr<SearchManager> m_searchManager;
    std::unique_ptr<PositionManager> m_positionManager;
    std::unique_ptr<LandmarkManager> m_landmarkManager;
    std::unique_ptr<StoreManager> m_storeManager;
    std::unique_ptr<SettingManager> m_settingManager;
    std::unique_ptr<AnimationManager> m_animationManager;
    std::unique_ptr<RoutingManager> m_routingManager;
    std::unique_ptr<NetworkProvider> m_networkProvider;
    std::unique_ptr<WendmarkTable> m_wendmarkTable;

    z48Api::ITimerListener* m_timerListener = nullptr;
    bool m_isTimerStarted = false;
    std::vector<Timer*> m_timers;
    std::map<int32_t, TPostedCall> m_postedCalls;

    TMapSettings m_settings;
    z48Api::TString m_settingsPath;
    bool m_hasStarted = false;  // only what was loaded is saved
};
