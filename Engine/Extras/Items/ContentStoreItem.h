// An entry of the content store: a folder of its catalogue, or something that can be installed. The same object stands
// for what is on the device already.
//
// What is known comes from two sides: a record of the store (ReadRecord) and the installed file (UpdateItemFromFile).
// While a newer version arrives beside a complete one, the item is the new one, and GetCompleteContent the one in use.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/ContentStore.h"
#include "Engine/ApiImpl/Values/ExtrasParamsImpl.h"
#include "Engine/ApiImpl/Values/LanguageImpl.h"
#include "Engine/Extras/Items/ContentTypes.h"
#include "Platform/Text/StringImpl.h"

class CContentStoreItem;
class CItemDownload;
class CItemMove;
class CPreviewFiles;
class IOnlineEngine;
struct TContentFile;
struct TStoreRecord;

// Whoever keeps the items.
class IContentOwner {
public:
    virtual IOnlineEngine& GetEngine() const = 0;
    // The installed maps, as the service for them lists them.
    virtual z48Api::IExtrasList* GetRoadMaps() = 0;
    // An item has content now, or another version of it; or it is about to lose what it has.
    virtual void OnItemAdded(CContentStoreItem& item) = 0;
    virtual void OnItemRemoved(CContentStoreItem& item) = 0;

protected:
    ~IContentOwner() = default;
};

class CContentStoreItem final : public z48Api::IContentStoreItem, public z48PHeapObject {
    using EApiResult = z48Api::EApiResult;
    using IProgressListener = z48Api::IProgressListener;
    using TVersion = z48Api::TVersion;
    using CStringImpl = z48ApiImpl::CStringImpl;

public:
    static constexpr std::u16string_view kPartSuffix = u"_part";

    // An item that the host has made belongs to nobody, and can't be downloaded.
    explicit CContentStoreItem(IContentOwner* owner = nullptr, int32_t storeId = 0);
    ~CContentStoreItem() override;

    // --- The store's side

    void ReadRecord(TStoreRecord&& record, const CPreviewFiles& previews);
    bool IsFromRecord() const { return m_isFromRecord; }
    // The store is closed: what is installed stays.
    void ForgetRecord() { m_isFromRecord = false; }
    int32_t GetStoreId() const { return m_storeId; }
    void AddCount(int32_t count, bool second = false) { (second ? m_secondCount : m_firstCount) += count; }
    void ClearCounts() { m_firstCount = m_secondCount = 0; }
    // Folders by name, then content by bundle and name.
    static bool ItemLess(const CContentStoreItem* a, const CContentStoreItem* b);

    // --- The file on the device

    bool HasContent() const { return m_availableSize != 0; }
    // Takes the file for the item's content. Of two complete ones the newer stays, and a partial one never replaces
    // what can be used. KNotFound or KFailed, and nothing has changed, when it is no content.
    EApiResult UpdateItemFromFile(z48PWTextRef path);
    // After its file has changed or gone: the content is what is left, at last the version that was to be replaced.
    void RestoreFile();
    // The same, and the owner hears when that is nothing. It may close the store then, which deletes the item.
    void TakeWhatIsLeft();
    // The texts in another language.
    void RefreshNames();
    // False when the file has gone. A version that was to be replaced is forgotten when it has.
    bool VerifyInstalledFile();
    void ForgetFile();
    // Also copies of the same version, but not the one at that path, which is to take its place.
    EApiResult DeleteContentBut(z48PWTextRef kept);
    // The engine begins to use a new file. False when it can't; what it has refused may be gone, and the item with it.
    bool InstallContent();

    // --- IExtrasItem

    int64_t GetId() const override { return MakeItemKey(GetType(), m_storeId, m_zoneId); }
    z48Api::EExtrasType GetType() const override { return StoreTypeToItemType(m_typeCode); }
    bool IsService() const override;
    const CStringImpl& GetName() const override { return m_name; }
    const CStringImpl& GetInfo() const override { return m_info; }
    const CStringImpl& GetCoverage() const override { return m_coverage; }
    const CStringImpl& GetCountryCode() const override { return m_countryCode; }
    const z48ApiImpl::CLanguageImpl& GetLanguage() const override { return m_language; }
    z48ApiImpl::CExtrasParamsImpl& GetParams() override { return m_params; }

    bool IsContentAvailable() const override { return m_isComplete; }
    int64_t GetAvailableSize() const override { return m_availableSize; }
    int64_t GetTotalSize() const override;
    TVersion GetClientVersion() const override { return m_clientVersion; }
    const CStringImpl& GetInstalledPath() const override { return m_path; }
    EStorage GetStorage() const override;
    const CContentStoreItem* GetCompleteContent() const override { return m_completeContent.get(); }

