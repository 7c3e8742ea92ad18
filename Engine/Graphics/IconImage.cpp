/*
 * Asks the icon service for an icon's cached 32-bit picture, and gives null while there is no
 * service.
 */
#include "Engine/Graphics/IconImage.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Icon/Icon_Service.h"

const z48POffscreen* GetIconImage32(const z48Api::IIcon& icon, const z48Api::TScreenSize& size) {
    z48Api::Icon::Service* const service = z48GetIconService();
    return service ? service->GetCachedImage(icon, size.width, size.height, z48POffscreen::clrDepthRGBA) : nullptr;
}
