#include "Platform/Internet/HttpDownload.h"

#include <utility>

#include "Platform/Core/Numbers.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Internet/HttpHeaderParser.h"

namespace {

constexpr uint32_t kReportEveryMs = 200;
constexpr uint32_t kWriteBuffer = 64 * 1024;
constexpr int32_t kFirstFailure = 300;  // HTTP status; redirects are not followed
constexpr const char16_t* kOwnSuffix = u".tmp";

// Why an operation on the part file has failed.
int32_t FileFailure() {
    z48PSystem* system = z48Platform::GetSystem();
    if (!system || !system->IsStorageFull()) return httpFileError;
    system->SetStorageFull(false);
    return httpStorageFull;
}

int32_t Percent(int64_t part, int64_t whole) {
    return z48Round<int32_t>(static_cast<double>(part) * 100.0 / static_cast<double>(whole));
}

}  // namespace

z48PHttpDownload::z48PHttpDownload(int32_t connectTimeout, int32_t timeout) {
    SetConnectTimeout(connectTimeout);
    SetTimeout(timeout);
    m_timer.AddObserver(this);
}

z48PHttpDownload::~z48PHttpDownload() {
    if (IsRunning()) Cancel(false, true);
}

int32_t z48PHttpDownload::Start(z48Api::IProgressListener* owner, const TRequest& request) {
    {
        z48PMutexLock lock(m_lock);
        if (m_state != EState::Idle) return httpBusy;
        if (!TakeRequest(request) || !m_timer.StartRepeating(kReportEveryMs)) return httpOutOfMemory;
        m_state = request.hasArrived ? EState::Finished : EState::Requested;
        m_owner = owner;
        m_expected = m_received = 0;
        m_result = httpSuccess;
        m_deleteOnCancel = m_startReported = false;
        m_percent = -1;
    }
    // A failure to start arrives like any other, through OnComplete.
    if (!request.hasArrived) m_engine.Post(request.url, request.form, this, request.offset);
    return httpSuccess;
}

