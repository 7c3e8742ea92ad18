// The natives of the search.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

jint jni_VelmorSearchCmd(JNIEnv*, jclass, jobject) {
    Z48_UNBUILT(-KEngineNotStarted);
}
jint jni_VelmorCancelSearch(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(-KEngineNotStarted);
}
jint jni_reBuildIndexTable(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(-KEngineNotStarted);
}

}  // namespace

bool registerNatives_NativeSearch(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorSearchCmd, "(Landroid/os/Bundle;)I"),
        NATIVE(VelmorCancelSearch, "(I)I"),
        NATIVE(reBuildIndexTable, "(I)I"),
    };
    return RegisterOnClass(env, "NativeSearch", methods);
}
