// The natives that read and change the user's settings.
#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/MapPreferences.h"
#include "native/NativeEntry.h"
#include "native/NativeTable.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingManager.h"
#include "native/Settings/SettingsFile.h"
#include "native/Store/StoreManager.h"

using namespace z48Api;

namespace {

// The engine is not tested here, so a caller must have found one first, as by EnterEngine or
// EnterAttached.
ICommonSettings& GetCommonSettings() {
    return *GetEngine()->GetServicesManager().GetCommonSettings();
}

// --- What the bridge keeps, and saves at once

bool GetMember(bool TMapSettings::*member, const char* function = __builtin_FUNCTION()) {
    JNIEngine* engine = EnterEngine(function);
    return engine && engine->GetSettings().*member;
}

// The type of the member picks between this overload and the one for switches. Here -1 stands for
// a missing engine.
jint GetMember(int32_t TMapSettings::*member, const char* function = __builtin_FUNCTION()) {
    JNIEngine* engine = EnterEngine(function);
    return engine ? engine->GetSettings().*member : -1;
}

// False without an engine.
template <class T>
bool SetMember(JNIEngine* engine, T TMapSettings::*member, std::type_identity_t<T> value) {
    // T is deduced from the member alone, because type_identity_t keeps the value out of the
    // deduction. A jboolean, which is an unsigned char, can thus be passed for a bool member and
    // is converted.
    if (!engine) return false;
    // This has to be a reference into the engine's settings: SaveSetting finds the key by
    // comparing addresses, and the address of a copy would match none.
    T& changed = engine->GetSettings().*member;
    changed = value;
    engine->SaveSetting(&changed);
    return true;
}

// This getter and those after it, down to the one for motorways, answer from the settings in
// memory. They read neither the file nor the map.
jboolean jni_VelmorSettingsGetFollowGPS(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::followsGps);
}
jboolean jni_VelmorSettingsGetCompass(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::hasCompass);
}
jboolean jni_VelmorSettingsGetNightDayColors(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::hasNightColors);
}
jint jni_VelmorSettingsGetVolume(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::volume);
}
// The number is an index into kMapLanguages: 0 for "Native", 1 for "English".
jint jni_VelmorSettingsGetEnableLanguageList(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::mapLanguage);
}
jboolean jni_VelmorSettingsGetApplyPOIFilter(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::appliesPoiFilter);
}
jboolean jni_VelmorSettingsGetEnableSpeedWarning(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::warnsOfSpeed);
}
// Answers what the bridge has stored, without asking the engine's common settings, to which the
// setter also passes the value.
jboolean jni_VelmorSettingsGetUseMetric(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::isMetric);
}
jint jni_VelmorSettingsGetGuidanceMode(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::guidanceMode);
}
jint jni_VelmorSettingsGetNavigationMode(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::navigationMode);
}
jboolean jni_VelmorSettingsGetEnableSafetyCamera(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::warnsOfSafetyCameras);
}
jint jni_VelmorSettingsGetTrafficRadius(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::trafficRadius);
}
jint jni_VelmorSettingsGetTrafficInterval(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::trafficInterval);
}
jboolean jni_VelmorSettingsGetEnableLaneInfo(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::hasLaneInfo);
}
jboolean jni_VelmorSettingsGetAvoidFerries(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::avoidsFerries);
}
jboolean jni_VelmorSettingsGetAvoidTollRoads(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::avoidsTollRoads);
}
jboolean jni_VelmorSettingsGetAvoidMotorways(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::avoidsMotorways);
}

