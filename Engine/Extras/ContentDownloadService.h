// Brings safety cameras up to date, one file after the other. For each it opens the store if need be, asks for what the
// store has now, and downloads it.
//
// Engine thread only.
#pragma once

#include "Engine/Api/ContentStore.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Extras/OnlineService.h"
#include "Platform/Api/ProgressListener.h"

class IOnlineEngine;

class CContentDownloadService final : public COnlineService<z48Api::IContentDownloadService> {
    using EApiResult = z48Api::EApiResult;
    using IProgressListener = z48Api::IProgressListener;

public:
    CContentDownloadService(IOnlineEngine& engine, z48Api::IContentStore& store);

    EApiResult DownloadAll(IProgressListener* listener) override;
    EApiResult DownloadAtPosition(const z48Api::ICoordinates& position, IProgressListener* listener) override;
    z48Api::IExtrasItem* FindItemAtPosition(const z48Api::ICoordinates& position) override;
    EApiResult Cancel() override;

private:
    // Hears one kind of request for the service. One of them runs at a time.
    class CStep final : public IProgressListener {
    public:
        CStep(CContentDownloadService& service, void (CContentDownloadService::*end)(int32_t), bool tellsProgress)
            : m_service(service), m_end(end), m_tellsProgress(tellsProgress) {}

        void NotifyStart(bool determinate) override;
        void NotifyProgress(int32_t percent) override;
        void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    private:
        CContentDownloadService& m_service;
        void (CContentDownloadService::*const m_end)(int32_t);
        const bool m_tellsProgress;
    };

    EApiResult CheckListener(IProgressListener* listener) const;
    EApiResult Begin(z48std::deque<int64_t> queue, IProgressListener* listener);
    void ProcessNext();
    EApiResult StartNext();
    void End(int32_t code);

    void OnStoreOpened(int32_t code);
    void OnDetails(int32_t code);
    void OnDownloaded(int32_t code);

    IOnlineEngine& m_engine;
    z48Api::IContentStore& m_store;

    IProgressListener* m_listener = nullptr;  // of the job that runs
    z48std::deque<int64_t> m_queue;           // the items still to come
    z48Api::IContentStoreItem* m_item = nullptr;
    int32_t m_result = 0;
    bool m_isStartTold = false;
    bool m_isWaiting = false;  // for a step to end, also when nobody is interested any more
    bool m_isOpening = false;  // the store, in that step

    CStep m_opening{*this, &CContentDownloadService::OnStoreOpened, false};
    CStep m_details{*this, &CContentDownloadService::OnDetails, false};
    CStep m_download{*this, &CContentDownloadService::OnDownloaded, true};
};
