// The areas in which the position of the last lookup lies. A search that names no area takes its country from here.
#pragma once

#include <array>
#include <vector>

#include "native/Search/AdminCacheManager.h"
#include "native/Search/SearchRequest.h"

class CurrentAdminAreas {
public:
    void SetCurrentAdmin(z48Api::CApiPtr<z48Api::IAdminAreaList> areas, TSearchPosition position);
    // The next search has to look them up again. Country, state, county and city stay known.
    void DropList() { m_areas.Reset(); }

    bool IsAdminCached(TSearchPosition position) const { return GetCount() > 0 && position == m_position; }
    bool KnowsCityAt(TSearchPosition position) const { return m_levels.back() && position == m_position; }
    const z48Api::IAdminAreaList* GetCurrentAdminAreaList() const { return m_areas.Get(); }
    int32_t GetCount() const { return m_areas ? m_areas->GetCount() : 0; }
    // The first of that level in the list, or null.
    const z48Api::IAdminArea* GetAdmin(z48Api::IAdminArea::TAdminLevel level) const;

    // The numbers of country, state, county and city, as far as there are such. Each becomes the parent of the next.
    std::vector<int32_t> AddTo(AdminCacheManager& pool) const;

private:
    z48Api::CApiPtr<z48Api::IAdminAreaList> m_areas;
    TSearchPosition m_position;
    std::array<z48Api::CApiPtr<z48Api::IAdminArea>, 4> m_levels;  // from the country to the city
};