// Stores the wish without touching the map. The colours are chosen in applyMapSettings and
// updateMapColors, which combine this switch with the darkness at a place.
void jni_VelmorSettingsSetNightDayColors(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::hasNightColors, isOn);
}
// Like the next setters, this one changes the member and the file and tells nobody else. Without
// an engine the call has no effect, and Java hears nothing of that.
void jni_VelmorSettingsSetGuidanceMode(JNIEnv*, jclass, jint mode) {
    SetMember(EnterEngine(), &TMapSettings::guidanceMode, mode);
}
void jni_VelmorSettingsSetNavigationMode(JNIEnv*, jclass, jint mode) {
    SetMember(EnterEngine(), &TMapSettings::navigationMode, mode);
}
void jni_VelmorSettingsSetEnableSafetyCamera(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::warnsOfSafetyCameras, isOn);
}
void jni_VelmorSettingsSetEnableLaneInfo(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::hasLaneInfo, isOn);
}
// The three avoidances are only stored and saved here; a route that already exists is not touched
// by these calls.
void jni_VelmorSettingsSetAvoidFerries(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::avoidsFerries, isOn);
}
void jni_VelmorSettingsSetAvoidTollRoads(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::avoidsTollRoads, isOn);
}
void jni_VelmorSettingsSetAvoidMotorways(JNIEnv*, jclass, jboolean isOn) {
    SetMember(EnterEngine(), &TMapSettings::avoidsMotorways, isOn);
}

void jni_VelmorSettingsSetApplyPOIFilter(JNIEnv*, jclass, jboolean isOn) {
    BRIDGE_LOG("#####VelmorSettingsSetApplyPOIFilter() is called, bApplyPOIFilter=(%d)", isOn);
    SetMember(GetEngine(), &TMapSettings::appliesPoiFilter, isOn);
}

void jni_VelmorSettingsSetEnableSpeedWarning(JNIEnv*, jclass, jboolean isOn) {
    BRIDGE_LOG("#####VelmorSettingsSetEnableSpeedWarning() is called, bEnableSpeedWarning=(%d)", isOn);
    SetMember(GetEngine(), &TMapSettings::warnsOfSpeed, isOn);
}

void jni_VelmorSettingsSetUseMetric(JNIEnv*, jclass, jboolean isMetric) {
    // The engine takes the unit at once. The member is what applyCommonSettings passes on when it
    // next runs, so both have to be set.
    if (EnterEngine()) GetCommonSettings().SetUseMetric(isMetric);
    SetMember(GetEngine(), &TMapSettings::isMetric, isMetric);
}

void jni_VelmorSettingsSetVolume(JNIEnv*, jclass, jint volume) {
    constexpr jint kLoudest = 10;
    JNIEngine* engine = EnterEngine();
    // Volumes from 0 to 10 are taken. With -1 or 11 both the member and the file keep their old
    // value.
    if (!engine || volume < 0 || volume > kLoudest) return;
    engine->GetSettings().volume = volume;
    SettingsFile(engine->GetSettingsPath()).Set(u"Nav volume", volume);
}

// --- The view. What has no member lasts until the next surface.

void ShowFeature(MapRenderManager* view, IMapPreferences::EMapRenderingFeature feature, bool isShown) {
    // Without an attached view nothing is drawn or remembered here. For the scale and the compass
    // the caller has already stored the wish, and ApplyOverlays brings it to the next surface.
    if (view) view->GetPreferences().EnableMapRenderingFeature(feature, isShown);
}

void jni_VelmorSettingsSetMapScale(JNIEnv*, jclass, jboolean isShown) {
    // The member is set whether or not a surface is attached; only the call after it needs one.
    SetMember(EnterEngine(), &TMapSettings::hasMapScale, isShown);
    ShowFeature(FindAttachedView(), IMapPreferences::EMRF_MapScale, isShown);
}
jboolean jni_VelmorSettingsGetMapScale(JNIEnv*, jclass) {
    return GetMember(&TMapSettings::hasMapScale);
}
void jni_VelmorSettingsSetFPS(JNIEnv*, jclass, jboolean isShown) {
    // Changes the view and leaves the member hasFps as it is, so applyMapSettings later puts the
    // stored value back.
    ShowFeature(EnterAttached(), IMapPreferences::EMRF_Fps, isShown);
}
jboolean jni_VelmorSettingsGetFPS(JNIEnv*, jclass) {
    const MapRenderManager* view = EnterAttached();
    // Asks the view itself, so without an attached one the answer is false even when hasFps is
    // true.
    return view && view->GetPreferences().IsMapRenderingFeatureEnabled(IMapPreferences::EMRF_Fps);
}
void jni_VelmorSettingsSetStreetInfo(JNIEnv*, jclass, jboolean isShown) {
    // The redraw flag serves as the place where the map keeps this switch, as in applyMapSettings.
    // The getter below reads the same flag, so the two have to stay together.
    if (MapRenderManager* view = EnterAttached()) view->GetPreferences().SetRedrawFlag(isShown);
}
jboolean jni_VelmorSettingsGetStreetInfo(JNIEnv*, jclass) {
    const MapRenderManager* view = EnterAttached();
    return view && view->GetPreferences().GetRedrawFlag();
}

