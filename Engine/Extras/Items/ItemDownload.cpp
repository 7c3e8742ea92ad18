#include "Engine/Extras/Items/ItemDownload.h"

#include <algorithm>

#include "Engine/Extras/Items/ContentFile.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/StoreParams.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/StrOps.h"

using namespace z48Api;

namespace {

constexpr char kForceMinor[] = "force_minor";

z48PWString PrintId(int32_t id) {
    z48PWString text;
    text.Format(u"%d", id);
    return text;
}

template <class T>
void AppendParam(z48PAString& url, const char* format, T value) {
    z48PAString param;
    param.Format(format, value);
    url.Append(param);
}

// The address comes from the store's server.
bool IsWebAddress(const z48PAString& url) {
    return z48strnicmp(url.c_str(), "https://", 8) == 0 || z48strnicmp(url.c_str(), "http://", 7) == 0;
}

// "png" of "https://host/preview/7.png?size=2". Empty for one that can't be a file's.
z48PWString GetUrlExtension(const z48PAString& url) {
    constexpr int32_t kLongest = 5;
    z48PAString path(url);
    path.CutAtCharSet("?#");
    z48PWString extension{z48PATextRef(path)};
    z48PFileUtils::GetFileExt(extension);
    const bool isPlain = std::all_of(extension.View().begin(), extension.View().end(), [](char16_t unit) {
        return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') || (unit >= u'0' && unit <= u'9');
    });
    return isPlain && extension.GetLength() <= kLongest ? extension : z48PWString();
}

}  // namespace

CItemDownload::CItemDownload(CContentStoreItem& item) : m_item(item) {
    m_job.SetReplaceHook(this);
}

// --- What is asked for

// The job puts the id into the names that it makes.
bool CItemDownload::HasOwnName() const {
    return m_item.m_fileName.Find(PrintId(m_item.m_storeId)) >= 0;
}

// A server keeps older minor versions of the newest major one, for maps that don't know the latest. Who goes on with a
// part goes on with its version.
CItemDownload::TPlan CItemDownload::MakePlan(EVersion version) const {
    const TVersion installed = m_item.m_clientVersion;
    TPlan plan{.url = m_item.m_url, .size = m_item.m_size};
    AppendCommonParams(m_item.m_owner->GetEngine(), plan.url);
    AppendMapVersions(m_item.m_owner->GetEngine(), plan.url);

    // A part of a version that is not kept can't become whole any more.
    const bool hasOlderVersions = m_item.m_serverMapZoneId > 0 && m_item.m_forceMinor > 0;
    const bool isKept =
        hasOlderVersions ? m_item.m_storeVersion.major == installed.major : m_item.m_storeVersion == installed;
    if (m_item.m_isResumable && isKept && HasOwnName()) plan.offset = m_item.m_availableSize;

    if (hasOlderVersions && plan.url.Find(kForceMinor) < 0) {
        int32_t minor = 0;
        if (version == EVersion::ECompatible) {
            minor = m_item.m_forceMinor;
            if (plan.offset != 0 && minor != installed.minor) {
                plan.offset = 0;
            } else {
                plan.size = m_item.m_compatibleSize;
            }
        } else if (version == EVersion::ELatest) {
            if (m_item.m_storeVersion.minor != installed.minor) plan.offset = 0;
        } else if (!m_item.m_isComplete) {
            minor = plan.offset == 0 ? m_item.m_forceMinor : installed.minor;
            if (plan.offset == 0) plan.size = m_item.m_compatibleSize;
        }
        if (minor != 0) AppendParam(plan.url, "&force_minor=%d", minor);
    }
    if (plan.offset != 0) {
        AppendParam(plan.url, "&offset=%lld", static_cast<long long>(plan.offset));
        const int32_t contentVersion = installed.major * 65536 + static_cast<int16_t>(installed.minor);
        if (installed != TVersion()) AppendParam(plan.url, "&content_ver=%u", static_cast<uint32_t>(contentVersion));
    }
    plan.url.ReplaceChars(" ", '&');
    return plan;
}

