// Where the store's content lies on the device: one folder for each type, below one of the two storage folders.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

namespace ContentFolder {
// In place of a type code.
inline constexpr int32_t kPreviews = -3;
inline constexpr int32_t kTemporary = -2;
}  // namespace ContentFolder

// Ends in '/'. The storage is z48PSystem::Primary or Secondary.
z48PWString GetContentFolder(int32_t typeCode, int32_t storage);
// For new content of that many bytes; 0 when that is not known.
z48PWString GetTargetFolder(int32_t typeCode, z48Api::TDataSavePolicy policy, int64_t size = 0);
// The storage that holds a file of that type.
z48Api::IExtrasItem::EStorage FindStorageOf(int32_t typeCode, const z48PWString& path);

// The previews that have been downloaded, by the store's id of their item.
class CPreviewFiles {
public:
    explicit CPreviewFiles(z48Api::TDataSavePolicy policy);
    // Empty when there is none.
    z48PWString Find(int32_t storeId) const;
    // Whether the picture or the sound is there. One that is damaged is deleted, so that it can be fetched again.
    static bool CheckFile(const z48PWString& path);

private:
    z48std::map<int32_t, z48PWString> m_paths;
};
