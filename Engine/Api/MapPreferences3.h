// Switches and figures for whoever works on the engine itself.
#pragma once

#include <cstdint>

class CGpsSys;
struct TLinkDebugData;

namespace z48Api {

class IMapPreferences3 {
public:
    static constexpr int32_t kExtensionId = 20091216;

    virtual ~IMapPreferences3() = default;

    // The road that is nearest to the cursor. False when there is no map, or it can't be read.
    virtual bool GetLinkDebugInfo(TLinkDebugData& link) = 0;
    virtual CGpsSys* GetGpsSystem() = 0;
    virtual void SetTripTourValue(int32_t value) = 0;

    // These redraw the map.
    virtual void ToggleSky() = 0;
    virtual void ToggleSatelliteUpdates() = 0;
    virtual void ToggleWorldMapFlag() = 0;
    virtual int32_t GetSatelliteMemory() const = 0;  // bytes

    // The angles between the view's axis and its sides, in degrees.
    virtual void SetFrustumAngles(float top, float bottom, float right, float left) = 0;
    virtual float GetFrustumTop() const = 0;
    virtual float GetFrustumBottom() const = 0;
    virtual float GetFrustumRight() const = 0;
    virtual float GetFrustumLeft() const = 0;
    virtual float GetHorizontalViewAngle() const = 0;
    virtual float GetVerticalViewAngle() const = 0;
    // Obsolete: they only log that.
    virtual void SetHorizontalViewAngle(float angle, int32_t mode) = 0;
    virtual void SetVerticalViewAngle(float angle, int32_t mode) = 0;

    // Kept with the camera, which doesn't use them.
    virtual void SetCameraFactor(float factor) = 0;
    virtual float GetCameraFactor() const = 0;
    virtual void SetCameraFlag(bool on) = 0;
    virtual void SetCameraAngles(float first, float second) = 0;
};

}  // namespace z48Api
