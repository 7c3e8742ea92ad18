// Java's tasks that wait for the content store, and how they hear from it.
//
// An answer is a start, any number of bundles and an end. All of it goes to the task that is current when it begins,
// since Java may give a new command, with a new task, from inside any of these calls.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "native/Jni/JavaCallbacks.h"

class JNIBundle;

class StoreTasks {
public:
    explicit StoreTasks(const JavaCallbacks& java) : m_java(java) {}

    void SetCurrentDataTask(jobject task);
    // That of a command about a request that still runs. It is told the next outcome beside the current task.
    void SetExtraDataTask(jobject task);

    // Null stands for the current task.
    void Answer(std::span<const JNIBundle> items, jobject task = nullptr) const;
    void AnswerOne(const JNIBundle& item, jobject task = nullptr) const;

    // The outcome of a request. An item's id of 0 stands for none.
    void NotifyUiResult(const char16_t* name, int32_t value, int64_t itemId = 0);
    void NotifyUiResult(JNIBundle& result);
    void NotifyUiComplete(jobject task = nullptr);
    // With the code that Java knows for the store's.
    void NotifyUiError(int32_t storeCode, int64_t itemId = 0);
    void NotifyUiCancelled();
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
