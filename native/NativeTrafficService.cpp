// The natives that ask for traffic events.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace NativeTrafficService {
namespace {

jint native_GetTrafficUpdateMode(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint native_QueryInMapCenter(JNIEnv*, jclass, jint) {
    Z48_UNBUILT(-1);
}
jint native_Query(JNIEnv*, jclass, jdouble, jdouble, jint) {
    Z48_UNBUILT(-1);
}
jint native_Cancel(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}

}  // namespace
}  // namespace NativeTrafficService

bool RegisterNatives_NativeTrafficService(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorTrafficGetTrafficUpdateMode", "()I", NativeTrafficService::native_GetTrafficUpdateMode),
        NATIVE_AS("VelmorTrafficQueryInMapCenter", "(I)I", NativeTrafficService::native_QueryInMapCenter),
        NATIVE_AS("VelmorTrafficQuery", "(DDI)I", NativeTrafficService::native_Query),
        NATIVE_AS("VelmorTrafficCancel", "()I", NativeTrafficService::native_Cancel),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieTrafficService", methods);
}
