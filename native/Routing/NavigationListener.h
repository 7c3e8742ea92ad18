// What the engine tells while it guides the driver, as Java hears it. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Api/Navigation.h"
#include "native/Routing/GuidanceValues.h"

class JNIEngine;

class CNavigationListener final : public z48Api::INavigationListener {
public:
    explicit CNavigationListener(JNIEngine& engine) : m_engine(engine) {}

    // Java hears of each fix, as a sign of life, and between two fixes only of what is new to it.
    void NavigationInstructionUpdated(const z48Api::INavigationInstruction& instruction) override;
    void WaypointReached(const z48Api::ILandmark& waypoint) override;
    void DestinationReached(const z48Api::ILandmark& destination) override;
    void NavigationError(int32_t code) override;
    void RouteUpdated() override;
    bool CanPlayNavigationSound() override;
    void NavigationSound(const z48Api::ISound& sound) override;

private:
    bool TakeNews(const z48Api::INavigationInstruction& instruction);
    int32_t GetRouteListIndex(int32_t leg, int32_t instruction) const;

    JNIEngine& m_engine;
    std::optional<int64_t> m_toldFix;  // its number; none when Java has heard nothing of this route
    TGuidanceValues m_told;
    TGuidanceValues m_next;
};
