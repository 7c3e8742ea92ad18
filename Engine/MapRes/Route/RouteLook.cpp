/*
 * Sets up the stencil test so that a pixel is drawn while its count is 0; drawing it raises the
 * count, which shuts out whatever comes later.
 */
#include "Engine/MapRes/Route/RouteLook.h"

#include "Engine/Graphics/Renderer.h"

void CoverOnlyOnce(CRenderer& renderer) {
    constexpr uint32_t kAllBits = UINT32_MAX;
    renderer.StencilMask(kAllBits);
    renderer.ClearStencil();
    renderer.SetStencilFunc(EStencilFunc::Equal, 0, kAllBits);
    renderer.SetStencilOp(EStencilOp::Keep, EStencilOp::Keep, EStencilOp::Increment);
    renderer.EnableState(RS_STENCIL_TEST);
}
