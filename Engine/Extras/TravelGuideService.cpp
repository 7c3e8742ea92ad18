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
    if (folder.IsEmpty() || !z48PFileUtils::DeleteTree(folder)) return KNotFound;
    m_items.PruneMissingItems();
    return KNoError;
}

const IString& CTravelGuideService::GetGuidePath() {
    m_path.Text() = GetFolder();
    z48PFileUtils::AppendPath(m_path.Text(), u"TravelGuide.swf");
    return m_path;
}
