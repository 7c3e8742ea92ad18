/*
 * Turns a touch on the map into landmarks. CollectPoisInRect walks through the points of interest
 * in the visible tiles, takes the nearest one whose symbol is drawn and puts it at the front of
 * the list. The other members of its group follow, as far as their tiles meet the picked area. The
 * first landmark also carries a text with the type of its point, from which GetPickedPoiLayer
 * later gets the layer, so both have to use the same format.
 */
#include "Engine/Managers/InfoTool/PoiPicking.h"

#include <algorithm>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/NodeLandmark.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Text/SString.h"

using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::CStringImpl;

namespace {

// With the type of the point, and 1 for a weather station.
constexpr char16_t kLayerText[] = u"Z48IFT__%d__%d__";

bool IsInformation(const CNodData& node) {
    return node.category == CNodData::Article || node.category == CNodData::WeatherStation;
}

// Spares the walk over the tiles when the map's own points, articles and weather are all switched
// off.
bool ShowsAnyPois(const CSceneMgr& scene) {
    const CLayerMgr& layers = *scene.GetLayerMgr();
    return scene.GetViewOwner()->IsStoreShown(StoreId::kMapPois) ||
           layers.GetLayerVisibility(ELayerGroup::ePois, eWikiPoi) ||
           layers.GetLayerVisibility(ELayerGroup::ePois, eWeatherPoi);
}

// Calls visit(node) for those that the user wants to see, in the tiles that meet the area. Labels are found from their
// points and never the other way round: a label may be left over from a tile that has gone since the last frame.
template <class Visit>
void VisitPois(const CSceneMgr& scene, const recti& area, Visit visit) {
    for (const CQTreeNode* tile : scene.GetCurrentMap()->GetVisibleNodes()) {
        CNodTileData* const points = tile->GetNodTileData();
        if (!points || !tile->rect.Intersects(area)) continue;
        for (const uint32_t type : {CNodTileData::ImportantPoi, CNodTileData::SimplePoi, CNodTileData::Information}) {
            for (const CNodData& node : points->GetNodes(type)) {
                // Articles and weather stations do not depend on the types that the owner of the
                // view shows; they are passed over only in tiles that carry areas.
                if (IsInformation(node) ? !tile->role.isAreaCarrier
                                        : scene.GetViewOwner()->IsPoiTypeShown(node.category))
                    visit(node);
            }
        }
    }
}

CNodeLabel* FindNearestSymbol(const CSceneMgr& scene, const TPoiPick& pick) {
    CNodeLabel* nearest = nullptr;
    int32_t least = INT32_MAX;
    VisitPois(scene, pick.area, [&](const CNodData& node) {
        // The walk has chosen whole tiles, so each node is tested against the exact area here.
        // Nodes lie in map units and the area in 1/32 of them, hence the factor.
        if (!node.visible || !pick.fineArea.Contains(node.position * kFineUnits)) return;
        const int32_t distance = node.position.GetDistance(pick.place);
        // Only a node nearer than the best so far is worth the search for its label, and of two
        // equally near ones the first stays. The distance is taken over only along with a drawn
        // label: with drawn nodes at 9 and 5 and an undrawn one at 3, the one at 5 wins.
        CNodeLabel* const label = distance < least ? scene.GetLabelMgr()->FindPoiLabelBySource(node) : nullptr;
        if (!label || label->state != CNodeLabel::EState::Drawn) return;
        nearest = label;
        least = distance;
    });
    return nearest;
}

// "Restaurant Italian"
z48PWString GetCategoryText(const CSceneMgr& scene, const CNodData& node) {
    constexpr int32_t kCategoryTexts = 197, kCategoryCount = 81, kSubCategoryTexts = 73, kLastSubCategory = 52;
    // Category 5 with subcategory 3 reads the strings 202 and 76. A category beyond the table
    // gives an empty text, and the subcategory then stands alone once the space before it is
    // trimmed.
    z48PWString text = node.category < kCategoryCount ? scene.GetString(kCategoryTexts + node.category) : u"";
    if (node.subCategory >= 1 && node.subCategory <= kLastSubCategory) {
        text = text + u" " + scene.GetString(kSubCategoryTexts + node.subCategory);
    }
    text.Trim();
    return text;
}

// One that has no texts is still a place.
void FillNamelessPoi(const CNodData& node, CLandmarkImpl& landmark) {
    landmark.GetQualifiedCoordinates().GetCoordinates() = z48ApiImpl::Vec2iToGeoCoordinates(node.position);
    landmark.SetIcon(z48Api::IconImpl(node.category));
    if (IsInformation(node)) return;
    landmark.SetStoreId(StoreId::kMapPois);
    // Made from the category alone, so nameless points of one category share their id.
    landmark.SetId(z48Api::MapPoi::kFirst + node.category);
}

CLandmarkImpl ConvertPoi(const CSceneMgr& scene, const CNodData& node, const CNodeLabel& label) {
    CLandmarkImpl landmark;
    TInformationSource source;
    source.articleStore = StoreId::kArticles;
    source.weatherStore = StoreId::kWeather;
    source.weather = scene.GetCurrentMap()->GetWeather();
    FillLandmark(node, label.nodeType, scene.GetCurrentMap()->GetMapDBReader(), source, landmark);
    // Comes after FillLandmark, so that what it sets prevails.
    if (node.nameCount == 0) FillNamelessPoi(node, landmark);
    if (IsInformation(node)) return landmark;

    const z48PWString category = GetCategoryText(scene, node);
    // The category stands in for a missing name and otherwise becomes the description, so it is
    // not shown twice.
    if (landmark.GetName().GetLength() == 0) {
        landmark.SetName(category);
    } else {
        landmark.SetDescription(category);
    }
    return landmark;
}

void TellLayer(const CNodeLabel& label, CLandmarkImpl& landmark) {
    z48PWText<40> text;
    text.Format(kLayerText, label.nodeType, label.node->category == CNodData::WeatherStation ? 1 : 0);
    CLandmarkImpl::TTexts texts = landmark.GetTextList();
    // Goes before all other texts, since GetPickedPoiLayer reads only the first. A weather station
    // of node type 7 gives "Z48IFT__7__1__".
    ThrowIfOutOfMemory(texts.Insert(CStringImpl(text), 0));
    landmark.SetTexts(texts);
}

}  // namespace

