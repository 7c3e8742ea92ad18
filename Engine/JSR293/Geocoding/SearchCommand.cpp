/*
 * Keeps the caller's area and preferences for a search and tells the listener of its start,
 * progress and end. SetSearchArea picks a copying function by the shape's type and turns a null
 * from it into a refusal. TLandmarkTarget::Get finds the list for the results, or makes one when
 * the caller gave only an empty pointer.
 */
#include "Engine/JSR293/Geocoding/SearchCommand.h"

#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/Managers/Engine.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// These answer null for an area that is not valid.

IGeographicArea* CopyCircle(const ICircleGeographicArea& circle) {
    CCoordinatesImpl centre;
    circle.GetCenter(centre);
    return centre.IsValid() ? new CCircleGeographicArea(circle) : nullptr;
}

IGeographicArea* CopyRectangle(const IRectangleGeographicArea& rectangle) {
    CCoordinatesImpl northWest, southEast;
    rectangle.GetFirstCorner(northWest);
    rectangle.GetSecondCorner(southEast);
    return northWest.IsValid() && southEast.IsValid() ? new CRectangleGeographicArea(northWest, southEast) : nullptr;
}

IGeographicArea* CopyPolygon(const IPolygonGeographicArea& polygon) {
    CListImpl<ICoordinates, CCoordinatesImpl> corners;
    // A nonzero answer is an error, so a polygon whose corners cannot be read is refused like one
    // with a bad corner.
    if (polygon.GetVertices(corners)) return nullptr;
    for (const ICoordinates& corner : corners) {
        if (!corner.IsValid()) return nullptr;
    }
    return new CPolygonGeographicArea(corners);
}

}  // namespace

ILandmarkList* TLandmarkTarget::Get() const {
    if (list) return list;
    // Either list or pointer must be set, which IsSet tells. A list made here is found again by
    // the next call.
    if (!*pointer) Make<CLandmarkList>(*pointer);
    return *pointer;
}

CSearchCommand::CSearchCommand(CGeocodingService& host, const ISearchSite& site, TCommandPriority priority)
    : m_host(host), m_engine(host.GetEngine()), m_site(site), m_preferences(&host.GetStores()), m_nPriority(priority) {}

bool CSearchCommand::IsForServer() const {
    return m_site.IsForServer();
}

bool CSearchCommand::SetSearchArea(const IGeographicArea* area) {
    // The old area goes first, so after a refusal the command has no area rather than the one
    // before.
    m_pSearchArea.reset();
    if (!area) return true;
    switch (area->GetType()) {
        case IGeographicArea::EType::Circle:
            m_pSearchArea.reset(CopyCircle(static_cast<const ICircleGeographicArea&>(*area)));
            break;
        case IGeographicArea::EType::Rectangle:
            m_pSearchArea.reset(CopyRectangle(static_cast<const IRectangleGeographicArea&>(*area)));
            break;
        case IGeographicArea::EType::Polygon:
            m_pSearchArea.reset(CopyPolygon(static_cast<const IPolygonGeographicArea&>(*area)));
            break;
        default:
            return true;
    }
    return m_pSearchArea != nullptr;
}

bool CSearchCommand::SetPreferences(const CSearchPreferencesImpl& preferences) {
    return m_preferences.Take(preferences) == KNoError;
}

void CSearchCommand::TellStart(bool determinate) const {
    // The lock lasts until the method returns, and so covers the listener's call.
    const auto lock = m_engine.LockUpdates();
    if (m_pListener) m_pListener->NotifyStart(determinate);
}

void CSearchCommand::TellProgress(int32_t percent) const {
    const auto lock = m_engine.LockUpdates();
    if (m_pListener) m_pListener->NotifyProgress(percent);
}

void CSearchCommand::TellEnd() const {
    const auto lock = m_engine.LockUpdates();
    // The listener gets m_nResult as it is now, so the outcome must be stored before this is
    // called.
    if (m_pListener) m_pListener->NotifyComplete(m_nResult, nullptr);
}
