// Takes the fixes while there is no guidance to match them to a road: the vehicle stands where the phone says.
// Engine thread only.
#pragma once

#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Gps/PositionObserver.h"
#include "Engine/Managers/Position/VehicleOnMap.h"

class CUnguidedVehicle final : public z48PHeapObject, public IGpsGuidance {
public:
    CUnguidedVehicle(CSceneMgr& scene, CVehicleOnMap& vehicle) : m_scene(scene), m_vehicle(vehicle) {}

    void SetPositionObserver(IPositionObserver* observer) { m_observer = observer; }

    const Z48::TAdvancedLocation* GetSimulatedLocation() const override { return nullptr; }
    void GpsDataUpdated(const Z48::TAdvancedLocation& fix, bool isViewUpToDate) override;
    void ResetFromGps() override { m_vehicle.Remove(); }
    void ClearVehiclePosition() override { m_vehicle.Remove(); }
    void SetGpsSourceKind(int32_t) override {}

private:
    void Show(const Z48::TAdvancedLocation& fix);
    void TellObserver(const Z48::TAdvancedLocation& fix);

    CSceneMgr& m_scene;
    CVehicleOnMap& m_vehicle;
    IPositionObserver* m_observer = nullptr;
    z48ApiImpl::CPositionImpl m_position;  // for the observer
    Z48::TAdvancedLocation m_shown;
    int64_t m_lastValid = 0;  // microseconds of the steady clock
};
