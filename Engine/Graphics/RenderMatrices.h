// How the camera and whatever stands in space tell the renderer where things are.
#pragma once

#include "Platform/Geometry/Matrix4.h"
#include "Platform/Geometry/Quaternion.h"

class IRenderMatrices {
public:
    virtual ~IRenderMatrices() = default;

    // Where the view looks from. Both matrices are the camera's, whose eye looks along +z: they take places relative to
    // the camera, as TCameraOrigin says. Turned with the screen's orientation.
    virtual void SetMatrices(const z48PMatrix4<float>& projection, const z48PMatrix4<float>& view) = 0;

    // These change the device's matrices until the next ones are applied.
    virtual void SetPerspective(float verticalAngle, float aspect, float near, float far) = 0;  // degrees
    virtual void LoadModelViewIdentity() = 0;
    virtual void Scale(const vec3& factors) = 0;
    virtual void Translate(const vec3& eye) = 0;  // moves everything by the opposite
    virtual void Rotate(const z48PQuaternion<float>& rotation) = 0;
};
