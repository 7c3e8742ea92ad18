// The areas in which the position of the last lookup lies. A search that names no area takes its country from here.
//
// They hold for that position, for the language of their names and for the map that has told them.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "native/Search/AdminCacheManager.h"
#include "native/Search/SearchRequest.h"

struct TAdminLookup {
    TSearchPosition position;
    std::u16string language;
    int32_t coverage = 0;  // EMapCoverage

    bool operator==(const TAdminLookup&) const = default;
};

class CurrentAdminAreas {
public:
    void SetCurrentAdmin(z48Api::CApiPtr<z48Api::IAdminAreaList> areas, TAdminLookup lookup);
    // The next search has to look them up again. Country, state, county and city stay known.
    void DropList() { m_areas.Reset(); }

    bool IsAdminCached(const TAdminLookup& lookup) const { return GetCount() > 0 && lookup == m_lookup; }
    bool KnowsCityAt(const TAdminLookup& lookup) const { return m_levels.back() && lookup == m_lookup; }
    const z48Api::IAdminAreaList* GetCurrentAdminAreaList() const { return m_areas.Get(); }
    int32_t GetCount() const { return m_areas ? m_areas->GetCount() : 0; }
    // The first of that level in the list, or null.
    const z48Api::IAdminArea* GetAdmin(z48Api::IAdminArea::TAdminLevel level) const;

    // The numbers of country, state, county and city, as far as there are such. Each becomes the parent of the next.
    std::vector<int32_t> AddTo(AdminCacheManager& pool) const;

private:
    z48Api::CApiPtr<z48Api::IAdminAreaList> m_areas;
    TAdminLookup m_lookup;
    std::array<z48Api::CApiPtr<z48Api::IAdminArea>, 4> m_levels;  // from the country to the city
};
