// Keeps TNavInfo up to date: with each fix, what the driver is shown of the way ahead.
#pragma once

#include "SearchSys/src/Navigation/RoutePosition.h"
#include "SearchSys/src/Navigation/Vehicle.h"

class CNavInformation {
public:
    CNavInformation(const TNavPartners& partners, const CVehicle& vehicle);

    const TNavInfo& Get() const { return m_info; }

    void Restart(ERestart extent);
    // The segments of the route or their traffic events have other indices.
    void OnSegmentsChanged();
    // What is shown is not of the present route yet.
    void OnRouteChanged();

    struct TStand {
        const TRoutePosition& place;
        z48PWTextRef country;         // of the road under the vehicle
        bool isRouteMatched = false;  // the fix has been matched with the present route
        bool isBesideRoute = false;
    };
    // Whether the texts are those of another manoeuvre from now on.
    bool FillNavInfo(const TStand& stand);
    void FillSignal();
    // The road under the vehicle can't be read. All else stays as it was.
    void OnRoadUnknown() { m_info.hasNoInformation = true; }
    void TellRoadBlock(std::optional<uint32_t> metres);

private:
    static constexpr int32_t kNotSearched = -1;
    static constexpr int32_t kNoEvent = INT32_MAX;

    void ResetNavInfo();
    void FillRoad(const TStand& stand);
    void FillTurns(const TRoutePosition& place);
    void FillTurnTexts(int32_t turn);
    void FillNearTurn(int32_t turn, int32_t distance);
    const TPathSegment& FindNamedSegment(int32_t turn) const;
    void FillTraffic(const TRoutePosition& place);
    void FindTrafficEvent(int32_t current, int64_t metresFromStart);
    // Also while the vehicle is in the midst of it.
    bool IsTrafficAhead(int32_t segment, int64_t metresFromStart) const;
    void FillStart(const TStand& stand);
    void PointTo(const vec2i& start);
    void FillWayToRoute();
    void FillWithoutRoute(const TStand& stand);
    void ApplyLookAhead();

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    TNavInfo m_info;
    // Whose texts are shown. They change with the manoeuvre, not with the fix.
    int32_t m_shownTurn = TRoutePosition::kNone;
    bool m_isNearShown = false;
    bool m_tellsRoute = false;  // or what was left of it when it ended
    int32_t m_event = kNotSearched;
};