bool CollectPoisInRect(CSceneMgr& scene, const TPoiPick& pick, z48Api::ILandmarkList& landmarks) {
    if (!scene.GetCurrentMap() || !scene.GetView()) return false;
    CNodeLabel* const nearest = ShowsAnyPois(scene) ? FindNearestSymbol(scene, pick) : nullptr;
    // Finding nothing is a success and leaves the list as it was.
    if (!nearest) return true;

    nearest->selectionId = pick.selectionId;
    CLandmarkImpl first = ConvertPoi(scene, *nearest->node, *nearest);
    TellLayer(*nearest, first);
    bool hasAll = landmarks.Insert(first, 0) == z48Api::KNoError;

    z48std::vector<const CNodeLabel*> group;
    scene.GetLabelMgr()->FindPoiGroup(*nearest, group);
    // The nearest one is in the list already and must not be added again.
    std::erase(group, nearest);
    if (group.empty()) return hasAll;
    VisitPois(scene, pick.area, [&](const CNodData& node) {
        // Nodes are compared by address, as labels point to the nodes themselves. The exact area
        // does not count here: a member just outside it is taken if its tile meets it. After a
        // failure the walk goes on but adds nothing more.
        if (!hasAll || std::ranges::find(group, &node, &CNodeLabel::node) == group.end()) return;
        CNodeLabel& label = *scene.GetLabelMgr()->FindPoiLabelBySource(node);
        label.selectionId = pick.selectionId;
        hasAll = landmarks.Add(ConvertPoi(scene, node, label)) == z48Api::KNoError;
    });
    return hasAll;
}

std::optional<uint32_t> GetPickedPoiLayer(const z48Api::ILandmark& landmark) {
    const z48Api::IString* const text = landmark.GetTextList().Get(0);
    int32_t type = 0, isStation = 0;
    // Both numbers must be found; a landmark without texts, or with another first text, has no
    // layer.
    if (!text || z48PWString(text->GetData()).Scan(kLayerText, &type, &isStation) != 2) return std::nullopt;
    ELayerGroup group = ELayerGroup::ePois;
    uint32_t layer = 0;
    CLayerMgr::GetLayerFromMapNode(static_cast<uint32_t>(type), group, layer, static_cast<uint32_t>(isStation));
    return layer;
}
