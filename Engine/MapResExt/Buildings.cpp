/*
 * Draws the buildings of the visible map tiles and keeps a list of their categories. Draw asks the
 * view for the look, sets up the light and then runs one CBuildingPass, which draws the detailed
 * models first and the plain shapes after them. Both walk the visible tiles of the map anew, as
 * nothing is stored here between frames but the categories and the current dataset. The pass
 * changes many render states, and its destructor puts them in order again.
 */
#include "Engine/MapResExt/Buildings.h"

#include <limits>

#include "Engine/Graphics/Renderer.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Engine/QTMap/TileBuildings.h"

namespace {

// While the view moves no labels are added, and the call still reports success.
class CBuildingCategory final : public CMapResExtCategory {
public:
    CBuildingCategory(CMapResExt& extension, const IBuildingScene& view, int32_t id, z48PWTextRef name,
                      float maxAltitude)
        : CMapResExtCategory(extension, id, name, maxAltitude), m_view(view) {}

    // Buildings come with their tiles, and have no names to be listed by.
    bool LoadItemsInEnvelope(const z48PEnvelopei&) override { return true; }
    bool AddLabelObjects(TOwnedLabels& labels) override {
        constexpr int32_t kExtrasLabel = 89;
        return m_view.IsViewMoving() || AddLabelsOfKind(kExtrasLabel, labels);
    }

private:
    const IBuildingScene& m_view;
};

// One frame's drawing. It leaves the render states as others expect them, however it ends.
class CBuildingPass {
public:
    CBuildingPass(const CQTMapMgr& map, CBuildingRenderer& buildings, const TBuildingLook& look)
        : m_map(map), m_buildings(buildings), m_renderer(buildings.GetRenderer()), m_look(look) {
        for (const ERenderState state : {RS_DEPTH_TEST, RS_RESCALE_NORMAL, RS_BLEND}) m_renderer.EnableState(state);
        m_renderer.DisableState(RS_CULL_FACE);  // ground plans run either way round
        m_renderer.SetFillMode(true);
    }
    ~CBuildingPass() {
        // An exception can leave a batch open in the middle of a drawing step, so this is ended
        // before the states change.
        m_renderer.GetBuffer().End();
        m_renderer.SetFillMode(true);
        m_renderer.ColorMask(true, true, true, true);
        m_renderer.DepthMask(true);
        m_renderer.ResetPolygonOffset();
        for (const ERenderState state :
             {RS_DEPTH_TEST, RS_RESCALE_NORMAL, RS_BLEND, RS_TEXTURE, RS_LIGHTING, RS_ALPHA_TEST}) {
            m_renderer.DisableState(state);
        }
    }
    CBuildingPass(const CBuildingPass&) = delete;
    CBuildingPass& operator=(const CBuildingPass&) = delete;

    void DrawModels() {
        constexpr float kAmbient = 0.4f, kDiffuse = 0.6f;
        m_renderer.EnableState(RS_LIGHTING);
        m_renderer.EnableState(RS_ALPHA_TEST);
        m_renderer.DisableState(RS_TEXTURE);
        // The two shares add up to 1 for a surface that faces the sun. After sunset the diffuse
        // share is 0, and all sides get the same 0.4.
        m_renderer.SetSunLight(m_buildings.GetLight(), kAmbient, m_buildings.IsSunDown() ? 0 : kDiffuse, 0);
        ForEachQuarter([&](const CTileBuildings& tile, TBuildingSubtile& quarter) {
            for (const auto& model : quarter.models) {
                if (!model->IsShown()) continue;
                model->QueueDraw(m_buildings, tile, m_look.alpha);
                m_buildings.CastShadow(model->GetMesh());
            }
        });
        m_renderer.DisableState(RS_ALPHA_TEST);
        m_renderer.DisableState(RS_LIGHTING);
    }

    // Walls let the ground shine through, but not each other: first only their depth is drawn, a little further away,
    // and then what is nearest in each pixel.
    void DrawShapes() {
        bool hasShapes = false;
        ForEachShape([&](TParts parts, const vec2i& corner) {
            hasShapes = true;
            m_buildings.CastShadow(parts, corner);
        });
        // Nothing has been changed up to here, so leaving early needs no cleaning up.
        if (!hasShapes) return;

        m_renderer.ColorMask(false, false, false, false);
        // The offset pushes the stored depth back a little, so that the same walls pass the depth
        // test when they are drawn again in colour. Without it both passes would compete at equal
        // depth.
        m_renderer.SetPolygonOffset(1, 1);
        DrawStrips();
        m_renderer.ResetPolygonOffset();
        m_renderer.ColorMask(true, true, true, true);
        // The depth is complete by now. The blended walls are only tested against it and do not
        // change it.
        m_renderer.DepthMask(false);

        const bool isTextured = m_buildings.UseWallTexture(m_look.color);
        if (isTextured) m_renderer.EnableState(RS_TEXTURE);
        // White leaves the colours of the texture as they are; without a texture the walls get the
        // plain colour of the look. The alpha is that of the look in both cases.
        m_renderer.SetColor(WithAlpha(isTextured ? UINT32_MAX : m_look.color, m_look.alpha));
        DrawStrips();
        if (m_look.hasOutlines) DrawOutlines();
    }

private:
    using TParts = CBuildingRenderer::TParts;

