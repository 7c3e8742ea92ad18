/*
 * Keeps the landmarks that are in view, labels them, groups overlapping icons, and answers picking
 * and alarm searches. Update brings the items of the active view in line with the stores;
 * AddLabelObjects then makes missing labels and forms the groups anew, which picking relies on
 * later. Each saved state has its own items, and m_view points to those in use. The item list is
 * sorted by key between updates, because LoadStore searches it by bisection. The id, category and
 * landmark buffers are shared by loading, picking and alarms, so none of these may run inside
 * another.
 */
#include "Engine/MapResExt/LandmarkData.h"

#include <algorithm>
#include <cmath>

#include "Engine/MapRes/AlarmSearch.h"
#include "Platform/Core/Edition.h"

namespace {

constexpr int32_t kPlainLandmarkLabel = 90, kPinnedLandmarkLabel = 91;

recti WithMargin(recti box, int32_t margin) {
    box.Inflate(margin, margin);
    return box;
}

// Of two that overlap in a flat view the smaller one leads, whichever has come first.
std::pair<uint32_t, uint32_t> GetLeadingOrder(const CLandmarkDataItem& item) {
    // Icons of the default kind all compare equal, so among them the first one stays the leader.
    // Otherwise the store decides before the id: store 2 with id 9 leads store 3 with id 1.
    if (item.HasDefaultIcon()) return {UINT32_MAX, UINT32_MAX};
    return {item.GetKey().storeId, item.GetKey().id};
}

}  // namespace

// --- What is in view

bool CLandmarkData::UpdateVisibility(float) {
    SetActive(m_scene.IsLandmarkLayerVisible());
    return true;
}

template <class Accepts>
bool CLandmarkData::PassesFilter(ILandmarkSources& sources, const TLandmarkKey& key, Accepts accepts) {
    m_categories.clear();
    // A failed query rejects the landmark, whereas an empty list of categories lets it pass.
    return sources.GetCategories(key, m_categories) &&
           (m_categories.empty() || std::ranges::any_of(m_categories, accepts));
}

bool CLandmarkData::Update(const z48PEnvelopei& area) {
    ILandmarkSources* const sources = m_scene.GetLandmarkSources();
    if (!sources) return true;
    TItems& items = m_view->items;
    // LoadStore sets the flag again for what is still there. Whatever stays unmarked is erased
    // below, including the items of a store that could not be searched.
    for (CLandmarkDataItem& item : items) item.isSeen = false;

    m_arrivals.clear();
    // Taken before loading and stored only afterwards. LoadStore needs the old number to tell
    // whether known items are current, and a change that happens during loading is noticed in the
    // next update.
    const uint32_t revision = sources->GetRevision();
    bool isLoaded = true;
    const z48Api::ICategoryFilter& shown = sources->GetShown();
    // The &= does not short-circuit, so the remaining stores are loaded after one has failed.
    for (int32_t i = 0; i < shown.GetStoreCount(); ++i) isLoaded &= LoadStore(*sources, shown.GetStoreId(i), area);

    m_view->revision = revision;
    std::erase_if(items, [](const CLandmarkDataItem& item) { return !item.isSeen; });
    items.insert(items.end(), m_arrivals.begin(), m_arrivals.end());
    // Erasing keeps the order, so sorting is needed only when something was appended.
    if (!m_arrivals.empty()) std::ranges::sort(items, {}, &CLandmarkDataItem::GetKey);
    return isLoaded;
}

bool CLandmarkData::LoadStore(ILandmarkSources& sources, int32_t storeId, const z48PEnvelopei& area) {
    m_ids.clear();
    if (!sources.FindInEnvelope(storeId, area, m_ids)) return false;
    const ILandmarkSources::TDisplayMode mode = sources.GetDisplayMode(storeId);
    // The number of a pin is among the last fields.
    const z48ApiImpl::ELandmarkFields fields = mode == ILandmarkSources::TDisplayMode::Pin
                                                   ? z48ApiImpl::ELandmarkFields::All
                                                   : z48ApiImpl::ELandmarkFields::UpToIcon;
    const auto isShown = [&](int32_t category) { return sources.GetShown().Contains(storeId, category); };
    const bool isUpToDate = m_view->revision == sources.GetRevision();
    // New items go to m_arrivals and not to the list itself, which keeps it sorted and the found
    // position valid during the search.
    for (const int32_t id : m_ids) {
        const TLandmarkKey key = {id, storeId};
        const auto known = std::ranges::lower_bound(m_view->items, key, {}, &CLandmarkDataItem::GetKey);
        const bool isKnown = known != m_view->items.end() && known->GetKey() == key;
        // After a change of revision a known item is not marked, so the old one is erased and the
        // newly read one takes its place. There is no duplicate, and one that can no longer be
        // read disappears.
        if (isKnown && isUpToDate) {
            known->isSeen = true;
        } else if (PassesFilter(sources, key, isShown) && sources.Read(key, fields, m_landmark)) {
            CLandmarkDataItem& item = m_arrivals.emplace_back(key, m_landmark, mode);
            // It stays selected, unless it is another one that has got the id of a deleted one.
            if (isKnown && known->GetPosition() == item.GetPosition()) item.selectionId = known->selectionId;
        }
    }
    return true;
}

