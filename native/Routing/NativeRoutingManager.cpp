// The natives of routes and guidance.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace NativeRoutingManager {
namespace {

jstring native_GetRouteSummary(JNIEnv*, jclass) {
    Z48_UNBUILT(nullptr);
}
jobjectArray native_GetRouteItineraries(JNIEnv*, jclass) {
    Z48_UNBUILT(nullptr);
}
jint native_SetRoutePreferences(JNIEnv*, jclass, jobject) {
    Z48_UNBUILT(-1);
}
jint native_GetRoutePreferences(JNIEnv*, jclass, jobject) {
    Z48_UNBUILT(-1);
}
jint native_SetAlarmPreferences(JNIEnv*, jclass, jobject) {
    Z48_UNBUILT(-1);
}
jint native_GetAlarmPreferences(JNIEnv*, jclass, jobject) {
    Z48_UNBUILT(-1);
}
void native_SetDeparture(JNIEnv*, jclass, jdouble, jdouble, jdouble) {
    Z48_UNBUILT();
}
void native_SetDestination(JNIEnv*, jclass, jdouble, jdouble, jdouble) {
    Z48_UNBUILT();
}
void native_SetDestinations(JNIEnv*, jclass, jdoubleArray, jdoubleArray, jdoubleArray) {
    Z48_UNBUILT();
}
void native_SetMuteInNavigation(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean native_IsMuteInNavigation(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jint native_StartRoutingForWalk(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint native_StartRoutingForDrive(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint native_CancelRouting(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jboolean native_IsRoutingActive(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void native_ClearRoute(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
jint native_StartNavigationForWalk(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint native_StartNavigationForDrive(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
void native_CancelNavigation(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
void native_UpdateNavigationSound(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
jboolean native_IsNavigationActive(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}

}  // namespace
}  // namespace NativeRoutingManager

bool RegisterNatives_NativeRoutingManager(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorGetRouteSummary", "()Ljava/lang/String;", NativeRoutingManager::native_GetRouteSummary),
        NATIVE_AS("VelmorGetRouteItineraries", "()[Lcom/kvo/velmor/engine/ItineraryData;",
                  NativeRoutingManager::native_GetRouteItineraries),
        NATIVE_AS("VelmorNavigationSetRoutePreferences", "(Lcom/kvo/velmor/engine/RoutePreferences;)I",
                  NativeRoutingManager::native_SetRoutePreferences),
        NATIVE_AS("VelmorNavigationGetRoutePreferences", "(Lcom/kvo/velmor/engine/RoutePreferences;)I",
                  NativeRoutingManager::native_GetRoutePreferences),
        NATIVE_AS("VelmorNavigationSetAlarmPreferences", "(Lcom/kvo/velmor/engine/AlarmPreferences;)I",
                  NativeRoutingManager::native_SetAlarmPreferences),
        NATIVE_AS("VelmorNavigationGetAlarmPreferences", "(Lcom/kvo/velmor/engine/AlarmPreferences;)I",
                  NativeRoutingManager::native_GetAlarmPreferences),
        NATIVE_AS("VelmorSetDeparture", "(DDD)V", NativeRoutingManager::native_SetDeparture),
        NATIVE_AS("VelmorSetDestination", "(DDD)V", NativeRoutingManager::native_SetDestination),
        NATIVE_AS("VelmorSetDestinations", "([D[D[D)V", NativeRoutingManager::native_SetDestinations),
        NATIVE_AS("VelmorSetMuteInNavigation", "(Z)V", NativeRoutingManager::native_SetMuteInNavigation),
        NATIVE_AS("VelmorIsMuteInNavigation", "()Z", NativeRoutingManager::native_IsMuteInNavigation),
        NATIVE_AS("VelmorStartRoutingForWalk", "()I", NativeRoutingManager::native_StartRoutingForWalk),
        NATIVE_AS("VelmorStartRoutingForDrive", "()I", NativeRoutingManager::native_StartRoutingForDrive),
        NATIVE_AS("VelmorCancelRouting", "()I", NativeRoutingManager::native_CancelRouting),
        NATIVE_AS("VelmorIsRoutingActive", "()Z", NativeRoutingManager::native_IsRoutingActive),
        NATIVE_AS("VelmorClearRoute", "()V", NativeRoutingManager::native_ClearRoute),
        NATIVE_AS("VelmorStartNavigationForWalk", "()I", NativeRoutingManager::native_StartNavigationForWalk),
        NATIVE_AS("VelmorStartNavigationForDrive", "()I", NativeRoutingManager::native_StartNavigationForDrive),
        NATIVE_AS("VelmorCancelNavigation", "()V", NativeRoutingManager::native_CancelNavigation),
        NATIVE_AS("VelmorUpdateNavigationSound", "()V", NativeRoutingManager::native_UpdateNavigationSound),
        NATIVE_AS("VelmorIsNavigationActive", "()Z", NativeRoutingManager::native_IsNavigationActive),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieRoutingManager", methods);
}
