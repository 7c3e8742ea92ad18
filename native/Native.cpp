// The natives that start and stop the engine and tell it what happens on the phone.
#include "native/Native.h"

#include <atomic>
#include <thread>
#include <vector>

#include "Engine/Api/ServicesManager.h"
#include "Platform/Core/TryStep.h"
#include "native/JNIEngine.h"
#include "native/Jni/JNIBundle.h"
#include "native/LogTick.h"
#include "native/Map/MapRenderManager.h"
#include "native/NativeTable.h"
#include "native/NetworkProvider.h"
#include "native/Search/SearchManager.h"
#include "native/Settings/SettingManager.h"

namespace {

std::atomic<int32_t> nEngineStatus = KEngineNotStarted;
std::atomic<std::thread::id> g_engineThread;  // none, or the one that has the engine

// Owned. No holder: when the process ends with a running engine, Java can't be called any more.
thread_local JNIEngine* engine = nullptr;
thread_local int32_t nEngineRefCount = 0;  // start requests that no stop request has matched yet

thread_local int32_t t_nativeDepth = 0;
// What has to wait for the end of the outermost native, as the engine may be at work further up.
thread_local bool t_isCardBack = false;
thread_local bool t_isStopDue = false;

// Another card may be there. Then comes what was wanted meanwhile.
void TakeCardBack() {
    z48PTryStep([] { engine->GetServicesManager().SetSuspended(false); });
    z48PTryStep([] { engine->TakeCardBack(); });
    z48PTryStep([] { engine->GetMapRenderManager().OnCardReturned(); });
    z48PTryStep([] { engine->GetSettingManager().FindVoice(); });
}

void DeleteEngine(int32_t status) {
    nEngineStatus = status;
    nEngineRefCount = 0;
    delete std::exchange(engine, nullptr);
    g_engineThread = std::thread::id();
}

int32_t InitEngine(bool plainLines, jint logLevel) {
    try {
        return engine->InitEngine(plainLines, static_cast<ELogLevel>(logLevel));
    } catch (const std::bad_alloc&) {
        return KEngineNotCreated;
    }
}

void jni_VelmorInitializeEngine(JNIEnv* env, jclass type, jboolean plainLines, jint engineLogLevel, jint logLevel) {
    BRIDGE_LOG("#####VelmorInitializeEngine() is called");
    __android_log_print(ANDROID_LOG_DEBUG, kLogTag, "VelmorInitializeEngine: log level == %d", logLevel);
    KvoLogSettings::setLogLevel(logLevel);
    if (engine) {
        ++nEngineRefCount;
        return;
    }
    if (t_nativeDepth > 1) return;  // from a callback of the engine that is just ending
    if (std::thread::id nobody; !g_engineThread.compare_exchange_strong(nobody, std::this_thread::get_id())) {
        BRIDGE_LOG("#####VelmorInitializeEngine() another thread has the engine");
        return;
    }

    engine = new (std::nothrow) JNIEngine(env, type);
    if (!engine) {
        BRIDGE_LOG("#####VelmorInitializeEngine() create JNIEngine fail");
        DeleteEngine(KEngineNotCreated);
        return;
    }
    nEngineRefCount = 1;
    const int32_t status = InitEngine(plainLines, engineLogLevel);
    if (status != KEngineRunning) {
        BRIDGE_LOG("#####VelmorInitializeEngine() InitEngine() fail, nEngineStatus=(%d)", status);
        DeleteEngine(status);
        return;
    }
    nEngineStatus = status;
    BRIDGE_LOG("#####VelmorInitializeEngine() called finish");
}

void jni_VelmorUninitializeEngine(JNIEnv*, jclass) {
    BRIDGE_LOG("#####VelmorUninitializeEngine() is called");
    if (nEngineRefCount == 0) return;
    if (--nEngineRefCount == 0) {
        t_isStopDue = true;
    } else if (GetEngine()) {
        engine->GetSearchManager().resetSearchVariable();
    }
}

jint jni_VelmorGetEngineStatus(JNIEnv*, jclass) {
    const int32_t status = nEngineStatus;
    BRIDGE_LOG("VelmorGetEngineStatus() is called, status=(%d)", status);
    return status;
}

void jni_VelmorSetPOICategoryInfo(JNIEnv* env, jclass, jint, jintArray, jintArray filters) {
    BRIDGE_LOG("#####VelmorSetPOICategoryInfo() is called");
    if (!GetEngine()) return;
    const std::vector<int32_t> table = ReadJavaArray(env, filters);
    engine->GetMapRenderManager().GetFilters().SetPoiCategoryTranslateTable(table);
}

void jni_JNIEngineNotifyObservers(JNIEnv*, jclass) {
    if (GetEngine()) engine->NotifyListener();
}

void jni_JNIEngineNotifyKVO(JNIEnv*, jclass) {
    if (!GetEngine()) return;
    engine->checkPendingWendmark(false);
    engine->checkPendingIndicatorPin();
    engine->GetNetworkService().checkDownloadStatus();
}

void jni_VelmorCustomizeMap(JNIEnv*, jclass, jboolean isMapView) {
    BRIDGE_LOG("#####VelmorCustomizeMap() is called");
    if (GetEngine()) engine->GetMapRenderManager().SetMapViewMode(isMapView);
}

void jni_VelmorNotifySDCardStatus(JNIEnv*, jclass, jboolean isGone) {
    BRIDGE_LOG("VelmorNotifySDCardStatus() is called, status=(%d)", isGone);
    if (!GetEngine()) return;
    if (isGone) {
        engine->OnCardGone();
        engine->GetServicesManager().SetSuspended(true);
    }
    t_isCardBack = !isGone;
}

jstring jni_VelmorGetSDKVersion(JNIEnv*, jclass) {
    BRIDGE_LOG("VelmorGetSDKVersion()");
    return GetEngine() ? engine->GetSDKVersion().Detach() : nullptr;
}

jint jni_VelmorRunPostCmd(JNIEnv*, jclass, jint handle, jobject bundle) {
    BRIDGE_LOG("NativeSearch::VelmorRunPostCmd()");
    if (nEngineStatus != KEngineRunning || !GetEngine()) {
        BRIDGE_LOG("    engine status: %d", GetEngineStatus());
        return AnswerWithoutEngine();
    }
    JNIBundle arguments(bundle);
    return engine->RunPostedCall(handle, arguments);
}

jint jni_VelmorNotifyConnectivityChange(JNIEnv*, jclass, jboolean isConnected) {
    BRIDGE_LOG("#####VelmorNotifyConnectionStatus() is called");
    if (!GetEngine()) return -1;
    engine->GetNetworkProvider().NotifyConnectivityChange(isConnected);
    return 0;
}

void jni_VelmorSetCompassRenderingRect(JNIEnv*, jclass, jint left, jint top, jint right, jint bottom) {
    BRIDGE_LOG("VelmorSetCompassRenderingRect called, params: %d, %d, %d, %d", left, top, right, bottom);
    if (!GetEngine()) {
        BRIDGE_LOG("VelmorSetCompassRenderingRect: engine not initialized");
        return;
    }
    engine->GetMapRenderManager().SetCompassRenderingRect(left, top, right, bottom);
    BRIDGE_LOG("VelmorSetCompassRenderingRect finish...");
}

void jni_VelmorSetGpsArrowSize(JNIEnv*, jclass, jint width, jint height) {
    BRIDGE_LOG("VelmorSetGpsArrowSize called, params: %d, %d", width, height);
    if (GetEngine()) engine->GetMapRenderManager().SetGpsArrowSize(width, height);
    BRIDGE_LOG("VelmorSetGpsArrowSize finish...");
}

void jni_VelmorUpdateCommonSettings(JNIEnv*, jclass) {
    if (!BRIDGE_ASSERT(GetEngine(), "engine")) return;
    BRIDGE_LOG("#####VelmorUpdateCommonSettings");
    engine->GetSettingManager().UpdateLanguage();
}

}  // namespace