bool z48PHttpDownload::TakeRequest(const TRequest& request) try {
    m_request = request;
    z48PWString& folder = m_request.folder;
    if (!folder.IsEmpty() && !folder.View().ends_with(u'/')) folder.AppendChar(u'/');
    if (!folder.IsEmpty() && z48PFileUtils::GetFileSize(folder) < 0) z48PFileUtils::CreateFolder(folder);
    m_path = m_request.fileName.IsEmpty() ? z48PWString() : GetPartPath();
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

int32_t z48PHttpDownload::Cancel(bool deletePartFile, bool wait) {
    {
        z48PMutexLock lock(m_lock);
        m_deleteOnCancel = deletePartFile;
        m_result = httpCancelled;
        if (m_state == EState::Finished) KeepOrDeletePartFile();
    }
    return m_engine.Cancel(wait, httpCancelled);
}

z48PHttpDownload::EState z48PHttpDownload::GetState() {
    z48PMutexLock lock(m_lock);
    return m_state;
}

int32_t z48PHttpDownload::GetProgress() {
    z48PMutexLock lock(m_lock);
    return std::max(m_percent, 0);
}

z48PWString z48PHttpDownload::GetFilePath() {
    z48PMutexLock lock(m_lock);
    return m_path;
}

void z48PHttpDownload::SetNameTag(z48PWTextRef tag) {
    z48PMutexLock lock(m_lock);
    m_nameTag.Assign(tag);
}

void z48PHttpDownload::SetReplaceHook(IReplaceHook* hook) {
    z48PMutexLock lock(m_lock);
    m_replaceHook = hook;
}

z48PWString z48PHttpDownload::GetFinalPath() const {
    z48PWString path(m_request.folder);
    path.Append(m_request.fileName);
    return path;
}

z48PWString z48PHttpDownload::GetPartPath() const {
    z48PWString path = GetFinalPath();
    path.Append(m_request.partSuffix.IsEmpty() ? z48PWTextRef(kOwnSuffix) : m_request.partSuffix);
    return path;
}

// --- On the HTTP worker ---

void z48PHttpDownload::OnHeaders(const HttpHeaderParser& headers) {
    int32_t result = AcceptResponse(headers);
    if (result == httpSuccess) result = OpenPartFile();
    z48PMutexLock lock(m_lock);
    if (result == httpSuccess) {
        m_state = EState::Receiving;
        return;
    }
    if (m_result == httpSuccess) m_result = result;
    m_engine.Cancel(false, httpCancelled);
}

int32_t z48PHttpDownload::AcceptResponse(const HttpHeaderParser& headers) {
    z48PMutexLock lock(m_lock);
    if (headers.GetStatusCode() >= kFirstFailure) return httpRefused;
    if (m_request.fileName.IsEmpty() && !MakeFileName(headers)) return httpFileError;

    // A plain server tells that it goes on at the offset by the status alone.
    constexpr int32_t kPartialContent = 206;
    const bool told = !headers.GetHeader("X-Z48-OFFSET").IsEmpty();
    m_received = told || headers.GetStatusCode() != kPartialContent ? headers.GetOffset() : m_request.offset;
    m_expected = m_received + headers.GetUncompressedSize();
    if (m_expected > m_request.maxSize) return httpRefused;
    m_path = GetPartPath();
    return httpSuccess;
}

// From what the server calls the file, of which only the last component counts: it must not choose the folder.
bool z48PHttpDownload::MakeFileName(const HttpHeaderParser& headers) {
    z48PWString name(headers.GetFileName());
    z48PFileUtils::GetFileName(name);
    if (name.IsEmpty() || name == u"." || name == u".." || name.FindChar(u'\\') >= 0) return false;
    z48PWString title(name);
    z48PFileUtils::GetFileTitle(title);
    z48PFileUtils::GetFileExt(name);
    return m_request.fileName.Format(u"%s_%s.%s", title, m_nameTag, name);
}

// The storage may take its time, so the engine thread must not find the lock taken.
int32_t z48PHttpDownload::OpenPartFile() {
    z48PWString path;
    int64_t offset;
    int64_t toCome;
    bool preallocate;
    {
        z48PMutexLock lock(m_lock);
        path = m_path;
        offset = m_received;
        toCome = m_expected - m_received;
        preallocate = m_request.preallocate;
    }
    const int64_t free = z48PSystem::GetSpaceToFill(path);
    if (free >= 0 && toCome > free) return httpStorageFull;
    const bool exists = z48PFileUtils::GetFileSize(path) >= 0;
    const z48PBinFile::EMode mode = exists ? z48PBinFile::ReadWrite : z48PBinFile::CreateReadWrite;
    if (!m_file.Open(path, mode, kWriteBuffer)) return FileFailure();
    // What stands behind the offset belongs to another attempt, and a gap would never be filled.
    if (offset < 0 || offset > m_file.GetSize()) return httpFileError;
    if (!m_file.SetSize(offset)) return FileFailure();
    return preallocate && toCome > 0 && !m_file.Reserve(offset, toCome) ? FileFailure() : int32_t{httpSuccess};
}

int32_t z48PHttpDownload::OnData(const uint8_t* data, uint32_t length) {
    if (GetState() != EState::Receiving) return httpFailed;
    const uint32_t written = m_file.Write(data, length);
    z48PMutexLock lock(m_lock);
    m_received += written;
    if (m_result != httpSuccess) return m_result;
    if (written != length) m_result = httpStorageFull;
    // More than was told will never be a whole file, however much still comes.
    if (m_received > m_expected) m_result = httpReceiveFailed;
    return m_result;
}

void z48PHttpDownload::OnComplete(int32_t status) {
    const int32_t stored = m_file.IsOpen() ? ClosePartFile() : int32_t{httpSuccess};
    z48PMutexLock lock(m_lock);
    if (m_result == httpSuccess) m_result = status == httpSuccess ? stored : status;
    if (m_result != httpSuccess) KeepOrDeletePartFile();
    m_state = EState::Finished;
}

// After a failure. Without a suffix nobody could find the part file again.
void z48PHttpDownload::KeepOrDeletePartFile() {
    const bool resumable = !m_request.partSuffix.IsEmpty();
    if (m_result == httpCancelled && resumable && !m_deleteOnCancel) m_result = httpPaused;
    if (m_result != httpCancelled && resumable) return;
    z48PFileUtils::DeleteFile(m_path);
    m_path.Clear();
}

int32_t z48PHttpDownload::ClosePartFile() {
    const bool complete = HasAllArrived();
    // The slow part of putting a large file in place: not on the engine thread, nor under a lock that it takes.
    const bool written = m_file.Flush();
    const bool safe = written && (!complete || m_file.Sync());
    // What was written and then lost may be any part of the file, whose length would tell that it is whole.
    if (written && !safe) m_file.SetSize(0);
    if (!m_file.Close() || !safe) return httpStorageFull;
    return complete ? httpSuccess : httpReceiveFailed;
}

// An empty file is nothing to put in place.
bool z48PHttpDownload::HasAllArrived() {
    z48PMutexLock lock(m_lock);
    return m_received == m_expected && m_expected > 0;
}

// --- On the engine thread ---

void z48PHttpDownload::TimerEvent() {
    const EState state = GetState();
    if (state == EState::Receiving) ReportProgress();
    if (state == EState::Finished) ReportEnd();
}

void z48PHttpDownload::ReportProgress() {
    z48Api::IProgressListener* owner;
    bool first;
    bool determinate;
    int32_t percent;
    {
        z48PMutexLock lock(m_lock);
        owner = m_owner;
        first = !std::exchange(m_startReported, true);
        determinate = m_expected > 0;
        percent = determinate ? Percent(m_received, m_expected) : m_percent;
        if (!first && std::exchange(m_percent, percent) == percent) return;
    }
    if (first) {
        owner->NotifyStart(determinate);
    } else {
        owner->NotifyProgress(percent);
    }
}

// Nobody but the owner changes anything once the download has finished. It may still cancel when it hears of the start.
void z48PHttpDownload::ReportEnd() {
    z48Api::IProgressListener* owner;
    bool first;
    {
        z48PMutexLock lock(m_lock);
        owner = m_owner;
        first = !std::exchange(m_startReported, true);
    }
    if (first) owner->NotifyStart(false);
    m_timer.Stop();
    IReplaceHook* hook;
    int32_t result;
    {
        z48PMutexLock lock(m_lock);
        hook = m_replaceHook;
        result = m_result;
    }
    // Whatever happens on the way, the owner hears of the end.
    if (result == httpSuccess && !z48PTryStep([&] { result = PutInPlace(hook); })) result = httpOutOfMemory;
    {
        z48PMutexLock lock(m_lock);
        m_percent = 0;
        m_state = EState::Idle;
    }
    owner->NotifyComplete(result, nullptr);
}

int32_t z48PHttpDownload::PutInPlace(IReplaceHook* hook) {
    z48PWString partPath;
    z48PWString finalPath;
    bool keepsReaders;
    {
        z48PMutexLock lock(m_lock);
        partPath = m_path;
        finalPath = GetFinalPath();
        keepsReaders = m_request.keepsReaders;
    }
    const uint32_t refusals = z48PRetry::CountRefusals();
    if (hook && !hook->Accepts(partPath)) {
        if (z48PRetry::CountRefusals() != refusals) return httpFileError;  // it may be good all the same
        z48PFileUtils::DeleteFile(partPath);
        z48PMutexLock lock(m_lock);
        m_path.Clear();
        return httpRefused;
    }
    if (z48PFileUtils::GetFileSize(finalPath) >= 0) {
        if (hook) hook->OnReplace(finalPath);
        if (!keepsReaders) z48Platform::CloseActiveFile(finalPath);
    }
    if (!z48PFileUtils::MoveFile(partPath, finalPath, true)) return httpBusy;
    z48PMutexLock lock(m_lock);
    m_path = std::move(finalPath);
    return httpSuccess;
}
