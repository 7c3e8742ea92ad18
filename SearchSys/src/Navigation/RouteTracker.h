// Finds out where on its route the vehicle is: how much is left of its link, how far the next manoeuvre is, and what
// lies around it. The work is the same however long the route.
#pragma once

#include "SearchSys/src/Navigation/NavContext.h"

class CRouteTracker {
public:
    explicit CRouteTracker(TNavContext& context) : m_context(context) {}

    // The map is another one. Takes the memory that its longest link needs.
    void ReserveFor(const CMapBaseValues& map);
    // The road under the vehicle. False when the map can't tell.
    bool ReadLink();
    z48PWTextRef GetCountry() const { return m_link.wszCountryISO3; }

    // The place on that link of the route. Whether a waypoint lies on it, ahead or a little behind.
    bool LocateOnLink(int32_t pathLink);
    // The next manoeuvre, and the one after it.
    void LocateTurns(int32_t pathLink);
    // What lies before and between the two, for the prompts.
    void LookAhead(int32_t pathLink);
    // The links or the manoeuvres of the route are others.
    void Forget() { m_stretch = {}; }

    int32_t GetTimeToTurn() const { return m_timeOnLink + static_cast<int32_t>(m_stretch.time); }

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

    int32_t MeasureTo(int32_t segment, const vec2i& place) const;
    void MoveStretch(int32_t pathLink, int32_t turn, int32_t companion);
    void LookForTunnel(int32_t pathLink);
    void LookBehindTurn();

    TNavContext& m_context;
    TLinkAllData m_link;                 // the last one
    z48std::vector<int32_t> m_measures;  // metres from its first point to each
    TStretch m_stretch;
    int32_t m_timeOnLink = 0;
};
