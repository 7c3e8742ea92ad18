/*
 * Answers how a layer looks and to which layer a thing on the map belongs. A style query goes
 * through Find to the layer in m_layers and then asks that layer for the property; a null on the
 * way becomes false or 0, and the caller's variable stays untouched. Colours also depend on
 * whether the view shows the night, while widths, fonts and per-zoom integers depend on
 * m_nLineWidthZoomStep. SetLineWidthZoomStep therefore has to run before those are asked for. The
 * static functions use none of this state and work from fixed numbers.
 */
#include "Engine/Layers/LayerMgr.h"

#include <algorithm>

#include "Engine/Camera/ZoomLevels.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"

using enum z48Api::ILayerManager::EGroup;

namespace {

// Thinner lines are not drawn. Also for values that are no numbers.
constexpr float kThinnestLine = 0.01f;  // millimetres
float DropThinLine(float width) {
    // NaN fails every comparison, so this form turns it into 0. Turned round to width <
    // kThinnestLine, the test would let it through.
    return width >= kThinnestLine ? width : 0;
}

// Whose widths count. The other kinds of routes are drawn with the line of the route itself.
bool HasLines(ELayerGroup group, uint32_t layer) {
    if (group == eRoutes) return layer <= eTurnArrow || layer == eRouteRoadBlock;
    // Areas are not tested for by name: GetLineWidth has already turned away all groups but roads,
    // routes and areas. Another caller would have to do the same.
    return group == eRoads || (layer >= eWaterPolyline && layer <= eCountryBorder);
}

struct TKindLayer {
    uint32_t kind;
    ELayerGroup group;
    uint32_t layer;
};

// Several kinds may share a layer, as 25 to 29 do. A kind that is not here makes
// GetLayerFromLabelType answer false.
constexpr TKindLayer kLabelLayers[] = {
    {2, eAreas, 0},     {3, eAreas, 1},     {5, eAreas, 7},     {7, eAreas, 3},     {9, eAreas, 6},
    {17, eAreas, 12},   {20, eAreas, 4},    {21, eAreas, 5},    {25, eAreas, 10},   {26, eAreas, 10},
    {27, eAreas, 10},   {28, eAreas, 10},   {29, eAreas, 10},   {36, eSymbols, 12}, {37, eSymbols, 11},
    {38, eSymbols, 10}, {39, eSymbols, 9},  {40, eSymbols, 8},  {41, eSymbols, 7},  {43, eSymbols, 6},
    {45, eSymbols, 5},  {47, eSymbols, 4},  {49, eSymbols, 13}, {50, eSymbols, 14}, {56, eSymbols, 1},
    {58, eSymbols, 15}, {59, eSymbols, 16}, {60, eSymbols, 17}, {61, eSymbols, 18}, {65, eCities, 0},
    {66, eCities, 1},   {67, eCities, 2},   {69, eCities, 3},   {71, eCities, 4},   {97, eSymbols, 0},
};

// Kinds 8 and 15 are missing, yet GetLayerFromMapNode accepts them.
constexpr TKindLayer kNodeLayers[] = {
    {0, eCities, 0}, {1, eCities, 1}, {2, eCities, 1}, {3, eCities, 2},   {4, eCities, 2},
    {5, eCities, 3}, {6, eCities, 3}, {7, eCities, 4}, {9, eSymbols, 0},  {10, eSymbols, 1},
    {11, ePois, 0},  {12, ePois, 2},  {13, ePois, 4},  {14, eSymbols, 0},
};

// Writes group and layer only on a hit, which GetLayerFromMapNode relies on for kinds without an
// entry.
template <size_t N>
bool FindKind(const TKindLayer (&list)[N], uint32_t kind, ELayerGroup& group, uint32_t& layer) {
    const auto* const found =
        std::find_if(std::begin(list), std::end(list), [kind](const TKindLayer& entry) { return entry.kind == kind; });
    if (found == std::end(list)) return false;
    group = found->group;
    layer = found->layer;
    return true;
}

}  // namespace

CLayerMgr::CLayerMgr(ILayerView& view) : m_view(view), m_scheme(*this) {
    // The table filled itself in its own constructor, before the layers had a view. They get it
    // here, ahead of the second filling by Reset.
    for (CLayer& layer : m_layers) layer.SetView(view);
    Reset();
}

