// While a view flies in or fingers zoom it, no other cities and countries are named than when that began: from afar
// there are so many that their names would come and go in every frame.
#pragma once

#include "Engine/Managers/Labels/Painting/PlacedLabels.h"

class CHeldNames {
public:
    // Until the flight ends. Countries that its first frame names are added.
    void RequestNamesOnMove(const CPlacedLabels& shown);
    // Until the fingers leave.
    void RequestNamesOnRefresh(const CPlacedLabels& shown);

    void BeginFrame(bool isAnimated, bool isPinched);
    void EndFrame() { m_isFirstFrame = false; }

    bool IsHolding() const { return m_duringFlight || m_duringPinch; }
    bool IsHeldByFingers() const { return m_duringPinch; }
    bool AllowsCity(z48PWTextRef name) const { return !IsHolding() || IsNameVisible(name); }
    bool AllowsCountry(z48PWTextRef name) const { return (m_isFirstFrame && !m_duringPinch) || AllowsCity(name); }
    void OnCountryNamed(z48PWTextRef name);

private:
    void CollectVisibleNames(const CPlacedLabels& shown);
    bool IsNameVisible(z48PWTextRef name) const;
    void Add(uint32_t hash);

    z48std::vector<uint32_t> m_hashes;  // ascending
    bool m_duringFlight = false;
    bool m_duringPinch = false;
    bool m_isFirstFrame = false;  // of the flight
};
