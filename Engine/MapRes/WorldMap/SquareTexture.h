// The picture of a square of the world map, on the graphics device. It gets there when it is first drawn.
#pragma once

#include <cstdint>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Retry.h"
#include "Platform/Image/Offscreen.h"

class CRenderer;
class CZ48WwmReader;

class CSquareTexture {
public:
    struct TSource {
        CZ48WwmReader& reader;
        uint32_t square;
        uint32_t level;
        TRgba sea;  // stands in for a part that has no picture
    };

    CSquareTexture() = default;
    ~CSquareTexture() { Free(); }
    CSquareTexture(const CSquareTexture&) = delete;
    CSquareTexture& operator=(const CSquareTexture&) = delete;

    // A square of the second level can be put together from the pictures of the first, where it covers four by four.
    static bool CanUseHighResolution(const CZ48WwmReader& reader, uint32_t level);
    bool IsHighResolution() const { return m_isHighResolution; }
    void UseHighResolution();

    // Makes it the renderer's texture. False for a square without a picture, and while it can't be read. The
    // renderer must outlive this object.
    bool Use(CRenderer& renderer, const TSource& source);
    // The device has lost it.
    void Forget() { m_id = kNoDeviceObject; }

    // The image stays empty for a square without a picture.
    bool LoadTexture(const TSource& source, z48POffscreen::PColorDepth depth, z48POffscreen& image) const;

private:
    void Free();

    CRenderer* m_renderer = nullptr;
    uint32_t m_id = kNoDeviceObject;
    bool m_isHighResolution = false;
    bool m_isMissing = false;
    z48PRetry m_loading;
};
