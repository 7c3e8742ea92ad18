// What the engine tells while it guides the driver, as Java hears it. Engine thread only.
#pragma once

#include "Engine/Api/Navigation.h"

class JNIEngine;

class CNavigationListener final : public z48Api::INavigationListener {
public:
    explicit CNavigationListener(JNIEngine& engine) : m_engine(engine) {}

    void NavigationInstructionUpdated(const z48Api::INavigationInstruction& instruction) override;
    void WaypointReached(const z48Api::ILandmark& waypoint) override;
    void DestinationReached(const z48Api::ILandmark& destination) override;
    void NavigationError(int32_t code) override;
    void RouteUpdated() override;
    bool CanPlayNavigationSound() override;
    void NavigationSound(const z48Api::ISound& sound) override;

private:
    int32_t GetRouteListIndex(int32_t leg, int32_t instruction) const;

    JNIEngine& m_engine;
};
