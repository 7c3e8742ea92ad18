// The light in which buildings stand: where it comes from, by the sun's position or by the day, and how old it is.
#pragma once

#include <optional>

#include "Engine/Graphics/RenderScene.h"
#include "Platform/Core/BlockAlloc.h"
#include "Platform/Geometry/Vector3.h"
#include "Platform/Time/Chronometer.h"
#include "Platform/Time/Time.h"

class CSceneLight : public z48PHeapObject {
public:
    explicit CSceneLight(IRenderScene& scene) : m_scene(scene) {}
    virtual ~CSceneLight() = default;

    // Whether the light has to be computed again: it grows old within a minute.
    bool NeedsRefresh() const { return m_isDirty || IsLightOld(); }
    bool IsLightOld() const;
    // Light that grazes the ground is raised a little, as shadows would have no end.
    void SetLight(const vec3& direction);
    const vec3& GetLight() const { return m_light; }
    // Grows with each change of the light: what was shaded before is out of date.
    uint32_t GetGeneration() const { return m_generation; }

    // The sun of that moment, whatever the clock says.
    // Without one the sun follows the clock.
    void SetDateTime(std::optional<z48PTime> time);
    const std::optional<z48PTime>& GetDateTime() const { return m_time; }
    void SetSunMode(int32_t mode);
    void EnableSun() { SwitchSun(true); }
    void DisableSun() { SwitchSun(false); }
    bool IsSunOn() const { return m_isSunOn; }
    void UpdateSun(const vec2i& place);
    const vec3& GetSun() const { return m_sun; }
    static vec3 SunDirection(double zenith, double azimuth);  // degrees

protected:
    IRenderScene& m_scene;
    z48PBlockAllocMgr::PAllocator m_framePool;  // the geometry of a frame's buildings

private:
    void SwitchSun(bool on);
    void RequestUpdate();

    z48PChronometer m_age;
    bool m_isDirty = true;
    vec3 m_light = {-0.374817f, -0.8f, 0.468521f};
    uint32_t m_generation = 0;

    bool m_isSunOn = false;
    int32_t m_sunMode = 0;
    std::optional<z48PTime> m_time;
    vec3 m_sun = m_light;
};