z48PAString CItemDownload::MakeInfoUrl(EVersion version) {
    z48PAString url = m_item.m_url;
    AppendCommonParams(m_item.m_owner->GetEngine(), url);
    const int32_t newest = m_item.m_storeVersion.minor;
    if (m_item.m_forceMinor == 0) m_item.m_forceMinor = newest;
    if (url.Find(kForceMinor) < 0) {
        const bool isInstalled = m_item.HasContent() && m_item.m_isComplete;
        const bool takesNewest = version == EVersion::ELatest || (version == EVersion::EAutomatically && isInstalled);
        AppendParam(url, "&force_minor=%d", takesNewest ? newest : m_item.m_forceMinor);
    }
    url.ReplaceChars(" ", '&');
    return url;
}

// --- Starting and ending

EApiResult CItemDownload::Start(IProgressListener* listener, EVersion version, TDataSavePolicy policy) {
    if (m_item.IsBusy()) return KInUse;
    if (!listener) return KBadArgument;
    // What the card has spoilt may be fetched again.
    const bool isUpToDate = m_item.m_isComplete && m_item.m_storeVersion <= m_item.m_clientVersion;
    if (isUpToDate && m_item.m_owner->GetEngine().CanUse(m_item.m_typeCode, m_item.m_path.Text())) return KUpToDate;
    if (!IsWebAddress(m_item.m_url)) return KNotAvailable;
    if (policy == TDataSavePolicy::AsConfigured) policy = m_item.m_owner->GetEngine().GetSavePolicy();
    m_version = version;
    m_policy = policy;
    const EApiResult code = RequestContent(listener);
    if (code == KNoError) m_item.m_isComplete = false;
    return code;
}

EApiResult CItemDownload::RequestContent(IProgressListener* listener) {
    const TPlan plan = MakePlan(m_version);
    z48PHttpDownload::TRequest request;
    request.url = plan.url;
    request.partSuffix = z48PWTextRef(CContentStoreItem::kPartSuffix);
    request.offset = plan.offset;
    request.hasArrived = plan.offset != 0 && m_item.m_hasArrived;
    if (HasOwnName()) request.fileName = m_item.m_fileName;
    if (plan.offset != 0) {
        request.folder = m_item.m_path.Text();
        z48PFileUtils::GetFolder(request.folder);
    } else {
        request.folder = GetTargetFolder(m_item.m_typeCode, m_policy, plan.size);
    }
    m_job.SetNameTag(PrintId(m_item.m_storeId));
    m_isPreview = false;
    m_goesOn = plan.offset != 0;
    return Run(listener, request);
}

EApiResult CItemDownload::StartPreview(IProgressListener* listener) {
    if (IsBusy()) return KInUse;
    if (!listener || !m_item.HasPreview()) return KBadArgument;
    const z48PWString extension = GetUrlExtension(m_item.m_previewUrl);
    if (extension.IsEmpty() || !IsWebAddress(m_item.m_previewUrl)) return KNotAvailable;

    z48PHttpDownload::TRequest request;
    request.url = m_item.m_previewUrl;
    request.partSuffix = z48PWTextRef(CContentStoreItem::kPartSuffix);
    request.folder = GetTargetFolder(ContentFolder::kPreviews, m_item.m_owner->GetEngine().GetSavePolicy());
    request.fileName.Format(u"%d.%s", m_item.m_storeId, extension);
    const z48PWString path = request.folder + request.fileName;
    if (CPreviewFiles::CheckFile(path)) return KAlreadyExists;
    request.offset = std::max<int64_t>(z48PFileUtils::GetFileSize(path + request.partSuffix), 0);
    m_isPreview = true;
    m_goesOn = false;
    return Run(listener, request);
}

