/*
 * Maps a type code and a storage to a folder, chooses the storage for new content by policy and
 * free room, and tells from a path which storage a file is in. GetTargetFolder and FindStorageOf
 * both build on GetContentFolder, so a file is looked for where it was put. Previews have a folder
 * of their own and are named by the id of their item. CPreviewFiles lists them once, when it is
 * made, so finding files that come later takes a new object.
 */
#include "Engine/Extras/Items/ContentFolders.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "Engine/Extras/Items/ContentTypes.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Image/Offscreen.h"

using namespace z48Api;

namespace {

// File names are appended directly, so each folder ends in '/'. Types that aren't listed go to
// kOtherContent.
constexpr struct {
    int32_t typeCode;
    const char16_t* folder;
} kFolders[] = {
    {ContentFolder::kPreviews, u"Data/Previews/"},
    {ContentFolder::kTemporary, u"Data/Temporary/"},
    {2, u"Data/Maps/"},
    {7, u"Data/TravelGuides/"},
    {StoreType::kVoice, u"Data/AudioRes/"},
    {StoreType::kColorScheme, u"Data/ColorSchemes/"},
    {StoreType::kRoadMap, u"Data/Maps/"},
    {19, u"Data/TTS/"},
    {23, u"Data/CarModels/"},
};
constexpr char16_t kOtherContent[] = u"Data/Res/Extras/";

int32_t ChooseStorage(TDataSavePolicy policy, int64_t size) {
    const bool isSecond = policy == TDataSavePolicy::Secondary || policy == TDataSavePolicy::SecondaryFirst;
    const int32_t wanted = isSecond ? z48PSystem::Secondary : z48PSystem::Primary;
    const bool mayChange = policy == TDataSavePolicy::PrimaryFirst || policy == TDataSavePolicy::SecondaryFirst;
    // Without a size there is nothing to compare, so the wanted storage stays.
    if (!mayChange || size <= 0) return wanted;
    const int32_t other = isSecond ? z48PSystem::Primary : z48PSystem::Secondary;
    const auto hasRoom = [size](int32_t storage) {
        z48PWString folder;
        return z48PSystem::GetAppResBasePath(folder, storage) >= 0 && z48PSystem::GetSpaceToFill(folder) >= size;
    };
    // With PrimaryFirst, 500 bytes to store, 200 free on the primary and 800 on the secondary
    // storage, the secondary is taken. If neither has room, the wanted one stays.
    return !hasRoom(wanted) && hasRoom(other) ? other : wanted;
}

}  // namespace

z48PWString GetContentFolder(int32_t typeCode, int32_t storage) {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, storage);
    const auto known = std::find_if(std::begin(kFolders), std::end(kFolders),
                                    [&](const auto& entry) { return entry.typeCode == typeCode; });
    folder.Append(known == std::end(kFolders) ? kOtherContent : known->folder);
    return folder;
}

z48PWString GetTargetFolder(int32_t typeCode, TDataSavePolicy policy, int64_t size) {
    return GetContentFolder(typeCode, ChooseStorage(policy, size));
}

// One storage folder may lie in the other.
IExtrasItem::EStorage FindStorageOf(int32_t typeCode, const z48PWString& path) {
    using EStorage = IExtrasItem::EStorage;
    std::pair<z48PWString, EStorage> folders[] = {
        {GetContentFolder(typeCode, z48PSystem::Primary), EStorage::Primary},
        {GetContentFolder(typeCode, z48PSystem::Secondary), EStorage::Secondary},
    };
    // One folder for both can't tell the storages apart.
    if (folders[0].first == folders[1].first) return EStorage::Only;
    // The path of a file in the inner folder begins with the outer folder too, so the longer one
    // has to be tried first.
    if (folders[0].first.GetLength() < folders[1].first.GetLength()) std::swap(folders[0], folders[1]);
    for (const auto& [folder, storage] : folders) {
        if (path.View().starts_with(folder.View())) return storage;
    }
    return EStorage::Only;
}

CPreviewFiles::CPreviewFiles(TDataSavePolicy policy) {
    constexpr int32_t kShortExtension = 6;
    z48PDirList files(GetTargetFolder(ContentFolder::kPreviews, policy));
    for (files.AddFolder(u"*.*", true); files.GetName(); files.Next()) {
        z48PWString title(files.GetName()), extension(files.GetName());
        z48PFileUtils::GetFileTitle(title);
        z48PFileUtils::GetFileExt(extension);
        const bool isPart = extension.GetLength() >= kShortExtension && extension.View().ends_with(u"_part");
        // "12.jpg" is the preview of item 12, and "12.jpg_part" is passed over. Of two files with
        // one id the first listed stays, as emplace doesn't replace.
        if (title.IsInteger() && !isPart) m_paths.emplace(title.ToInt(), z48PWString(files.GetName()));
    }
}

z48PWString CPreviewFiles::Find(int32_t storeId) const {
    const auto found = m_paths.find(storeId);
    return found == m_paths.end() ? z48PWString() : found->second;
}

bool CPreviewFiles::CheckFile(const z48PWString& path) {
    const uint32_t refusals = z48PRetry::CountRefusals();
    z48PBinFile file;
    if (!file.Open(path, z48PBinFile::ReadOnly)) return false;
    z48PWString extension(path);
    z48PFileUtils::GetFileExt(extension);
    extension.MakeLower();
    bool isWhole = false;
    if (extension == u"ogg") {
        char signature[4] = {};
        file.Read(signature, sizeof signature);
        // A file shorter than 4 bytes leaves zeros behind and can't match.
        isWhole = std::string_view(signature, sizeof signature) == "OggS";
    } else if (extension == u"mp3" || extension == u"tts") {
        isWhole = file.GetSize() > 0;
    } else {
        z48POffscreen image;
        isWhole = image.LoadImage(path, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGBA,
                                  z48POffscreen::clrTypeBGR, 1) != 0;
    }
    // A refusal counted since the start may be why the check failed, rather than damage, so the
    // file is kept then.
    if (!isWhole && z48PRetry::CountRefusals() == refusals) z48PFileUtils::DeleteFile(path);
    return isWhole;
}
