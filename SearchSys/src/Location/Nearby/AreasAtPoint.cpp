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
    if (area.nCountry == TAdminData::kNoCountry) return true;
    int32_t toParent = std::exchange(area.nRecordRef, -1);
    area.nParentLevels = 0;
    while (visit(area) && area.nAreaOffset != 0) {
        const auto parent = static_cast<uint32_t>(area.nAreaOffset - toParent);
        uint32_t length = 0;
        if (!m_context.reader.ReadAdminRecord(area.GetCountryRow(), parent, area, length, true, nullptr)) {
            return m_context.Fail(TAlgErrors::SearchFailed);
        }
        toParent = area.nRecordRef;
    }
    return true;
}

bool CAreasAtPoint::WalkAdminAreasAtPoint(const vec2i& place, bool extend) {
    return Walk(place, extend, [&](const TAdminData& area) {
        return m_context.results.InsertAdmin(area) || m_context.Fail(TAlgErrors::NoMemoryForSearch);
    });
}

bool CAreasAtPoint::IsInInputArea(const vec2i& place, bool extend, bool& isInside) {
    const TAdminData& chosen = m_context.input.adminInput;
    isInside = false;
    return Walk(place, extend, [&](const TAdminData& area) {
        isInside =
            area.nLevel == chosen.nLevel && area.nCountry == chosen.nCountry && area.nAreaOffset == chosen.nAreaOffset;
        return !isInside;
    });
}

bool CAreasAtPoint::SearchAdminAroundPoint() {
    return Z48_LOG_UNLESS(WalkAdminAreasAtPoint(m_context.input.ptRefAbs, true), "SearchAdminAroundPoint failed!");
}
