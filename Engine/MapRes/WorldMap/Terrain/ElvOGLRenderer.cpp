/*
 * Gathers terrain patches into one renderer batch for each square, between a Begin and an End that
 * switch the depth and texture states on and off. RenderStart opens the batch, DrawPatch adds to
 * it and RenderEnd ends it. m_isSquareOpen remembers a batch that was begun but not ended, so that
 * the next RenderStart or End can discard it.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElvOGLRenderer.h"

#include "Engine/Graphics/Renderer.h"

void CElvOGLRenderer::Begin() {
    CRenderer& renderer = GetRenderer();
    renderer.EnableState(RS_DEPTH_TEST);
    renderer.SetFillMode(true);
    renderer.EnableState(RS_TEXTURE);
    renderer.DisableState(RS_BLEND);
    renderer.SetColor(z48MakeRgba(255, 255, 255));
}

void CElvOGLRenderer::End() {
    DropOpenSquare();
    GetRenderer().DisableState(RS_DEPTH_TEST);
    GetRenderer().DisableState(RS_TEXTURE);
}

bool CElvOGLRenderer::RenderStart(uint32_t texture) {
    // This comes before the drop, so a missing texture leaves a square that is still open as it
    // was.
    if (texture == kNoDeviceObject) return false;
    DropOpenSquare();
    CRenderer& renderer = GetRenderer();
    renderer.UseTexture(texture);
    renderer.SetTextureWrap(false, false);
    renderer.GetBuffer().Begin(m_isTextured ? EBatch::Triangles : EBatch::Edges, false);
    m_isSquareOpen = true;
    return true;
}

void CElvOGLRenderer::RenderEnd() {
    GetRenderer().GetBuffer().End();
    m_isSquareOpen = false;
}

void CElvOGLRenderer::DropOpenSquare() {
    // The flag is cleared as it is read, so a second call discards nothing.
    if (std::exchange(m_isSquareOpen, false)) GetRenderer().GetBuffer().Discard();
}

bool CElvOGLRenderer::DrawPatch(const TElevationVertexBuffer& patch, uint32_t flags) {
    const std::span<const vec3i> vertices = patch.GetPositions();
    // This also keeps front() below from an empty list, as long as each position has its texture
    // coordinate.
    if (vertices.size() < 3) return false;
    GetRenderer().DrawPolygon3D({.vertexCount = static_cast<int32_t>(vertices.size()),
                                 .vertices = vertices.data(),
                                 .texCoords = &patch.GetTexCoords().front().x,
                                 .flags = flags},
                                true);
    return true;
}

void CElvOGLRenderer::ToggleTexturing() {
    if (m_scene.IsTerrainShown()) m_isTextured = !m_isTextured;
}