void CLayerMgr::Reset() {
    m_layers.Reset();
    // Has to follow the reset of the table, so that the levels of the file go on top of the
    // built-in ones. A failed load is logged and goes no further. The zoom step is kept.
    Z48_LOG_UNLESS(LoadLayersVisibilities(z48ApiImpl::NoText()) == z48Api::KNoError,
                   "FAILED to load layers visibilities!!");
}

const CLayer* CLayerMgr::Find(ELayerGroup group, uint32_t layer) const {
    static constexpr const char* kChecks[kLayerGroups] = {"nLayerID < eRoadsLayerAll",  "nLayerID < eRoutesLayerAll",
                                                          "nLayerID < eGpsLayerAll",    "nLayerID < eAreasLayerAll",
                                                          "nLayerID < eCitiesLayerAll", "nLayerID < eSymbolsLayerAll",
                                                          "nLayerID < ePoisLayerAll"};
    // Has to come before kChecks[group] is read below, as an ELayerGroup cast from some other
    // number could index past the array.
    if (group < 0 || group >= static_cast<int32_t>(kLayerGroups)) {
        Z48_LOG(Error, "Invalid layer group!");
        return nullptr;
    }
    const CLayer* const found = m_layers.Find(group, layer);
    Z48_ASSERT_AS(found, kChecks[group]);
    return found;
}

bool CLayerMgr::GetLayerColor(ELayerGroup group, uint32_t layer, EProperty property, TRgba& color,
                              EVersion version) const {
    const CLayer* const found = Find(group, layer);
    const TRgba* const own = found ? found->GetColor(property, !m_view.IsNight(), version) : nullptr;
    // Only the bits of kColorMask go out, so a caller may get less than the layer stores.
    if (own) color = *own & CLayer::kColorMask;
    return own != nullptr;
}

bool CLayerMgr::SetLayerColor(ELayerGroup group, uint32_t layer, EProperty property, TRgba color, EVersion version) {
    CLayer* const found = Find(group, layer);
    const bool isSet = found && found->SetColor(property, color, !m_view.IsNight(), version);
    // Asked for only when the layer took the colour; a wrong layer or property causes no redraw.
    if (isSet) m_view.RequestRedraw();
    return isSet;
}

bool CLayerMgr::GetLayerIntegerProperty(ELayerGroup group, uint32_t layer, EProperty property, int32_t& value) const {
    const CLayer* const found = Find(group, layer);
    const int32_t* const own = found ? found->GetInteger(property) : nullptr;
    if (own) value = *own;
    return own != nullptr;
}

bool CLayerMgr::SetLayerIntegerProperty(ELayerGroup group, uint32_t layer, EProperty property, int32_t value) {
    CLayer* const found = Find(group, layer);
    return found && found->SetInteger(property, value);
}

bool CLayerMgr::GetLayerFloatProperty(ELayerGroup group, uint32_t layer, EProperty property, float& value) const {
    const CLayer* const found = Find(group, layer);
    const float* const own = found ? found->GetFloat(property) : nullptr;
    if (own) value = *own;
    return own != nullptr;
}

bool CLayerMgr::SetLayerFloatProperty(ELayerGroup group, uint32_t layer, EProperty property, float value) {
    CLayer* const found = Find(group, layer);
    return found && found->SetFloat(property, value);
}

void CLayerMgr::SetLineWidthZoomStep(float altitude) {
    // The last step has no end.
    const auto last = g_LineWidthAltitudes.end() - 1;
    const int32_t level = m_view.GetZoomLevelForAltitude(altitude);
    // Finds the first entry that is not below the level, so the table has to ascend. With entries
    // 2, 5 and 9, level 5 gives step 1 and level 7 gives step 2. Level 20 gives 2 as well, because
    // the search stops before the last entry and returns its index when nothing fits.
    m_nLineWidthZoomStep = static_cast<int32_t>(std::lower_bound(g_LineWidthAltitudes.begin(), last, level) -
                                                g_LineWidthAltitudes.begin());
}

bool CLayerMgr::HasZoomStep() const {
    // Testing for -1 is enough, since SetLineWidthZoomStep never yields an index beyond its table.
    return Z48_ASSERT_AS(m_nLineWidthZoomStep != -1,
                         "m_nLineWidthZoomStep != -1 && m_nLineWidthZoomStep < KNumZoomLevels");
}

bool CLayerMgr::GetLayerIntegerItemProperty(ELayerGroup group, uint32_t layer, int32_t& value) const {
    const CLayer* const found = HasZoomStep() ? Find(group, layer) : nullptr;
    const int32_t* const own = found ? found->GetIntegerAtZoom(m_nLineWidthZoomStep) : nullptr;
    if (own) value = *own;
    return own != nullptr;
}

