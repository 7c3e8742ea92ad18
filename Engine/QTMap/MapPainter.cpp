/*
 * Paints a map from the bottom up: areas, road blocks, tunnels, minor roads, motorways, then the
 * areas that belong above roads, and last a pattern for missing tiles. The constructor saves the
 * renderer's states and the destructor brings them back, so a painter lives for one drawing.
 * Shapes are collected in the renderer's buffers, and a batch has to end before a state that
 * concerns it changes. Steps answer false when a shape fails, which stops the rest. The stencil
 * mask that the first area pass makes is used again after the roads.
 */
#include "Engine/QTMap/MapPainter.h"

#include <algorithm>
#include <cmath>

#include "Engine/Camera/ScreenShading.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

using enum z48Api::ILayerManager::EGroup;
using ELine = CLayerMgr::ELine;

namespace {

constexpr uint32_t kAllBits = 0xFFFFFFFF;
constexpr uint32_t kLastRoadClass = CRoaTileData::kClasses - 1;

// Classes 0 and 4 share the last colour.
CLayer::EProperty GetRoadBlockProperty(int32_t colorClass) {
    switch (colorClass) {
        case 1:
            return eColor2;
        case 2:
            return eColor1;
        case 3:
            return eColor0;
        default:
            return eColor3;
    }
}

// Null when the tile shows none.
CAraTileData* GetAreas(const CQTreeNode& node) {
    return node.role.areas ? node.GetAraTileData() : nullptr;
}

// The squares of a chessboard along one side of a tile, in 1/32 map units.
class CSquares {
public:
    // Their number is made even, so that the boards of two tiles fit together.
    CSquares(int32_t from, int32_t to, double count) : m_from(from * kFineUnits) {
        // At least one square, and no more than one for each map unit before the count is made
        // even. A side of 100 units with a count of 7 gets 8 squares of 3200 / 8 = 400 fine units.
        // The side must not be empty, or the limits of the clamp would cross.
        m_count = std::clamp(z48Round<int32_t>(count), 1, to - from);
        m_count += m_count % 2;
        m_size = static_cast<double>(to - from) * kFineUnits / m_count;
    }

    int32_t GetCount() const { return m_count; }
    // Worked out from the index and not summed up, so rounding errors do not grow and neighbours
    // share their edge exactly.
    int32_t GetEdge(int32_t square) const { return m_from + z48Round<int32_t>(square * m_size); }
    // The nearest one for a place beside the tile, which is told in map units.
    int32_t GetSquareAt(int32_t place) const {
        return std::clamp(z48Saturate<int32_t>((static_cast<double>(place) * kFineUnits - m_from) / m_size), 0,
                          m_count - 1);
    }

private:
    int32_t m_from;
    int32_t m_count;
    double m_size;
};

}  // namespace

// The number of limits that the value has reached: 25 gives 0, 26 gives 1, 75 gives 2, 100 gives 3
// and 101 or more gives 4.
int32_t GetRoadBlockColorClass(uint8_t value) {
    constexpr uint8_t kLeastValues[] = {26, 75, 100, 101};  // from class 1 on
    return static_cast<int32_t>(std::ranges::upper_bound(kLeastValues, value) - kLeastValues);
}

TRgba GetRoadBlockColor(const CLayerMgr& layers, int32_t colorClass) {
    TRgba color = 0;
    layers.GetLayerColor(eRoutes, eRouteRoadBlock, GetRoadBlockProperty(colorClass), color);
    return color;
}

void SetRoadBlockColor(CLayerMgr& layers, int32_t colorClass, TRgba color) {
    layers.SetLayerColor(eRoutes, eRouteRoadBlock, GetRoadBlockProperty(colorClass), color);
}

CMapPainter::CMapPainter(const CQTMapMgr& map, const TMapPainting& painting, z48std::vector<recti>& arrowBoxes)
    : m_map(map),
      m_painting(painting),
      m_view(painting.view),
      m_layers(painting.layers),
      m_renderer(m_view.GetRenderer()),
      m_arrowBoxes(arrowBoxes),
      m_showsTunnels(m_layers.GetLayerVisibility(eRoads, eTunnel)),
      m_marksTollRoads(m_layers.GetLayerVisibility(eSymbols, eTollWay)) {
    m_renderer.PushStates();
    // Outlines of areas run either way round, and the strip of a wide line folds over in a narrow bend.
    m_renderer.DisableState(RS_CULL_FACE);
    m_renderer.SetBlending(painting.fadeLevel != 255);
}

