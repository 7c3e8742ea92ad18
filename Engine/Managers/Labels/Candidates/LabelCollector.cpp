/*
 * Runs one collection of label candidates from start to end and leaves the list sorted and its
 * symbols grouped. Between BeginCollection and EndCollection, labels are kept or found again by
 * their key and new ones are added, with SetChanged called where a known one differs. Names of the
 * world take another path: the world map hands them in through AddWorldLabel, and
 * ReleaseWorldLabel clears its mark on those that do not stay. Extensions fill m_owned, which is
 * emptied again before CollectOwnedLabels returns. Pixels, order and groups come last, since they
 * build on each other.
 */
#include "Engine/Managers/Labels/Candidates/LabelCollector.h"

#include <cmath>

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/Candidates/LabelOrder.h"
#include "Engine/Managers/Labels/Candidates/TileLabels.h"
#include "Engine/Managers/Labels/Streets/RoadLabels.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/Data/Z48WWmInfo.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Text/Folding.h"

namespace {

bool IsOfWorldSquare(const TLabelKey& key) {
    return key.kind == ELabelKind::WorldCity || key.kind == ELabelKind::WorldWater;
}

// Ask this only for a key that IsOfWorldSquare accepts: whatever is not a WorldCity ends up as
// Waters.
ESquareList GetSquareList(const TLabelKey& key) {
    return key.kind == ELabelKind::WorldCity ? ESquareList::Cities : ESquareList::Waters;
}

// Empty when the language has none.
z48PWString GetCountryName(CSceneMgr& scene, const CZ48WWmInfo::TCountryRecord& country) {
    if (scene.GetLanguage().language == TLanguageCode::Pack("qaa")) {
        z48PWString name{z48PATextRef(country.nativeName)};
        StrOps::RemoveMarkedPart(name);
        return name;
    }
    const char16_t* const name = scene.GetStringResources().FindString(static_cast<int32_t>(country.nameId));
    return z48PWString(name ? name : u"");
}

// A large country's name must not give way to that of a small neighbour.
uint8_t GetCountryImportance(const CZ48WWmInfo::TCountryRecord& country) {
    // The shorter side counts, so a long thin box ranks low. A side of 1023 gives 8 * log2(1024) =
    // 80, one of 2047 gives 88. The logarithm keeps even a side of 2^31 - 1 at 248, within the
    // byte.
    constexpr double kStepsPerDoubling = 8;
    return z48Saturate<uint8_t>(kStepsPerDoubling *
                                std::log2(1.0 + std::min(country.box.GetWidth(), country.box.GetHeight())));
}

}  // namespace

void CLabelCollector::CollectLabels(CLabelCandidates& candidates, const TOptions& options) {
    constexpr float kSteepPitch = 60;
    CSceneMgr& scene = m_scene.GetSceneMgr();
    const CMapController& controller = *scene.GetController();

    // CollectOwnedLabels can only set this, and it does not run on the globe, so it has to be
    // cleared here.
    m_hasFoundNewOwned = false;
    candidates.BeginCollection();
    // Has to come before AddLabels: a name that is released here loses its mark, and the world map
    // is then free to hand it in again.
    RefreshWorldLabels(candidates);
    CollectCountryLabels(candidates);
    if (!scene.IsGlobeShown()) {
        m_scene.CollectRouteLabels(candidates);
        CollectMapLabels(candidates, options.streetNames);
        CollectOwnedLabels(candidates);
    }
    scene.GetWorldMap().AddLabels();
    candidates.EndCollection();

    // These three depend on their order. Sort compares the pixels of symbols, and GroupPoiIcons
    // lets the symbol that comes first in the order take in its neighbours.
    ProjectSymbols(candidates);
    Sort(candidates);
    m_groups.GroupPoiIcons(candidates, {.symbolSize = options.symbolSize,
                                        .scale = z48Round<int32_t>(scene.GetRenderer()->GetScale()),
                                        .isTilted = !controller.IsTopDown() && controller.GetPitch() < kSteepPitch,
                                        .hasZoomedIn = options.hasZoomedIn});
}

// --- The world

