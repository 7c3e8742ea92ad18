/*
 * Passes the work for a view from an extension down to its categories, and keeps the lists of
 * shown items and the active flags in step. Altitude decides which categories are in range; those
 * that are active then load, draw and label their items. Lists and labels hold plain pointers to
 * items that others own, so both must be emptied before the items are freed. The state functions
 * save and bring back the active flag and what the datasets have loaded.
 */
#include "Engine/MapRes/MapResExt.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/MapResExtDataset.h"

namespace {

// Null for what is no kind.
bool TMapResExtState::*GetFlag(CMapResExt::EKind kind) {
    // Saving and restoring both use this mapping, so a kind reads and writes the same flag in
    // either direction.
    switch (kind) {
        case CMapResExt::Buildings:
            return &TMapResExtState::buildings;
        case CMapResExt::SafetyCameras:
            return &TMapResExtState::safetyCameras;
        case CMapResExt::RoadBlocks:
            return &TMapResExtState::roadBlocks;
        case CMapResExt::Landmarks:
            return &TMapResExtState::landmarks;
        default:
            return nullptr;
    }
}

}  // namespace

CMapResExtCategory::CMapResExtCategory(CMapResExt& extension, int32_t id, z48PWTextRef name, float maxAltitude)
    : m_extension(extension), m_id(id), m_name(name), m_maxAltitude(maxAltitude) {
    // The new category is not in range yet, so the extension may count as active with nothing to
    // show until the next UpdateVisibility.
    extension.SetActive(true);
}

void CMapResExtCategory::SetEnabled(bool enabled) {
    m_isEnabled = enabled;
    if (enabled) {
        m_extension.SetActive(true);
    } else {
        ClearItems();
        m_extension.m_isActive = m_extension.HasActiveCategory();
    }
}

bool CMapResExtCategory::UpdateVisibility(float altitude) {
    // The limit itself is still in range: with a maximum of 500, an altitude of 500 shows the
    // category and 501 empties its list.
    SetInRange(m_maxAltitude >= altitude);
    return true;
}

void CMapResExtCategory::SetInRange(bool inRange) {
    m_isInRange = inRange;
    if (!inRange) ClearItems();
}

void CMapResExtCategory::AddItem(CMapResExtItem& item) {
    m_items.push_back(&item);
    item.SetLoaded(true);
}

void CMapResExtCategory::ClearItems() {
    // Only the mark and the list entry go; the items themselves stay with their owner.
    for (CMapResExtItem* item : m_items) item->SetLoaded(false);
    m_items.clear();
}

void CMapResExtCategory::SwapItems(z48std::vector<CMapResExtItem*>& items) {
    // The old items are unmarked before the new ones are marked, so an item in both lists ends up
    // loaded. Going from A, B to B, C, B is switched off and on again, and the caller gets A, B
    // back.
    for (CMapResExtItem* item : m_items) item->SetLoaded(false);
    m_items.swap(items);
    for (CMapResExtItem* item : m_items) item->SetLoaded(true);
}

bool CMapResExtCategory::Update(const z48PEnvelopei& area) {
    ClearItems();
    return LoadItemsInEnvelope(area);
}

bool CMapResExtCategory::Draw() {
    return std::ranges::all_of(m_items, [](CMapResExtItem* item) { return item->Draw(); });
}

bool CMapResExtCategory::AddLabelsOfKind(int32_t kind, TOwnedLabels& labels) {
    for (CMapResExtItem* item : m_items) {
        // The mark keeps a second call from adding another label for the same item.
        if (item->IsLabelled()) continue;
        labels.push_back({kind, item->GetPosition(), item->GetUnits(), item});
        item->SetLabelled();
    }
    return true;
}

bool CMapResExt::UpdateVisibility(float altitude) {
    for (const auto& category : m_categories) {
        if (!category->UpdateVisibility(altitude)) return false;
    }
    // Comes after the loop because it depends on the range that each category has just set. If a
    // category fails, the flag stays as it was.
    SetActive(HasActiveCategory());
    return true;
}

bool CMapResExt::Update(const z48PEnvelopei& area) {
    for (const auto& category : m_categories) {
        if (!category->IsActive()) {
            // An inactive category must not keep items from an earlier view. LoadItems, by
            // contrast, leaves every list as it is and only adds to the active ones.
            category->ClearItems();
        } else if (!category->Update(area)) {
            return false;
        }
    }
    return true;
}

bool CMapResExt::LoadItems(const z48PEnvelopei& area) {
    return std::ranges::all_of(m_categories, [&](const auto& category) {
        return !category->IsActive() || category->LoadItemsInEnvelope(area);
    });
}