// A step that fails returns with its batch still open, so both buffers are ended here, before the
// states go back. The pen may still have the width of the railways.
CMapPainter::~CMapPainter() {
    m_renderer.UseSecondBuffer(false);
    m_renderer.GetFirstBuffer().End();
    m_renderer.GetSecondBuffer().End();
    m_renderer.SetPenWidth(1);
    m_renderer.PopStates();
}

bool CMapPainter::Render() {
    if (!Z48_LOG_UNLESS(RenderAreas(), "Areas rendering failed!") ||
        !Z48_LOG_UNLESS(RenderLinks(), "Links rendering failed!") ||
        !Z48_LOG_UNLESS(RenderAreasPostLinks(), "Areas post links rendering failed!")) {
        return false;
    }
    if (m_painting.marksMissingTiles) RenderMissingTiles();
    return true;
}

TRgba CMapPainter::GetColor(ELayerGroup group, uint32_t layer, CLayer::EProperty property) const {
    TRgba color = 0;
    m_layers.GetLayerColor(group, layer, property, color);
    return color;
}

float CMapPainter::GetFullWidth(ELayerGroup group, uint32_t layer) const {
    return m_layers.GetScaledLineWidth(group, layer, ELine::Inner) +
           m_layers.GetScaledLineWidth(group, layer, ELine::Outline);
}

void CMapPainter::BeginBatch(TRgba color, bool shaded) {
    m_renderer.SetColor(color);
    m_renderer.GetFirstBuffer().Begin(EBatch::Triangles, false, shaded);
}

// The corners run round the rectangle, as a fan needs them.
void CMapPainter::DrawRect(const recti& rect, uint32_t flags) {
    const vec2i corners[] = {rect.GetMin(), rect.GetMaxXMinY(), rect.GetMax(), rect.GetMinXMaxY()};
    m_renderer.DrawPolygon3D(
        {.vertexCount = 4, .vertices = corners, .flags = PF_FAN | PF_WORLD | PF_2D | PF_INT_VERTEX | flags}, true);
}

// --- Areas

bool CMapPainter::RenderAreas() {
    m_painting.shading.PrepareAreaShading();
    RenderChildMask();
    UseChildMask(true);
    bool isDrawn = true;
    // Country borders wait for RenderAreasPostLinks, and so do railways when they lie above the
    // roads. The rest is painted in the order of the type numbers, later ones on top.
    for (uint32_t type = 0; type < eCountryBorder && isDrawn; ++type) {
        if (type != eRailway || !m_painting.hasRailwaysAboveRoads) isDrawn = RenderAreas(type);
    }
    UseChildMask(false);
    return isDrawn;
}

// Needs the stencil buffer and m_hasChildMask as RenderAreas left them, so it cannot run first.
bool CMapPainter::RenderAreasPostLinks() {
    UseChildMask(true);
    const bool isDrawn = (!m_painting.hasRailwaysAboveRoads || RenderAreas(eRailway)) && RenderAreas(eCountryBorder);
    UseChildMask(false);
    return isDrawn;
}

// A coarse tile that stands in for missing ones must not paint over those that are there. The stencil buffer counts for
// each pixel how many of these lie on it.
void CMapPainter::RenderChildMask() {
    const std::span<CQTreeNode* const> children = m_map.GetCoveredNodes();
    m_hasChildMask = std::ranges::any_of(children, [](const CQTreeNode* node) { return GetAreas(*node); });
    if (!m_hasChildMask) return;

    m_renderer.EnableState(RS_STENCIL_TEST);
    m_renderer.ClearStencil();
    // Only the stencil buffer is written. As the test asks for 0, a pixel is raised once at most:
    // it ends at 1 under a covered tile with areas and at 0 elsewhere.
    m_renderer.ColorMask(false, false, false, false);
    m_renderer.SetStencilFunc(EStencilFunc::Equal, 0, kAllBits);
    m_renderer.SetStencilOp(EStencilOp::Keep, EStencilOp::Keep, EStencilOp::Increment);
    BeginBatch(0, false);
    for (const CQTreeNode* node : children) {
        if (GetAreas(*node)) DrawRect(node->rect, 0);
    }
    m_renderer.GetFirstBuffer().End();
    // Alpha is written only while the map is faded, the same condition under which the constructor
    // turns blending on.
    m_renderer.ColorMask(true, true, true, m_painting.fadeLevel != 255);
    m_renderer.DisableState(RS_STENCIL_TEST);
}

