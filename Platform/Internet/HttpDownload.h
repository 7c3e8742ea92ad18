// Fetches one file over HTTP into a folder of the storage.
//
// The file is written under its final name with a suffix and takes its place when every expected byte has arrived, so
// a download that was cut can go on from the end of that part file: its length is always what has arrived. Start,
// progress and end are told on the engine thread, from a timer.
#pragma once

#include <cstdint>

#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/IO/FileStream.h"
#include "Platform/Internet/HttpEngine.h"
#include "Platform/Time/Timers.h"

// Told before a finished file is put in place.
class IReplaceHook {
public:
    virtual ~IReplaceHook() = default;
    // False when it is not what was wanted: it is deleted then, and the download ends with httpRefused. What could not
    // be looked at for want of memory or of the card stays as a part file.
    virtual bool Accepts(const z48PWString&) { return true; }
    // An existing file is about to be replaced. The hook may remove it in its own way.
    virtual void OnReplace(const z48PWString& path) = 0;
};

class z48PHttpDownload : public z48PHeapObject, private z48PTimerObserver, private IHttpEngineListener {
public:
    struct TRequest {
        z48PAString url;
        z48PWString folder;           // made when it is missing
        z48PWString fileName;         // when empty, made from the server's name for the file and the name tag
        z48PWString partSuffix;       // when empty, the part file is removed after a failure
        z48PAString form;             // sent by POST when not empty
        int64_t offset = 0;           // the size of the part file to go on with
        bool hasArrived = false;      // the part file is whole: it is put in place, and no server is asked
        int64_t maxSize = INT64_MAX;  // a larger file is refused
        bool preallocate = false;
        bool keepsReaders = false;  // who has the old file open goes on with it; otherwise it is closed for them
    };

    // Seconds; 0 is the default of all engines.
    explicit z48PHttpDownload(int32_t connectTimeout = 0, int32_t timeout = 0);
    // Cancels what is under way and keeps the part file.
    ~z48PHttpDownload() override;

    // Answers 0, httpBusy while a download of this object is not finished, or httpOutOfMemory; the owner is told only
    // after a 0.
    int32_t Start(z48Api::IProgressListener* owner, const TRequest& request);
    // The owner is told httpCancelled when the part file is deleted and httpPaused when it stays.
    int32_t Cancel(bool deletePartFile, bool wait);

    bool IsRunning() { return GetState() != EState::Idle; }
    // The last percentage told.
    int32_t GetProgress();
    // The part file, after success the final one; empty when it was deleted.
    z48PWString GetFilePath();

    void SetConnectTimeout(int32_t seconds) { m_engine.SetConnectTimeout(seconds); }
    void SetTimeout(int32_t seconds) { m_engine.SetTimeout(seconds); }
    void SetNameTag(z48PWTextRef tag);
    void SetReplaceHook(IReplaceHook* hook);

private:
    enum class EState { Idle, Requested, Receiving, Finished };

    void OnHeaders(const HttpHeaderParser& headers) override;
    void OnEmptyResponse(const HttpHeaderParser& headers) override { OnHeaders(headers); }
    int32_t OnData(const uint8_t* data, uint32_t length) override;
    void OnComplete(int32_t status) override;
    void TimerEvent() override;

    int32_t AcceptResponse(const HttpHeaderParser& headers) Z48_EXCLUDES(m_lock);
    bool MakeFileName(const HttpHeaderParser& headers) Z48_REQUIRES(m_lock);
    int32_t OpenPartFile() Z48_EXCLUDES(m_lock);
    int32_t ClosePartFile();
    bool HasAllArrived();
    EState GetState();
    void KeepOrDeletePartFile() Z48_REQUIRES(m_lock);
    bool TakeRequest(const TRequest& request) Z48_REQUIRES(m_lock);
    z48PWString GetFinalPath() const Z48_REQUIRES(m_lock);
    z48PWString GetPartPath() const Z48_REQUIRES(m_lock);
    void ReportProgress();
    void ReportEnd();
    int32_t PutInPlace(IReplaceHook* hook);

    // Between the engine thread and the HTTP worker, which takes it while it holds its engine's lock: never call the
    // engine with this one held, other than from the worker itself. The owner is told without it.
    z48PMutex m_lock;
    z48Api::IProgressListener* m_owner Z48_GUARDED_BY(m_lock) = nullptr;
    IReplaceHook* m_replaceHook Z48_GUARDED_BY(m_lock) = nullptr;
    z48PWString m_nameTag Z48_GUARDED_BY(m_lock);
    TRequest m_request Z48_GUARDED_BY(m_lock);
    EState m_state Z48_GUARDED_BY(m_lock) = EState::Idle;
    int64_t m_expected Z48_GUARDED_BY(m_lock) = 0;          // the whole file
    int64_t m_received Z48_GUARDED_BY(m_lock) = 0;          // the offset included
    int32_t m_result Z48_GUARDED_BY(m_lock) = httpSuccess;  // the first failure
    z48PWString m_path Z48_GUARDED_BY(m_lock);
    bool m_deleteOnCancel Z48_GUARDED_BY(m_lock) = false;
    bool m_startReported Z48_GUARDED_BY(m_lock) = false;
    int32_t m_percent Z48_GUARDED_BY(m_lock) = -1;

    z48PBinFile m_file;  // the worker's
    z48PTimer m_timer;
    HttpEngine m_engine;
};