JNIEngine* GetEngine() {
    return engine && engine->HasManagers() ? engine : nullptr;
}

int32_t GetEngineStatus() {
    return nEngineStatus;
}

int32_t AnswerWithoutEngine() {
    const int32_t status = nEngineStatus;
    return status == KEngineRunning ? -KEngineNotStarted : -status;
}

bool IsEngineElsewhere() {
    const std::thread::id thread = g_engineThread;
    if (thread == std::thread::id() || thread == std::this_thread::get_id()) return false;
    BRIDGE_LOG("another thread has the engine");
    return true;
}

void UpdatePendingList() {
    if (!GetEngine()) return;
    engine->checkPendingWendmark(true);
    engine->GetMapService().RenderFrame();
}

NativeCall::NativeCall() {
    ++t_nativeDepth;
}

NativeCall::~NativeCall() {
    if (t_nativeDepth == 1 && std::exchange(t_isCardBack, false) && GetEngine()) {
        TakeCardBack();
    }
    // A start request may have come after the stop request.
    if (t_nativeDepth == 1 && std::exchange(t_isStopDue, false) && engine && nEngineRefCount == 0) {
        DeleteEngine(KEngineNotStarted);
        BRIDGE_LOG("#####VelmorUninitializeEngine() called finish");
    }
    --t_nativeDepth;
}

bool registerNativeMethods(JNIEnv* env) {
    std::vector<JNINativeMethod> methods = {
        NATIVE(VelmorInitializeEngine, "(ZII)V"),
        NATIVE(VelmorUninitializeEngine, "()V"),
        NATIVE(VelmorGetEngineStatus, "()I"),
        NATIVE(VelmorSetPOICategoryInfo, "(I[I[I)V"),
        NATIVE(JNIEngineNotifyObservers, "()V"),
        NATIVE(JNIEngineNotifyKVO, "()V"),
        NATIVE(VelmorCustomizeMap, "(Z)V"),
        NATIVE(VelmorNotifySDCardStatus, "(Z)V"),
        NATIVE(VelmorGetSDKVersion, "()Ljava/lang/String;"),
        NATIVE(VelmorRunPostCmd, "(ILandroid/os/Bundle;)I"),
        NATIVE(VelmorNotifyConnectivityChange, "(Z)I"),
        NATIVE(VelmorSetCompassRenderingRect, "(IIII)V"),
        NATIVE(VelmorSetGpsArrowSize, "(II)V"),
        NATIVE(VelmorUpdateCommonSettings, "()V"),
    };
    for (const TNativeMethods more : {GetSettingsNatives(), GetStoreNatives()}) {
        methods.insert(methods.end(), more.begin(), more.end());
    }
    return RegisterLogged(env, __func__, methods);
}