void CLabelCollector::AddWorldLabel(CLabelCandidates& candidates, const TWorldLabel& label) const {
    // Square and element are the whole address in the world data, so that ReleaseWorldLabel can
    // find the mark again from the key alone.
    const TLabelKey key = {.kind = static_cast<ELabelKind>(label.kind), .item = label.square, .detail = label.element};
    CWorldLabel* added = nullptr;
    // Acts only when Collect is left by an exception, as `added` is still null then. Without it
    // the name would stay marked as labelled although it has no label, and would not be handed in
    // again.
    const z48PScopeExit askAgain([&] {
        if (!added) ReleaseWorldLabel(key);
    });
    added = &candidates.Collect<CWorldLabel>(key, label.name);
    if (added->position == label.position && added->text.View() == label.name.View()) return;
    if (added->text.View() != label.name.View()) added->text = label.name;
    added->position = label.position;
    added->isCapital = label.isCapital;
    added->importance = label.populationClass;
    candidates.SetChanged();
}

void CLabelCollector::ReleaseWorldLabel(const TLabelKey& key) const {
    // Takes the key of a label of any kind. Those that do not come from a square have no mark to
    // clear.
    if (!IsOfWorldSquare(key)) return;
    m_scene.GetSceneMgr().GetWorldMap().GetWorldData().ClearSquareElementLabelled(key.item, GetSquareList(key),
                                                                                  static_cast<uint32_t>(key.detail));
}

void CLabelCollector::RefreshWorldLabels(CLabelCandidates& candidates) const {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    const CWorldData& world = scene.GetWorldMap().GetWorldData();
    // Decides for waters only. Cities stay at any altitude as long as their element is visible.
    const bool showsWaters = scene.GetController()->GetCameraAltitude() > CMapController::kOverviewAltitude;
    for (const auto& label : candidates.GetAll()) {
        // Countries are left out, as CollectCountryLabels goes through its whole table by itself.
        if (!IsOfWorldSquare(label->key)) continue;
        const auto element = static_cast<uint32_t>(label->key.detail);
        const bool stays = (showsWaters || label->kind == ELabelKind::WorldCity) &&
                           world.IsSquareElementVisible(label->key.item, GetSquareList(label->key), element);
        // One of the two has to happen to every label of a square: one that is neither kept nor
        // released would still be marked in the world data, and its name would not come back.
        stays ? candidates.Keep(*label) : ReleaseWorldLabel(label->key);
    }
}

void CLabelCollector::CollectCountryLabels(CLabelCandidates& candidates) const {
    constexpr int32_t kNamedBelowLevel = 71;
    CSceneMgr& scene = m_scene.GetSceneMgr();
    if (scene.GetController()->GetZoomLevel() >= kNamedBelowLevel) return;
    for (uint8_t row = 0; row < CZ48WWmInfo::eID_LastCountry; ++row) {
        const CZ48WWmInfo::TCountryRecord& country = CZ48WWmInfo::GetCountry(row);
        // A zero in either coordinate counts as no centre, and a zero name id as no name.
        if (!country.nameId || !country.centre.x || !country.centre.y) continue;
        const std::optional<vec2i> place = FindInView(country.centre);
        if (!place) continue;
        // The key holds the row but not the place, so a country stays the same label when another
        // copy of the world comes into view and its position jumps by a world's width.
        const TLabelKey key = {.kind = ELabelKind::Country, .item = row};
        // A known label is only moved. Its name and importance come from the fixed record and were
        // set when it was first collected, which saves the lookup in the string resources.
        if (CLabel* const known = candidates.Keep(key)) {
            if (known->position != place) candidates.SetChanged();
            known->position = place;
            continue;
        }
        // One without a name is kept as well, so that it is not looked up in every frame.
        auto& label = candidates.Collect<CWorldLabel>(key, GetCountryName(scene, country));
        label.position = place;
        label.importance = GetCountryImportance(country);
    }
}

std::optional<vec2i> CLabelCollector::FindInView(const vec2i& place) const {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    // The globe has no copies of the world, so the place is returned unshifted, and the projection
    // only tells whether it can be seen.
    if (scene.IsGlobeShown()) return m_scene.ProjectOnGlobe(place) ? std::optional(place) : std::nullopt;
    // The first copy that is visible wins, so the order of kWorldCopyShifts decides when the view
    // is wide enough to show the place twice.
    for (const int32_t shift : kWorldCopyShifts) {
        const vec2i shown = place + vec2i(shift, 0);
        if (scene.GetController()->IsPointVisible(shown)) return shown;
    }
    return std::nullopt;
}

// --- The map, and what is shown on it

