// Finds out where on its route the vehicle is: how much is left of its link, how far the next manoeuvre is, and what
// lies around it. The work is the same however long the route.
#pragma once

#include "SearchSys/src/Navigation/RoutePosition.h"
#include "SearchSys/src/Navigation/Vehicle.h"

class CRouteTracker {
public:
    CRouteTracker(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    // The map is another one. Takes the memory that its longest link needs.
    void ReserveFor(const CMapBaseValues& map);
    void Restart(ERestart extent);
    // The route is another one, or goes on to another waypoint.
    void OnRouteChanged();
    // The links or the manoeuvres have other indices.
    void OnSegmentsChanged() { m_stretch = {}; }

    // With each fix. False when the map can't tell what road is under the vehicle.
    bool Locate();
    // Once it is known how guidance stands. Whether what seemed to be passed comes again, and has to be told anew.
    bool PassTurn(bool isGuided);

    const TRoutePosition& GetPosition() const { return m_place; }
    z48PWTextRef GetCountry() const { return m_link.countryCode; }

private:
    // The links between the vehicle's and the next manoeuvre. They are added up once, and taken away one by one.
    struct TStretch {
        const TPathSegment* route = nullptr;  // its first segment, by which another route is noticed
        int32_t pathLink = -1;
        int32_t turn = -1;       // a waypoint counts as one with the start of the next leg
        int32_t companion = -1;  // and this is the other one of them
        int32_t after = -1;      // the first link behind the manoeuvre; -1 behind the destination
        int64_t distance = 0;
        int64_t time = 0;
        std::array<int64_t, 16> bySameTurns{};  // metres with so many side roads ahead

        bool Holds(const TLinkPathData& link) const { return link.nextTurn == turn || link.nextTurn == companion; }
        void Add(const TLinkPathData& link, int32_t sign);
    };

    // How far the vehicle has come.
    struct TReached {
        uint32_t turnAt = 0;  // the manoeuvre that came next then
        int32_t left = 0;     // of the route
    };

    int32_t FindPathLink() const;
    bool ReadLink();
    int32_t MeasureTo(int32_t segment, const vec2i& place) const;
    void LocateOnLink();
    int32_t GetWaypointReach() const;
    void CheckWaypoint(bool isOnLink);
    void LocateTurns();
    void MoveStretch(int32_t turn, int32_t companion);
    void MeasureLeft();
    void LookAhead();
    void LookForTunnel();
    void LookBehindTurn();
    void LimitSameTurns();
    bool FallBack(const TReached& to);

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    TRoutePosition m_place;
    TLinkAllData m_link;                 // the last one
    z48std::vector<int32_t> m_measures;  // metres from its first point to each
    TStretch m_stretch;
    int32_t m_timeOnLink = 0;
    std::optional<TReached> m_reached;
    bool m_isBehindTurn = false;  // while TRoutePosition::isTurnPassed
};