void CMapPainter::UseChildMask(bool on) {
    if (!m_hasChildMask) return;
    on ? m_renderer.EnableState(RS_STENCIL_TEST) : m_renderer.DisableState(RS_STENCIL_TEST);
    m_renderer.SetStencilFunc(EStencilFunc::Equal, 0, kAllBits);
    // While areas are drawn the mask is read only, so it lasts until the areas above the roads.
    // Afterwards writing is allowed again, without which the next clearing would have no effect.
    m_renderer.StencilMask(on ? 0 : kAllBits);
}

// A type that is hidden, has no colour or would cover the imagery counts as drawn. Over imagery
// only the border types are left, which are lines.
bool CMapPainter::RenderAreas(uint32_t type) {
    if (!m_layers.GetLayerVisibility(eAreas, type)) return true;
    if (m_painting.isOverImagery && !CAraTileData::IsBorder(type)) return true;
    const std::optional<TRgba> color = GetAreaColor(type);
    if (!color) return true;
    // An inner width of 6 gives a pen of 3, and a width of 0 still gives 1.
    if (type == eRailway) {
        // The pen's width lies on either side.
        m_renderer.SetPenWidth(std::max(1, z48Round<int32_t>(m_layers.GetLineWidth(eAreas, type, ELine::Inner) / 2)));
    }

    BeginBatch(*color);
    const bool isDrawn = ForEachTileWithAreas([&](CAraTileData& areas) { return RenderAreasOfTile(areas, type); });
    // Only after the railways of all tiles, so that no tile paints its wide lines over the dashes
    // of another.
    if (isDrawn && type == eRailway) RenderRailwayInnerLines();
    return isDrawn;
}

// Ends the batch that is being collected. Stops when draw answers false.
template <class Draw>
bool CMapPainter::ForEachTileWithAreas(Draw draw) {
    COpenGLBuffer& batch = m_renderer.GetFirstBuffer();
    // Neither 1 nor 2, so that the first tile sets the test.
    int32_t limit = 0;
    bool isDrawn = true;
    for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
        if (!isDrawn || !GetAreas(*node)) continue;
        // A tile is drawn where no more children lie than itself.
        if (const int32_t own = node->role.isCovered ? 2 : 1; m_hasChildMask && own != limit) {
            limit = own;
            // What has been collected belongs to the old limit and must be drawn before the test
            // changes.
            batch.Flush();
            // Passes where the limit is greater than the stencil value. With 1 a coarse tile
            // paints only pixels at 0; with 2 a covered tile also paints its own pixels, which are
            // at 1.
            m_renderer.SetStencilFunc(EStencilFunc::Greater, limit, kAllBits);
        }
        isDrawn = draw(*GetAreas(*node));
    }
    batch.End();
    return isDrawn;
}

// Woods take the colour of the green areas. A type without a colour of its own borrows that of the
// type before it; type 0 has none before it, and its number less 1 would wrap round. With no
// colour at all the type is left out.
std::optional<TRgba> CMapPainter::GetAreaColor(uint32_t type) const {
    const uint32_t layer = type == eWood ? uint32_t{eGreen} : type;
    TRgba color = 0;
    if (!m_layers.GetLayerColor(eAreas, layer, type == eRailway ? eColor0 : eColor1, color) &&
        (type == 0 || !m_layers.GetLayerColor(eAreas, type - 1, eColor1, color))) {
        return std::nullopt;
    }
    return m_painting.fadeLevel == 255 ? color : WithAlpha(color, m_painting.fadeLevel);
}

// Shapes that are not visible count as drawn. The index runs on over them, so a message names the
// place in the tile's list.
bool CMapPainter::RenderAreasOfTile(CAraTileData& areas, uint32_t type) {
    int32_t index = 0;
    if (!CAraTileData::IsBorder(type)) {
        for (const CSMPAraData& area : areas.GetAreas(type)) {
            if (!Z48_LOG_UNLESS(!area.visible || area.Render(m_view), "Rendering of area %d with type %d failed!",
                                index, type)) {
                return false;
            }
            ++index;
        }
        return true;
    }
    for (const CBORAraData& line : areas.GetBorders(type)) {
        const bool isDrawn = !line.visible || (type == eRailway ? m_renderer.DrawThickPolyline(line.points, false, true)
                                                                : line.Render(m_view, type));
        if (!Z48_LOG_UNLESS(isDrawn, "Rendering of the area %d with the type %d failed!", index, type)) return false;
        ++index;
    }
    return true;
}

