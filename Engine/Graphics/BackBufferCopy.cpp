#include "Engine/Graphics/BackBufferCopy.h"

#include "Engine/Graphics/Renderer.h"
#include "Platform/Unbuilt.h"

bool TBackBufferCopy::SetSize(CRenderer&, const vec2i&, TColorFormat) {
    Z48_UNBUILT(false);
}
bool TBackBufferCopy::SaveBackBuffer(CRenderer&, const recti&, TColorFormat, bool) {
    Z48_UNBUILT(false);
}
void TBackBufferCopy::Draw(CRenderer&) {
    Z48_UNBUILT();
}
void TBackBufferCopy::Release(CRenderer&, bool) {
    Z48_UNBUILT();
}

bool CRenderer::SaveBackBuffer(bool) {
    Z48_UNBUILT(false);
}
void CRenderer::EnableBackBufferCopy(bool) {
    Z48_UNBUILT();
}
vec2i CRenderer::GetPow2TextureSize(const vec2i&) {
    Z48_UNBUILT(vec2i());
}
