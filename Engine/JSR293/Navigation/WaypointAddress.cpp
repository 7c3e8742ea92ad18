#include "Engine/JSR293/Navigation/WaypointAddress.h"

#include "Engine/ApiImpl/AddressFormatter.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/Navigation/WaypointLandmarks.h"

z48PWString GetWaypointAddressText(const CBaseWaypoint& waypoint, CWorldData* world) {
    using z48ApiImpl::CAddressFormatter;
    z48ApiImpl::CLandmarkImpl place;
    WaypointToLandmark(place, waypoint);
    CAddressFormatter address(place.GetAddressInfo(), place.GetQualifiedCoordinates().GetCoordinates(), world);
    address.Format(CAddressFormatter::GetAddressFieldList(false));

    z48PWString text;
    for (int32_t i = 0; i < address.GetLineCount(); ++i) {
        z48PWString line = address.GetLine(i);
        line.Trim();
        if (!line.IsEmpty()) text.Append(text.IsEmpty() ? u"" : u", ").Append(line);
    }
    return text;
}
