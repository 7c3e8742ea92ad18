// The natives through which Java hands over its positions and satellites.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

void jni_VelmorInitializeGps(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
void jni_VelmorUninitializeGps(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
// The signature (JJDDZDZDZDZDI)V reads as two longs, two doubles, four pairs of boolean and
// double, and an int: 13 arguments after env and class. The compile-time check compares types
// only, so two doubles that change places still compile.
void jni_VelmorSetGpsPosition(JNIEnv*, jclass, jlong, jlong, jdouble, jdouble, jboolean, jdouble, jboolean, jdouble,
                              jboolean, jdouble, jboolean, jdouble, jint) {
    Z48_UNBUILT();
}
void jni_VelmorStartGpsSatellite(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
void jni_VelmorSetGpsSatellite(JNIEnv*, jclass, jint, jdouble, jdouble, jdouble, jboolean) {
    Z48_UNBUILT();
}
void jni_VelmorFinishGpsSatellite(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}
void jni_VelmorSetGpsStatus(JNIEnv*, jclass, jint) {
    Z48_UNBUILT();
}

}  // namespace

bool RegisterNatives_NativeGPS(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorInitializeGps, "()V"),
        NATIVE(VelmorUninitializeGps, "()V"),
        NATIVE(VelmorSetGpsPosition, "(JJDDZDZDZDZDI)V"),
        NATIVE(VelmorStartGpsSatellite, "()V"),
        NATIVE(VelmorSetGpsSatellite, "(IDDDZ)V"),
        NATIVE(VelmorFinishGpsSatellite, "(I)V"),
        NATIVE(VelmorSetGpsStatus, "(I)V"),
    };
    // __func__ hands over the name of this function for the log, so renaming it changes the log
    // lines. The local array need only live until this call returns.
    return RegisterLogged(env, __func__, methods);
}