EApiResult CItemDownload::Run(IProgressListener* listener, const z48PHttpDownload::TRequest& request) {
    if (const int32_t code = m_job.Start(this, request)) return static_cast<EApiResult>(code);
    m_state = EState::Running;
    m_listener = listener;
    return KNoError;
}

EApiResult CItemDownload::Pause(IProgressListener* listener) {
    if (m_state != EState::Running) return KBadArgument;
    m_state = listener ? EState::Pausing : EState::Stopping;
    return static_cast<EApiResult>(m_job.Cancel(false, false));
}

EApiResult CItemDownload::Stop() {
    if (m_state != EState::Running) return KBadArgument;
    m_state = EState::Stopping;
    return static_cast<EApiResult>(m_job.Cancel(true, false));
}

// Before a file becomes the item's content. An error page must not, nor a map that this engine can't read.
bool CItemDownload::Accepts(const z48PWString& finished) {
    if (m_isPreview) return true;
    TContentFile file;
    return file.Read(finished, {}) == KNoError && file.IsComplete() && file.header.id == m_item.m_storeId &&
           m_item.m_owner->GetEngine().CanUse(file.header.type, finished);
}

// Whoever reads the old version goes on with it until the new one is installed.
void CItemDownload::OnReplace(const z48PWString&) {
    if (m_item.m_typeCode == StoreType::kRoadMap) m_item.m_owner->GetEngine().DrainCommands();
}

// The server may not go on with a part, or what has come of it so is damaged. The part stays until the server sends the
// content from its beginning.
bool CItemDownload::BeginAgain(int32_t code) {
    if (code != KNotAvailable || m_state != EState::Running || !std::exchange(m_goesOn, false)) return false;
    m_item.m_isResumable = false;
    return RequestContent(m_listener) == KNoError;
}

void CItemDownload::NotifyComplete(int32_t code, const IString* text) {
    bool goesOn = false;
    const bool isTaken = z48PTryStep([&] {
        goesOn = BeginAgain(code);
        if (!goesOn) code = TakeEnd(code);
    });
    if (goesOn) return;
    if (!isTaken) code = KOutOfMemory;
    m_state = EState::Idle;
    // It may do everything now, also delete the item.
    m_listener->NotifyComplete(code, text);
}

int32_t CItemDownload::TakeEnd(int32_t code) {
    if (code != KNoError && m_state == EState::Pausing) code = KPaused;
    if (!m_isPreview) return TakeContent(code);
    // A part that the server can't go on with would be in the way for good.
    if (code == KNotAvailable) z48PFileUtils::DeleteFile(m_job.GetFilePath());
    if (code == KNoError && !CPreviewFiles::CheckFile(m_job.GetFilePath())) code = KNotAvailable;
    m_item.ScanPreview();
    return code;
}

// Of a download that has failed the part that has arrived becomes the item's content, to go on with, if it tells what
// it is. Otherwise the item has what it had before.
int32_t CItemDownload::TakeContent(int32_t code) {
    const bool hadContent = m_item.HasContent();
    const z48PWString path = m_job.GetFilePath();
    const bool hasArrived = !path.IsEmpty() && z48PFileUtils::GetFileSize(path) >= 0;
    // A part that could not be gone on with, on the other storage or under another name, would hide it.
    if (hasArrived && m_item.IsPartial() && m_item.m_path.Text() != path) {
        z48PFileUtils::DeleteFile(m_item.m_path.Text());
    }
    if (!hasArrived || m_item.UpdateItemFromFile(path)) m_item.RestoreFile();
    if (!m_item.HasContent()) {
        if (hadContent) m_item.m_owner->OnItemRemoved(m_item);
        return code;
    }
    m_item.m_owner->OnItemAdded(m_item);
    if (code != KNoError || !m_item.m_isComplete) return code;
    return m_item.InstallContent() ? code : int32_t{KNotAvailable};
}
