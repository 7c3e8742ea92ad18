// Puts the camera back where it was, for whoever moves it only to see what it would show from elsewhere.
#pragma once

#include "Engine/Camera/3DCamera.h"

class CCameraTrial {
public:
    explicit CCameraTrial(C3DCamera& camera)
        : m_camera(camera),
          m_position(camera.GetPositionFixed()),
          m_orientation(camera.GetOrientation()),
          m_topDown(camera.IsTopDown()) {}
    ~CCameraTrial() {
        m_topDown ? m_camera.SetTopDown() : m_camera.ClearTopDown();
        m_camera.SetOrientation(m_orientation);
        m_camera.SetPositionFixed(m_position, {}, false);
        m_camera.UpdateLongitudeScale();
    }
    CCameraTrial(const CCameraTrial&) = delete;
    CCameraTrial& operator=(const CCameraTrial&) = delete;

private:
    C3DCamera& m_camera;
    const vec3i m_position;
    const z48PQuaternion<float> m_orientation;
    const bool m_topDown;
};