// What has left the view is gone already.
void CLandmarkData::Reset(bool all) {
    if (all) m_view->items.clear();
}

bool CLandmarkData::RestoreState(const TMapResExtState& state) {
    m_view = &m_noView;  // should memory run out
    // Elements of a map stay where they are when others are added, so m_view remains valid until
    // ReleaseState erases its entry. The address of the state is the key.
    m_view = &m_views[&state];
    return CMapResExtPoints::RestoreState(state);
}

void CLandmarkData::ReleaseState(TMapResExtState& state) {
    const auto released = m_views.find(&state);
    if (released == m_views.end()) return;
    // Has to come before erasing, or m_view would point to a destroyed element.
    if (m_view == &released->second) m_view = &m_noView;
    m_views.erase(released);
}

// --- Labels and groups

bool CLandmarkData::AddLabelObjects(TOwnedLabels& labels) {
    const bool inPins = m_scene.ShowsPoisInPins();
    for (CLandmarkDataItem& item : m_view->items) {
        if (item.IsLabelled()) continue;
        const int32_t kind = inPins && !item.HasDefaultIcon() ? kPinnedLandmarkLabel : kPlainLandmarkLabel;
        labels.push_back({kind, item.GetPosition(), EPointUnits::Map, &item});
        // Marked only after the label is in the list, so a failed push_back leaves the item to be
        // labelled next time.
        item.SetLabelled();
    }
    GroupItems();
    return true;
}

// Starts from scratch on each call. The leaders are pointers into the item list and must not be
// used once that has changed.
void CLandmarkData::GroupItems() {
    constexpr int32_t kMargin = 2;
    const bool isTopDown = m_scene.IsTopDown();
    m_leaders.clear();
    for (CLandmarkDataItem& item : m_view->items) {
        item.grouping = {};
        const std::optional<recti> box = m_scene.GetPoiBox(item.GetPoi());
        // Both boxes grow by 2, so icons with a small gap count as overlapping, too: a right edge
        // at 10 and a left edge at 13 become 12 and 11.
        if (box) item.grouping.box = WithMargin(*box, kMargin);
        // In a tilted view an item without a box joins nothing and keeps the group number it was
        // reset to.
        if (box || isTopDown) JoinGroup(item, isTopDown);
    }
}

// Compares the item with the leaders only, not with every member, and takes the first match. Icons
// of the default kind and others never share a group.
void CLandmarkData::JoinGroup(CLandmarkDataItem& item, bool isTopDown) {
    const auto found = std::ranges::find_if(m_leaders, [&](const CLandmarkDataItem* leader) {
        return leader->grouping.box.Intersects(item.grouping.box) && leader->HasDefaultIcon() == item.HasDefaultIcon();
    });
    // The number is the leader's place plus 1. With two leaders and no match it is 3, and the item
    // is then appended as the third.
    item.grouping.group = static_cast<uint32_t>(found - m_leaders.begin()) + 1;
    if (found == m_leaders.end()) {
        item.grouping.isLeader = true;
        return m_leaders.push_back(&item);
    }
    CLandmarkDataItem*& leader = *found;
    item.grouping.isGrouped = leader->grouping.isGrouped = true;
    if (isTopDown && GetLeadingOrder(item) < GetLeadingOrder(*leader)) {
        std::swap(leader->grouping.isLeader, item.grouping.isLeader);
        // The new leader takes over the slot, so the group keeps its number, but later items are
        // compared with the new box.
        leader = &item;
    }
}

// --- Picking