void CLabelCollector::CollectMapLabels(CLabelCandidates& candidates, bool streetNames) const {
    constexpr float kAreaNamesBelow = 20000;
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    if (!scene.GetView()->isContentShown || !scene.GetCurrentMap()) return;

    // Gathered once, so that points, roads and areas are judged by the same map, scale and route.
    const TLabelSources sources = {.map = *scene.GetCurrentMap(),
                                   .layers = *scene.GetLayerMgr(),
                                   .controller = *scene.GetController(),
                                   .scale = z48Round<int32_t>(scene.GetRenderer()->GetScale()),
                                   .streetNames = streetNames,
                                   .route = scene.GetRoutes().GetCurrentRouteDrawing()};
    const IViewOwner& owner = m_scene.GetOwner();
    CollectNodesLabels(sources,
                       {owner.IsStoreShown(StoreId::kMapPois), owner.IsStoreShown(StoreId::kArticles),
                        owner.IsStoreShown(StoreId::kWeather)},
                       candidates);
    m_roads.CollectRoadLabels(sources, candidates);
    if (sources.controller.GetCameraAltitude() < kAreaNamesBelow) CollectAreaLabels(sources, candidates);
}

// A camera that has a balloon is not the one for the other direction, however alike they are.
TLabelKey CLabelCollector::GetOwnedKey(ELabelKind kind, const TOwnedPoi& poi) {
    // Spreads a small order over all 32 bits before it is mixed in. Plainly combined, key 5 with
    // order 1 and key 4 with order 0 would both give 4. With the factor the first gives 0x9E3779B4
    // and the second stays 4.
    constexpr uint32_t kSpread = 0x9E3779B1;
    return {.kind = kind,
            .item = poi.key ^ poi.order * kSpread,
            .detail = PackLabelKey(poi.position,
                                   static_cast<uint32_t>(poi.icon.GetId()) << 2 | static_cast<uint32_t>(poi.alarm))};
}

void CLabelCollector::CollectOwnedLabels(CLabelCandidates& candidates) {
    // Set up before the extensions are asked, so that it covers every way out, also an exception
    // halfway through. Each owner that was entered is told that it is no longer labelled, and the
    // list is empty for the next collection.
    const z48PScopeExit release([this] {
        for (const TOwnedLabel& asked : m_owned) asked.owner->ClearLabelled();
        m_owned.clear();
    });
    m_scene.GetSceneMgr().GetExtensions().GetManager().CollectLabels(m_owned);  // what it has found counts anyway
    for (const TOwnedLabel& asked : m_owned) {
        const auto kind = static_cast<ELabelKind>(asked.kind);
        // The kind arrives as a plain number. An entry of a foreign kind is passed over, since its
        // key would then belong to a label of another class than CExtensionLabel.
        if (!Z48_ASSERT(IsOwnedKind(kind))) continue;
        const TOwnedPoi poi = asked.owner->GetPoi();
        const TLabelKey key = GetOwnedKey(kind, poi);
        // Two entries can have the same key within one collection, and then the first one counts.
        // A label that is only known from an earlier collection is no twin and gets updated below.
        if (const CLabel* twin = candidates.Find(key); twin && candidates.IsCollected(*twin)) continue;
        auto& label = candidates.Collect<CExtensionLabel>(key);
        // A label without a position has just been created. This must be asked before the position
        // is set below.
        m_hasFoundNewOwned |= !label.position;
        // Compared before poi is overwritten, or a change would go unnoticed.
        if (label.poi != poi) candidates.SetChanged();
        label.position = asked.position / static_cast<int32_t>(asked.units);
        label.poi = poi;
    }
}

// --- Their order

void CLabelCollector::ProjectSymbols(CLabelCandidates& candidates) const {
    const C3DCamera& camera = m_scene.GetSceneMgr().GetController()->GetCamera();
    for (const auto& label : candidates.GetAll()) {
        // The position is read unchecked, so whoever collects a symbol has to set it: CollectNode
        // does for points of the map, CollectOwnedLabels for those of extensions. The casts rely
        // on the kind telling the class of the label.
        if (IsPoiKind(label->kind)) static_cast<CNodeLabel&>(*label).pixel = camera.WorldToScreen(*label->position);
        if (IsLandmarkKind(label->kind))
            static_cast<CExtensionLabel&>(*label).pixel = camera.WorldToScreen(*label->position);
    }
}

void CLabelCollector::Sort(CLabelCandidates& candidates) const {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    const CMapController& controller = *scene.GetController();
    TLabelOrder order = {.landmarksFirst = z48Platform::GetEdition().putsLandmarksFirst};
    // The later line wins: a view that follows the position is sorted as Driving whether it is
    // tilted or not. WithinKind remains for the flat map seen from above.
    if (!controller.IsTopDown() || scene.IsGlobeShown()) order.ranking = TLabelOrder::ERanking::Ranked;
    if (controller.IsFollowingPosition()) order.ranking = TLabelOrder::ERanking::Driving;
    order.SortLabels(candidates.GetAll());
}
