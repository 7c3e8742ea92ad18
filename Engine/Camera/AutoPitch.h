// How much a 3-D view is tilted: as the user has chosen it near the ground, and less and less on the way up once he has
// zoomed out, until the camera looks straight down.
#pragma once

#include <optional>

class CAutoPitch {
public:
    float GetDefaultPitch() const { return m_defaultPitch; }  // degrees
    // Another pitch, or a forced one, holds at that altitude until the user zooms out.
    void SetDefaultPitch(float degrees, bool force, float altitude, float globeAltitude);

    void OnZoomIn() { m_customRange.reset(); }
    void OnZoomOut() { m_enabled = true; }
    bool IsEnabled() const { return m_enabled; }

    double GetPitch(float altitude) const;  // radians

private:
    // The camera is halfway up at the geometric mean of the two altitudes.
    struct TRange {
        float near;
        float far;
    };
    static constexpr TRange kRange = {100000, 3000000};

    float m_defaultPitch = 30;
    bool m_enabled = false;
    std::optional<TRange> m_customRange;
};