    void DrawStrips() {
        m_buildings.BeginStrips();
        ForEachShape([&](TParts parts, const vec2i& corner) { m_buildings.AddBuilding(parts, corner); });
        m_buildings.EndStrips();
    }

    // Leaves the fill mode off and the depth mask as DrawShapes has set it; the destructor of the
    // pass resets both. It therefore has to stay the last step.
    void DrawOutlines() {
        m_renderer.SetFillMode(false);
        m_renderer.SetPenWidth(1);
        m_buildings.UseShadeTexture() ? m_renderer.EnableState(RS_TEXTURE) : m_renderer.DisableState(RS_TEXTURE);
        // The top byte is set to 255, so the look's alpha does not apply to the lines: 0x00804020
        // becomes 0xFF804020.
        m_renderer.SetColor(m_look.color | 0xFF000000);
        m_renderer.GetBuffer().Begin(EBatch::Lines, false);
        ForEachShape([&](TParts parts, const vec2i& corner) { m_buildings.AddBuildingEdges(parts, corner); });
        m_renderer.GetBuffer().End();
    }

    template <class Visit>
    void ForEachQuarter(Visit visit) const {
        for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
            CTileBuildings* const tile = node->role.buildings ? node->GetBuildingData() : nullptr;
            if (!tile) continue;
            for (TBuildingSubtile& quarter : tile->GetData().quarters) visit(*tile, quarter);
        }
    }
    template <class Visit>
    void ForEachShape(Visit visit) const {
        ForEachQuarter([&](const CTileBuildings&, TBuildingSubtile& quarter) {
            for (CBuildingShape& shape : quarter.shapes) {
                // Shapes whose geometry cannot be prepared are skipped in each walk. The corner is
                // the minimum of the envelope and goes along with the parts to the renderer.
                if (shape.IsShown() && shape.PrepareGeometry()) visit(shape.GetParts(), shape.GetEnvelope().GetMin());
            }
        });
    }

    const CQTMapMgr& m_map;
    CBuildingRenderer& m_buildings;
    CRenderer& m_renderer;
    const TBuildingLook m_look;
};

}  // namespace

// The dataset is not owned, and after this call the pointer is only compared with null. Passing
// null keeps the categories and the active state.
void CBuildings::SetCurrentDataset(const CBuildingDataset* dataset) {
    m_dataset = dataset;
    if (!dataset) return;
    const bool wasActive = IsActive();
    for (const uint32_t stored : dataset->GetCategories()) {
        const auto id = static_cast<int32_t>(stored);
        // Ids that are known already are skipped: with 1 and 2 present, a dataset with 2 and 3
        // adds only 3. The largest float as altitude means that no height rules the category out.
        if (!GetCategory(id)) AddCategory(CreateCategory(id, u"Categ", std::numeric_limits<float>::max()));
    }
    // Puts back the state from before, whatever adding categories has done to it.
    SetActive(wasActive);
}

std::unique_ptr<CMapResExtCategory> CBuildings::CreateCategory(int32_t id, z48PWTextRef name, float maxAltitude) {
    return std::make_unique<CBuildingCategory>(*this, m_view, id, name, maxAltitude);
}

uint32_t CBuildings::GetCategoryCount(ECategories which) const {
    if (which == ECategories::All) return GetCategoryCount();
    if (which != ECategories::OfCurrentDataset) return 0;
    // A dataset names its categories, but counts no items for them.
    return m_dataset ? 0 : GetCategoryCount();
}

bool CBuildings::UpdateVisibility(float) {
    SetActive(m_view.IsBuildingLayerVisible());
    return true;
}

bool CBuildings::Draw() {
    const CQTMapMgr* const map = m_view.GetShownMap();
    // PrepareBuildings changes the view, so it is not called when no visible tile has buildings.
    if (!map || std::ranges::none_of(map->GetVisibleNodes(), &CQTreeNode::GetBuildingData)) return true;
    const TBuildingLook look = m_view.PrepareBuildings();
    CBuildingRenderer& renderer = m_view.GetBuildingRenderer();
    // What was collected earlier has to go before the pass casts new shadows, and the light has to
    // be current before DrawModels reads it.
    renderer.DiscardCollected();
    renderer.UpdateLight(look.place);
    CBuildingPass pass(*map, renderer, look);
    pass.DrawModels();
    pass.DrawShapes();
    return true;
}

void CBuildings::ResetTextures() {
    m_view.GetBuildingRenderer().ForgetTextures();
}
