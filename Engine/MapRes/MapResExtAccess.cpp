/*
 * Gives the items of one dataset category by index, in order of name, as landmarks. SetDataset
 * only notes what to read; the first Fetch or GetLandmark reads the whole category, and the sorted
 * list serves until Reset. One landmark object is filled anew for each answer.
 */
#include "Engine/MapRes/MapResExtAccess.h"

#include <algorithm>

#include "Engine/MapRes/MapResExt.h"

void CMapResExtAccess::SetDataset(IMapResExtDataset* dataset, int32_t categoryId) {
    Z48_ASSERT_AS(dataset, "pDataset != NULL");
    Reset();
    m_dataset = dataset;
    m_categoryId = categoryId;
}

void CMapResExtAccess::Reset() {
    m_items.clear();
    m_categoryId = -1;
}

bool CMapResExtAccess::Fetch() {
    if (!m_items.empty()) return true;
    if (!m_dataset) return false;
    const uint32_t count = m_dataset->GetItemCount(m_categoryId);
    IMapResExtDataset::TItems items = m_dataset->FetchItems(0, count, m_categoryId);
    // A short read is dropped whole, so m_items stays empty and the next call tries again.
    if (items.size() != count) return false;
    std::ranges::sort(items, [](const auto& a, const auto& b) { return a->GetName().CompareNoCase(b->GetName()) < 0; });
    m_items = std::move(items);
    return true;
}

const z48ApiImpl::CLandmarkImpl& CMapResExtAccess::GetLandmark(uint32_t index) {
    if (!Fetch() || index >= m_items.size()) return m_landmark;
    if (const CMapResExtCategory* category = m_dataset->GetExtension().GetCategory(m_categoryId)) {
        m_items[index]->FillLandmark(*category, m_landmark);
        // Replaces the item id that FillLandmark has put there.
        m_landmark.SetStoreId(m_dataset->GetId());
    }
    return m_landmark;
}
