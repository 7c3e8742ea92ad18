#include "Engine/Extras/TravelGuideService.h"

#include "Engine/Extras/Store/ContentItems.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;

// Empty without a guide.
z48PWString CTravelGuideService::GetFolder() const {
    if (GetCount() == 0) return {};
    z48PWString folder(z48ApiImpl::TextOf(GetAt(0)->GetInstalledPath()));
    z48PFileUtils::GetFolder(folder);
    return folder;
}

EApiResult CTravelGuideService::CheckRunning(IProgressListener* listener) const {
    return listener && m_items.IsDownloading(ETravelGuide, listener) ? KNoError : KBadArgument;
}

EApiResult CTravelGuideService::DeleteGuide() {
    if (m_items.IsDownloading(ETravelGuide)) return KInUse;
    const z48PWString folder = GetFolder();
    if (folder.IsEmpty()) return KNotFound;
    const bool isDeleted = z48PFileUtils::DeleteTree(folder);
    m_items.PruneMissingItems();  // half of it may be gone
    return isDeleted ? KNoError : KNotFound;
}

const IString& CTravelGuideService::GetGuidePath() {
    m_path.Text() = GetFolder();
    z48PFileUtils::AppendPath(m_path.Text(), u"TravelGuide.swf");
    return m_path;
}