bool CLandmarkData::GetItemsInEnvelope(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks) {
    ILandmarkSources* const sources = m_scene.GetLandmarkSources();
    CLandmarkDataItem* const nearest = sources && !m_view->items.empty() ? FindNearest(*sources, area) : nullptr;
    if (!nearest) return true;
    // One that has been deleted since the last frame is left out.
    const auto add = [&](CLandmarkDataItem& item) {
        if (!sources->Read(item.GetKey(), z48ApiImpl::ELandmarkFields::All, m_landmark)) return true;
        item.selectionId = m_scene.GetSelectionId();
        return landmarks.Add(m_landmark) == z48Api::KNoError;
    };
    // The nearest one goes first into the list. A failure to add ends the search, while a deleted
    // landmark does not.
    if (!add(*nearest)) return false;
    if (!nearest->grouping.isGrouped) return true;
    return std::ranges::all_of(m_view->items, [&](CLandmarkDataItem& item) {
        return &item == nearest || !IsHiddenBy(item, *nearest) || add(item);
    });
}

// Expects at least one item. The display mode of the first item's store decides the pick area for
// all icons that are not of the default kind.
CLandmarkDataItem* CLandmarkData::FindNearest(const ILandmarkSources& sources, const z48PEnvelopei& cursorArea) {
    using EPickArea = ILandmarkScene::EPickArea;
    const int32_t firstStore = m_view->items.front().GetKey().storeId;
    const bool inPins =
        m_scene.ShowsPoisInPins() || sources.GetDisplayMode(firstStore) != ILandmarkSources::TDisplayMode::Symbol;
    const bool isLifted = z48Platform::GetEdition().liftsPlaceMark;
    const z48PEnvelopei ownArea = inPins ? m_scene.GetPickArea(cursorArea, EPickArea::OwnIcon) : cursorArea;
    const z48PEnvelopei defaultArea = isLifted ? m_scene.GetPickArea(cursorArea, EPickArea::DefaultIcon) : cursorArea;

    CLandmarkDataItem* nearest = nullptr;
    double least = 0;
    for (CLandmarkDataItem& item : m_view->items) {
        const z48PEnvelopei& area = item.HasDefaultIcon() ? defaultArea : ownArea;
        const vec2i place = item.GetPosition() * static_cast<int32_t>(EPointUnits::Fine);
        if (!area.Contains(place) || !m_scene.IsDrawn(item.GetPoi())) continue;
        const vec2d way = vec2d(place) - vec2d(area.GetCenter());
        const double distance = std::round(std::hypot(way.x, way.y));
        // Distances are rounded and a tie keeps the earlier item: 10.3 and 9.8 both count as 10,
        // so the second does not replace the first.
        if (nearest && distance >= least) continue;
        nearest = &item;
        least = distance;
    }
    return nearest;
}

// In a tilted view icons of other groups can be covered, too.
bool CLandmarkData::IsHiddenBy(const CLandmarkDataItem& item, const CLandmarkDataItem& shown) const {
    constexpr int32_t kReachOfHidden = 5;
    if (item.grouping.group == shown.grouping.group) return true;
    const recti& box = item.grouping.box;
    if (m_scene.IsTopDown() || box.IsEmpty() || item.HasDefaultIcon() != shown.HasDefaultIcon()) return false;
    // The box already has the margin from GroupItems. An icon that was not drawn gets 5 more, so
    // it is found a little beyond the edge of the one shown.
    return WithMargin(box, m_scene.IsDrawn(item.GetPoi()) ? 0 : kReachOfHidden).Intersects(shown.grouping.box);
}

// --- Alarms

void CLandmarkData::FindAlarms(IAlarmSearch& search) {
    // Searches the stores directly and with the filter of the search, so landmarks outside the
    // view are found as well. A store that fails is passed over.
    constexpr int32_t kRouteTolerance = 100;
    ILandmarkSources* const sources = m_scene.GetLandmarkSources();
    if (!sources) return;
    for (int32_t i = 0; i < search.GetStoreCount(); ++i) {
        const int32_t storeId = search.GetStoreId(i);
        const auto isWanted = [&](int32_t category) { return search.Accepts(storeId, category); };
        m_ids.clear();
        if (!sources->FindInEnvelope(storeId, search.GetSearchEnvelope(), m_ids)) continue;
        for (const int32_t id : m_ids) {
            const TLandmarkKey key = {id, storeId};
            if (!PassesFilter(*sources, key, isWanted)) continue;
            if (!sources->Read(key, z48ApiImpl::ELandmarkFields::All, m_landmark)) continue;
            z48ApiImpl::CLandmarkImpl* const alarm =
                search.Report(GetScene(), m_landmark.GetMapPosition(), IAlarmSearch::EKind::Landmark, kRouteTolerance);
            if (alarm) *alarm = m_landmark;
        }
    }
}
