// Names, shields and symbols on the map: collects those of a frame, finds places for them and draws them.
//
// There is one, which the scene owns. It works for one view at a time, and it must go before the renderer does.
// Engine thread only.
#pragma once

#include <memory>
#include <span>

#include "Engine/Api/Forward.h"
#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Managers/Labels/LabelViewState.h"
#include "Platform/IO/ChunkTable.h"

class CRenderer;
class CTextureAtlas;
struct TSymbolMetrics;
struct TTextureParam;

class CLabelMgr final : public z48PHeapObject, private IOpenGLStatus {
public:
    explicit CLabelMgr(CRenderer& renderer);
    ~CLabelMgr() override;
    CLabelMgr(const CLabelMgr&) = delete;
    CLabelMgr& operator=(const CLabelMgr&) = delete;

    // --- Set-up

    // Needs no graphics context. False without memory.
    bool Init();
    // Null for none. The state must stay until another is chosen.
    void SetView(TLabelViewState* view) { m_view = view ? view : &m_noView; }
    // Font sizes are millimetres. The larger density counts, and 96 at least.
    void SetDpi(const vec2i& dpi);
    int32_t GetDpi() const { return m_dpi; }
    void SetSymbolMetrics(const TSymbolMetrics& symbols);

    // The whole icon, in the size of the parameters. The texture stays ours and is good until the next is asked for;
    // kNoDeviceObject when none can be made.
    uint32_t GetSymbolTexture(const z48Api::IIcon& icon, const TTextureParam& param);

    // --- Where labels may stand, in pixels of the screen

    void SetScreenRect(const recti& rect);
    const recti& GetScreenRect() const { return m_view->screen; }
    // For a camera that looks straight down: the screen, and around it the points whose names may reach into it.
    void UpdateViewRect();
    // The place on the map becomes its pixel.
    bool IsInViewRect(vec2i& point) const;
    // The map service has turned them with the screen.
    void SetNoLabelsRectangles(std::span<const recti> rects) {
        m_view->noLabelRects.assign(rects.begin(), rects.end());
    }
    std::span<const recti> GetNoLabelsRectangles() const { return m_view->noLabelRects; }
    // Off while the view shows more roads than can be named in the time of a frame.
    void SetStreetNameSwitch(bool on) { m_streetNames = on; }

    // --- The frame, in this order

    void CollectLabels();
    void PrepareFrame();
    // While the view moves, streets and areas go without their names.
    void Draw(bool streetPass, bool areaPass);
    void DrawDeferredPois();

    // --- The labels that have been collected

    void ClearLabels(bool releaseSources = false);
    // Those of tiles that are no longer loaded; the sources of the others learn that they have a label.
    void RemoveStaleLabels();
    void RemoveOwnedLabels();  // of the map's extensions and of landmarks
    void RemoveRoadBlockLabels();
    void RemoveSpecialLabels();  // of the world map

    // --- The places that they have got

    // The next frame places all of them anew.
    void InvalidateCache() { m_view->isCacheInvalid = true; }
    bool HasCacheBox() const { return !m_view->cacheBox.IsEmpty(); }
    void ClearLabelCache();
    // Forgets which names stand where.
    void ClearLabelMaps();
    // The map has moved by so many pixels.
    void ShiftLabels(int32_t dx, int32_t dy);
    // No other countries are named than now: while the view zooms out, and while it is drawn again and again.
    void RequestNamesOnMove();
    void RequestNamesOnRefresh();

private:
    static constexpr int32_t kLeastDpi = 96;

    void OnResetContext() override;

    CRenderer& m_renderer;
    TLabelViewState m_noView;
    TLabelViewState* m_view = &m_noView;

    int32_t m_dpi = kLeastDpi;
    vec2i m_symbolAnchor;  // the point of a symbol that stands on its place, in percent of its size
    bool m_streetNames = true;

    // Icons are uploaded to these when they are first drawn. Null until Init has succeeded.
    std::unique_ptr<CTextureAtlas> m_atlasLarge;
    std::unique_ptr<CTextureAtlas> m_atlasSmall;
    z48PChunkTable<uint64_t, uint32_t> m_symbolTextures;  // by icon and size
};
