// Where does a speech balloon stand, and what does it look like?
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Unbuilt.h"

void CRenderer::DrawInfoBalloon(const TInfoBalloon&, const TTextLines&) {
    Z48_UNBUILT();
}
void CRenderer::DrawBalloonText(const recti&, const vec2i&, const TTextLines&, int32_t) {
    Z48_UNBUILT();
}
void CRenderer::DrawPointBalloon(const vec2i&, const z48Api::IIcon*, const z48Api::IIcon*, int32_t) {
    Z48_UNBUILT();
}
recti CRenderer::DrawInfoToolBalloon(const vec2i&, const z48Api::IIcon*, std::span<const recti>, const TTextLines&,
                                     bool) {
    Z48_UNBUILT(recti());
}