void CMapPainter::RenderRailwayInnerLines() {
    BeginBatch(GetColor(eAreas, eRailway, eColor1));
    ForEachTileWithAreas([&](CAraTileData& areas) {
        for (const CBORAraData& railway : areas.GetBorders(eRailway)) {
            if (railway.visible) RenderDashes(railway.GetDashes());
        }
        return true;
    });
}

// Each two points are one dash, and an odd point at the end is left out: five points give two
// dashes.
void CMapPainter::RenderDashes(std::span<const vec2i> dashes) {
    for (; dashes.size() >= 2; dashes = dashes.subspan(2)) {
        recti box(dashes[0] / kFineUnits, dashes[1] / kFineUnits);
        // Makes up for the fractions lost in the division, and gives a level or upright dash a box
        // with some extent.
        box.Inflate(1, 1);
        if (m_view.IsRectVisible(box)) m_renderer.DrawThickPolyline(dashes.first(2), true, true);
    }
}

// --- Roads

bool CMapPainter::RenderLinks() {
    m_painting.shading.PrepareRoadShading();
    return Z48_LOG_UNLESS(DoRenderRoadBlocks(), "Road blocks drawing failed!") &&
           Z48_LOG_UNLESS(RenderLinks({true, eMotorWay, kLastRoadClass}), "Rendering of the tunnels failed!") &&
           Z48_LOG_UNLESS(RenderLinks({false, eMotorWay + 1, kLastRoadClass}),
                          "Rendering of the minor links failed!") &&
           Z48_LOG_UNLESS(RenderLinks({false, eMotorWay, eMotorWay}), "Rendering of the major links failed!");
}

// They are wider than both their road and a route along it, and show on either side of these.
bool CMapPainter::DoRenderRoadBlocks() {
    if (m_map.GetRoadBlocks().empty() || !m_layers.GetLayerVisibility(eRoutes, eRouteRoadBlock)) return true;
    const float route = GetFullWidth(eRoutes, eRoute);
    const float border = m_layers.GetScaledLineWidth(eRoutes, eRouteRoadBlock, ELine::Outline);
    // No class, so the first link begins a batch. After that a new one begins only where the class
    // changes from one link to the next.
    int32_t colorClass = -1;
    for (const CQTMapMgr::TRoadBlockLink& block : m_map.GetRoadBlocks()) {
        if (const int32_t own = GetRoadBlockColorClass(block.value); own != colorClass) {
            colorClass = own;
            BeginBatch(GetRoadBlockColor(m_layers, colorClass));
        }
        // A road 8 wide, a route 12 wide and a border of 3 give 12 + 3 = 15.
        m_view.GetLineOffsets().SetWidths(0, std::max(GetFullWidth(eRoads, block.roadClass), route) + border);
        if (!Z48_LOG_UNLESS(block.link->RenderSurface(m_view, CLineOffsets::Second),
                            "DoRenderRoadBlocks: Rendering outer link failed!")) {
            return false;
        }
    }
    m_renderer.GetFirstBuffer().End();
    return true;
}

bool CMapPainter::RenderLinks(const TPass& pass) {
    if (pass.isTunnels && !m_showsTunnels) return true;
    // All outlines of the pass come before its inner lines. Where roads meet, the inner lines then
    // run into each other with no outline across them.
    if (!Z48_LOG_UNLESS(RenderOuterLinks(pass), "Do render minor outer links failed!") ||
        !Z48_LOG_UNLESS(RenderInnerLinks(pass), "Do render minor inner links failed!")) {
        return false;
    }
    // Tunnels get theirs with the other roads of their class.
    if (!pass.isTunnels) RenderOneWayArrows(pass);
    return true;
}

