/*
 * Copies the viewport into a texture piece by piece and draws that texture over the whole surface.
 * CRenderer::SaveBackBuffer hands over viewport and format, SetSize makes a new texture when the
 * size changes, and nextX and nextY go through the tiles row by row. The texture's sides are
 * powers of two, so creation and drawing both ask GetPow2TextureSize, and have to, for the texture
 * coordinates to fit.
 */
#include "Engine/Graphics/BackBufferCopy.h"

#include <algorithm>
#include <bit>

#include "Engine/Api/RenderContext.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Log.h"

namespace {

constexpr int32_t kTileSize = 256;

TColorFormat GetFormat(z48Api::IRenderContext::EEncoding encoding) {
    using EEncoding = z48Api::IRenderContext::EEncoding;
    return encoding == EEncoding::Rgb24   ? TColorFormat::Rgb
           : encoding == EEncoding::Rgb16 ? TColorFormat::Rgb565
                                          : TColorFormat::Rgba;
}

}  // namespace

bool TBackBufferCopy::SetSize(CRenderer& renderer, const vec2i& size, TColorFormat format) {
    if (size == vec2i(width, height) || size.x <= 0 || size.y <= 0) return true;
    // This sets the size to 0, so that after a failure IsValid is false and the next call tries
    // again.
    Release(renderer, true);

    const vec2i textureSize = CRenderer::GetPow2TextureSize(size);
    TTextureParam param;
    param.width = textureSize.x;
    param.height = textureSize.y;
    param.format = format;
    param.minFilter = param.magFilter = ETextureFilter::Nearest;
    texture = renderer.CreateTexture(param, nullptr, ETextureOwner::BackBuffer);
    if (texture == kNoDeviceObject) {
        Z48_LOG(Error, "SetSize - failed creating texture (%d,%d), color format(%i)!", param.width, param.height,
                static_cast<int32_t>(format));
        return false;
    }
    width = size.x;
    height = size.y;
    // Rounded up: a width of 800 takes (800 + 255) / 256 = 4 tiles.
    tilesX = (width + kTileSize - 1) / kTileSize;
    tilesY = (height + kTileSize - 1) / kTileSize;
    Restart();
    return true;
}

bool TBackBufferCopy::SaveBackBuffer(CRenderer& renderer, const recti& viewport, TColorFormat format, bool all) {
    if (!enabled) return true;
    SetSize(renderer, viewport.GetSize(), format);
    if (!IsValid() || (!all && !IsCopying())) return true;

    recti part(0, 0, width, height);
    if (all) {
        // Ends the copying, as if the last tile had been taken.
        nextY = tilesY;
    } else {
        // Tiles at the edge are cut: of 800 x 480, tile (3, 1) leaves 32 x 224.
        part.Intersect(recti(0, 0, kTileSize, kTileSize) + vec2i(nextX, nextY) * kTileSize);
        nextX = (nextX + 1) % tilesX;
        if (nextX == 0) ++nextY;
    }
    renderer.UseTexture(texture);
    renderer.CopyToTexture(part.minX, part.minY, viewport.minX + part.minX, viewport.minY + part.minY, part.GetWidth(),
                           part.GetHeight());
    return true;
}

// The texture holds the surface as the device sees it: rows from the bottom up, and not turned with the screen.
void TBackBufferCopy::Draw(CRenderer& renderer) {
    if (!enabled || !IsValid() || !pending) return;
    pending = false;

    const int32_t w = width, h = height;
    // A row for each orientation, its corners in the order of texCoords. When the screen is turned
    // by a quarter, it is h wide and w high.
    const vec2i corners[4][4] = {{{0, 0}, {0, h}, {w, h}, {w, 0}},
                                 {{0, w}, {h, w}, {h, 0}, {0, 0}},
                                 {{w, h}, {w, 0}, {0, 0}, {0, h}},
                                 {{h, 0}, {0, 0}, {0, w}, {h, w}}};
    const z48PVec2<float> textureSize(CRenderer::GetPow2TextureSize({w, h}));
    // The copy fills a part of the texture: 800 of 1024 gives 0.78125.
    const float right = static_cast<float>(w) / textureSize.x, top = static_cast<float>(h) / textureSize.y;
    const float texCoords[] = {0, top, 0, 0, right, 0, right, top};

    const TRgba color = renderer.GetColor();
    renderer.SetColor(z48MakeRgba(255, 255, 255));
    renderer.PushStates();
    renderer.DisableState(RS_BLEND);
    renderer.DrawTexturedQuadI(corners[renderer.GetSceneMgr().GetSurfaceOrientation() & 3], texture, texCoords, false);
    renderer.PopStates();
    renderer.SetColor(color);
}

void TBackBufferCopy::Release(CRenderer& renderer, bool deleteTexture) {
    if (deleteTexture) renderer.FreeTexture(texture);
    texture = kNoDeviceObject;
    width = height = 0;
}

// False tells that there is no context; a copy that is switched off or has no texture counts as
// success.
bool CRenderer::SaveBackBuffer(bool all) {
    const z48Api::IOpenGLContext* context = GetContext();
    if (!Z48_LOG_UNLESS(context, "No OpenGL Context")) return false;
    const z48Api::TRect area = context->Viewport();
    const recti viewport(area.x, area.y, area.x + area.width, area.y + area.height);
    return m_view.backBufferCopy.SaveBackBuffer(*this, viewport, GetFormat(context->Encoding()), all);
}

void CRenderer::EnableBackBufferCopy(bool on) {
    m_view.backBufferCopy.enabled = on;
    // The texture stays, but the next still view is copied from the first tile on.
    if (!on) m_view.backBufferCopy.Restart();
}

vec2i CRenderer::GetPow2TextureSize(const vec2i& size) {
    const auto side = [](int32_t pixels) {
        // 2^30 is the largest power of two that int32_t holds, and the lower bound turns 0 and
        // less into 1.
        return static_cast<int32_t>(std::bit_ceil(static_cast<uint32_t>(std::clamp(pixels, 1, 1 << 30))));
    };
    return {side(size.x), side(size.y)};
}
