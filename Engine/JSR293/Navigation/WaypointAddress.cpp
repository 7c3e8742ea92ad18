/*
 * Turns a waypoint into one line of text: its address fields and its position, converted to
 * geographic coordinates, go to the formatter, whose lines are then trimmed and joined.
 */
#include "Engine/JSR293/Navigation/WaypointAddress.h"

#include "Engine/ApiImpl/AddressFormatter.h"
#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"

z48PWString GetWaypointAddressText(const CBaseWaypoint& waypoint, CWorldData* world) {
    using z48ApiImpl::CAddressFormatter;
    z48ApiImpl::CAddressInfoImpl fields;
    WaypointToAddress(fields, waypoint);
    const z48ApiImpl::CCoordinatesImpl place = z48ApiImpl::Vec2iToGeoCoordinates(waypoint.position);
    CAddressFormatter address(fields, place, world);
    address.Format(CAddressFormatter::GetAddressFieldList(false));

    z48PWString text;
    for (int32_t i = 0; i < address.GetLineCount(); ++i) {
        z48PWString line = address.GetLine(i);
        line.Trim();
        // Blank lines leave no separator behind: "Marktgasse 4", "" and "Wallern" become
        // "Marktgasse 4, Wallern".
        if (!line.IsEmpty()) text.Append(text.IsEmpty() ? u"" : u", ").Append(line);
    }
    return text;
}