// The more important a road, the later it is drawn.
bool CMapPainter::RenderOuterLinks(const TPass& pass) {
    // Counts down without falling below 0, since the test comes before the step: from 3 to 1 it
    // visits 3, 2 and 1, and a lowest class of 0 works as well.
    for (uint32_t roadClass = pass.highestClass + 1; roadClass-- > pass.lowestClass;) {
        int32_t staysWhileMoving = 0;
        m_layers.GetLayerIntegerItemProperty(eRoads, roadClass, staysWhileMoving);
        // While the map moves, an outline is drawn only if its layer's property is not 0. The
        // inner line is drawn in any case.
        if (m_painting.isMoving && !staysWhileMoving) continue;
        if (!RenderClass(pass, roadClass, ELine::Outline)) return false;
    }
    return true;
}

bool CMapPainter::RenderInnerLinks(const TPass& pass) {
    for (uint32_t roadClass = pass.highestClass + 1; roadClass-- > pass.lowestClass;) {
        if (!RenderClass(pass, roadClass, ELine::Inner)) return false;
    }
    return true;
}

// Draws one line of one road class. An empty list, a hidden class or a line width of 0 is no
// failure.
bool CMapPainter::RenderClass(const TPass& pass, uint32_t roadClass, ELine line) {
    const TVisibleLinks& visible = m_map.GetVisibleLinks();
    const TVisibleLinks::TList& links = (pass.isTunnels ? visible.tunnels : visible.all)[roadClass];
    if (links.empty() || !m_view.IsRoadClassVisible(roadClass) || m_layers.GetLineWidth(eRoads, roadClass, line) == 0) {
        return true;
    }
    m_view.GetLineOffsets().SetWidths(m_layers.GetScaledLineWidth(eRoads, roadClass, ELine::Inner),
                                      m_layers.GetScaledLineWidth(eRoads, roadClass, ELine::Outline));
    const bool isOutline = line == ELine::Outline;
    if (isOutline) {
        // Outlines of toll roads are collected in the second buffer while the others go to the
        // first, so the links need no sorting by colour. Each colour is set just before its buffer
        // begins.
        m_renderer.SetColor(GetColor(eSymbols, eTollWay, eColor1));
        m_renderer.GetSecondBuffer().Begin(EBatch::Triangles, false, true);
    }
    BeginBatch(pass.isTunnels ? GetColor(eRoads, eTunnel, eColor1)
                              : GetColor(eRoads, roadClass, isOutline ? eColor0 : eColor1));

    constexpr uint32_t kFirstSmallRoads = 3, kLastSmallRoads = 8;
    const bool isFast = m_painting.allowsFastLinks && roadClass >= kFirstSmallRoads && roadClass <= kLastSmallRoads;
    for (const TVisibleLinks::TEntry& entry : links) {
        const CLink& link = *entry.link;
        // The tunnel pass has drawn these already. When tunnels are not shown as such, that pass
        // does nothing, and they are drawn here like other roads.
        if (!pass.isTunnels && m_showsTunnels && link.flags & CLink::Tunnel) continue;
        // Classes 3 to 8 may get a form chosen by the link's envelope; the other classes keep the
        // default form.
        const TOutlineForm form = isFast ? m_view.GetOutlineForm(link.GetEnvelope()) : TOutlineForm();
        if (!(isOutline ? DoRenderOuterLink(link, roadClass, form) : DoRenderInnerLink(link, roadClass, form))) {
            return false;
        }
    }
    m_renderer.GetFirstBuffer().End();
    m_renderer.GetSecondBuffer().End();
    return true;
}

bool CMapPainter::DoRenderOuterLink(const CLink& link, uint32_t roadClass, const TOutlineForm& form) {
    m_renderer.UseSecondBuffer(m_marksTollRoads && link.flags & CLink::SecondOutline);
    const bool isDrawn = link.RenderSurface(m_view, CLineOffsets::Second, form);
    // Switched back before the result is looked at, so that a failure does not leave later shapes
    // in the wrong buffer.
    m_renderer.UseSecondBuffer(false);
    return Z48_LOG_UNLESS(isDrawn, "Rendering of link %d with type %d failed!", link.record, roadClass);
}

bool CMapPainter::DoRenderInnerLink(const CLink& link, uint32_t roadClass, const TOutlineForm& form) {
    return Z48_LOG_UNLESS(link.RenderSurface(m_view, CLineOffsets::First, form),
                          "Rendering of link with type %d failed!", roadClass);
}

