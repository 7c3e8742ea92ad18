// The natives that keep the local store of places in step with the application. None needs a running engine.
#include "native/Jni/JavaObjects.h"
#include "native/Landmarks/WendmarkTable.h"
#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/NativeTable.h"

#define INDEXER_LOG(...) __android_log_print(ANDROID_LOG_INFO, "VelmorEngineCpp, NativeIndexer", __VA_ARGS__)

namespace {

enum EIndexerAnswer : jint { kIndexerDone = 0, kIndexerDiffers = 1, kIndexerFailed = -1, kIndexerDuplicate = -2 };

// Null while another thread has the engine, too.
LdbDataFile* GetDataFileFor(const char* native) {
    if (IsEngineElsewhere()) return nullptr;
    LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    if (!file) INDEXER_LOG("%s(), Error: failed to get LdbDataFile.", native);
    return file;
}

// --- The places that are searched

jint jni_VelmorIndexerInsert(JNIEnv* env, jclass, jint id, jint, jstring name, jdouble latitude, jdouble longitude,
                             jint categories) {
    INDEXER_LOG("VelmorIndexerInsert()");
    const std::u16string text = ReadJavaString(env, name).GetData();
    const TLdbRecord record = {static_cast<uint32_t>(id), text, TLdbPosition::FromDegrees(latitude, longitude),
                               static_cast<uint32_t>(categories)};
    LdbDataFile* file = GetDataFileFor("VelmorIndexerInsert");
    if (!file) return kIndexerFailed;
    if (file->GetTable().GetLid(record.externalId)) {
        INDEXER_LOG("VelmorIndexerInsert(), duplicated item, no need to add.");
        return kIndexerDuplicate;
    }
    if (uint16_t lid; file->GetTable().AddRecord(lid, record) != ELdbResult::Ok) {
        INDEXER_LOG("VelmorIndexerInsert(), failed to call LdbDataTable::AddRecord()");
        return kIndexerFailed;
    }
    INDEXER_LOG("VelmorIndexerInsert(), end");
    return kIndexerDone;
}

jint jni_VelmorIndexerUpdate(JNIEnv* env, jclass, jint id, jint, jstring name, jdouble latitude, jdouble longitude,
                             jint categories) {
    const std::u16string text = ReadJavaString(env, name).GetData();
    const TLdbRecord record = {static_cast<uint32_t>(id), text, TLdbPosition::FromDegrees(latitude, longitude),
                               static_cast<uint32_t>(categories)};
    LdbDataFile* file = GetDataFileFor("VelmorIndexerUpdate");
    if (!file) return kIndexerFailed;
    const std::optional<uint16_t> lid = file->GetTable().GetLid(record.externalId);
    if (!lid) {
        INDEXER_LOG("VelmorIndexerUpdate(), Error: failed to call LdbDataTable::GetLid()");
        return kIndexerFailed;
    }
    if (file->GetTable().EdtRecord(*lid, record) != ELdbResult::Ok) {
        INDEXER_LOG("VelmorIndexerUpdate(), Error: failed to call LdbDataTable::EdtRecord()");
        return kIndexerFailed;
    }
    INDEXER_LOG("VelmorIndexerUpdate(), end");
    return kIndexerDone;
}

jint jni_VelmorIndexerDelete(JNIEnv*, jclass, jint id, jint) {
    INDEXER_LOG("VelmorIndexerDelete()");
    LdbDataFile* file = GetDataFileFor("VelmorIndexerDelete");
    if (!file) return kIndexerFailed;
    const std::optional<uint16_t> lid = file->GetTable().GetLid(static_cast<uint32_t>(id));
    if (lid && file->GetTable().DelRecord(*lid) != ELdbResult::Ok) return kIndexerFailed;
    INDEXER_LOG("VelmorIndexerDelete(), end");
    return kIndexerDone;
}

jint jni_VelmorIndexerFlush(JNIEnv*, jclass) {
    INDEXER_LOG("VelmorIndexerFlush()");
    LdbDataFile* file = GetDataFileFor("VelmorIndexerFlush");
    if (!file) return kIndexerFailed;
    if (file->Flush() != ELdbResult::Ok) {
        INDEXER_LOG("VelmorIndexerFlush(), Error: failed to call LdbDataFile::Flush()");
        return kIndexerFailed;
    }
    INDEXER_LOG("VelmorIndexerFlush(), end");
    return kIndexerDone;
}

jint jni_VelmorIndexerCheckStatus(JNIEnv*, jclass, jint count, jint) {
    INDEXER_LOG("VelmorIndexerCheckStatus()");
    const LdbDataFile* file = GetDataFileFor("VelmorIndexerCheckStatus");
    if (!file) return kIndexerFailed;
    INDEXER_LOG("VelmorIndexerCheckStatus(), end");
    return std::cmp_equal(file->GetTable().GetCount(), count) ? kIndexerDone : kIndexerDiffers;
}

jint jni_VelmorIndexerResetDb(JNIEnv*, jclass) {
    INDEXER_LOG("VelmorIndexerResetDb");
    const bool isReset = !IsEngineElsewhere() && SearchEngineMgr::ResetSearchDb();
    INDEXER_LOG("VelmorIndexerResetDb(), end");
    return isReset ? kIndexerDone : kIndexerFailed;
}

// --- The places that are shown on the map: their changes wait in a file

jint AddPending(const TWendmarkChange& change) {
    return !IsEngineElsewhere() && WendmarkTable::AddTempLandmarkDB(change) ? kIndexerDone : kIndexerFailed;
}

jint jni_VelmorTmpWMDBInsert(JNIEnv* env, jclass, jint id, jint source, jstring name, jdouble latitude,
                             jdouble longitude, jstring imagePath) {
    INDEXER_LOG("VelmorTmpWMDBInsert()");
    return AddPending({TWendmarkChange::Add, id, source, ReadJavaString(env, name).GetData(), latitude, longitude,
                       ReadJavaString(env, imagePath).GetData()});
}

jint jni_VelmorTmpWMDBUpdate(JNIEnv* env, jclass, jint id, jint source, jstring name, jdouble latitude,
                             jdouble longitude, jstring imagePath) {
    INDEXER_LOG("VelmorTmpWMDBUpdate()");
    return AddPending({TWendmarkChange::Update, id, source, ReadJavaString(env, name).GetData(), latitude, longitude,
                       ReadJavaString(env, imagePath).GetData()});
}

jint jni_VelmorTmpWMDBDelete(JNIEnv*, jclass, jint id, jint source) {
    INDEXER_LOG("VelmorTmpWMDBDelete()");
    return AddPending({TWendmarkChange::Delete, id, source});
}

jint jni_VelmorTmpWMDBFlush(JNIEnv*, jclass) {
    INDEXER_LOG("VelmorTmpWMDBFlush()");
    UpdatePendingList();
    return kIndexerDone;
}

jint jni_VelmorTmpWMDBCheckStatus(JNIEnv*, jclass, jint, jint) {
    INDEXER_LOG("VelmorTmpWMDBCheckStatus()");
    return kIndexerDone;
}

jint jni_VelmorTmpWMDBResetDb(JNIEnv*, jclass) {
    INDEXER_LOG("VelmorTmpWMDBResetDb()");
    return AddPending({TWendmarkChange::DeleteAll});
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
    return RegisterOnClass(env, "NativeIndexer", methods);
}
