// The natives of the content store.
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Native.h"
#include "native/NativeTable.h"
#include "native/Store/StoreManager.h"

namespace {

jboolean jni_VelmorStoreOpenCatalog(JNIEnv*, jclass, jint type, jobject task) {
    const LogBracket bracket("VelmorStoreOpenCatalog");
    // Without an engine the task is not touched, so false is all that Java gets.
    if (!GetEngine()) return false;
    GetEngine()->GetStoreManager().OpenCatalog(type, task);
    // True means that the request was handed on, not that it succeeded; the outcome goes to the
    // task.
    return true;
}

jboolean jni_VelmorStoreCommand(JNIEnv*, jclass, jobject bundle, jobject task) {
    const LogBracket bracket("VelmorStoreCommand");
    if (!GetEngine()) return false;
    GetEngine()->GetStoreManager().DoCommand(bundle, task);
    return true;
}

jboolean jni_VelmorStoreItemAction(JNIEnv*, jclass, jobject bundle, jobject task) {
    const LogBracket bracket("VelmorStoreItemAction");
    // Unlike its neighbours this passes on the manager's own result, so false can also mean an
    // unknown item or action.
    return BRIDGE_ASSERT(GetEngine(), "engine") && GetEngine()->GetStoreManager().ItemAction(bundle, task);
}

jboolean jni_VelmorStoreGetItemList(JNIEnv*, jclass, jint kind, jint detail, jobject task) {
    const LogBracket bracket("VelmorStoreGetItemList");
    if (!GetEngine()) return false;
    GetEngine()->GetStoreManager().GetItemList(kind, detail, task);
    return true;
}

}  // namespace

TNativeMethods GetStoreNatives() {
    // Static, so the table is still there after the return. Each signature has to match its
    // function: (II and a DataTask)Z stands for two jint, a jobject and a jboolean result.
    static const JNINativeMethod methods[] = {
        NATIVE(VelmorStoreOpenCatalog, "(ILcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreCommand, "(Landroid/os/Bundle;Lcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreItemAction, "(Landroid/os/Bundle;Lcom/kvo/velmor/engine/service/DataTask;)Z"),
        NATIVE(VelmorStoreGetItemList, "(IILcom/kvo/velmor/engine/service/DataTask;)Z"),
    };
    return methods;
}
