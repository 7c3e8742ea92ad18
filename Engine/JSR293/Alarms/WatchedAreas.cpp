/*
 * Holds copies of the watched areas and tells which borders a new position has crossed. Add and
 * Remove find an area by equality, not by address, so the host may pass another object for the
 * same area. MoveTo compares each area with the state kept from the call before.
 */
#include "Engine/JSR293/Alarms/WatchedAreas.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"

using namespace z48Api;

namespace {

// The cast is valid only for the interface that GetType() has announced, so the caller must switch
// on it first.
template <class Copy, class Interface>
TWatchedArea CopyAs(const IGeographicArea& area) {
    return std::allocate_shared<Copy>(z48std::allocator<Copy>(), static_cast<const Interface&>(area));
}

// Null for an area of another sort.
TWatchedArea CopyArea(const IGeographicArea& area) {
    switch (area.GetType()) {
        case IGeographicArea::EType::Circle:
            return CopyAs<z48ApiImpl::CCircleGeographicArea, ICircleGeographicArea>(area);
        case IGeographicArea::EType::Rectangle:
            return CopyAs<z48ApiImpl::CRectangleGeographicArea, IGeographicArea>(area);
        case IGeographicArea::EType::Polygon:
            return CopyAs<z48ApiImpl::CPolygonGeographicArea, IPolygonGeographicArea>(area);
    }
    return nullptr;
}

}  // namespace

auto CWatchedAreas::Find(const IGeographicArea& area) -> z48std::vector<TEntry>::iterator {
    return std::ranges::find_if(m_areas, [&](const TEntry& entry) { return area.IsEqual(*entry.area); });
}

EApiResult CWatchedAreas::Add(const IGeographicArea& area) {
    // Comes before the copy, so adding an area again leaves its isInside as it is.
    if (Find(area) != m_areas.end()) return KAlreadyExists;
    return z48ApiImpl::CatchOutOfMemory([&] {
        TWatchedArea copy = CopyArea(area);
        if (!copy) return KFailed;
        m_areas.push_back({std::move(copy)});
        return KNoError;
    });
}

EApiResult CWatchedAreas::Remove(const IGeographicArea& area) {
    const auto found = Find(area);
    if (found == m_areas.end()) return KNotFound;
    m_areas.erase(found);
    return KNoError;
}

z48std::vector<TWatchedArea> CWatchedAreas::MoveTo(const ICoordinates& position) {
    z48std::vector<TWatchedArea> crossed;
    for (TEntry& entry : m_areas) {
        const bool isInside = entry.area->Contains(position);
        // Stores the new state and compares the old one: outside, inside, inside, outside reports
        // the area at the second and fourth position. The shared pointer keeps it alive even if it
        // is removed while the listener reads the list.
        if (std::exchange(entry.isInside, isInside) != isInside) crossed.push_back(entry.area);
    }
    return crossed;
}
