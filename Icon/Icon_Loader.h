// Makes the pictures of icons. The icon service has one loader for each kind of icon.
#pragma once

#include "Engine/Api/Types.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Image/Offscreen.h"

namespace z48Api::Icon {

class Loader {
public:
    virtual ~Loader() = default;

    // Fills the target, whose size and depth say what is wanted.
    virtual EApiResult LoadIcon(z48POffscreen& target, const BaseIconImpl& icon) = 0;
    // The size that the icon has by itself.
    virtual EApiResult GetIconSize(TScreenSize& size, const BaseIconImpl& icon) = 0;

    // At the size that the colours have: they become 16 bits deep, and beside them stands how transparent each pixel
    // is. The scratch offscreen is used on the way.
    EApiResult LoadIconSplit(z48POffscreen& scratch, z48POffscreen& colors, z48POffscreen& transparency,
                             const BaseIconImpl& icon);
};

// Over the whole of a target that has the image's depth and colour type.
bool FillWithImage(z48POffscreen& target, const z48POffscreen& image);

// For icons that are image files.
class FileLoader final : public Loader {
public:
    EApiResult LoadIcon(z48POffscreen& target, const BaseIconImpl& icon) override;
    EApiResult GetIconSize(TScreenSize& size, const BaseIconImpl& icon) override;
};

}  // namespace z48Api::Icon
