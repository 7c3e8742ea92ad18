// A vehicle that stands and heads where a test says.
//
//     TestVehicle vehicle(TestMap::GetTown());   // once the engine runs
#pragma once

#include <numbers>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Navigation/Alarms.h"

class TestVehicle final : public IAlarmVehicle {
public:
    explicit TestVehicle(const vec2i& newPlace) : place(newPlace) {
        z48GetSceneMgr()->GetExtensions().SetVehicle(this);
    }
    // Before the engine stops.
    ~TestVehicle() { z48GetSceneMgr()->GetExtensions().SetVehicle(nullptr); }

    std::optional<vec2i> GetPlace() const override { return place; }
    double GetHeading() const override { return degrees * std::numbers::pi / 180; }
    const z48Api::IPosition& GetPosition() const override { return position; }

    std::optional<vec2i> place;
    double degrees = 0;  // clockwise from north
    z48ApiImpl::CPositionImpl position;
};
