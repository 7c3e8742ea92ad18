// The waypoint list, and what it asks of the route that it belongs to.
#pragma once

#include <utility>

#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Routing/WayPoint.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

// The route that a list belongs to, as its waypoints see it.
class IWaypointsOwner {
public:
    // The numbers are those that the drawing of routes knows.
    enum class EChange : int32_t { Removed = 1, Cleared = 2, Inserted = 3, GpsSet = 4, Moved = 5 };

    virtual ~IWaypointsOwner() = default;

    // Finds the nearest road, after which it may name the waypoint. False when the map can't be read; far from all
    // roads the waypoint is merely not routable.
    virtual bool MatchWaypoint(TWayPoint& waypoint, bool mayName) = 0;
    // In absolute map units.
    virtual bool IsPointInMap(const vec2i& position) = 0;
    virtual TWayPoint* GetGPSWaypoint() = 0;

    // The route no longer fits its waypoints, and the position has to be matched with it anew.
    virtual void ClearPath() = 0;
    virtual void ResetMatcher() = 0;
    // Told last, when the list is as it will stay.
    virtual void OnWaypointsChanged(EChange change) = 0;
};

class z48PStream;

class CSSWaypoints final : public IWaypointsEng {
public:
    CSSWaypoints() = default;
    CSSWaypoints(const CSSWaypoints&) = delete;
    // Takes the waypoints as they are matched, and the name. Whom each list belongs to does not change.
    CSSWaypoints& operator=(const CSSWaypoints& other);

    // Null lets the list stand alone.
    void SetRoutingEngine(IWaypointsOwner* owner) { m_owner = owner; }

    // As routes of the map server end with them. Those that are in the list already keep what only the engine knows.
    using IWaypointsEng::Load;
    using IWaypointsEng::Save;
    bool Load(z48PStream& stream);
    bool Save(z48PStream& stream) const;

    // Whether the calculation of a route is worth a try: set by every change, cleared by whoever has failed.
    bool IsChanged() const { return m_isChanged; }
    void SetChanged(bool changed) { m_isChanged = changed; }

    int32_t GetCount() const override { return static_cast<int32_t>(m_waypoints.size()); }
    const TWayPoint* GetWaypoint(int32_t index) const override {
        return IsInside(index) ? &m_waypoints[static_cast<size_t>(index)] : nullptr;
    }
    TWayPoint* GetWaypoint(int32_t index) { return const_cast<TWayPoint*>(std::as_const(*this).GetWaypoint(index)); }
    bool InsertWaypoint(const CBaseWaypoint& waypoint, int32_t index) override;
    bool RemoveWaypoint(int32_t index, bool updateRoute) override;
    bool RemoveAllWaypoints() override;
    bool MoveWaypoint(int32_t from, int32_t to) override;
    bool RemoveDuplicateWaypoints() override;
    bool CopyFrom(const IWaypointsEng& source) override;

    bool TestWaypoint(const CBaseWaypoint& waypoint, bool& matched) override;
    bool SetWaypointData(int32_t index) override;
    bool RematchWaypoints() override;

    const TWayPoint* GetGPSWaypoint() const override { return m_owner ? m_owner->GetGPSWaypoint() : nullptr; }
    TWayPoint* GetGPSWaypoint() { return m_owner ? m_owner->GetGPSWaypoint() : nullptr; }
    bool InsertGPSWaypoint(const CBaseWaypoint& waypoint) override;
    bool UpdateGPSWaypoint() override;

    const z48PWString& GetName() const override { return m_name; }
    void SetName(z48PWTextRef name) override { m_name.Assign(name); }
    void SetPreferences(z48Api::IRoutePreferences* preferences) override { m_preferences = preferences; }
    z48Api::IRoutePreferences* GetPreferences() const override { return m_preferences; }

private:
    using EChange = IWaypointsOwner::EChange;

    bool IsInside(int32_t index) const { return index >= 0 && index < GetCount(); }
    bool Store(TWayPoint&& waypoint, int32_t index);
    // What becomes of a route whose waypoints change.
    enum class ERoute { Keep, Follow, Clear };
    void Notify(EChange change, ERoute route);

    z48std::vector<TWayPoint> m_waypoints;
    IWaypointsOwner* m_owner = nullptr;
    bool m_isChanged = true;
    z48PWString m_name;
    z48Api::IRoutePreferences* m_preferences = nullptr;
};
