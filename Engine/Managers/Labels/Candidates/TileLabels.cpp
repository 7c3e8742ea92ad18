/*
 * Collects candidates from the visible tiles: points with their icons and names, and areas with
 * their names and outlines. Both entry points go through the types first, so that the kind and
 * visibility of a type are settled once, and then through the tiles. CollectNode and CollectAreas
 * do the work for the single element. Type, element and name or position go into the key, by which
 * a label is found again in the next collection.
 */
#include "Engine/Managers/Labels/Candidates/TileLabels.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"

namespace {

bool IsNodeShown(const CNodData& node, const TShownPoints& shown) {
    return node.visible && (shown.weather || node.category != CNodData::WeatherStation) &&
           (shown.articles || node.category != CNodData::Article);
}

// None for a weather station that is not to be shown before its weather is known.
std::optional<int32_t> GetNodeIcon(const CNodData& node, uint32_t type, const CQTMapMgr& map) {
    constexpr int32_t kUnknownWeather = 118;
    // For everything but weather stations the category itself serves as the icon.
    if (type != CNodTileData::Information || node.category != CNodData::WeatherStation) return node.category;
    if (const TWeatherNode* weather = map.GetWeather() ? map.GetWeather()->GetWeatherNode(node) : nullptr)
        return weather->GetCurrentIcon();
    return z48Platform::GetEdition().showsUnknownWeather ? std::optional(kUnknownWeather) : std::nullopt;
}

// Quarters, islands and regions are no single points.
bool HasCityDot(const CNodData& place) {
    // Categories 3 and 5 to 8 go without a dot, while 4 and 9 have one.
    return place.category != 3 && (place.category < 5 || place.category > 8);
}

void CollectNode(const TLabelSources& sources, CNodData& node, uint32_t type, const TLabelKey& key,
                 CLabelCandidates& candidates) {
    constexpr uint8_t kCapital = 1;
    const std::optional<int32_t> icon = GetNodeIcon(node, type, sources.map);
    const z48PWTextRef name = IsPoiKind(key.kind) ? u"" : node.GetName(sources.map.GetMapDBReader());
    // Without an icon, or with a null name, nothing is collected. Symbols do not have their name
    // looked up at all.
    if (!icon || name.IsNull()) return;
    auto& label = candidates.Collect<CNodeLabel>(key, name);
    // Points into the data of the tile, so it is set anew whenever the label is collected.
    label.node = &node;
    label.position = node.position;
    label.nodeType = static_cast<uint8_t>(type);
    label.hasDot = HasCityDot(node);
    // Category 1 means a capital among places only, hence the check of the type.
    label.isImportant = type <= CNodTileData::LastPlace && node.category == kCapital;
    // Stores the new icon and compares the one it replaces, so that a change of weather is noticed
    // on a label that is already known.
    if (std::exchange(label.icon, *icon) != *icon) candidates.SetChanged();
}

// The key comes by value and serves as a template: kind and tile stay, while item and detail are
// filled in for every area.
template <class Area>
void CollectAreas(CMapDB& map, std::span<Area> areas, TLabelKey key, CLabelCandidates& candidates) {
    // Has to be read before the loop, which overwrites detail with type and name id together. Type
    // 3 and name 7 give 3 * 2^32 + 7 = 12884901895.
    const uint64_t type = key.detail;
    for (size_t i = 0; i < areas.size(); ++i) {
        Area& area = areas[i];
        if (!area.visible || area.nameId == CAraData::kNoName) continue;
        key.item = static_cast<uint32_t>(i);
        key.detail = type << 32 | area.nameId;
        const z48PWTextRef name = area.GetName(map);
        if (!name.IsEmpty()) candidates.Collect<CAreaLabel>(key, name).outline = area.points;
    }
}

}  // namespace

void CollectNodesLabels(const TLabelSources& sources, const TShownPoints& shown, CLabelCandidates& candidates) {
    for (uint32_t type = 0; type < CNodTileData::m_nbNodeTypes; ++type) {
        const bool isMapPoi = type == CNodTileData::ImportantPoi || type == CNodTileData::SimplePoi;
        if (isMapPoi && !shown.mapPois) continue;
        ELayerGroup group = ELayerGroup::eRoutes;  // has no labels
        uint32_t layer = 0;
        // A type without a layer ends the whole collection of points, not just its own turn.
        if (!Z48_LOG_UNLESS(CLayerMgr::GetLayerFromMapNode(type, group, layer, 0), "Get layer from map node failed!"))
            return;
        const ELabelKind kind = GetLabelKind(group, layer);
        if (kind == ELabelKind::None) continue;

        for (const CQTreeNode* tile : sources.map.GetVisibleNodes()) {
            if (!tile->role.points || !tile->GetNodTileData()) continue;
            // The tiles below it have these points, too.
            if (IsPoiKind(kind) && tile->role.isAreaCarrier) continue;
            const std::span<CNodData> nodes = tile->GetNodTileData()->GetNodes(type);
            for (uint32_t i = 0; i < nodes.size(); ++i) {
                CNodData& node = nodes[i];
                if (!IsNodeShown(node, shown)) continue;
                // The type takes the upper 8 bits and the index the lower 24, so point 5 of type 2
                // becomes 0x02000005. This stays unique as long as a tile has fewer than 2^24
                // points of a type.
                const TLabelKey key = {kind, tile->id, type << 24 | i, PackLabelKey(node.position, node.GetLabelKey())};
                CollectNode(sources, node, type, key, candidates);
            }
        }
    }
}

void CollectAreaLabels(const TLabelSources& sources, CLabelCandidates& candidates) {
    CMapDB& map = sources.map.GetMapDBReader();
    // Runs from the last type down to 0. The test comes before the decrement takes effect, so the
    // unsigned counter ends the loop properly.
    for (uint32_t type = CAraTileData::kAREA_NUM_TYPES; type-- > 0;) {
        const ELabelKind kind = GetLabelKind(ELayerGroup::eAreas, type);
        // Rivers are asked for separately, next to the area kinds.
        const bool isNamed = IsAreaKind(kind) || kind == ELabelKind::River;
        if (!isNamed || !sources.layers.GetLayerVisibility(ELayerGroup::eAreas, type)) continue;
        for (const CQTreeNode* tile : sources.map.GetVisibleNodes()) {
            CAraTileData* const areas = tile->role.areas ? tile->GetAraTileData() : nullptr;
            if (!areas) continue;
            // The detail holds the bare type for now. CollectAreas moves it to the upper half and
            // adds the name id.
            const TLabelKey key = {.kind = kind, .tile = tile->id, .detail = type};
            // Borders lie in a list of their own, and the template lets both lists take the same
            // path.
            if (CAraTileData::IsBorder(type)) {
                CollectAreas(map, areas->GetBorders(type), key, candidates);
            } else {
                CollectAreas(map, areas->GetAreas(type), key, candidates);
            }
        }
    }
}
