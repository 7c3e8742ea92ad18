// A content store that has what a test puts into it, and tells its listeners at the next Tick. Each request leaves a
// word in the log.
#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <string>
#include <vector>

#include "Engine/Api/ContentStore.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Api/RenderContext.h"
#include "Platform/Api/ProgressListener.h"
#include "native/Jni/TString.h"

// Code under test gets it as the services manager and reaches the store and its catalogue through
// GetStoreSessionInterface and GetCatalog, which both return this same object. Requests wait in
// m_end or m_opening until Tick, while a download runs until the test calls EndDownload.
class FakeStore final : public z48Api::IOnlineServicesManager,
                        private z48Api::IContentStore,
                        private z48Api::IContentStoreCatalog {
    using EApiResult = z48Api::EApiResult;
    using EExtrasType = z48Api::EExtrasType;
    using IProgressListener = z48Api::IProgressListener;
    using IString = z48Api::IString;
    using TString = z48Api::TString;

public:
    // Fills all that it is given.
    class Picture final : public z48Api::IIcon {
    public:
        // Takes any size as it is, even a negative or a huge one, so that a test can offer
        // pictures that no one should draw.
        explicit Picture(z48Api::TScreenSize size) : m_size(size) {}

    private:
        uint32_t GetImplementationTag() const override { return 0; }
        int32_t GetId() const override { return 1; }
        void Assign(const IIcon&) override {}
        z48Api::TScreenSize GetSize() const override { return m_size; }
        EApiResult Draw(z48Api::IBitmap& image, bool) const override {
            const z48Api::TScreenSize size = image.Size();
            // Two bytes for each pixel: 20 by 10 makes 400.
            std::fill_n(image.Begin(), size.width * size.height * 2, uint8_t{255});
            return z48Api::KNoError;
        }
        EApiResult DrawWithMask(z48Api::IBitmap&, z48Api::IBitmap&, uint8_t) const override {
            return z48Api::KNotSupported;
        }
        IIcon* Clone() const override { return nullptr; }
        // The picture must come from new, as in GetImagePreview, and be released once.
        void Release() override { delete this; }

        const z48Api::TScreenSize m_size;
    };

    // Belongs to the store, either as its root or in m_items. Folders and callers hold plain
    // pointers to it.
    class Item final : public z48Api::IContentStoreItem {
    public:
        Item(FakeStore& store, int64_t id, const char* name) : m_store(store), m_id(id), m_name(name) {}

        // The same item may lie in several folders, or in one beneath itself, as nothing here is
        // owned.
        std::vector<Item*> content;  // of a folder
        // Set by Add for the folder that is added to. A test sets it by hand for a folder that is
        // to stay empty.
        bool isFolder = false;
        z48Api::TScreenSize picture;
        // Not null while a download runs. It is the listener that EndDownload will tell.
        IProgressListener* downloader = nullptr;

        int64_t GetId() const override { return m_id; }
        const IString& GetName() const override { return m_name; }
        bool IsCatalog() const override { return isFolder; }
        bool IsDownloading() const override { return downloader; }
        // Starts at once, without a Tick, and whether or not the store is open. A second call puts
        // its listener in place of the first.
        EApiResult Download(IProgressListener* listener, EVersion, z48Api::TDataSavePolicy) override {
            m_store.log += "download ";
            downloader = listener;
            return z48Api::KNoError;
        }
        // Pause and Stop leave their word and no more. The test has to end the download itself,
        // with KPaused or KCancelled, or with another result if the command is to come too late.
        EApiResult Pause(IProgressListener*) override { return m_store.Log("pause "); }
        EApiResult Stop() override { return m_store.Log("stop "); }

    private:
        EExtrasType GetType() const override { return z48Api::ERoadMap; }
        bool IsService() const override { return false; }
        const IString& GetInfo() const override { return m_empty; }
        const IString& GetCoverage() const override { return m_empty; }
        const IString& GetCountryCode() const override { return m_empty; }
        // There is no object to refer to, so a test that gets here ends on the spot.
        const z48Api::ILanguage& GetLanguage() const override { std::abort(); }
        z48Api::IExtrasParams& GetParams() override { std::abort(); }
        bool IsContentAvailable() const override { return false; }
        int64_t GetAvailableSize() const override { return 0; }
        // 3 GiB, or 3221225472, is more than 32 bits with a sign can hold. The low half read as
        // such a number is -1073741824.
        int64_t GetTotalSize() const override { return int64_t{3} << 30; }
        z48Api::TVersion GetClientVersion() const override { return {}; }
        const IString& GetInstalledPath() const override { return m_empty; }
        EStorage GetStorage() const override { return EStorage::Only; }
        const IExtrasItem* GetCompleteContent() const override { return nullptr; }
        bool CanDownload() const override { return true; }
        EApiResult Download(IProgressListener*) override { return z48Api::KNotSupported; }
        EApiResult DeleteContent() override { return z48Api::KNotSupported; }
        EApiResult MoveContent(EStorage, IProgressListener*) override { return z48Api::KNotSupported; }
        EApiResult CancelMove(IProgressListener*) override { return z48Api::KNotSupported; }
        bool IsAudioPreviewAvailable() const override { return false; }
        bool IsImagePreviewAvailable() const override { return true; }
        EApiResult GetAudioPreview(z48Api::ISound*&) override { return z48Api::KNotFound; }
        // Each call makes a new picture, which the caller has to release.
        EApiResult GetImagePreview(z48Api::IIcon*& icon) override {
            icon = new Picture(picture);
            return z48Api::KNoError;
        }
        bool IsRecommended() const override { return false; }
        int32_t GetBundleId() const override { return 0; }
        z48Api::TVersion GetStoreVersion() const override { return {}; }
        int32_t GetFirstCount() const override { return 0; }
        int32_t GetSecondCount() const override { return 0; }
        z48Api::IExtrasList* GetAffectedMaps() override { return nullptr; }
        int32_t GetDownloadProgress() const override { return 0; }
        EApiResult GetDownloadInfo(IString&, IString&, EVersion) override { return z48Api::KNotSupported; }
        bool HasPreview() const override { return false; }
        EApiResult DownloadPreview(IProgressListener*) override { return z48Api::KNotSupported; }
        // Does nothing, since the store owns its items and hands out the same one again.
        void Release() override {}

        FakeStore& m_store;
        const int64_t m_id;
        const TString m_name;
        const TString m_empty;
    };

    // Holds the words of the requests that were accepted, each with a blank behind it. Refused
    // ones leave none.
    std::string log;
    // Looked at when Tick ends the opening, not when it is asked for, so a test can still change
    // it in between.
    EApiResult openResult = z48Api::KNoError;
    bool isOpen = true;
    bool isBusy = false;  // with a request of someone else's, until it is closed
    // Stands outside m_items, so no search by id finds it.
    Item root{*this, 0, ""};

    // The reference stays valid as long as the store, however many items follow.
    Item& Add(Item& folder, int64_t id, const char* name) {
        folder.isFolder = true;
        folder.content.push_back(&m_items.emplace_back(*this, id, name));
        return m_items.back();
    }
    std::string TakeLog() { return std::exchange(log, {}); }

    // Both are taken out before either runs. A listener can thus send its next request from within
    // the call, and that one waits for the next Tick. The request ends before the opening does, so
    // it still finds the store closed if a new session was asked for meanwhile.
    void Tick() {
        const auto end = std::exchange(m_end, {}), opened = std::exchange(m_opening, {});
        if (end) end();
        if (opened) opened();
    }
    // Of the download that runs
    void EndDownload(Item& item, EApiResult result) {
        // The listener is cleared first, so that it may start the same download again while it
        // hears of the end. A download must be running, or there is no one to tell.
        std::exchange(item.downloader, nullptr)->NotifyComplete(result, nullptr);
    }

private:
    EApiResult Log(const char* word) {
        log += word;
        return z48Api::KNoError;
    }
    // The way of all requests for an item or a level. A closed store refuses before a busy one
    // does, and one request at a time can wait. The work itself is done at the Tick.
    EApiResult Send(const char* word, IProgressListener* listener, std::function<EApiResult()> work) {
        if (!isOpen) return z48Api::KSessionClosed;
        if (isBusy || m_end) return z48Api::KInUse;
        // Whether the store is open is asked again at the Tick: a request that was sent before the
        // store was closed ends with KCancelled and without its work.
        m_end = [=, this] { listener->NotifyComplete(isOpen ? work() : z48Api::KCancelled, nullptr); };
        return Log(word);
    }
    // The path changes at the Tick. Until then GetCount and GetItem still answer for the level
    // that was open before.
    EApiResult Open(std::vector<Item*> path, IProgressListener* listener) {
        return Send("level ", listener, [this, path] {
            m_path = path;
            return z48Api::KNoError;
        });
    }

    // IOnlineServicesManager
    IContentStore& GetStoreSessionInterface() override { return *this; }
    z48Api::IContentDownloadService* GetContentDownloadService() override { return nullptr; }
    z48Api::ITravelGuideService* GetTravelGuideService() override { return nullptr; }
    z48Api::ITraffic* GetTrafficService() override { return nullptr; }
    z48Api::IWeatherService* GetWeatherService() override { return nullptr; }
    z48Api::IExtrasList* GetService(EExtrasType, bool) override { return nullptr; }
    z48Api::IExtrasItem* GetInstalledItem(int64_t) override { return nullptr; }
    EApiResult AddInstalledItemFromFile(const IString&) override { return z48Api::KNotSupported; }

    // IContentStore
    EApiResult AsyncOpenContentStore(IProgressListener* listener) override {
        // An opening has its own place beside m_end, so it can be asked for while a request waits,
        // but not twice.
        if (m_opening) return z48Api::KInUse;
        // The old session is over from here on, not from the Tick on.
        isOpen = false;
        m_opening = [=, this] {
            isOpen = openResult == z48Api::KNoError;
            listener->NotifyComplete(openResult, nullptr);
        };
        return Log("open ");
    }
    EApiResult CancelOpenContentStore(IProgressListener*) override { return z48Api::KBadArgument; }
    // Frees the store of the foreign request too. A waiting opening is dropped and its listener
    // hears nothing, whereas a waiting request hears KCancelled at the next Tick. Running
    // downloads are left to the test.
    EApiResult CloseContentStore() override {
        isOpen = isBusy = false;
        m_opening = {};
        return Log("close ");
    }
    bool IsOpen() const override { return isOpen; }
    IContentStoreCatalog& GetCatalog() override { return *this; }
    // The item is written through the reference at the Tick, so the caller's pointer must live
    // until then. An unknown id ends with KNoError and a null item, which the listener has to
    // check for.
    EApiResult AsyncGetContentStoreItem(z48Api::IContentStoreItem*& item, int64_t id,
                                        IProgressListener* listener) override {
        return Send("item ", listener, [this, &item, id] {
            item = GetDetailedItem(id);
            return z48Api::KNoError;
        });
    }
    EApiResult CancelGetContentStoreItem(IProgressListener*) override { return z48Api::KNotFound; }
    // Looks through all items and not just the open folder, but finds nothing while the store is
    // closed.
    z48Api::IContentStoreItem* GetDetailedItem(int64_t id) override {
        for (Item& item : m_items) {
            if (isOpen && item.GetId() == id) return &item;
        }
        return nullptr;
    }
    EApiResult AsyncCheckUpdates(IProgressListener*) override { return z48Api::KNotSupported; }
    EApiResult CancelCheckUpdates(IProgressListener*) override { return z48Api::KNotSupported; }
    EApiResult SetCustom(int32_t) override { return z48Api::KNotSupported; }

    // IContentStoreCatalog
    EApiResult AsyncOpenCatalogType(EExtrasType, IProgressListener* listener, const z48Api::IList<IString>*) override {
        // Whatever type is asked for, the same root opens.
        return Open({&root}, listener);
    }
    EApiResult AsyncOpenTravelGuideCatalog(const z48Api::IList<IString>&, IProgressListener*) override {
        return z48Api::KNotSupported;
    }
    EApiResult AsyncOpenTrafficCatalog(const z48Api::IList<IString>&, IProgressListener*) override {
        return z48Api::KNotSupported;
    }
    EApiResult AsyncOpenCatalog(int32_t index, IProgressListener* listener) override {
        std::vector<Item*> path = m_path;
        // The index counts within the level that is open, so there must be one. One that is out of
        // range throws.
        path.push_back(m_path.back()->content.at(static_cast<size_t>(index)));
        return Open(path, listener);
    }
    // Goes back by cutting the last folder off the path. From the root level that leaves an empty
    // path, which counts as no open catalogue.
    EApiResult AsyncOpenParentCatalog(IProgressListener* listener) override {
        return Open({m_path.begin(), m_path.end() - 1}, listener);
    }
    // The words are not looked at. The result is the root level, as it is for related products.
    EApiResult AsyncSearchCatalog(EExtrasType, const IString&, const IString&, IProgressListener* listener) override {
        return Open({&root}, listener);
    }
    EApiResult AsyncSearchRelatedProducts(const z48Api::IContentStoreItem&, IProgressListener* listener) override {
        return Open({&root}, listener);
    }
    EApiResult CancelOpenCatalog(IProgressListener*) override { return z48Api::KNotFound; }
    bool IsCatalogOpen() const override { return !m_path.empty(); }
    bool IsRootCatalog() const override { return m_path.size() < 2; }
    int32_t GetCount() const override {
        return m_path.empty() ? 0 : static_cast<int32_t>(m_path.back()->content.size());
    }
    // An index from GetCount on gives null. It must not be negative.
    z48Api::IContentStoreItem* GetItem(int32_t index) const override {
        return index < GetCount() ? m_path.back()->content[static_cast<size_t>(index)] : nullptr;
    }

    // A list, because its elements keep their address when more are added, and folders, paths and
    // tests all point to them.
    std::list<Item> m_items;
    // From the root down to the open level, which is the last one.
    std::vector<Item*> m_path;
    std::function<void()> m_end, m_opening;  // of what is under way
};
