/*
 * Tells Java how requests to the store went, through callbacks that are called by name with a
 * task. A whole answer is a StoreAnswer: its constructor tells the start, Add a bundle and its
 * destructor the end. An outcome goes to the current task first and then to the extra task, which
 * is used up by it. Answers in parts look up the current task at each call instead, so they follow
 * a change of task.
 */
#include "native/Store/StoreTasks.h"

#include "Platform/Api/ApiResult.h"
#include "native/Jni/JNIBundle.h"
#include "native/Jni/TString.h"
#include "native/Log.h"

using namespace z48Api;

namespace {

// Folds the store's codes into the three that Java gets here: KHostNotFound becomes KNothingToDo,
// and a code that isn't listed becomes KFailed.
int32_t GetErrorCode(int32_t storeCode) {
    switch (storeCode) {
        case KSessionClosed:
        case KCouldNotStart:
            return KCouldNotStart;
        case KProxyNotFound:
        case KHostNotFound:
        case KConnectionTimedOut:
        case KReceiveFailed:
        case KNoConnectivity:
            return KNothingToDo;  // for Java: no connection
        default:
            return KFailed;
    }
}

}  // namespace

void StoreTasks::SetCurrentDataTask(jobject task) {
    BRIDGE_LOG("SetCurrentDataTask %p", static_cast<void*>(task));
    // A global reference, because a local one would end with the native call that brought the
    // task, long before the answer.
    m_pCurrentDataTask = MakeGlobal(m_java.GetEnv(), task);
}

void StoreTasks::SetExtraDataTask(jobject task) {
    BRIDGE_LOG("SetExtraDataTask %p", static_cast<void*>(task));
    m_pExtraDataTask = MakeGlobal(m_java.GetEnv(), task);
}

// --- Whole answers

StoreAnswer::StoreAnswer(const JavaCallbacks& java, jobject task)
    : m_java(java), m_task(java.GetEnv(), java.GetEnv()->NewLocalRef(task)) {
    // The answer has its own reference to the task by now. Java may set another current task from
    // inside this call, and the bundles and the end must still go to the first.
    m_java.Call("callbackStoreOpenCatalogStart", m_task.Get());
}

StoreAnswer::~StoreAnswer() {
    m_java.Call("callbackStoreOpenCatalogFinal", m_task.Get());
}

void StoreAnswer::Add(const JNIBundle& item) const {
    m_java.Call("callbackAddBundle", item.GetBundle(), m_task.Get());
}

StoreAnswer StoreTasks::BeginAnswer(jobject task) const {
    // Built in place for the caller, as a StoreAnswer can't be copied. A copy would tell a second
    // end.
    return {m_java, task ? task : m_pCurrentDataTask.Get()};
}

void StoreTasks::AnswerExtra(const std::string& logLine, JNIBundle& result, int64_t itemId) {
    // Taken out before Java is called, so that an extra task set from inside the answer isn't lost
    // but waits for the next outcome.
    const GlobalRef<jobject> task = std::exchange(m_pExtraDataTask, {});
    if (!task) return;
    BRIDGE_LOG("%s", logLine.c_str());
    // Goes into the caller's bundle, and also when it is 0.
    result.SetLong(TString(u"id"), itemId);
    Answer(result, task.Get());
}

void StoreTasks::NotifyUiResult(const char16_t* name, int32_t value, int64_t itemId) {
    const std::string outcome = ToUtf8(name) + ' ' + std::to_string(value);
    BRIDGE_LOG("StoreManager::NotifyUiResult %s", outcome.c_str());
    // Two bundles, because their ids differ when there is no item: for "errorcode" -4 the current
    // task gets just that, the extra task also an id of 0.
    JNIBundle result, extraResult;
    for (JNIBundle* const bundle : {&result, &extraResult}) bundle->SetInt(TString(name), value);
    if (itemId != 0) result.SetLong(TString(u"id"), itemId);
    Answer(result);
    AnswerExtra("StoreManager::NotifyUiResult callback extras result " + outcome, extraResult, itemId);
}

void StoreTasks::NotifyUiResult(JNIBundle& result) {
    BRIDGE_LOG("StoreManager::NotifyUiResult(bundle, itemid)");
    Answer(result);
    AnswerExtra("StoreManager::NotifyUiResult callback extras result", result, 0);
}

void StoreTasks::NotifyUiComplete(jobject task) {
    BRIDGE_LOG("StoreManager::NotifyUiComplete 0");
    // The answer is dropped at the end of this statement, so the task hears a start and at once
    // the end, without a bundle.
    BeginAnswer(task);
    NotifyExtraTask();
}

void StoreTasks::NotifyExtraTask() {
    JNIBundle extraResult;
    AnswerExtra("StoreManager::NotifyUiComplete callback extras result", extraResult, 0);
}

void StoreTasks::NotifyUiError(int32_t storeCode, int64_t itemId) {
    const int32_t code = GetErrorCode(storeCode);
    BRIDGE_LOG("StoreManager::NotifyUiError %d", code);
    NotifyUiResult(u"errorcode", code, itemId);
}

void StoreTasks::NotifyUiCancelled() {
    constexpr int32_t kCancelledForJava = -4;
    // Doesn't go through NotifyUiError, where GetErrorCode would turn the number into KFailed.
    NotifyUiResult(u"errorcode", kCancelledForJava);
}

void StoreTasks::NotifyUpdateProgress(int64_t itemId, int32_t percentOrCode) const {
    // Progress leaves the extra task alone, which goes on waiting for the outcome.
    m_java.Call("callbackContentStoreUpdateProgress", static_cast<jlong>(itemId), percentOrCode,
                m_pCurrentDataTask.Get());
}

// --- Answers in parts

void StoreTasks::CallbackStart() const {
    m_java.Call("callbackStoreOpenCatalogStart", m_pCurrentDataTask.Get());
}

void StoreTasks::CallbackAddBundle(const JNIBundle& item) const {
    m_java.Call("callbackAddBundle", item.GetBundle(), m_pCurrentDataTask.Get());
}

void StoreTasks::CallbackResult() const {
    m_java.Call("callbackStoreOpenCatalogResult", m_pCurrentDataTask.Get());
}

void StoreTasks::CallbackEnd() const {
    m_java.Call("callbackStoreOpenCatalogFinal", m_pCurrentDataTask.Get());
}