void jni_VelmorSettingsSetDpi(JNIEnv*, jclass, jint x, jint y) {
    if (MapRenderManager* view = EnterView()) view->SetDPI(x, y);
}

void jni_VelmorSettingsSetCompass(JNIEnv*, jclass, jboolean isShown) {
    BRIDGE_LOG("#####VelmorSettingsSetCompass() is called (%d)", isShown);
    // Storing first makes the choice hold for the next surface even when no view is attached now.
    SetMember(GetEngine(), &TMapSettings::hasCompass, isShown);
    ShowFeature(FindAttachedView(), IMapPreferences::EMRF_Compass, isShown);
}

jboolean jni_VelmorSettingsSetCompassPosition(JNIEnv*, jclass, jint x, jint y) {
    // Only the copy in memory changes; unlike SetMember, this does not write the file.
    if (JNIEngine* engine = EnterEngine()) engine->GetSettings().compassPosition = {x, y};
    MapRenderManager* view = FindAttachedView();
    if (view) view->GetPreferences().SetMapRenderingFeaturePosition(IMapPreferences::EMRF_Compass, {x, y});
    // The result tells whether a view took the position. With an engine but no view it is false,
    // although the position has been stored for the next surface.
    return view != nullptr;
}

jboolean jni_VelmorSettingsGetCompassPosition(JNIEnv*, jclass) {
    JNIEngine* engine = EnterEngine();
    // The coordinates travel through setScreenXY, and the result only says whether that happened.
    // They come from the stored settings, so no surface is needed.
    if (engine) engine->setScreenXY(engine->GetSettings().compassPosition);
    return engine != nullptr;
}

void jni_VelmorSettingsSetFollowGPS(JNIEnv*, jclass, jboolean follows) {
    BRIDGE_LOG("#####VelmorSettingsSetFollowGPS() is called (%d)", follows);
    // The wish is stored before the view is looked at, so it holds in each of the cases below,
    // also where nothing is started.
    SetMember(GetEngine(), &TMapSettings::followsGps, follows);
    MapRenderManager* view = FindAttachedView();
    if (!view) {
        // With no surface attached, following cannot start now, so an existing view is told to
        // begin later. Switching off needs no such note.
        if (follows && FindView()) FindView()->FollowWhenCardReturns();
    } else if (!follows) {
        view->GetMapService().StopFollowingPosition();
    } else if (!view->IsFlyingToPosition()) {
        view->StartFollowingPosition(true);
    }
}

// --- The network

jboolean jni_VelmorSettingsGetInternet(JNIEnv*, jclass) {
    // The order matters: GetCommonSettings uses the engine without a test and is reached only when
    // there is one.
    return EnterEngine() && GetCommonSettings().GetAllowConnection();
}

// Whatever Java says, this goes online. The way back is the key of the online mode.
void jni_VelmorSettingsSetInternet(JNIEnv*, jclass, jboolean) {
    // Needs an attached surface; without one the setting stays as it is.
    if (EnterAttached()) GetCommonSettings().SetAllowConnection(true);
}

// Starts the automatic updates of the traffic service or, without an interval, stops those that run.
void ScheduleTrafficUpdates(CTrafficService& traffic, int32_t interval, int32_t radius) {
    // A positive interval starts the updates with the given radius. With 0 or less a service in
    // the automatic state is stopped, and one in another state is left as it is.
    if (interval > 0) {
        traffic.StartAutomaticUpdate(interval, radius);
    } else if (traffic.GetState() == CTrafficService::EState::Automatic) {
        traffic.StopAutomaticUpdate();
    }
}

void jni_VelmorSettingsSetTrafficPreference(JNIEnv*, jclass, jint interval, jint radius) {
    JNIEngine* engine = EnterEngine();
    if (!engine) return;
    // The radius is stored through its member and the interval through the manager by its key. The
    // service is then given the arguments themselves, so its start does not depend on reading
    // either of them back.
    SetMember(engine, &TMapSettings::trafficRadius, radius);
    engine->GetSettingManager().SetInt(kTrafficIntervalKey, interval);
    ScheduleTrafficUpdates(engine->GetStoreManager().GetTrafficService(), interval, radius);
}

