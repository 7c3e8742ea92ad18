// A copy of the drawn map in a texture. While the view stands still it is shown in place of drawing the scene again. It
// is taken in tiles, one a frame, so that no frame pays for all of it.
#pragma once

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Geometry/Envelope.h"

class CRenderer;

struct TBackBufferCopy {
    uint32_t texture = kNoDeviceObject;
    int32_t width = 0;  // of the area that is copied
    int32_t height = 0;
    int32_t tilesX = 0;
    int32_t tilesY = 0;
    int32_t nextX = 0;  // the tile to copy next
    int32_t nextY = 0;
    bool enabled = false;  // the view stands still
    bool pending = false;  // to be shown by the next EndFrame

    bool IsValid() const { return texture != kNoDeviceObject && width != 0 && height != 0; }
    bool IsCopying() const { return nextY < tilesY; }
    void Restart() { nextX = nextY = 0; }

    bool SetSize(CRenderer& renderer, const vec2i& size, TColorFormat format);
    // The next tile, or everything at once.
    bool SaveBackBuffer(CRenderer& renderer, const recti& viewport, TColorFormat format, bool all);
    void Draw(CRenderer& renderer);
    // Forgets the texture, and deletes it if asked.
    void Release(CRenderer& renderer, bool deleteTexture);
};
