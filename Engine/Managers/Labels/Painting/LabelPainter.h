// Paints labels that have been placed, and keeps the textures of icons. It must go before the renderer does.
// Engine thread only.
#pragma once

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Managers/Labels/Painting/IconAtlas.h"
#include "Engine/Managers/Labels/Painting/PlacedLabels.h"

class CLabelPainter final : private IOpenGLStatus {
public:
    enum class ELayer : bool { Usual, OnTop };

    explicit CLabelPainter(CRenderer& renderer);
    ~CLabelPainter() override;
    CLabelPainter(const CLabelPainter&) = delete;
    CLabelPainter& operator=(const CLabelPainter&) = delete;

    // Needs no graphics context. False without memory.
    bool Init();

    // Shapes, then icons, then texts; whatever the projection is.
    void DrawCachedLabels(const CPlacedLabels& labels, ELayer layer);

    // The small page has finer colours, and room for icons of up to 30 pixels.
    CIconAtlas& GetAtlas(bool small = false) { return small ? m_smallAtlas : m_atlas; }
    // The whole icon, in the size of the parameters. The texture stays ours and is good until the next is asked for;
    // kNoDeviceObject when none can be made.
    uint32_t GetSymbolTexture(const z48Api::IIcon& icon, const TTextureParam& param);

private:
    void OnResetContext() override;

    void DrawShape(const CPlacedLabels::TShape& shape);
    void DrawIcon(const CPlacedLabels::TIcon& icon);
    void DrawText(const CPlacedLabels::TText& style, z48PWTextRef text);

    CRenderer& m_renderer;
    CIconAtlas m_atlas{m_renderer, TColorFormat::Rgba4444, {1024, 512}};
    CIconAtlas m_smallAtlas{m_renderer, TColorFormat::Rgba, {32, 256}};
    z48PChunkTable<uint64_t, uint32_t> m_symbolTextures;  // by icon and size
};
