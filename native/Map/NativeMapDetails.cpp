// The natives that tell the names and codes of countries.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace NativeMapDetails {
namespace {

jobjectArray native_GetCountryNameByCountryCode(JNIEnv*, jclass, jobjectArray) {
    Z48_UNBUILT(nullptr);
}
jstring native_GetCountryNameByCoordinates(JNIEnv*, jclass, jdouble, jdouble) {
    Z48_UNBUILT(nullptr);
}
jstring native_GetCountryCodeByCoordinates(JNIEnv*, jclass, jdouble, jdouble) {
    Z48_UNBUILT(nullptr);
}

}  // namespace
}  // namespace NativeMapDetails

bool RegisterNatives_NativeMapDetails(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorMapDetailsGetCountryNameByCountryCode", "([Ljava/lang/String;)[Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryNameByCountryCode),
        NATIVE_AS("VelmorMapDetailsGetCountryNameByCoordinates", "(DD)Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryNameByCoordinates),
        NATIVE_AS("VelmorMapDetailsGetCountryCodeByCoordinates", "(DD)Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryCodeByCoordinates),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieMapDetails", methods);
}
