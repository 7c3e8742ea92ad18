// The waypoints of a trip in their order, with its name and route preferences. They belong to a route, which is then
// told of every change, or stand alone, as the saved trips do.
//
//     const std::unique_ptr<IWaypointsEng> trip = IWaypointsEng::Create();
//     trip->SetPreferences(&preferences);
//     if (trip->Load(path)) ...
//
// One thread at a time uses a list: that of its owner.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/DString.h"

class CBaseWaypoint;
class z48PDbDatabase;
struct TWayPoint;

namespace z48Api {
class IRoutePreferences;
}

class IWaypointsEng : public z48PHeapObject {
public:
    // One that stands alone.
    static std::unique_ptr<IWaypointsEng> Create();
    virtual ~IWaypointsEng() = default;

    // Trip files.

    enum class TSaveResult : int32_t { Saved = 0, Exists = 1, Failed = 2 };
    // A file that exists is replaced in one step, and only when it may be; a failure leaves it as it was.
    TSaveResult Save(z48PWTextRef path, bool overwrite) const;
    // Replaces the waypoints, the name and the preferences. After a failure the list holds what was read until then.
    bool Load(z48PWTextRef path);
    // Older files have no names; theirs is that of the file.
    static bool LoadNameFromTrip(z48PWTextRef path, z48PWString& name);

    // The waypoints. Pointers to them are good until the list changes; indices outside it answer null or false.

    virtual int32_t GetCount() const = 0;
    virtual const TWayPoint* GetWaypoint(int32_t index) const = 0;
    // Fails when the waypoint can't be matched with the road network, which is no matter of how far the next road is.
    virtual bool InsertWaypoint(const CBaseWaypoint& waypoint, int32_t index) = 0;
    // Whoever passes a waypoint removes it without an update: the route stays as it is then.
    virtual bool RemoveWaypoint(int32_t index, bool updateRoute) = 0;
    virtual bool RemoveAllWaypoints() = 0;
    // Those in between move up by one.
    virtual bool MoveWaypoint(int32_t from, int32_t to) = 0;
    // Of neighbours that lie at the same point of a road the last one stays.
    virtual bool RemoveDuplicateWaypoints() = 0;
    // Inserts the waypoints of another list in place of the own ones. In a route, repeated ones are left out.
    virtual bool CopyFrom(const IWaypointsEng& source) = 0;

    // Matching. A list that stands alone has none.

    // Whether a route could begin or end at a waypoint, which is not inserted.
    virtual bool TestWaypoint(const CBaseWaypoint& waypoint, bool& matched) = 0;
    // Matches a waypoint anew.
    virtual bool SetWaypointData(int32_t index) = 0;
    // The same for those inside the map that have found no road so far.
    virtual bool RematchWaypoints() = 0;

    // Where the vehicle is: the start of every recalculation. It belongs to the route, not to the list.
    virtual const TWayPoint* GetGPSWaypoint() const = 0;
    virtual bool InsertGPSWaypoint(const CBaseWaypoint& waypoint) = 0;
    virtual bool UpdateGPSWaypoint() = 0;

    virtual const z48PWString& GetName() const = 0;
    virtual void SetName(z48PWTextRef name) = 0;
    // Belong to the caller. Without them a trip is saved with none of the choices made.
    virtual void SetPreferences(z48Api::IRoutePreferences* preferences) = 0;
    virtual z48Api::IRoutePreferences* GetPreferences() const = 0;

private:
    bool LoadAsWaypointTable(z48PDbDatabase& database, z48PWTextRef path);
};