// --- Languages and voices

constexpr const char16_t* kMapLanguages[] = {u"Native", u"English"};

jint jni_VelmorSettingsGetNumLanguageList(JNIEnv*, jclass) {
    // The count is 2, so Java can ask for the names at 0 and 1. Without an engine it is -1.
    return EnterEngine() ? static_cast<jint>(std::size(kMapLanguages)) : -1;
}

void jni_VelmorSettingsGetLanguageListByIndex(JNIEnv*, jclass, jint index) {
    const JNIEngine* engine = EnterEngine();
    // The signed size allows a direct comparison with the signed index. An index of -1 or 2 passes
    // nothing on, so Java has to know the count first.
    if (engine && index >= 0 && index < std::ssize(kMapLanguages))
        engine->setCommonData(TString(kMapLanguages[index]), 0);
}

void jni_VelmorSettingsSetEnableLanguageList(JNIEnv*, jclass, jint index) {
    BRIDGE_LOG("#####VelmorSettingsSetEnableLanguageList(%d) is called", index);
    // The index is stored and saved before the language is updated. Without an engine SetMember
    // answers false, and the second GetEngine is not reached.
    if (SetMember(GetEngine(), &TMapSettings::mapLanguage, index)) GetEngine()->GetSettingManager().UpdateLanguage();
}

jint jni_VelmorSettingsGetNumVoiceGuidanceList(JNIEnv*, jclass) {
    const JNIEngine* engine = EnterEngine();
    // Java can tell two cases apart: -1 when there is no engine, and 0 when there is one but it
    // has no list of voices.
    if (!engine) return -1;
    const auto voices = engine->GetSettingManager().GetVoices();
    return voices ? voices->GetCount() : 0;
}

void jni_VelmorSettingsGetVoiceGuidanceByIndex(JNIEnv*, jclass, jint index) {
    BRIDGE_LOG("#####VelmorSettingsGetVoiceGuidanceByIndex() is called %d", index);
    const JNIEngine* engine = GetEngine();
    if (!engine) return;
    const auto voices = engine->GetSettingManager().GetVoices();
    // A missing list and a missing voice end alike: no name is passed on. A name that is found
    // goes through setCommonData, since the native itself returns nothing.
    if (const IVoice* voice = voices ? voices->Get(index) : nullptr) engine->setCommonData(voice->GetName(), 0);
}

// --- What older applications still call

void jni_VelmorSettingsSetEnablePOIWarning(JNIEnv*, jclass, jboolean isOn) {
    // The value goes into the log and nowhere else, so the getter below does not reflect it.
    BRIDGE_LOG("#####VelmorSettingsSetEnablePOIWarning() is called, bEnablePOIWarning=(%d)", isOn);
}
jboolean jni_VelmorSettingsGetEnablePOIWarning(JNIEnv*, jclass) {
    // The result is dropped, because the answer is false with or without an engine.
    EnterEngine();
    return false;
}
void jni_VelmorSettingsSetEnableWendmarkWarning(JNIEnv*, jclass, jboolean isOn) {
    BRIDGE_LOG("#####VelmorSettingsSetEnableWendmarkWarning() is called, bEnableWendmarkWarning=(%d)", isOn);
}
jboolean jni_VelmorSettingsGetEnableWendmarkWarning(JNIEnv*, jclass) {
    EnterEngine();
    return false;
}
void jni_VelmorSettingsSetEnableVoiceGuidance(JNIEnv*, jclass, jint voice) {
    BRIDGE_LOG("**Deprecated API** #####VelmorSettingsSetEnableVoiceGuidance(%d) is called", voice);
}
jint jni_VelmorSettingsGetEnableVoiceGuidance(JNIEnv*, jclass) {
    BRIDGE_LOG("**Deprecated API** #####VelmorSettingsGetEnableVoiceGuidance() is called.");
    // The answer is 0 whatever was set before, since the setter stores nothing.
    return 0;
}
jboolean jni_VelmorSetLanguage(JNIEnv*, jclass, jstring, jstring) {
    BRIDGE_LOG("VelmorSetLanguage no longer used");
    // Reports success without reading either string, so the result says nothing about the language
    // in use.
    return true;
}

