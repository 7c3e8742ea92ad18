// The natives that read and change the user's settings.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

// Java reaches these functions through TNativeEntry::Call, which turns std::bad_alloc into
// Result(). For a jboolean that is false, so Java cannot tell such a failure from a setting that
// is off.
jboolean jni_VelmorSettingsGetFollowGPS(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetCompass(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetNightDayColors(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
// For a jint the wrapper answers z48Api::KOutOfMemory when memory runs out, not 0. Error codes and
// values of the setting therefore share one range of numbers.
jint jni_VelmorSettingsGetVolume(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorSettingsGetEnableLanguageList(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jboolean jni_VelmorSettingsGetApplyPOIFilter(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetEnableSpeedWarning(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetUseMetric(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jint jni_VelmorSettingsGetGuidanceMode(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorSettingsGetNavigationMode(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jboolean jni_VelmorSettingsGetEnableSafetyCamera(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
// The table has no setter of this name, nor one for the interval below. Both numbers have a getter
// of their own, while VelmorSettingsSetTrafficPreference takes two ints in one call.
jint jni_VelmorSettingsGetTrafficRadius(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorSettingsGetTrafficInterval(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jboolean jni_VelmorSettingsGetEnableLaneInfo(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetAvoidFerries(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetAvoidTollRoads(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorSettingsGetAvoidMotorways(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
// A void native gives Java no sign of failure: when std::bad_alloc is caught, the wrapper logs it
// and returns as usual. Java has to read the value back if it must know.
void jni_VelmorSettingsSetNightDayColors(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetCompass(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetVolume(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetEnableLanguageList(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetApplyPOIFilter(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetEnableSpeedWarning(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetUseMetric(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetGuidanceMode(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetNavigationMode(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetEnableSafetyCamera(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetEnableLaneInfo(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetAvoidFerries(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetAvoidTollRoads(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetAvoidMotorways(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
// The argument is a switch, Z in the table, and not a factor. The same holds for the FPS pair
// below, which carries no frame rate.
void jni_VelmorSettingsSetMapScale(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetMapScale(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetFPS(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetFPS(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetStreetInfo(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetStreetInfo(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
// Two ints of the same type: (II)V fits them in either order, so the compiler does not notice if
// they change places. Their order must be kept in step with the Java declaration by hand.
void jni_VelmorSettingsSetDpi(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetInternet(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetInternet(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetFollowGPS(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
// Unlike the other natives named VelmorSettingsSet, which return nothing, this one answers a
// boolean: (II)Z. With a V in the table it would not compile.
jboolean jni_VelmorSettingsSetCompassPosition(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(false);
}
// Takes no arguments and returns a single boolean, so the two ints of the setter above cannot come
// back through this call's result.
jboolean jni_VelmorSettingsGetCompassPosition(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jint jni_VelmorSettingsGetNumLanguageList(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
// Returns nothing, although the native above answers a number that can bound the index. An entry
// of the list cannot reach Java as the result of this call. The pair for voice guidance below has
// the same shape.
void jni_VelmorSettingsGetLanguageListByIndex(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
jint jni_VelmorSettingsGetNumVoiceGuidanceList(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
void jni_VelmorSettingsGetVoiceGuidanceByIndex(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
// Both arguments are ints, so here too the check of (II)V cannot tell one order from the other.
void jni_VelmorSettingsSetTrafficPreference(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSettingsSetEnablePOIWarning(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetEnablePOIWarning(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetEnableWendmarkWarning(JNIEnv*, jclass, jboolean) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetEnableWendmarkWarning(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetEnableVoiceGuidance(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
jint jni_VelmorSettingsGetEnableVoiceGuidance(JNIEnv*, jclass) {
    Z48_UNBUILT(0);
}
// The name lacks the word Settings, and NATIVE pastes it behind jni_ to find the function, so the
// table entry must lack it too. The answer is a boolean; out of memory makes it false.
jboolean jni_VelmorSetLanguage(JNIEnv*, jclass, jstring, jstring) {
    Z48_UNBUILT(true);
}
// From here on a string from Java names the setting, and the type lies in the name of the native:
// one pair for strings, one for ints, one for booleans. For a jstring, Result() is null, so Java
// must expect null from this call when memory runs out.
jstring jni_VelmorSettingsGetString(JNIEnv*, jclass, jstring) {
    Z48_UNBUILT(nullptr);
}
void jni_VelmorSettingsSetString(JNIEnv*, jclass, jstring, jstring) {
    Z48_UNBUILT();
}
// The int answers for whatever name Java passes, so a stored number equal to z48Api::KOutOfMemory
// would look the same as the wrapper's failure.
jint jni_VelmorSettingsGetInt(JNIEnv*, jclass, jstring) {
    Z48_UNBUILT(-1);
}
void jni_VelmorSettingsSetInt(JNIEnv*, jclass, jstring, jint) {
    Z48_UNBUILT();
}
jboolean jni_VelmorSettingsGetBoolean(JNIEnv*, jclass, jstring) {
    Z48_UNBUILT(false);
}
void jni_VelmorSettingsSetBoolean(JNIEnv*, jclass, jstring, jboolean) {
    Z48_UNBUILT();
}

}  // namespace

// Only hands out the table and registers nothing: its caller passes the entries on to the virtual
// machine. A new native needs its function above and an entry here; without the entry Java finds
// no such method, although the file compiles.
TNativeMethods GetSettingsNatives() {
    // Static because the returned span merely points at the array. As a plain local, like the
    // tables that are registered on the spot, it would be gone before the caller reads it. The
    // entries are built at the first call.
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
