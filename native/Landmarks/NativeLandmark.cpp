// The natives that put the application's pins and places on the map.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

jint jni_VelmorAddTemporaryLandmark(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorAddTemporaryLandmarkCoord(JNIEnv*, jclass, jdouble, jdouble, jdouble) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorRemoveTemporaryLandmark(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(0);
}
jboolean jni_VelmorRemoveAllTemporaryLandmark(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorUpdateTemporaryLandmarkAddress(JNIEnv*, jclass, jint, jstring, jstring, jstring, jstring, jstring,
                                                  jstring, jstring) {
    Z48_UNBUILT(false);
}
jint jni_VelmorAddIndicatorLandmark(JNIEnv*, jclass, jint, jint, jstring) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorAddIndicatorLandmarkCoord(JNIEnv*, jclass, jdouble, jdouble, jdouble, jstring) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorAddIndicatorLandmarksCoord(JNIEnv*, jclass, jobjectArray) {
    Z48_UNBUILT(0);
}
jboolean jni_VelmorRemoveIndicatorLandmark(JNIEnv*, jclass) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorRemoveIndicatorLandmarkbyID(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorAddWendmarkLandmark(JNIEnv*, jclass, jdouble, jdouble, jdouble, jint) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorRemoveWendmarkLandmark(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(false);
}
void jni_VelmorRemoveAllWenmdrakLandmark(JNIEnv*, jclass) {
    Z48_UNBUILT();
}
jboolean jni_VelmorAddContactCLandmark(JNIEnv*, jclass, jdouble, jdouble, jdouble, jint) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorRemoveContactLandmark(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(false);
}
void jni_VelmorRemoveAllContactLandmark(JNIEnv*, jclass) {
    Z48_UNBUILT();
}

}  // namespace

bool RegisterNatives_Nativelandmark(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorAddTemporaryLandmark, "(II)I"),
        NATIVE(VelmorAddTemporaryLandmarkCoord, "(DDD)I"),
        NATIVE(VelmorRemoveTemporaryLandmark, "(I)I"),
        NATIVE(VelmorRemoveAllTemporaryLandmark, "()Z"),
        NATIVE(VelmorUpdateTemporaryLandmarkAddress,
               "(ILjava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/"
               "String;Ljava/lang/String;)Z"),
        NATIVE(VelmorAddIndicatorLandmark, "(IILjava/lang/String;)I"),
        NATIVE(VelmorAddIndicatorLandmarkCoord, "(DDDLjava/lang/String;)I"),
        NATIVE(VelmorAddIndicatorLandmarksCoord, "([Lcom/kvo/velmor/engine/LandmarkInfo;)I"),
        NATIVE(VelmorRemoveIndicatorLandmark, "()Z"),
        NATIVE(VelmorRemoveIndicatorLandmarkbyID, "(I)Z"),
        NATIVE(VelmorAddWendmarkLandmark, "(DDDI)Z"),
        NATIVE(VelmorRemoveWendmarkLandmark, "(I)Z"),
        NATIVE(VelmorRemoveAllWenmdrakLandmark, "()V"),
        NATIVE(VelmorAddContactCLandmark, "(DDDI)Z"),
        NATIVE(VelmorRemoveContactLandmark, "(I)Z"),
        NATIVE(VelmorRemoveAllContactLandmark, "()V"),
    };
    return RegisterLogged(env, __func__, methods);
}
