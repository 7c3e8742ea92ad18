// The light in which buildings stand: where it comes from, by the sun's position or by the day, and how old it is.
#pragma once

#include "Engine/Graphics/RenderScene.h"
#include "Platform/Time.h"
#include "Platform/Vector3.h"
#include "Platform/Z48MemMgr.h"

class CSceneLight : public z48PHeapObject {
public:
    explicit CSceneLight(IRenderScene& scene) : m_scene(scene) {}
    virtual ~CSceneLight() = default;

    // The memory of a frame's building geometry.
    bool CreatePools();

    // Whether the light has to be computed again: it grows old within a minute.
    bool NeedsRefresh() const;
    bool IsLightOld() const;
    void SetLight(const vec3& direction);
    const vec3& GetLight() const { return m_light; }
    // Grows with each change of the light: what was shaded before is out of date.
    uint32_t GetGeneration() const { return m_generation; }

    // The sun of that moment, whatever the clock says.
    void SetDateTime(z48PTime time);
    void SetSunMode(int32_t mode);
    void EnableSun();
    void DisableSun();
    void UpdateSun(const vec2i& place);
    static vec3 SunDirection(double zenith, double azimuth);  // degrees

protected:
    IRenderScene& m_scene;

private:
    vec3 m_light = {-0.374817f, -0.8f, 0.468521f};
    uint32_t m_generation = 0;
};