bool CMapResExt::Draw() {
    return std::ranges::all_of(m_categories,
                               [](const auto& category) { return !category->IsActive() || category->Draw(); });
}

bool CMapResExt::AddLabelObjects(TOwnedLabels& labels) {
    return std::ranges::all_of(
        m_categories, [&](const auto& category) { return !category->IsActive() || category->AddLabelObjects(labels); });
}

bool CMapResExt::HasActiveCategory() const {
    return std::ranges::any_of(m_categories, [](const auto& category) { return category->IsActive(); });
}

void CMapResExt::SetActive(bool active) {
    // The new value is stored before anything is released, and only the step from active to
    // inactive releases; repeated calls with false do nothing more.
    const bool wasActive = std::exchange(m_isActive, active);
    if (wasActive && !active) ReleaseItems();
}

void CMapResExt::ReleaseItems() {
    // Labels point to items and so do the lists, so both go before Reset may free the items.
    m_scene.RemoveOwnedLabels();
    ClearAllItems();
    Reset(true);
}

void CMapResExt::CloseDatasets() {
    IMapResExt* datasets = GetDatasets();
    if (!datasets) return;
    // Same order as in ReleaseItems, but the active flag is left alone and Reset is not called.
    m_scene.RemoveOwnedLabels();
    ClearAllItems();
    for (uint32_t i = 0; i < datasets->GetDatasetCount(); ++i) datasets->GetDataset(i)->ReleaseVisibleNodes();
}

CMapResExtCategory* CMapResExt::GetCategory(int32_t id) const {
    const int32_t index = IndexOfCategory(id);
    return index < 0 ? nullptr : m_categories[index].get();
}

int32_t CMapResExt::IndexOfCategory(int32_t id) const {
    const auto found = std::ranges::find(m_categories, id, [](const auto& category) { return category->GetId(); });
    return found == m_categories.end() ? -1 : static_cast<int32_t>(found - m_categories.begin());
}

CMapResExtCategory* CMapResExt::FindCategory(z48PWTextRef name) const {
    const auto found =
        std::ranges::find_if(m_categories, [&](const auto& category) { return category->GetName().Text() == name; });
    return found == m_categories.end() ? nullptr : found->get();
}

void CMapResExt::ClearAllItems() {
    for (const auto& category : m_categories) category->ClearItems();
}

void CMapResExt::SortCategories() {
    // Positions from IndexOfCategory no longer hold after this, while ids do. Names that differ
    // only in case may end up in either order.
    std::ranges::sort(m_categories, [](const auto& a, const auto& b) {
        return a->GetName().Text().CompareNoCase(b->GetName().Text()) < 0;
    });
}

bool CMapResExt::GetItemsInEnvelope(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks) {
    const int32_t mapId = m_scene.GetCurrentMapId();
    for (const auto& category : m_categories) {
        for (CMapResExtItem* item : category->GetItems()) {
            if (!item->IsInEnvelopeFine(area)) continue;
            z48ApiImpl::CLandmarkImpl landmark;
            item->FillLandmark(*category, landmark);
            // A refused landmark ends the collection at once; those already added are not taken
            // back.
            if (landmarks.Add(landmark) != z48Api::KNoError) return false;
            item->SetMapId(mapId);
        }
    }
    return true;
}

bool CMapResExt::SaveState(TMapResExtState& state, bool flagOnly) {
    if (const auto flag = GetFlag(m_kind)) state.*flag = m_isActive;
    IMapResExt* datasets = flagOnly ? nullptr : GetDatasets();
    bool saved = true;
    for (uint32_t i = 0; datasets && i < datasets->GetDatasetCount(); ++i) {
        // The operator does not short-circuit, so one failure is remembered while the remaining
        // datasets are still asked.
        saved &= datasets->GetDataset(i)->SaveViewNodes(state);
    }
    return saved;
}

bool CMapResExt::RestoreState(const TMapResExtState& state) {
    // Set directly, without the release that SetActive would do. A kind without a flag keeps its
    // present value.
    if (const auto flag = GetFlag(m_kind)) m_isActive = state.*flag;
    IMapResExt* datasets = GetDatasets();
    bool restored = true;
    for (uint32_t i = 0; datasets && i < datasets->GetDatasetCount(); ++i) {
        restored &= datasets->GetDataset(i)->RestoreViewNodes(state);
    }
    return restored;
}

void CMapResExt::ReleaseState(TMapResExtState& state) {
    // The lists may still point into groups that the datasets are about to let go, so they are
    // emptied first.
    ClearAllItems();
    IMapResExt* datasets = GetDatasets();
    for (uint32_t i = 0; datasets && i < datasets->GetDatasetCount(); ++i) {
        datasets->GetDataset(i)->ReleaseViewNodes(state);
    }
}
