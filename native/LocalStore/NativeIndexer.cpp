// The natives that keep the local store of places in step with the application.
#include "Platform/Core/Unbuilt.h"
#include "native/NativeTable.h"

namespace {

// The parameters after the jclass must agree in order and type with the descriptor in
// registerNatives_NativeIndexer, here two ints, a string, two doubles and an int. The jclass
// itself means that the Java method is static.
jint jni_VelmorIndexerInsert(JNIEnv*, jclass, jint, jint, jstring, jdouble, jdouble, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorIndexerUpdate(JNIEnv*, jclass, jint, jint, jstring, jdouble, jdouble, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorIndexerDelete(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorIndexerFlush(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorIndexerCheckStatus(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorIndexerResetDb(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
// Takes a string last, where VelmorIndexerInsert takes an int, so the two need different
// descriptors.
jint jni_VelmorTmpWMDBInsert(JNIEnv*, jclass, jint, jint, jstring, jdouble, jdouble, jstring) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorTmpWMDBUpdate(JNIEnv*, jclass, jint, jint, jstring, jdouble, jdouble, jstring) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorTmpWMDBDelete(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorTmpWMDBFlush(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorTmpWMDBCheckStatus(JNIEnv*, jclass, jint, jint) {
    Z48_UNBUILT(-1);
}
jint jni_VelmorTmpWMDBResetDb(JNIEnv*, jclass) {
    Z48_UNBUILT(-1);
}

}  // namespace

bool registerNatives_NativeIndexer(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorIndexerInsert, "(IILjava/lang/String;DDI)I"),
        NATIVE(VelmorIndexerUpdate, "(IILjava/lang/String;DDI)I"),
        NATIVE(VelmorIndexerDelete, "(II)I"),
        NATIVE(VelmorIndexerFlush, "()I"),
        NATIVE(VelmorIndexerCheckStatus, "(II)I"),
        NATIVE(VelmorIndexerResetDb, "()I"),
        NATIVE(VelmorTmpWMDBInsert, "(IILjava/lang/String;DDLjava/lang/String;)I"),
        NATIVE(VelmorTmpWMDBUpdate, "(IILjava/lang/String;DDLjava/lang/String;)I"),
        NATIVE(VelmorTmpWMDBDelete, "(II)I"),
        NATIVE(VelmorTmpWMDBFlush, "()I"),
        NATIVE(VelmorTmpWMDBCheckStatus, "(II)I"),
        NATIVE(VelmorTmpWMDBResetDb, "()I"),
    };
    // The table is a local array, so it can't be used after this call returns.
    return RegisterOnClass(env, "NativeIndexer", methods);
}
