// Switches and figures of one view of the map for whoever works on the engine itself. Engine thread only.
#pragma once

#include "Engine/Api/MapPreferences3.h"

class CMapService;
// A declaration is enough here, because GetFrustumAngle takes just a pointer to a member; the
// source file needs the full type.
struct TFrustumParams;

class CMapDebugPreferences final : public z48Api::IMapPreferences3 {
public:
    explicit CMapDebugPreferences(CMapService& service) : m_service(service) {}

    // False without navigation, a rendering area, a cursor position or a match.
    bool GetLinkDebugInfo(TLinkDebugData& link) override;
    CGpsSys* GetGpsSystem() override;
    void SetTripTourValue(int32_t value) override;

    void ToggleSky() override;
    void ToggleSatelliteUpdates() override;
    void ToggleWorldMapFlag() override;
    int32_t GetSatelliteMemory() const override;

    // Right comes before left, and all four are floats, so the compiler won't notice a swap.
    void SetFrustumAngles(float top, float bottom, float right, float left) override;
    float GetFrustumTop() const override;
    float GetFrustumBottom() const override;
    float GetFrustumRight() const override;
    float GetFrustumLeft() const override;
    float GetHorizontalViewAngle() const override { return GetVerticalViewAngle(); }
    float GetVerticalViewAngle() const override;
    // Still part of the interface, but only logs an error.
    void SetHorizontalViewAngle(float angle, int32_t mode) override;
    void SetVerticalViewAngle(float angle, int32_t mode) override;

    void SetCameraFactor(float factor) override;
    float GetCameraFactor() const override;
    void SetCameraFlag(bool on) override;
    void SetCameraAngles(float first, float second) override;

private:
    float GetFrustumAngle(float TFrustumParams::*side) const;

    // Not owned; the service has to outlive this object.
    CMapService& m_service;
};
