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

void CTravelGuideService::CUnpacking::Unpack(const z48PWString& package) {
    if (IsStarted()) return;
    Join();
    m_package = package;
    Start();
}

void CTravelGuideService::CUnpacking::Run() {
    const z48PWString folder = GetDocumentFolder(m_package);
    const std::optional<z48PTime> unpacked = GetFileTime(folder + kDocument);
    if (unpacked && *unpacked >= GetFileTime(m_package)) return;
    if (!z48PZip::Extract(m_package, folder)) {
        Z48_LOG(Error, "The travel guide %s can't be unpacked", z48PAString(m_package).c_str());
    }
}

// Comes again with each new version.
void CTravelGuideService::AddItem(CContentStoreItem& item) {
    COnlineService::AddItem(item);
    if (!item.IsContentAvailable()) return;
    const z48PWString& package = item.GetInstalledPath().Text();
    const z48PWString old = std::exchange(m_folders[&item], GetDocumentFolder(package));
    if (!old.IsEmpty() && old != m_folders[&item]) z48PFileUtils::DeleteTree(old);
    m_unpacking.Unpack(package);
}

void CTravelGuideService::RemoveItem(CContentStoreItem& item) {
    COnlineService::RemoveItem(item);
    const auto folder = m_folders.extract(&item);
    if (!folder) return;
    m_unpacking.Join();
    z48PFileUtils::DeleteTree(folder.mapped());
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
    const auto folder = m_folders.find(GetAt(0));
    m_path.Text() = folder == m_folders.end() ? z48PWString() : folder->second;
    m_path.Text().Append(kDocument);
    return m_path;
}
