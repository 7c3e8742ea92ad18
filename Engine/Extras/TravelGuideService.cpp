#include "Engine/Extras/TravelGuideService.h"

#include <optional>
#include <utility>

#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/Extras/Store/ContentItems.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/ZLib.h"

using namespace z48Api;

namespace {

constexpr char16_t kDocument[] = u"TravelGuide.swf";

z48PWString GetDocumentFolder(const z48PWString& package) {
    z48PWString folder(package);
    z48PFileUtils::RemoveExt(folder);
    return folder + u"_files/";
}

std::optional<z48PTime> GetFileTime(const z48PWString& path) {
    z48PWString folder(path), name(path);
    z48PFileUtils::GetFolder(folder);
    z48PFileUtils::GetFileName(name);
    z48PDirList files(folder);
    files.AddFolder(name, true);
    return files.GetTime() ? std::optional(*files.GetTime()) : std::nullopt;
}

}  // namespace

// --- Unpacking

bool CTravelGuideService::CUnpacking::Unpack(const z48PWString& package) {
    if (IsStarted()) return false;
    Join();
    m_package = package;
    return Start();
}

// All documents appear at once, so that those of an unpacking that was cut off are not taken for the whole guide.
void CTravelGuideService::CUnpacking::Run() {
    const z48PWString folder = GetDocumentFolder(m_package);
    const std::optional<z48PTime> made = GetFileTime(m_package), unpacked = GetFileTime(folder + kDocument);
    if (!made || (unpacked && *unpacked >= *made)) return;
    const z48PWString fresh = GetDocumentFolder(m_package + u".new");
    z48PFileUtils::DeleteTree(fresh);
    const bool isUnpacked = z48PZip::Extract(m_package, fresh) && z48PFileUtils::DeleteTree(folder) &&
                            z48PFileUtils::RenameFile(fresh, folder, true);
    if (isUnpacked) return;
    Z48_LOG(Error, "The travel guide %s can't be unpacked", z48PAString(m_package).c_str());
    z48PFileUtils::DeleteTree(fresh);
}

void CTravelGuideService::UnpackNext() {
    constexpr uint32_t kLookEveryMs = 200;
    if (!m_toUnpack.empty() && m_unpacking.Unpack(m_toUnpack.front())) m_toUnpack.pop_front();
    if (m_toUnpack.empty()) {
        m_timer.Stop();
    } else if (!m_timer.IsRunning()) {
        m_timer.StartRepeating(kLookEveryMs);
    }
}

void CTravelGuideService::DeleteDocuments(const z48PWString& package) {
    std::erase(m_toUnpack, package);
    if (m_unpacking.GetPackage() == package) m_unpacking.Join();
    z48PFileUtils::DeleteTree(GetDocumentFolder(package));
}

// Comes again with each new version, and when the package was moved. While a new one arrives, the old one is in use.
void CTravelGuideService::AddItem(CContentStoreItem& item) {
    COnlineService::AddItem(item);
    const CContentStoreItem* const whole = item.IsContentAvailable() ? &item : item.GetCompleteContent();
    if (!whole) return;
    const z48PWString& package = whole->GetInstalledPath().Text();
    const z48PWString old = std::exchange(m_packages[&item], package);
    if (!old.IsEmpty() && old != package) DeleteDocuments(old);
    m_toUnpack.push_back(package);
    UnpackNext();
}

void CTravelGuideService::RemoveItem(CContentStoreItem& item) {
    COnlineService::RemoveItem(item);
    if (const auto package = m_packages.extract(&item)) DeleteDocuments(package.mapped());
}

// --- The first guide

EApiResult CTravelGuideService::CheckRunning(IProgressListener* listener) const {
    return listener && m_items.IsDownloading(ETravelGuide, listener) ? KNoError : KBadArgument;
}

EApiResult CTravelGuideService::DeleteGuide() {
    if (m_items.IsDownloading(ETravelGuide) || m_unpacking.IsStarted()) return KInUse;
    IExtrasItem* const guide = GetAt(0);
    return guide && guide->DeleteContent() == KNoError ? KNoError : KNotFound;
}

const IString& CTravelGuideService::GetGuidePath() {
    const auto package = m_packages.find(GetAt(0));
    m_path.Text() = package == m_packages.end() ? z48PWString() : GetDocumentFolder(package->second);
    m_path.Text().Append(kDocument);
    return m_path;
}
