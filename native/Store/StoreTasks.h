// Java's tasks that wait for the content store, and how they hear from it.
//
// Java may give a new command, with a new task, from inside any of these calls.
#pragma once

#include <cstdint>
#include <string>

#include "native/Jni/JavaCallbacks.h"

class JNIBundle;

// A start, any number of bundles and, when this object goes, an end, all to the same task.
class StoreAnswer {
public:
    StoreAnswer(const JavaCallbacks& java, jobject task);
    ~StoreAnswer();
    StoreAnswer(const StoreAnswer&) = delete;

    void Add(const JNIBundle& item) const;

private:
    const JavaCallbacks& m_java;
    const LocalRef<jobject> m_task;
};

class StoreTasks {
public:
    explicit StoreTasks(const JavaCallbacks& java) : m_java(java) {}

    void SetCurrentDataTask(jobject task);
    // That of a command about a request that still runs. It is told the next outcome beside the current task.
    void SetExtraDataTask(jobject task);

    // Null stands for the current task.
    StoreAnswer BeginAnswer(jobject task = nullptr) const;
    void Answer(const JNIBundle& item, jobject task = nullptr) const { BeginAnswer(task).Add(item); }

    // The outcome of a request. An item's id of 0 stands for none.
    void NotifyUiResult(const char16_t* name, int32_t value, int64_t itemId = 0);
    void NotifyUiResult(JNIBundle& result);
    void NotifyUiComplete(jobject task = nullptr);
    // Of a request that the current task doesn't wait for.
    void NotifyExtraTask();
    // With the code that Java knows for the store's.
    void NotifyUiError(int32_t storeCode, int64_t itemId = 0);
    void NotifyUiCancelled();
    // What is told in place of a percentage.
    static constexpr int32_t kFailed = -1, kStorageFull = -7;
    void NotifyUpdateProgress(int64_t itemId, int32_t percentOrCode) const;

    // An answer in parts, each to the task that is current by then.
    void CallbackStart() const;
    void CallbackAddBundle(const JNIBundle& item) const;
    void CallbackResult() const;  // more will follow, after another start
    void CallbackEnd() const;

private:
    void AnswerExtra(const std::string& logLine, JNIBundle& result, int64_t itemId);

    const JavaCallbacks& m_java;
    GlobalRef<jobject> m_pCurrentDataTask;
    GlobalRef<jobject> m_pExtraDataTask;
};
