// The choices that shape a route.
#pragma once

#include "Engine/Api/RoutePreferences.h"
#include "Engine/ApiImpl/Values/ListImpl.h"

namespace z48ApiImpl {

// Holds seven plain choices and a list of numbers. Only the list can run out of memory, so the
// plain setters return nothing while Assign and SetValues answer with a code.
class CRoutePreferencesImpl final : public z48Api::IRoutePreferences, public z48PHeapObject {
public:
    CRoutePreferencesImpl() = default;
    // A constructor has no code to return, so running out of memory leaves it as an exception.
    // Make catches that and turns it into a code again.
    CRoutePreferencesImpl(const z48Api::IRoutePreferences& other) { ThrowIfOutOfMemory(Assign(other)); }

    z48Api::EApiResult Assign(const z48Api::IRoutePreferences& other) override;

    bool GetAvoidMotorways() const override { return m_avoidMotorways; }
    void SetAvoidMotorways(bool avoid) override { m_avoidMotorways = avoid; }
    bool GetAvoidTollRoads() const override { return m_avoidTollRoads; }
    void SetAvoidTollRoads(bool avoid) override { m_avoidTollRoads = avoid; }
    bool GetAvoidFerries() const override { return m_avoidFerries; }
    void SetAvoidFerries(bool avoid) override { m_avoidFerries = avoid; }
    bool GetAvoidTurnArounds() const override { return m_avoidTurnArounds; }
    void SetAvoidTurnArounds(bool avoid) override { m_avoidTurnArounds = avoid; }
    uint32_t GetRouteType() const override { return m_routeType; }
    void SetRouteType(uint32_t type) override { m_routeType = type; }
    uint32_t GetTransportMode() const override { return m_transportMode; }
    void SetTransportMode(uint32_t mode) override { m_transportMode = mode; }
    bool GetUseTraffic() const override { return m_useTraffic; }
    void SetUseTraffic(bool use) override { m_useTraffic = use; }

    // The caller's list does the copying and may fail, but this method returns nothing, so the
    // failure is thrown. Assign relies on that: it calls GetValues inside CatchOutOfMemory.
    void GetValues(z48Api::IList<uint32_t>& values) const override { ThrowIfOutOfMemory(values.Assign(m_values)); }
    z48Api::EApiResult SetValues(const z48Api::IList<uint32_t>& values) override { return m_values.Assign(values); }

private:
    bool m_avoidMotorways = false;
    bool m_avoidTollRoads = false;
    bool m_avoidFerries = false;
    bool m_avoidTurnArounds = false;
    // Preferences that nobody has touched ask for this type, avoid nothing and leave traffic
    // aside.
    uint32_t m_routeType = Fastest;
    uint32_t m_transportMode = FirstVehicle;
    bool m_useTraffic = false;
    CListImpl<uint32_t> m_values;
};

}  // namespace z48ApiImpl
