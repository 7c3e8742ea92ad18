// Fetches the content of an item, or its preview, one of them at a time.
//
// What arrives is written beside the content that is in use, which stays until the new file is complete and has been
// looked at. A download that was paused, or cut, goes on from the part that is there.
#pragma once

#include "Engine/Api/ContentStore.h"
#include "Platform/Internet/HttpDownload.h"

class CContentStoreItem;

class CItemDownload final : public z48PHeapObject, private z48Api::IProgressListener, private IReplaceHook {
    using EApiResult = z48Api::EApiResult;
    using IProgressListener = z48Api::IProgressListener;
    using EVersion = z48Api::IContentStoreItem::EVersion;

public:
    explicit CItemDownload(CContentStoreItem& item);

    EApiResult Start(IProgressListener* listener, EVersion version, z48Api::TDataSavePolicy policy);
    EApiResult StartPreview(IProgressListener* listener);
    // Both answer KBadArgument when nothing runs.
    EApiResult Pause(IProgressListener* listener);
    EApiResult Stop();

    // Until the listener is told the end.
    bool IsBusy() const { return m_state != EState::Idle; }
    const IProgressListener* GetListener() const { return m_listener; }
    bool IsRunning() { return m_job.IsRunning(); }
    int32_t GetProgress() { return m_job.GetProgress(); }

    // For a host that fetches the content by itself.
    z48PAString MakeInfoUrl(EVersion version);

private:
    enum class EState { Idle, Running, Stopping, Pausing };

    // What is asked for.
    struct TPlan {
        z48PAString url;
        int64_t offset = 0;  // of a part that is there
        int64_t size = 0;
    };
    TPlan MakePlan(EVersion version) const;
    EApiResult RequestContent(IProgressListener* listener);
    bool BeginAgain(int32_t code);
    EApiResult Run(IProgressListener* listener, const z48PHttpDownload::TRequest& request);
    bool HasOwnName() const;
    // Answers the code for the listener.
    int32_t TakeEnd(int32_t code);
    int32_t TakeContent(int32_t code);

    void NotifyStart(bool determinate) override { m_listener->NotifyStart(determinate); }
    void NotifyProgress(int32_t percent) override { m_listener->NotifyProgress(percent); }
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    bool Accepts(const z48PWString& finished) override;
    void OnReplace(const z48PWString& path) override;

    CContentStoreItem& m_item;
    EState m_state = EState::Idle;
    IProgressListener* m_listener = nullptr;
    bool m_isPreview = false;
    bool m_goesOn = false;  // from the end of a part
    EVersion m_version = EVersion::EAutomatically;
    z48Api::TDataSavePolicy m_policy = z48Api::TDataSavePolicy::Primary;
    z48PHttpDownload m_job;
};
