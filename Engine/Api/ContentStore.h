// The online store: a session, its catalogue and the items in it.
//
// Every request that takes a listener answers KNoError when it has been sent; the listener hears the end. One request
// runs at a time, another one gets KInUse.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"

namespace z48Api {

class IContentStoreItem : public IExtrasItem {
public:
    // The server keeps an older version that fits the maps on the device.
    enum class EVersion : int32_t { EAutomatically = 0, ECompatible = 1, ELatest = 2 };

    // A folder of the catalogue.
    virtual bool IsCatalog() const = 0;
    virtual bool IsRecommended() const = 0;
    // Items of a bundle are listed together.
    virtual int32_t GetBundleId() const = 0;
    virtual TVersion GetStoreVersion() const = 0;
    // Newer versions that the last check for updates found here and below.
    virtual int32_t GetFirstCount() const = 0;
    virtual int32_t GetSecondCount() const = 0;
    // The installed maps that go with this item; null for none. The caller releases the list.
    virtual IExtrasList* GetAffectedMaps() = 0;

    // Goes on where an earlier download has stopped. KUpToDate when there is nothing newer.
    using IExtrasItem::Download;
    virtual EApiResult Download(IProgressListener* listener, EVersion version, TDataSavePolicy policy) = 0;
    // Keeps what has arrived; the listener of the download is told KPaused.
    virtual EApiResult Pause(IProgressListener* listener) = 0;
    virtual EApiResult Stop() = 0;
    virtual bool IsDownloading() const = 0;
    virtual int32_t GetDownloadProgress() const = 0;  // percent
    virtual EApiResult GetDownloadInfo(IString& url, IString& fileName, EVersion version) = 0;

    virtual bool HasPreview() const = 0;
    virtual EApiResult DownloadPreview(IProgressListener* listener) = 0;

    // Of an item from AsyncGetContentStoreItem. The catalogue keeps those that it lists.
    virtual void Release() = 0;
};

// Walks through the store, one level at a time. The items belong to the catalogue.
class IContentStoreCatalog {
public:
    virtual ~IContentStoreCatalog() = default;

    // Zones of the maps for which items are wanted; null for all.
    virtual EApiResult AsyncOpenCatalogType(EExtrasType type, IProgressListener* listener,
                                            const IList<IString>* mapZones) = 0;
    virtual EApiResult AsyncOpenTravelGuideCatalog(const IList<IString>& mapZones, IProgressListener* listener) = 0;
    virtual EApiResult AsyncOpenTrafficCatalog(const IList<IString>& mapZones, IProgressListener* listener) = 0;
    // The folder at that place of the current level, and back.
    virtual EApiResult AsyncOpenCatalog(int32_t index, IProgressListener* listener) = 0;
    virtual EApiResult AsyncOpenParentCatalog(IProgressListener* listener) = 0;
    // What these find is the current level. Empty texts don't restrict the search.
    virtual EApiResult AsyncSearchCatalog(EExtrasType type, const IString& countryCode, const IString& word,
                                          IProgressListener* listener) = 0;
    virtual EApiResult AsyncSearchRelatedProducts(const IContentStoreItem& item, IProgressListener* listener) = 0;
    virtual EApiResult CancelOpenCatalog(IProgressListener* listener) = 0;

    virtual bool IsCatalogOpen() const = 0;
    virtual bool IsRootCatalog() const = 0;
    virtual int32_t GetCount() const = 0;
    virtual IContentStoreItem* GetItem(int32_t index) const = 0;
};

class IContentStore {
public:
    virtual ~IContentStore() = default;
    virtual EApiResult AsyncOpenContentStore(IProgressListener* listener) = 0;
    virtual EApiResult CancelOpenContentStore(IProgressListener* listener) = 0;
    virtual EApiResult CloseContentStore() = 0;
    virtual bool IsOpen() const = 0;

    virtual IContentStoreCatalog& GetCatalog() = 0;

    // The pointer must stay where it is until the listener has been told the end.
    virtual EApiResult AsyncGetContentStoreItem(IContentStoreItem*& item, int64_t id, IProgressListener* listener) = 0;
    virtual EApiResult CancelGetContentStoreItem(IProgressListener* listener) = 0;
    // Without a request; null when the server hasn't told about it yet.
    virtual IContentStoreItem* GetDetailedItem(int64_t id) = 0;

    // Counts newer versions at the items of the catalogue.
    virtual EApiResult AsyncCheckUpdates(IProgressListener* listener) = 0;
    virtual EApiResult CancelCheckUpdates(IProgressListener* listener) = 0;

    // A number of the host that goes with every request; 0 is not sent.
    virtual EApiResult SetCustom(int32_t value) = 0;
};

}  // namespace z48Api
