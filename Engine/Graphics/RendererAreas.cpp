// Which polygon draws an area or a wide line?
#include "Engine/Graphics/Renderer.h"
#include "Platform/Unbuilt.h"

bool CRenderer::DrawAreaOGL(std::span<const vec2i>, TDrawAraType, bool, bool, bool, z48std::vector<uint16_t>*) {
    Z48_UNBUILT(false);
}
bool CRenderer::DrawAreaOGL(std::span<const vec2i>, std::span<const uint16_t>, bool) {
    Z48_UNBUILT(false);
}
bool CRenderer::DrawWorldStrip(std::span<const vec2i>, bool) {
    Z48_UNBUILT(false);
}
bool CRenderer::Tesselate(std::span<const vec2i>, z48std::vector<uint16_t>&) {
    Z48_UNBUILT(false);
}
bool CRenderer::DrawThickPolyline(std::span<const vec2i>, bool, bool) {
    Z48_UNBUILT(false);
}
