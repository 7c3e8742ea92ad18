// What an item is and answers. ContentStoreItemFiles.cpp has what it does with its file.
#include "Engine/Extras/Items/ContentStoreItem.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Extras/AffectedMaps.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/Items/ItemDownload.h"
#include "Engine/Extras/Items/ItemMove.h"
#include "Engine/Extras/Items/StoreRecord.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Icon/Icon_Impl.h"
#include "Platform/IO/FileUtils.h"
#include "Sound/SoundItems.h"

using namespace z48Api;

CContentStoreItem::CContentStoreItem(IContentOwner* owner, int32_t storeId) : m_owner(owner), m_storeId(storeId) {}

// Defined here, where CItemDownload and CItemMove are complete types, which the unique_ptr members
// need to delete them.
CContentStoreItem::~CContentStoreItem() = default;

void CContentStoreItem::Release() {
    // An item with an owner is left to that owner; one without is gone after this call.
    if (!m_owner) delete this;
}

// --- What the store tells

void CContentStoreItem::ReadRecord(TStoreRecord&& record, const CPreviewFiles& previews) {
    m_isFromRecord = true;
    m_storeId = record.id;
    m_zoneId = record.zoneId;
    // What is installed is listed by the type that its own file tells, whatever a server says.
    if (!HasContent()) {
        m_isCatalog = record.isCatalog;
        m_typeCode = record.typeCode;
    }
    m_name.Text() = std::move(record.name);
    m_info.Text() = std::move(record.info);
    for (const auto& [name, value] : record.params) m_params.SetText(name, value);
    // A folder has none of what follows. The record is asked, since m_isCatalog keeps its old
    // value while content is installed.
    if (record.isCatalog) return;

    m_coverage.Text() = std::move(record.coverage);
    m_countryCode.Text() = std::move(record.countryCode);
    m_isRecommended = record.isRecommended;
    m_serverMapZoneId = record.serverMapZoneId;
    m_language.SetParts(record.language);
    m_language.SetName(record.languageName);
    // What the record leaves out keeps its earlier value.
    m_compatibleSize = record.compatibleSize.value_or(m_compatibleSize);
    m_size = record.size.value_or(m_size);
    m_bundleId = record.bundleId.value_or(m_bundleId);
    if (record.fileName) m_storeFileName = std::move(*record.fileName);
    m_storeVersion = record.version;
    m_forceMinor = record.forceMinor;
    m_url = std::move(record.url);
    // The cast needs a value of EPreview: 7 from the server becomes 2, Audio, and -1 becomes 0,
    // None.
    m_previewType = static_cast<EPreview>(std::clamp(record.previewType, 0, 2));
    m_previewUrl = std::move(record.previewUrl);
    // Comes last, as a preview file on the device overrides the type that the record has set.
    ScanPreview(previews);
}

bool CContentStoreItem::ItemLess(const CContentStoreItem* a, const CContentStoreItem* b) {
    const auto rank = [](const CContentStoreItem& item) {
        // Folders come first, because false sorts before true, and their bundle counts as 0 so
        // that only the name decides among them. Content "B" of bundle 1 comes before "A" of
        // bundle 2.
        return std::tuple(!item.m_isCatalog, item.m_isCatalog ? 0 : item.m_bundleId, item.m_name.Text().View());
    };
    return rank(*a) < rank(*b);
}

bool CContentStoreItem::IsService() const {
    const EExtrasType type = GetType();
    return type == EWeather || type == ESatelliteImagery;
}

// A download of the minor version that is on the device already is the compatible one.
int64_t CContentStoreItem::GetTotalSize() const {
    // With minor version 5 asked for and on the device, a compatible size of 20 and a full size of
    // 80, the total is 20. A 0 in m_forceMinor or m_compatibleSize gives 80.
    const bool isCompatible = m_forceMinor != 0 && m_forceMinor == m_clientVersion.minor && m_compatibleSize != 0;
    return isCompatible ? m_compatibleSize : m_size;
}

IExtrasList* CContentStoreItem::GetAffectedMaps() {
    return m_owner && m_serverMapZoneId > 0 ? CAffectedMaps::Find(*m_owner, m_serverMapZoneId) : nullptr;
}

// --- Previews

void CContentStoreItem::ScanPreview(const CPreviewFiles& previews) {
    m_previewPath = previews.Find(m_storeId);
    // Without a file the type from the record stays, so HasPreview can be true while there is
    // nothing to show yet.
    if (m_previewPath.IsEmpty()) return;
    z48PWString extension(m_previewPath);
    z48PFileUtils::GetFileExt(extension);
    m_previewType = extension == u"mp3" || extension == u"ogg" ? EPreview::Audio : EPreview::Image;
}

