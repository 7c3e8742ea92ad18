#include "Engine/Graphics/IconImage.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Icon/Icon_Service.h"

const z48POffscreen* GetIconImage32(const z48Api::IIcon& icon, const z48Api::TScreenSize& size, bool* lacksMemory) {
    z48Api::Icon::Service* const service = z48GetIconService();
    z48Api::EApiResult code = z48Api::KNoError;
    const z48POffscreen* const image =
        service ? service->GetCachedImage(icon, size.width, size.height, z48POffscreen::clrDepthRGBA, &code) : nullptr;
    if (lacksMemory) *lacksMemory = code == z48Api::KOutOfMemory;
    return image;
}
