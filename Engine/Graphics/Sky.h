// The sky of a tilted view: a panorama that stands where the drawn ground ends and turns with the camera, and a band of
// haze on the ground before it, which hides that end.
//
// Each view has its own. It goes before the renderer. Engine thread only.
#pragma once

#include <array>

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Retry.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Geometry/Vector3.h"

class C3DCamera;
class CRenderer;

class CSky final : public z48PHeapObject, private IOpenGLStatus {
public:
    explicit CSky(CRenderer& renderer);
    ~CSky() override;
    CSky(const CSky&) = delete;
    CSky& operator=(const CSky&) = delete;

    // These show from the next update on.
    void SetEnabled(bool enabled) { m_isEnabled = enabled; }
    bool IsEnabled() const { return m_isEnabled; }
    // At the horizon. Their alpha does not count.
    void SetDayBandColour(TRgba colour);
    void SetNightBandColour(TRgba colour);

    struct TView {
        bool isTilted = false;
        bool hasHaze = true;     // pictures of the ground need none
        bool isPrecise = false;  // the device's numbers let the panorama stand close to the far plane
    };
    // To be called when the camera has been updated.
    void Update(const C3DCamera& camera, const TView& view);
    // In pixels.
    int32_t GetSkyHeight() const { return m_skyHeight; }
    int32_t GetBandHeight() const { return m_bandHeight; }
    // The part of the screen below the sky.
    const recti& GetLabelArea() const { return m_labelArea; }

    // Over the map, in this order.
    void Draw(bool night, uint8_t alpha);
    void DrawBand(bool night, uint8_t alpha);

private:
    // A strip of two triangles, in 1/32 map units.
    struct TQuad {
        std::array<vec3i, 4> corners;
        std::array<z48PVec2<float>, 4> texCoords;
    };
    // By day or by night. Textures are made when they are first needed.
    struct TLook {
        const char16_t* panoramaFile;
        TRgba top;  // of the band
        TRgba bottom;
        uint32_t panorama = kNoDeviceObject;
        bool isMissing = false;  // the panorama
        z48PRetry loading = {};
        uint32_t band = kNoDeviceObject;
    };
    struct THorizon;

    void OnResetContext() override;
    void SetBandColours(TLook& look, TRgba top, TRgba bottom);

    void BuildPanels(const C3DCamera& camera, const THorizon& horizon);
    void BuildBand(const C3DCamera& camera, const THorizon& horizon);

    bool LoadPanorama(TLook& look);
    uint32_t MakeGradientTexture(TRgba top, TRgba bottom);
    void DrawQuads(std::span<const TQuad> quads, uint32_t texture, TRgba color, bool blend);

    CRenderer& m_renderer;
    TLook m_day = {u"horz_d.stx", 0xFFFFA968, 0x00FFA968};
    TLook m_night = {u"horz_n.stx", 0xFF150E02, 0x00150E02};
    bool m_isEnabled = true;

    // As of the last update.
    bool m_isVisible = false;
    bool m_isBandVisible = false;
    int32_t m_skyHeight = 0;
    int32_t m_bandHeight = 0;
    recti m_labelArea;
    std::array<TQuad, 3> m_panels;  // one above the other
    TQuad m_band;
};