// --- By key

SettingManager* EnterManager(const char* function = __builtin_FUNCTION()) {
    // As in GetMember, the default argument carries the name of the calling native. The null that
    // comes back without an engine has to be tested by each caller before it uses the manager.
    const JNIEngine* engine = EnterEngine(function);
    return BRIDGE_ASSERT(engine, "engine") ? &engine->GetSettingManager() : nullptr;
}

std::string ReadKey(JNIEnv* env, jstring key) {
    // The manager takes its keys as UTF-8, whereas text values stay in a TString.
    return ToUtf8(ReadJavaString(env, key));
}

jstring jni_VelmorSettingsGetString(JNIEnv* env, jclass, jstring key) {
    const SettingManager* manager = EnterManager();
    // Java receives null when there is no engine, which differs from an empty text.
    if (!manager) return nullptr;
    const TString value = manager->GetString(ReadKey(env, key));
    BRIDGE_LOG("VelmorSettingsGetString %s", ToUtf8(value).c_str());
    // Detach gives up ownership of the local reference. Otherwise the wrapper would delete it on
    // leaving, and Java would be handed a dead reference.
    return NewJavaString(env, value).Detach();
}

void jni_VelmorSettingsSetString(JNIEnv* env, jclass, jstring key, jstring value) {
    // The key and the value are read from Java only once a manager has been found.
    if (SettingManager* manager = EnterManager()) manager->SetString(ReadKey(env, key), ReadJavaString(env, value));
}

jint jni_VelmorSettingsGetInt(JNIEnv* env, jclass, jstring key) {
    const SettingManager* manager = EnterManager();
    // A missing engine gives -1, which Java cannot tell from a stored -1.
    return manager ? manager->GetInt(ReadKey(env, key)) : -1;
}

void jni_VelmorSettingsSetInt(JNIEnv* env, jclass, jstring key, jint value) {
    if (SettingManager* manager = EnterManager()) manager->SetInt(ReadKey(env, key), value);
}

jboolean jni_VelmorSettingsGetBoolean(JNIEnv* env, jclass, jstring key) {
    const SettingManager* manager = EnterManager();
    // The tests run from left to right, so a null key is stopped before ReadKey sees it. A missing
    // engine, a null key and a stored false all give false.
    return manager && BRIDGE_ASSERT(key, "key") && manager->GetBoolean(ReadKey(env, key));
}

void jni_VelmorSettingsSetBoolean(JNIEnv* env, jclass, jstring key, jboolean value) {
    SettingManager* manager = EnterManager();
    // A null key changes nothing; the assertion stands before the key is read.
    if (manager && BRIDGE_ASSERT(key, "key")) manager->SetBoolean(ReadKey(env, key), value);
}

}  // namespace

