// Which polygon draws a shape on the screen, or a picture?
#include "Engine/Graphics/Renderer.h"
#include "Platform/Unbuilt.h"

void CRenderer::DrawLine(int32_t, int32_t) {
    Z48_UNBUILT();
}
void CRenderer::DrawRect(const recti&) {
    Z48_UNBUILT();
}
bool CRenderer::FillRect(const recti&) {
    Z48_UNBUILT(false);
}
void CRenderer::DrawEllipse(const recti&) {
    Z48_UNBUILT();
}
void CRenderer::FillEllipse(const recti&) {
    Z48_UNBUILT();
}
void CRenderer::DrawSimplePolygon(const TSimplePolygon&, bool) {
    Z48_UNBUILT();
}

void CRenderer::DrawTexturedQuad(const z48PVec2<float> (&)[4], uint32_t, const float*, bool, bool) {
    Z48_UNBUILT();
}
void CRenderer::DrawTexturedQuadI(const vec2i (&)[4], uint32_t, const float*, bool, bool) {
    Z48_UNBUILT();
}
void CRenderer::DrawTexture(const recti&, uint32_t, const std::array<float, 4>&, bool, bool) {
    Z48_UNBUILT();
}
void CRenderer::DrawTextureInRect(const recti&, uint32_t, const std::array<float, 4>&) {
    Z48_UNBUILT();
}
void CRenderer::DrawTextureRect(const recti&, uint32_t, bool) {
    Z48_UNBUILT();
}
void CRenderer::DrawTextureScaled(const recti&, uint32_t, double, double, bool) {
    Z48_UNBUILT();
}
void CRenderer::DrawRotatedTexture(const recti&, uint32_t, float, float) {
    Z48_UNBUILT();
}
