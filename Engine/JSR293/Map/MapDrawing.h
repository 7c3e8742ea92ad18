// What the host draws on top of a view. It goes to the surface whose context is current, with the renderer as it is.
#pragma once

#include "Engine/Api/MapDrawing.h"

class CMapService;
class CRenderer;

class CMapDrawing final : public z48Api::IMapDrawing {
public:
    CMapDrawing(CMapService& service, CRenderer& renderer) : m_service(service), m_renderer(renderer) {}

    int32_t CreateTexture(z48Api::IBitmap& bitmap) override;
    void DeleteTexture(int32_t texture) override;
    void DrawTexture(int32_t texture, const z48Api::TRect& rect, double u, double v) override;

    void SetColor(z48Api::TRgba colour) override;
    void SetBlending(bool on) override;
    void DrawRectangle(const z48Api::TRect& rect, bool filled) override;
    void DrawText(const z48Api::IString& text, int32_t x, int32_t y) override;
    void SetProjection2D(bool on) override;

    void SetWatermarkEnabled(bool on) override;

private:
    CMapService& m_service;
    CRenderer& m_renderer;
};
