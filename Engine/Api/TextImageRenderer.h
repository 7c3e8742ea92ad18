// Draws texts into images of the host with the map's font.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ITextImageRenderer {
public:
    struct TStyle {
        uint32_t size = 0;
        TRgba colour = 0;
        int32_t outlineWidth = 0;
        TRgba outlineColour = 0;
        float angle = 0;  // degrees
    };

    virtual ~ITextImageRenderer() = default;
    virtual EApiResult GetTextExtent(const IString& text, uint32_t size, TScreenSize& extent) = 0;
    // With its top left corner at the position. What doesn't fit the image ends in "...".
    virtual EApiResult DrawText(IBitmap& image, const IString& text, const TScreenPoint& position,
                                const TStyle& style) = 0;
};

}  // namespace z48Api
