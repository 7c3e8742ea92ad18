/*
 * Climbs from the smallest area at a place to its country and hands each area to a visitor. Walk
 * does the climbing; one caller collects the areas as results, the other looks for the area that
 * the request has chosen.
 */
#include "SearchSys/src/Location/Nearby/AreasAtPoint.h"

#include "Platform/Core/Log.h"

// From the smallest area up, as long as the visit answers true. The map's reader sees to it that each step leads nearer
// to the country, whose record is the first.
template <class Visit>
bool CAreasAtPoint::Walk(const vec2i& place, bool extend, Visit visit) {
    TAdminData area;
    if (!m_context.map.FindNearestAdmin(place, area, m_context.status.bCancel, extend)) {
        return m_context.Fail(TAlgErrors::NoAreaFound);
    }
    // A place in no country is a success without any visit.
    if (area.country == TAdminData::kNoCountry) return true;
    int32_t toParent = std::exchange(area.parentRef, -1);
    area.mark = 0;
    // The visitor can end the climb early, which is no failure. Offset 0 is the country, where it
    // ends in any case.
    while (visit(area) && area.offset != 0) {
        // The reference is a distance back from the record: from offset 500 with 120 the parent is
        // at 380.
        const auto parent = static_cast<uint32_t>(area.offset - toParent);
        uint32_t length = 0;
        if (!m_context.reader.ReadAdminRecord(area.GetCountryRow(), parent, area, length, true, nullptr)) {
            return m_context.Fail(TAlgErrors::SearchFailed);
        }
        toParent = area.parentRef;
    }
    return true;
}

bool CAreasAtPoint::WalkAdminAreasAtPoint(const vec2i& place, bool extend) {
    return Walk(place, extend, [&](const TAdminData& area) {
        return m_context.results.InsertAdmin(area) || m_context.Fail(TAlgErrors::NoMemoryForSearch);
    });
}

bool CAreasAtPoint::IsInInputArea(const vec2i& place, bool extend, bool& isInside) {
    const TAdminData& chosen = m_context.input.area;
    // Walk may visit nothing, so the answer needs a value beforehand.
    isInside = false;
    return Walk(place, extend, [&](const TAdminData& area) {
        // An offset counts only within its country, so both are compared.
        isInside = area.level == chosen.level && area.country == chosen.country && area.offset == chosen.offset;
        return !isInside;
    });
}

bool CAreasAtPoint::SearchAdminAroundPoint() {
    return Z48_LOG_UNLESS(WalkAdminAreasAtPoint(m_context.input.absolutePlace, true), "SearchAdminAroundPoint failed!");
}
