/*
 * Turns API landmarks into the waypoints that routes and trips keep, and back again. One table
 * pairs the address fields for both directions, while name, description, identifier, icon and
 * position are converted by hand. The list functions build on the single conversions: on the way
 * in, a shared loop converts a landmark and hands it to the trip or the route, and on the way out,
 * waypoints are appended to a landmark list. Both directions stop at the first failure.
 */
#include "Engine/Navigation/WaypointLandmarks.h"

#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Icon/Icon_Service.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Routing/PRRouting.h"

using z48Api::IAddressInfo;
using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::CStringImpl;
using z48ApiImpl::TextOf;

namespace {

// Read in both directions, so a pair added here is carried from landmark to waypoint and back
// without further code.
constexpr struct {
    CBaseWaypoint::EText text;
    IAddressInfo::EField field;
} kAddressTexts[] = {
    {CBaseWaypoint::Street, IAddressInfo::Street},           {CBaseWaypoint::City, IAddressInfo::City},
    {CBaseWaypoint::PostalCode, IAddressInfo::PostalCode},   {CBaseWaypoint::District, IAddressInfo::District},
    {CBaseWaypoint::FreeText, IAddressInfo::FreeText},       {CBaseWaypoint::Settlement, IAddressInfo::Settlement},
    {CBaseWaypoint::County, IAddressInfo::County},           {CBaseWaypoint::State, IAddressInfo::State},
    {CBaseWaypoint::HouseNumber, IAddressInfo::HouseNumber}, {CBaseWaypoint::Country, IAddressInfo::Country},
};

z48PWString GetWaypointName(const CBaseWaypoint& waypoint) {
    const z48PWString& name = waypoint.GetText(CBaseWaypoint::Name);
    const z48PWString& street = waypoint.GetText(CBaseWaypoint::Street);
    const z48PWString& city = waypoint.GetText(CBaseWaypoint::City);
    if (!name.IsEmpty()) return name;
    // With one of the two empty, the sum is simply the other, without a stray separator; with both
    // empty, the name stays empty. "Long Lane" and "Oxford" give "Long Lane; Oxford".
    if (street.IsEmpty() || city.IsEmpty()) return street + city;
    return street + u"; " + city;
}

template <class Insert>
bool InsertEach(const z48Api::ILandmarkList& landmarks, Insert insert) {
    for (int32_t i = 0; i < landmarks.GetCount(); ++i) {
        CLandmarkImpl landmark;
        // A landmark that can't be fetched and one that the target refuses end the loop alike; the
        // caller learns just that something failed, not which.
        if (landmarks.Get(landmark, i) != z48Api::KNoError || !insert(LandmarkToWaypoint(landmark))) return false;
    }
    return true;
}

}  // namespace

CBaseWaypoint LandmarkToWaypoint(const z48Api::ILandmark& place) {
    // The place may come from another implementation of the interface, so what follows is read
    // from a CLandmarkImpl made of it.
    const CLandmarkImpl landmark(place);
    CBaseWaypoint waypoint;
    waypoint.position = landmark.GetMapPosition();
    waypoint.hashNumber = landmark.GetHashNumber();
    const z48Api::BaseIconImpl* icon = z48Api::GetBaseIconImpl(&landmark.GetIcon());
    // Both a missing icon and one without an identifier fall back to the default, so that the
    // waypoint has an icon number to create an icon from later.
    waypoint.iconId = icon && icon->GetId() != z48Api::IIcon::kNoId ? icon->GetId() : CLandmarkImpl::kDefaultIcon;

    // The waypoint has no number for this, so the identifier travels as text: 42 becomes "42", and
    // WaypointToLandmark turns it back with ToInt.
    z48PWString id;
    id.Format(u"%d", landmark.GetId());
    waypoint.SetText(CBaseWaypoint::LandmarkId, id);
    waypoint.SetText(CBaseWaypoint::Name, TextOf(landmark.GetName()));
    waypoint.SetText(CBaseWaypoint::Description, TextOf(landmark.GetDescription()));
    for (const auto& [text, field] : kAddressTexts) {
        waypoint.SetText(text, TextOf(landmark.GetAddressInfo().GetField(field)));
    }
    return waypoint;
}

void WaypointToAddress(IAddressInfo& address, const CBaseWaypoint& waypoint) {
    for (const auto& [text, field] : kAddressTexts) address.SetField(CStringImpl(waypoint.GetText(text)), field);
}

void WaypointToLandmark(CLandmarkImpl& landmark, const CBaseWaypoint& waypoint) {
    WaypointToAddress(landmark.GetAddressInfo(), waypoint);
    // This may be the composed name. If the landmark is later made into a waypoint again, that
    // text is its Name, and a changed street no longer alters it.
    landmark.SetName(GetWaypointName(waypoint));
    landmark.SetDescription(waypoint.GetText(CBaseWaypoint::Description));
    landmark.SetId(waypoint.GetText(CBaseWaypoint::LandmarkId).ToInt());

    z48Api::CApiPtr<z48Api::IIcon> icon;
    z48Api::Icon::Service* icons = z48GetIconService();
    // A failure here is not reported: without the icon service, or for a number that it can't
    // create, the landmark keeps the icon that it had.
    if (icons && icons->CreateIcon(icon.Out(), waypoint.iconId) == z48Api::KNoError) landmark.SetIcon(*icon);

    const double latitude = waypoint.position.y / kMapUnitsPerDegree;
    const double longitude = waypoint.position.x / kMapUnitsPerDegree;
    landmark.GetQualifiedCoordinates().GetCoordinates().Set(latitude, longitude, 0);
    z48ApiImpl::CRectangleGeographicArea area;
    // The area spans one map unit from the position towards higher latitude and longitude, so it
    // has an extent although the waypoint is a point.
    area.SetBounds(latitude, (waypoint.position.y + 1.0) / kMapUnitsPerDegree, longitude,
                   (waypoint.position.x + 1.0) / kMapUnitsPerDegree);
    landmark.SetArea(area);
}

z48Api::EApiResult AddAsLandmark(z48Api::ILandmarkList& landmarks, const CBaseWaypoint& waypoint) {
    CLandmarkImpl landmark;
    WaypointToLandmark(landmark, waypoint);
    return landmarks.Add(landmark);
}

z48Api::EApiResult AddAsLandmarks(z48Api::ILandmarkList& landmarks, const IWaypointsEng& waypoints) {
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        if (const z48Api::EApiResult code = AddAsLandmark(landmarks, *waypoints.GetWaypoint(i))) return code;
    }
    return z48Api::KNoError;
}

bool InsertTripWaypoints(IWaypointsEng& trip, const z48Api::ILandmarkList& landmarks) {
    // The count is asked anew for each insertion, so the landmarks go behind the existing
    // waypoints in their own order: in a trip of two, the first goes to index 2 and the next to 3.
    return InsertEach(landmarks,
                      [&](const CBaseWaypoint& waypoint) { return trip.InsertWaypoint(waypoint, trip.GetCount()); });
}

bool InsertRouteWaypoints(CRoutingEngine& route, const z48Api::ILandmarkList& landmarks) {
    // Taken by value, because the flag has to be set before the route gets the waypoint.
    return InsertEach(landmarks, [&](CBaseWaypoint waypoint) {
        Z48_LOG(P, "Waypoint %d - coordinates (%.5f, %.5f)", route.GetWaypoints().GetCount(),
                waypoint.position.x / kMapUnitsPerDegree, waypoint.position.y / kMapUnitsPerDegree);
        waypoint.flags |= CBaseWaypoint::NamedByMap;
        return route.AddWaypoint(waypoint);
    });
}