    bool CanDownload() const override { return !m_isComplete && !m_url.IsEmpty(); }
    EApiResult Download(IProgressListener* listener) override;
    EApiResult DeleteContent() override { return DeleteContentBut({}); }
    EApiResult MoveContent(EStorage storage, IProgressListener* listener) override;
    EApiResult CancelMove(IProgressListener* listener) override;

    bool IsAudioPreviewAvailable() const override { return HasPreviewFile(EPreview::Audio); }
    bool IsImagePreviewAvailable() const override { return HasPreviewFile(EPreview::Image); }
    EApiResult GetAudioPreview(z48Api::ISound*& sound) override;
    EApiResult GetImagePreview(z48Api::IIcon*& image) override;

    // --- IContentStoreItem

    bool IsCatalog() const override { return m_isCatalog; }
    bool IsRecommended() const override { return m_isRecommended; }
    int32_t GetBundleId() const override { return m_bundleId; }
    TVersion GetStoreVersion() const override { return m_storeVersion; }
    int32_t GetFirstCount() const override { return m_firstCount; }
    int32_t GetSecondCount() const override { return m_secondCount; }
    z48Api::IExtrasList* GetAffectedMaps() override;

    EApiResult Download(IProgressListener* listener, EVersion version, z48Api::TDataSavePolicy policy) override;
    EApiResult Pause(IProgressListener* listener) override;
    EApiResult Stop() override;
    // Until the listener has been told the end, or is being told. The item stays, and so does its file.
    bool IsBusy() const;
    // Null stands for anybody.
    bool IsDownloadingFor(const IProgressListener* listener) const;
    bool IsDownloading() const override;
    int32_t GetDownloadProgress() const override;
    EApiResult GetDownloadInfo(z48Api::IString& url, z48Api::IString& fileName, EVersion version) override;

    bool HasPreview() const override { return m_previewType != EPreview::None; }
    EApiResult DownloadPreview(IProgressListener* listener) override;

    // Only an item without an owner goes.
    void Release() override;

private:
    friend CItemDownload;
    friend CItemMove;

    enum class EPreview : int32_t { None = 0, Image = 1, Audio = 2 };

    bool HasPreviewFile(EPreview type) const;
    void ScanPreview(const CPreviewFiles& previews);
    void ScanPreview();

    // ContentStoreItemFiles.cpp
    bool IsPartial() const { return m_path.Text().View().ends_with(kPartSuffix); }
    CContentStoreItem& MakeCompanion();
    void TakeFile(z48PWTextRef path, const TContentFile& file);
    void TakeTexts(const TContentFile& file);
    bool RemoveContent();
    void RemoveSameOnOtherStorage(z48PWTextRef kept);
    bool PrepareDownload();

    IContentOwner* const m_owner;

    int32_t m_storeId;
    int32_t m_zoneId = 0;  // for maps the type code of their region
    int32_t m_typeCode = 0;
    CStringImpl m_name;
    CStringImpl m_info;
    CStringImpl m_coverage;
    CStringImpl m_countryCode;
    z48ApiImpl::CLanguageImpl m_language;
    z48ApiImpl::CExtrasParamsImpl m_params;
    int64_t m_size = 0;
    int64_t m_compatibleSize = 0;

    // Of the store
    bool m_isFromRecord = false;
    bool m_isCatalog = true;
    bool m_isRecommended = true;
    int32_t m_bundleId = -1;
    int32_t m_serverMapZoneId = 0;
    TVersion m_storeVersion;
    int32_t m_forceMinor = 0;  // that the server asks to fetch
    int32_t m_firstCount = 0;
    int32_t m_secondCount = 0;
    z48PAString m_url;
    z48PWString m_storeFileName;
    EPreview m_previewType = EPreview::None;
    z48PAString m_previewUrl;
    z48PWString m_previewPath;

    // On the device
    CStringImpl m_path;
    z48PWString m_fileName;  // without the suffix of a part
    int64_t m_availableSize = 0;
    TVersion m_clientVersion;
    bool m_isComplete = false;
    bool m_isResumable = false;  // a part to go on with
    bool m_hasArrived = false;   // a part that has all its bytes, and could not be put in place yet
    bool m_isChanging = false;   // the engine looks at the files of all items meanwhile

    std::unique_ptr<CContentStoreItem> m_completeContent;
    std::unique_ptr<CItemDownload> m_download;  // once there was one
    std::unique_ptr<CItemMove> m_move;
};
