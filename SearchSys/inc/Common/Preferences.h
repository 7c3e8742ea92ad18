// What a route is calculated by: the choices of the user, which belong to others, and the speeds and switches of the
// calculation itself. Requests to the map server carry them along.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Z48MemMgr.h"

class z48PStream;

namespace z48Api {
class ICommonSettings;
class IRoutePreferences;
}  // namespace z48Api

constexpr double kKmhPerMs = 3.6;

// How navigation works; the values are those of the navigation core.
enum class TOperationMode : int32_t {};

class TRoutePreferences : public z48PHeapObject {
public:
    static constexpr uint32_t kRoadClasses = 12;
    static constexpr uint32_t kWalkingClass = 9;

    // Both live longer than this object, or are taken back with null.
    void SetSources(z48Api::IRoutePreferences* choices, z48Api::ICommonSettings* settings) {
        m_choices = choices;
        m_settings = settings;
    }
    z48Api::IRoutePreferences* GetChoices() const { return m_choices; }
    z48Api::ICommonSettings* GetSettings() const { return m_settings; }

    void SetNavOperationMode(TOperationMode mode) {
        Z48_LOG(Info, "New navigation operation mode is %d", static_cast<int32_t>(mode));
        m_mode = mode;
    }
    TOperationMode GetNavOperationMode() const { return m_mode; }

    // What a calculation has met; cleared at its end. There are 32 flags.
    uint32_t GetFlags() const { return m_flags; }
    void SetFlag(uint8_t bit) { m_flags |= ToMask(bit); }
    bool TestFlag(uint8_t bit) const { return (m_flags & ToMask(bit)) != 0; }
    void ClearFlags() { m_flags = 0; }

    // In km/h, for the classes that roads have in route calculation. There is no speed for any other.
    double GetSpeed(uint32_t roadClass) const {
        return Z48_ASSERT(roadClass < kRoadClasses) ? m_speeds[roadClass] * kKmhPerMs : 0;
    }
    void SetSpeed(uint32_t roadClass, double kmh) {
        if (Z48_ASSERT(roadClass < kRoadClasses)) m_speeds[roadClass] = kmh / kKmhPerMs;
    }
    double GetFactor(uint32_t index) const { return Z48_ASSERT(index < m_factors.size()) ? m_factors[index] : 0; }
    void SetFactor(uint32_t index, double factor) {
        if (Z48_ASSERT(index < m_factors.size())) m_factors[index] = factor;
    }

    // The record of 28 bytes, which keeps whole km/h and whole factors. False without sources, and when the stream
    // fails; what was read until then holds.
    bool Write(z48PStream& stream) const;
    bool Read(z48PStream& stream);

    bool buildsSegments = true;
    bool writesDumps = false;
    bool reportsMissingTiles = true;

private:
    static constexpr uint32_t ToMask(uint8_t bit) { return bit < 32 ? uint32_t{1} << bit : 0; }

    z48Api::IRoutePreferences* m_choices = nullptr;
    z48Api::ICommonSettings* m_settings = nullptr;
    uint32_t m_flags = 0;
    TOperationMode m_mode{};
    bool m_storedFlag = false;  // of the record; nothing else uses it
    std::array<double, kRoadClasses> m_speeds = {110 / kKmhPerMs, 90 / kKmhPerMs, 80 / kKmhPerMs, 60 / kKmhPerMs,
                                                 40 / kKmhPerMs,  30 / kKmhPerMs, 20 / kKmhPerMs, 8 / kKmhPerMs,
                                                 5 / kKmhPerMs,   5 / kKmhPerMs,  20 / kKmhPerMs, 30 / kKmhPerMs};
    std::array<double, 2> m_factors = {0.8, 0.5};
};
