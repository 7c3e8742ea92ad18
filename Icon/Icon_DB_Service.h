// All icon databases together: the icons that come with the engine and those that the user has added. It draws the
// icons whose kind is InDatabase.
//
// Nothing but adding an icon works before the engine's icons are open. Engine thread only.
#pragma once

#include <memory>

#include "Icon/Icon_DB_Resource.h"
#include "Icon/Icon_Loader.h"
#include "Platform/Core/Z48Std.h"

namespace z48Api::Icon::DB {

class Service final : public Loader {
public:
    // First of all.
    EApiResult OpenReadOnlyResource(z48PWTextRef path);
    bool IsReadOnlyResourceOpen() const;
    void CloseReadOnlyResource();

    // Opens a file of the user's icons, or makes it. Answers its resource id, or -1.
    int32_t RegisterResource(const z48PWString& path);
    void UnregisterResource(uint32_t resourceId);

    // The id of the new icon, or a code. Images larger than IconPicture::kMaxSide are shrunk, or kept as they are.
    int32_t AddIcon(z48PWTextRef path, uint32_t resourceId) { return AddIcon(path, resourceId, false); }
    int32_t AddIconUnscaled(z48PWTextRef path, uint32_t resourceId) { return AddIcon(path, resourceId, true); }
    EApiResult RemoveIcon(int32_t id);
    // Whether there is such an icon.
    EApiResult CheckIcon(int32_t id) const;

    // In the order of the ids. The count may be a code, the id -1.
    int32_t GetIconCount() const;
    int32_t GetIconIdByIndex(int32_t index) const;

    EApiResult LoadIcon(z48POffscreen& target, const BaseIconImpl& icon) override;
    EApiResult GetIconSize(TScreenSize& size, const BaseIconImpl& icon) override;

private:
    int32_t AddIcon(z48PWTextRef path, uint32_t resourceId, bool keepFileBytes);
    Resource* FindResource(uint32_t resourceId) const;
    Resource* FindResourceOf(int32_t id) const;

    z48std::vector<std::unique_ptr<Resource>> m_Resources;  // by their ids
};

}  // namespace z48Api::Icon::DB
