// The natives of the content store.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

jboolean jni_VelmorStoreOpenCatalog(JNIEnv*, jclass, jint, jobject) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorStoreCommand(JNIEnv*, jclass, jobject, jobject) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorStoreItemAction(JNIEnv*, jclass, jobject, jobject) {
    Z48_UNBUILT(false);
}
jboolean jni_VelmorStoreGetItemList(JNIEnv*, jclass, jint, jint, jobject) {
    Z48_UNBUILT(false);
}

}  // namespace

TNativeMethods GetStoreNatives() {
    static const JNINativeMethod methods[] = {
        NATIVE(VelmorStoreOpenCatalog, "(ILcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreCommand, "(Landroid/os/Bundle;Lcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreItemAction, "(Landroid/os/Bundle;Lcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreGetItemList, "(IILcom/kvo/velmor/engine/service/DataTask;)Z"),
    };
    return methods;
}
