// How far the view moves in one step while a key is held. The steps grow until the key is let go.
#pragma once

#include <algorithm>
#include <cmath>

class TCameraLimits {
public:
    void SetDefaults() { *this = {}; }
    // Whether a step has been made since.
    bool IsAccelerating() const { return m_panStep != 1 || m_zoomStep != 1 || m_rotationFactor != 1; }

    void AdvancePan(float altitude) { m_panStep = std::min(m_panStep + kPanGain * altitude, kMaxPan * altitude); }
    void AdvanceZoom(float altitude) { m_zoomStep = std::min(1 + kZoomShare * std::abs(altitude), kMaxZoomStep); }
    void AdvanceRotation() { m_rotationFactor = std::min(m_rotationFactor * kRotationGain, kMaxRotationFactor); }

    float GetPanDistance() const { return m_panStep; }  // map units
    float GetZoomDistance() const { return m_zoomStep; }
    float GetRotationAngle() const { return kFirstRotation * m_rotationFactor; }  // radians

private:
    static constexpr float kPanGain = 0.015f, kMaxPan = 0.075f, kZoomShare = 0.25f;  // of the altitude
    static constexpr float kMaxZoomStep = 6000000;
    static constexpr float kFirstRotation = 0.005f, kRotationGain = 1.2f, kMaxRotationFactor = 20;

    float m_panStep = 1;
    float m_zoomStep = 1;
    float m_rotationFactor = 1;
};
