// Holds a new route against the one that the driver has left. One that is noticeably longer is not taken at once: the
// next calculation looks farther around, and after five such routes it looks everywhere.
#pragma once

#include "SearchSys/src/Navigation/RoutePosition.h"
#include "SearchSys/src/Navigation/Vehicle.h"

class CRouteComparison {
public:
    using TLeft = TNavInfo::TLeft;

    CRouteComparison(const TNavPartners& partners, const CVehicle& vehicle)
        : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);

    // --- What is left of the way

    // From the vehicle on.
    void NoteProgress(const TLeft& left, bool isGuided);
    // Of a route that the vehicle has not reached yet.
    void NoteTotals();
    // The driver has been asked to turn around, and has not.
    void ForgetLeast() { m_least = kUnknown; }
    void SetOldTotals(const TLeft& totals) { m_best = totals; }
    // Nothing while a part of it is unknown.
    std::optional<TLeft> GetOldTotals() const;
    void ForgetOldTotals() { m_best = kUnknown; }

    // --- The new route

    enum class EVerdict : uint8_t { Better, Longer, Detour };  // beside which turning around would be much shorter
    // Of the driver, who could do that instead.
    struct TTurn {
        bool isPossible = false;
        bool isAwaited = false;  // he has been asked to. Until he has had the time, no route counts as another attempt
    };
    EVerdict Compare(const TRoutePosition& place, const TTurn& turn);
    void OnRouteTaken();
    // The vehicle has been on the present route since it was taken.
    bool IsTakenUp() const { return m_isTakenUp; }

    // The next one is taken however long it is, unless it is a detour, and its calculation looks farther.
    void TryHarder() { m_triesHarder = true; }
    // How far from the vehicle the old route may be joined again, in metres; TRoutingInfo::kNoRadius for everywhere.
    int32_t ComputeRecalculationDistance(const TRoutePosition& place, bool turnsAround,
                                         std::optional<int32_t> ofTraffic);

private:
    static constexpr int32_t kUnset = INT32_MAX;
    static constexpr TLeft kUnknown{kUnset, kUnset};

    static void KeepLeast(TLeft& least, const TLeft& left);
    TLeft GetWholeRoute() const;
    TLeft GetLeft(const TRoutePosition& place) const;
    bool IsWorse(const TLeft& left) const;
    bool IsNoticeablyLonger(const TLeft& left) const;
    bool IsDetour(const TLeft& left, const TRoutePosition& place) const;
    bool IsBeyondOldRoute(int32_t radius, const TRoutePosition& place) const;

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    // The least that was left of the present route, and of those since the vehicle has left it.
    TLeft m_best = kUnknown;
    TLeft m_least = kUnknown;
    int32_t m_attempts = 0;  // that were no improvement
    bool m_triesHarder = false;
    bool m_isTakenUp = false;
};
