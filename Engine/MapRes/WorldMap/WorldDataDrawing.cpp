// How is the flat world map drawn? Lands first, waters over them, borders on top; the sea is the background.
#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr uint8_t kOpaque = 255;
constexpr int32_t kBorderWidth = 1;  // pixels

TRgba Fade(TRgba color, const TWorldStyle& style) {
    // At full opacity a colour keeps its own alpha; below that, the alpha of the style is used in
    // its place.
    return style.alpha == kOpaque ? color : WithAlpha(color, style.alpha);
}

// Calls draw(data, canvas) for each place at which the square is seen.
template <class F>
void ForEachCopy(CRenderer& renderer, const TWorldView& view, const CVisibleSquare& square, F draw) {
    for (size_t copy = 0; copy < kWorldCopyShifts.size(); ++copy) {
        const int32_t shift = kWorldCopyShifts[copy];
        // The canvas gets the view's box moved the opposite way, so that it fits the square's own
        // coordinates. For the copy at -kWorldWidth the box moves east by kWorldWidth.
        if (square.HasCopy(copy)) draw(square.GetData(), TSquareCanvas{renderer, shift, view.bounds - vec2i(shift, 0)});
    }
}

struct TBatchForm {
    EBatch kind;
    TRgba color;
    bool isShaded = false;
};

template <class F>
void DrawBatch(CRenderer& renderer, const TWorldView& view, const TBatchForm& form, F draw) {
    renderer.SetColor(form.color);
    renderer.SetFillMode(form.kind == EBatch::Triangles);
    // All squares and their copies go into a single batch, which is possible because they share
    // one colour and no texture.
    renderer.GetBuffer().Begin(form.kind, false, form.isShaded);
    for (const CVisibleSquare& square : view.squares) ForEachCopy(renderer, view, square, draw);
    renderer.GetBuffer().End();
    // Filling is switched on again after lines, for whatever is drawn next.
    renderer.SetFillMode(true);
}

}  // namespace

void CWorldData::Render() {
    const TWorldView* const view = GetView();
    if (!view) return;
    const TWorldStyle style = m_scene.GetStyle();
    if (style.alpha == 0) return;

    CRenderer& renderer = m_scene.GetRenderer();
    renderer.UseSecondBuffer(false);
    // The drawing methods below change blending, texture and other states as they need; the pop at
    // the end brings back those of the caller.
    renderer.PushStates();
    renderer.DisableState(RS_CULL_FACE);  // the file's triangles turn either way
    renderer.DisableState(RS_TEXTURE);
    // Satellite pictures take the place of lands and waters, but borders are still drawn over
    // them.
    if (!m_scene.IsSatelliteShown()) {
        // This uses the choice of the last Culling, which also decided what was loaded, and does
        // not look at the height again.
        view->isPlain ? DrawPlainLands(*view, style) : DrawTexturedLands(*view, style);
        DrawWaters(*view, style);
    }
    DrawBorders(*view, style);
    renderer.PopStates();
}

void CWorldData::DrawPlainLands(const TWorldView& view, const TWorldStyle& style) {
    CRenderer& renderer = m_scene.GetRenderer();
    renderer.SetBlending(style.alpha != kOpaque);
    DrawBatch(renderer, view, {EBatch::Triangles, Fade(style.land, style), true},
              std::mem_fn(&CSquareData::RenderLands));
}

void CWorldData::DrawTexturedLands(const TWorldView& view, const TWorldStyle& style) {
    CRenderer& renderer = m_scene.GetRenderer();
    renderer.SetBlending(style.alpha != kOpaque);
    // White leaves the colours of the pictures as they are, and only the alpha fades them.
    renderer.SetColor(z48MakeRgba(255, 255, 255, style.alpha));
    renderer.SetFillMode(true);
    renderer.EnableState(RS_TEXTURE);
    for (const CVisibleSquare& square : view.squares) {
        const TSquareKey& key = square.GetData().GetKey();
        if (key.opening != m_opening) continue;  // its picture lay in a file that is gone
        // A square whose picture can't be used is skipped before its batch begins. Each square
        // needs a batch of its own here, as each has its own texture.
        if (!square.GetData().GetTexture().Use(renderer, {*m_reader, key.index, key.level, style.water})) continue;
        renderer.GetBuffer().Begin(EBatch::Triangles, false);
        ForEachCopy(renderer, view, square, [this](CSquareData& data, const TSquareCanvas& canvas) {
            m_clipsToLands ? data.RenderTexturedLands(canvas) : data.RenderTexturedSquare(canvas);
        });
        renderer.GetBuffer().End();
    }
    renderer.DisableState(RS_TEXTURE);
}

void CWorldData::DrawWaters(const TWorldView& view, const TWorldStyle& style) {
    CRenderer& renderer = m_scene.GetRenderer();
    // Blending stays on even at full opacity, since Fade then leaves the water colour its own
    // alpha.
    renderer.SetBlending(true);
    DrawBatch(renderer, view, {EBatch::Triangles, Fade(style.water, style)}, std::mem_fn(&CSquareData::DrawWaters));
}

void CWorldData::DrawBorders(const TWorldView& view, const TWorldStyle& style) {
    CRenderer& renderer = m_scene.GetRenderer();
    renderer.SetBlending(style.alpha != kOpaque);
    renderer.SetPenWidth(kBorderWidth);
    const TRgba color = Fade(style.border, style);
    if (style.deviceLines) {
        DrawBatch(renderer, view, {EBatch::Lines, color}, std::mem_fn(&CSquareData::DrawBorderLines));
        return;
    }
    const TCameraOrigin& camera = renderer.GetSceneMgr().GetCameraOrigin();
    // Map units are narrower on the screen eastward by longitudeScale, so a pixel spans more of
    // them. With 10 units per pixel and a scale of 0.5 it spans 20, which are then turned into
    // fine units.
    const float pixelEastward = camera.unitsPerPixel / camera.longitudeScale * kFineUnits;
    // The pen takes half the width, to be laid on either side of the line. The product is a float
    // before it is halved; in whole numbers, half of a width of 1 would be 0.
    const TThickPen pen = {kBorderWidth * pixelEastward / 2, camera.longitudeScale};
    DrawBatch(renderer, view, {EBatch::Triangles, color},
              [&pen](CSquareData& data, const TSquareCanvas& canvas) { data.DrawBorders(canvas, pen); });
}
