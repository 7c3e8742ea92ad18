// Keeps the engine's resource files and language packs up to date: tells the update service which of them are here, and
// fetches those that it names in its answer. It needs the platform, but no engine. Engine thread only.
#pragma once

#include "Engine/Api/Downloads.h"
#include "Engine/DynamicMapContent/ResourceDownloadQueue.h"
#include "Platform/Core/Thread.h"
#include "Platform/Internet/WebRequest.h"

// The files and their digests, as the update service wants them told: "0x..;0x..". Whole files are read, so it is done
// in the background.
class CResourceInventory final : public z48PThread {
public:
    ~CResourceInventory() override { Join(); }

    // Either folder may be empty; what is in the first counts. False while one is under way.
    bool Begin(z48PWTextRef primary, z48PWTextRef secondary);
    // Once the thread has ended.
    const z48PAString& GetText() const { return m_text; }

private:
    void Run() override;
    void AddFile(z48PWTextRef name);
    void AddLanguagePacks(z48PWTextRef folder);
    bool AddEntry(z48PWTextRef name, const z48PWString& path);

    z48PWString m_folders[2];
    z48PAString m_text;
};

class CResourceDownloader : public z48PHeapObject,
                            public z48Api::IResourceDownloader,
                            private z48PTimerObserver,
                            private IWebRequestOwner,
                            private IReplaceHook {
    using IString = z48Api::IString;

public:
    // Of the update service.
    explicit CResourceDownloader(z48PATextRef url) : m_url(url) { m_timer.AddObserver(this); }

    // False without a folder, and while an update is under way. A service that can't be reached is told like any other
    // failure.
    bool StartUpdate(const IString* primaryFolder, const IString* secondaryFolder, bool useSecondary,
                     const IString& deviceModel, const IString& applicationName,
                     z48Api::IProgressListener* listener) override;

private:
    void TimerEvent() override;
    int32_t OnReply(int32_t code, IWebReply* reply) override;
    bool Accepts(const z48PWString& finished) override;
    void OnReplace(const z48PWString&) override {}
    bool IsRunning() { return m_timer.IsRunning() || m_request.IsRunning() || m_queue.IsRunning(); }
    z48Api::EApiResult AddFiles(const z48PAString& reply);
    void AddFile(std::string_view line);

    const z48PAString m_url;
    z48PAString m_form;
    z48PWString m_targetFolder;
    z48Api::IProgressListener* m_listener = nullptr;

    CResourceInventory m_inventory;
    z48PTimer m_timer;  // while the inventory is made
    CResourceDownloadQueue m_queue{*this};
    z48PWebRequest m_request{*this, 200};
};

// Whether an update may replace a file of that name: only the engine's resources and language packs.
bool IsUpdatableFile(z48PWTextRef name);
