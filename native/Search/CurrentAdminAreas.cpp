/*
 * Keeps the list of areas from a position lookup and, beside it, separate copies of the first area
 * of each of four levels. SetCurrentAdmin fills both, so AddTo can still feed the pool after
 * DropList has let the list go.
 */
#include "native/Search/CurrentAdminAreas.h"

#include "native/ApiValues.h"
#include "native/Log.h"

using namespace z48Api;

void CurrentAdminAreas::SetCurrentAdmin(CApiPtr<IAdminAreaList> areas, TAdminLookup lookup) {
    BRIDGE_LOG("set current admin");
    m_areas = std::move(areas);
    m_lookup = std::move(lookup);
    // Cleared first, so a level missing from the new list keeps no area of the old one. GetAdmin
    // reads m_areas, which must be set by now.
    m_levels = {};
    for (size_t level = 0; level < m_levels.size(); ++level) {
        const IAdminArea* area = GetAdmin(static_cast<IAdminArea::TAdminLevel>(level));
        if (!area) continue;
        m_levels[level] = ProduceValue<IAdminArea>();
        m_levels[level]->Assign(*area);
    }
}

const IAdminArea* CurrentAdminAreas::GetAdmin(IAdminArea::TAdminLevel level) const {
    if (!m_areas) {
        BRIDGE_LOG("!!!NO currentAdminAreas");
        return nullptr;
    }
    for (const IAdminArea& area : *m_areas) {
        BRIDGE_LOG("!!! level %d", static_cast<int>(area.GetLevel()));
        if (area.GetLevel() == level) return &area;
    }
    return nullptr;
}

std::vector<int32_t> CurrentAdminAreas::AddTo(AdminCacheManager& pool) const {
    std::vector<int32_t> indices;
    for (const CApiPtr<IAdminArea>& area : m_levels) {
        // Missing levels are skipped: without a county, the city gets the state as its parent.
        if (area) indices.push_back(pool.addAdmin2Pool(*area, indices.empty() ? pool.kNone : indices.back()));
    }
    return indices;
}
