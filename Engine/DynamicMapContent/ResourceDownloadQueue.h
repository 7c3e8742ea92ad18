// Fetches files one after the other and tells of them as of one download. Engine thread only.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Internet/HttpDownload.h"

class CResourceDownloadQueue : public z48PHeapObject, private z48Api::IProgressListener {
public:
    using TRequest = z48PHttpDownload::TRequest;

    explicit CResourceDownloadQueue(IReplaceHook& hook) { m_job.SetReplaceHook(&hook); }
    ~CResourceDownloadQueue() override { Clear(); }

    void AddItem(TRequest request);
    // The last one that was added comes first. A file that fails does not keep the others back; the listener, which may
    // be null, is told the first failure at the end. Without files, or after a failure before that, it is told the end
    // at once.
    void Start(z48Api::IProgressListener* listener, int32_t code);
    void Clear();
    bool IsRunning() { return m_job.IsRunning(); }

private:
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override;
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    void StartNext();
    void TellProgress(int32_t percentOfFile);

    z48std::vector<TRequest> m_items;
    int32_t m_total = 0;
    int32_t m_done = 0;
    int32_t m_code = 0;
    z48Api::IProgressListener* m_listener = nullptr;
    z48PHttpDownload m_job;
};
