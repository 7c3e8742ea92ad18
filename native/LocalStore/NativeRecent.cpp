// The native that keeps the list of recent searches.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

jint jni_VelmorRecentCmd(JNIEnv*, jclass, jint, jobject) {
    Z48_UNBUILT(-1);
}

}  // namespace

bool RegisterNatives_NativeRecent(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorRecentCmd, "(ILandroid/os/Bundle;)I"),
    };
    return RegisterLogged(env, __func__, methods);
}