void CContentStoreItem::ScanPreview() {
    // Lists the folder anew, to find a preview that has arrived since the last list. Needs an
    // owner.
    ScanPreview(CPreviewFiles(m_owner->GetEngine().GetSavePolicy()));
}

bool CContentStoreItem::HasPreviewFile(EPreview type) const {
    // The file may have gone since the scan, so the disk is asked each time.
    return m_previewType == type && !m_previewPath.IsEmpty() && z48PFileUtils::GetFileSize(m_previewPath) >= 0;
}

EApiResult CContentStoreItem::GetAudioPreview(ISound*& sound) {
    sound = nullptr;
    if (m_previewType != EPreview::Audio || m_previewPath.IsEmpty()) return KNotFound;
    z48PWString extension(m_previewPath);
    z48PFileUtils::GetFileExt(extension);
    using EKind = ISoundSource::EKind;
    // Whatever is neither mp3 nor tts is taken for Ogg.
    const EKind kind = extension.CompareNoCase(u"mp3") == 0   ? EKind::Mp3
                       : extension.CompareNoCase(u"tts") == 0 ? EKind::Tts
                                                              : EKind::Ogg;
    return z48ApiImpl::Make<CNamedItem>(sound, kind, m_previewPath);
}

EApiResult CContentStoreItem::GetImagePreview(IIcon*& image) {
    image = nullptr;
    // CheckFile loads the picture and may delete a damaged one. HasPreviewFile is false from then
    // on, though m_previewPath stays.
    if (!HasPreviewFile(EPreview::Image) || !CPreviewFiles::CheckFile(m_previewPath)) return KNotFound;
    const IconFileImpl icon(m_previewPath);
    if (icon.GetId() == IIcon::kNoId) return KNotFound;
    return z48ApiImpl::Make<CIconContainer>(image, icon);
}

// --- Downloads

bool CContentStoreItem::PrepareDownload() {
    if (!m_owner) return false;
    // Made at the first need and kept from then on. The methods that only ask, pause or stop don't
    // make one, and so have to check for null.
    if (!m_download) m_download.reset(new CItemDownload(*this));
    return true;
}

EApiResult CContentStoreItem::Download(IProgressListener* listener) {
    return Download(listener, EVersion::EAutomatically, TDataSavePolicy::AsConfigured);
}

EApiResult CContentStoreItem::Download(IProgressListener* listener, EVersion version, TDataSavePolicy policy) {
    return PrepareDownload() ? m_download->Start(listener, version, policy) : KNotAllowed;
}

EApiResult CContentStoreItem::DownloadPreview(IProgressListener* listener) {
    return PrepareDownload() ? m_download->StartPreview(listener) : KNotAllowed;
}

EApiResult CContentStoreItem::Pause(IProgressListener* listener) {
    return m_download ? m_download->Pause(listener) : KBadArgument;
}

EApiResult CContentStoreItem::Stop() {
    return m_download ? m_download->Stop() : KBadArgument;
}

bool CContentStoreItem::IsBusy() const {
    // Wider than IsDownloading: a change of the files or a move counts too, as does a download
    // that runs no more but whose listener has not been told.
    return m_isChanging || (m_download && m_download->IsBusy()) || (m_move && m_move->IsRunning());
}

bool CContentStoreItem::IsDownloadingFor(const IProgressListener* listener) const {
    return m_download && m_download->IsBusy() && (!listener || m_download->GetListener() == listener);
}

bool CContentStoreItem::IsDownloading() const {
    return m_download && m_download->IsRunning();
}

int32_t CContentStoreItem::GetDownloadProgress() const {
    return m_download ? m_download->GetProgress() : 0;
}

EApiResult CContentStoreItem::GetDownloadInfo(IString& url, IString& fileName, EVersion version) {
    return z48ApiImpl::CatchOutOfMemory([&] {
        // May make the download object just for the address; Start is not called.
        if (!PrepareDownload()) return KNotAllowed;
        const z48PWString address(z48PATextRef(m_download->MakeInfoUrl(version)));
        z48PWString name(m_storeFileName);
        // Only the copy changes: "New York.bin" is told as "New-York.bin".
        name.ReplaceChars(u" ", u'-');
        const EApiResult code = url.Assign(address.c_str(), address.GetLength());
        // The file name is left alone when the address could not be assigned.
        return code ? code : fileName.Assign(name.c_str(), name.GetLength());
    });
}