// Takes the links from the list of all roads and leaves out no tunnels. The line width is set anew
// for each class.
void CMapPainter::RenderOneWayArrows(const TPass& pass) {
    if (!m_layers.GetLayerVisibility(eSymbols, eOneWay)) return;
    BeginBatch(GetColor(eSymbols, eOneWay, eColor1), false);
    for (uint32_t roadClass = pass.highestClass + 1; roadClass-- > pass.lowestClass;) {
        CLink::TArrows arrows;
        arrows.lineWidth = m_layers.GetScaledLineWidth(eRoads, roadClass, ELine::Inner);
        for (const TVisibleLinks::TEntry& entry : m_map.GetVisibleLinks().all[roadClass]) {
            entry.link->RenderStreetDirections(m_view, arrows, m_arrowBoxes);
        }
    }
    m_renderer.GetFirstBuffer().End();
}

// --- Tiles that are still to come

void CMapPainter::RenderMissingTiles() {
    constexpr TRgba kPatternColor = 0x80D8D8D8;
    // The pattern needs blending even when the map itself is not faded.
    m_renderer.SetBlending(true);
    BeginBatch(kPatternColor, false);
    for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
        if (node->HasData()) continue;
        // The pattern of a larger tile covers it.
        const uint32_t level = node->id.GetLevel();
        // Looks one and two levels up: for a tile of level 5 at levels 4 and 3. The tests of the
        // level keep the subtraction from wrapping round at the top.
        if (level >= 1 && IsMissing(node->id.GetAncestor(level - 1))) continue;
        if (level >= 2 && IsMissing(node->id.GetAncestor(level - 2))) continue;
        RenderNoDataPattern(node->rect);
    }
    m_renderer.GetFirstBuffer().End();
}

// The binary search relies on the visible nodes being sorted by id. It finds the first id that is
// not smaller, so equality is tested as well. A tile that is not among the visible nodes does not
// count as missing.
bool CMapPainter::IsMissing(TTileId tile) const {
    const std::span<CQTreeNode* const> nodes = m_map.GetVisibleNodes();
    const auto at = std::ranges::lower_bound(nodes, tile, {}, &CQTreeNode::id);
    return at != nodes.end() && (*at)->id == tile && !(*at)->HasData();
}

void CMapPainter::RenderNoDataPattern(const recti& tile) {
    const recti& box = m_painting.visibleBox;
    if (tile.IsDegenerate() || !tile.Intersects(box)) return;
    const TCameraOrigin& camera = m_renderer.GetSceneMgr().GetCameraOrigin();
    // At 4 units per pixel seen from above, a side is 24 units. A tile of 2400 by 2400 units with
    // a longitudeScale of 0.5 gets 2400 * 0.5 / 24 = 50 columns and 50 / 0.5 = 100 rows. Its
    // squares are 48 by 24 units and look square, because distances along x are shorter by half.
    const double side = camera.unitsPerPixel * (m_painting.isTopDown ? 6 : 10);  // of a square, northward
    const CSquares columns(tile.minX, tile.maxX, tile.GetWidth() * camera.longitudeScale / side);
    const CSquares rows(tile.minY, tile.maxY, static_cast<double>(columns.GetCount()) / camera.longitudeScale);

    // Only squares that the visible box can touch are visited, which matters when a tile is much
    // larger than the view.
    const int32_t firstRow = rows.GetSquareAt(box.minY), lastRow = rows.GetSquareAt(box.maxY);
    for (int32_t x = columns.GetSquareAt(box.minX), lastColumn = columns.GetSquareAt(box.maxX); x <= lastColumn; ++x) {
        // Starts where column and row have an even sum: with firstRow 3, column 4 begins at row 4
        // and column 5 at row 3. The choice does not depend on the first visible row, so the
        // squares do not change places as the view moves.
        for (int32_t y = firstRow + (x + firstRow) % 2; y <= lastRow; y += 2) {
            const recti square(columns.GetEdge(x), rows.GetEdge(y), columns.GetEdge(x + 1), rows.GetEdge(y + 1));
            // The visibility test takes map units, while the square is drawn in fine units and has
            // to say so by its flag.
            if (m_view.IsRectVisible({square.GetMin() / kFineUnits, square.GetMax() / kFineUnits})) {
                DrawRect(square, PF_FINE_UNITS);
            }
        }
    }
}