// The natives above have internal linkage, so the virtual machine cannot find them by name and
// this table is their way to Java. A new native needs a line here. Its signature has to match the
// Java declaration exactly: "(II)Z" takes two ints and returns a boolean, and registration fails
// for a method that Java does not declare that way.
TNativeMethods GetSettingsNatives() {
    // The array is static so that it is still there after the return, when the table is used for
    // the registration.
    static const JNINativeMethod methods[] = {
        NATIVE(VelmorSettingsGetFollowGPS, "()Z"),
        NATIVE(VelmorSettingsGetCompass, "()Z"),
        NATIVE(VelmorSettingsGetNightDayColors, "()Z"),
        NATIVE(VelmorSettingsGetVolume, "()I"),
        NATIVE(VelmorSettingsGetEnableLanguageList, "()I"),
        NATIVE(VelmorSettingsGetApplyPOIFilter, "()Z"),
        NATIVE(VelmorSettingsGetEnableSpeedWarning, "()Z"),
        NATIVE(VelmorSettingsGetUseMetric, "()Z"),
        NATIVE(VelmorSettingsGetGuidanceMode, "()I"),
        NATIVE(VelmorSettingsGetNavigationMode, "()I"),
        NATIVE(VelmorSettingsGetEnableSafetyCamera, "()Z"),
        NATIVE(VelmorSettingsGetTrafficRadius, "()I"),
        NATIVE(VelmorSettingsGetTrafficInterval, "()I"),
        NATIVE(VelmorSettingsGetEnableLaneInfo, "()Z"),
        NATIVE(VelmorSettingsGetAvoidFerries, "()Z"),
        NATIVE(VelmorSettingsGetAvoidTollRoads, "()Z"),
        NATIVE(VelmorSettingsGetAvoidMotorways, "()Z"),
        NATIVE(VelmorSettingsSetNightDayColors, "(Z)V"),
        NATIVE(VelmorSettingsSetCompass, "(Z)V"),
        NATIVE(VelmorSettingsSetVolume, "(I)V"),
        NATIVE(VelmorSettingsSetEnableLanguageList, "(I)V"),
        NATIVE(VelmorSettingsSetApplyPOIFilter, "(Z)V"),
        NATIVE(VelmorSettingsSetEnableSpeedWarning, "(Z)V"),
        NATIVE(VelmorSettingsSetUseMetric, "(Z)V"),
        NATIVE(VelmorSettingsSetGuidanceMode, "(I)V"),
        NATIVE(VelmorSettingsSetNavigationMode, "(I)V"),
        NATIVE(VelmorSettingsSetEnableSafetyCamera, "(Z)V"),
        NATIVE(VelmorSettingsSetEnableLaneInfo, "(Z)V"),
        NATIVE(VelmorSettingsSetAvoidFerries, "(Z)V"),
        NATIVE(VelmorSettingsSetAvoidTollRoads, "(Z)V"),
        NATIVE(VelmorSettingsSetAvoidMotorways, "(Z)V"),
        NATIVE(VelmorSettingsSetMapScale, "(Z)V"),
        NATIVE(VelmorSettingsGetMapScale, "()Z"),
        NATIVE(VelmorSettingsSetFPS, "(Z)V"),
        NATIVE(VelmorSettingsGetFPS, "()Z"),
        NATIVE(VelmorSettingsSetStreetInfo, "(Z)V"),
        NATIVE(VelmorSettingsGetStreetInfo, "()Z"),
        NATIVE(VelmorSettingsSetDpi, "(II)V"),
        NATIVE(VelmorSettingsGetInternet, "()Z"),
        NATIVE(VelmorSettingsSetInternet, "(Z)V"),
        NATIVE(VelmorSettingsSetFollowGPS, "(Z)V"),
        NATIVE(VelmorSettingsSetCompassPosition, "(II)Z"),
        NATIVE(VelmorSettingsGetCompassPosition, "()Z"),
        NATIVE(VelmorSettingsGetNumLanguageList, "()I"),
        NATIVE(VelmorSettingsGetLanguageListByIndex, "(I)V"),
        NATIVE(VelmorSettingsGetNumVoiceGuidanceList, "()I"),
        NATIVE(VelmorSettingsGetVoiceGuidanceByIndex, "(I)V"),
        NATIVE(VelmorSettingsSetTrafficPreference, "(II)V"),
        NATIVE(VelmorSettingsSetEnablePOIWarning, "(Z)V"),
        NATIVE(VelmorSettingsGetEnablePOIWarning, "()Z"),
        NATIVE(VelmorSettingsSetEnableWendmarkWarning, "(Z)V"),
        NATIVE(VelmorSettingsGetEnableWendmarkWarning, "()Z"),
        NATIVE(VelmorSettingsSetEnableVoiceGuidance, "(I)V"),
        NATIVE(VelmorSettingsGetEnableVoiceGuidance, "()I"),
        NATIVE(VelmorSetLanguage, "(Ljava/lang/String;Ljava/lang/String;)Z"),
        NATIVE(VelmorSettingsGetString, "(Ljava/lang/String;)Ljava/lang/String;"),
        NATIVE(VelmorSettingsSetString, "(Ljava/lang/String;Ljava/lang/String;)V"),
        NATIVE(VelmorSettingsGetInt, "(Ljava/lang/String;)I"),
        NATIVE(VelmorSettingsSetInt, "(Ljava/lang/String;I)V"),
        NATIVE(VelmorSettingsGetBoolean, "(Ljava/lang/String;)Z"),
        NATIVE(VelmorSettingsSetBoolean, "(Ljava/lang/String;Z)V"),
    };
    return methods;
}
