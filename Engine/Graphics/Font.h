// All that texts are drawn with, to be set in one step.
#pragma once

#include "Engine/Graphics/RenderTypes.h"

namespace z48Api {

struct TFont {
    z48PWTextRef face = u"Arial Unicode MS";
    int32_t size = 0;  // pixels
    int32_t style = 0;
    int32_t alignH = TRenderAttributes::Left;
    int32_t alignV = TRenderAttributes::Baseline;
    TRgba color = z48MakeRgba(0, 0, 0);            // of the letters
    TRgba textColor = z48MakeRgba(255, 255, 255);  // kept for whoever gives them a halo
};

}  // namespace z48Api