bool CLayerMgr::GetLayerFontItemProperty(ELayerGroup group, uint32_t layer, TLayerFont& font) const {
    const CLayer* const found = HasZoomStep() ? Find(group, layer) : nullptr;
    const TLayerFont* const own = found ? found->GetFontAtZoom(m_nLineWidthZoomStep) : nullptr;
    // The layer keeps the engine's zoom level; the subtraction gives the API's, as in
    // CLayerValue::GetFont.
    if (own) font = {own->size, own->zoomLevel - ZoomLevels::kFarthest};
    return own != nullptr;
}

float CLayerMgr::GetLineWidth(ELayerGroup group, uint32_t layer, ELine line) const {
    if (!HasZoomStep()) return 0;
    if (group != eRoads && group != eRoutes && group != eAreas) {
        Z48_LOG(Error, "Invalid group = %d", group);
        return 0;
    }
    const CLayer* const found = Find(group, layer);
    // Only areas are reported here. A route layer without a line of its own is an ordinary
    // question and quietly gets 0.
    Z48_ASSERT_AS(group != eAreas || HasLines(group, layer),
                  "nLayerID <= eCountryBorder && nLayerID >= eWaterPolyline");
    const TLayerWidth* const own =
        found && HasLines(group, layer) ? found->GetWidthAtZoom(m_nLineWidthZoomStep) : nullptr;
    if (!own) return 0;
    // For roads the inner line is half the stored width, but the outline is taken as stored.
    const float inner = group == eRoads ? own->width / 2 : own->width;
    // The thin-line test is in millimetres, after the halving and before the change to pixels, so
    // it doesn't depend on the screen. A road stored with 0.018 has an inner line of 0.009 and
    // gets 0, whereas an outline of 0.018 is kept.
    return DropThinLine(line == ELine::Inner ? inner : own->outline) * m_view.GetPixelsPerMm();
}

bool CLayerMgr::GetLayerFromMapNode(uint32_t kind, ELayerGroup& group, uint32_t& layer, uint32_t modifier) {
    constexpr uint32_t kArticle = 13, kKinds = 16;  // an article, or the weather when it has a modifier
    if (kind >= kKinds) {
        Z48_LOG(Error, "Invalide map node ID%d", kind);
        return false;
    }
    // The result is ignored on purpose of the contract: kinds 8 and 15 still answer true, with
    // group and layer as the caller set them. Both should hold something sensible before the call.
    FindKind(kNodeLayers, kind, group, layer);
    // Has to follow the lookup, which sets the group to ePois and the layer to 4; only the layer
    // is replaced. Having no modifier means 0 here, not kNoModifier.
    if (kind == kArticle && modifier) layer = eWeatherPoi;
    return true;
}

bool CLayerMgr::GetLayerFromLabelType(uint32_t kind, ELayerGroup& group, uint32_t& layer) {
    return FindKind(kLabelLayers, kind, group, layer);
}

bool CLayerMgr::GetRoadNameLayer(uint32_t road, uint32_t& symbol) {
    constexpr uint32_t kFirstNames = 4;
    if (road >= eRoadsLayerAll) return false;
    // Relies on the name layers standing among the symbols in the same order as the road classes:
    // road 3 gives symbol layer 7.
    symbol = road + kFirstNames;
    return true;
}

int32_t CLayerMgr::GetPoiVisibilityValue(uint32_t layer) const {
    // Looks only at the level for the still view; -1 stands for a layer that doesn't exist.
    const CLayer* const found = Find(ePois, layer);
    return found ? found->GetLevels()[CLayer::eStill] : -1;
}

bool CLayerMgr::GetPoiIconSize(float& millimetres) const {
    // One layer answers for the icons of all points of interest. The built-in style gives layers 0
    // to 7 the same size.
    return GetLayerFloatProperty(ePois, eVeryImportantPoi, eFloat1, millimetres);
}

int32_t CLayerMgr::GetPoiIconPixels() const {
    constexpr float kMmPerInch = 25.4f;
    float size = 0;
    GetPoiIconSize(size);
    const int32_t dpi = m_view.GetVerticalDpi();
    // At 254 dpi an icon of 2.6 mm takes 26 pixels. With a dpi of 0 the millimetres themselves
    // count as pixels. The size is 0 if the layer has none.
    return z48Round<int32_t>(dpi ? size * static_cast<float>(dpi) / kMmPerInch : size);
}
