// A phone's source of positions, which a test fills.
#pragma once

#include "Engine/ApiImpl/Values/PositionImpl.h"

// Marks the position as valid and from a satellite, so a caller gives only the place and, if 10
// does not suit, the horizontal accuracy.
inline z48ApiImpl::CPositionImpl MakePosition(double latitude, double longitude, double accuracy = 10) {
    z48ApiImpl::CPositionImpl position;
    position.method = z48Api::IPosition::EMethod::Satellite;
    position.isValid = true;
    position.coordinates.GetCoordinates().Set(latitude, longitude, 0);
    position.coordinates.SetHorizontalAccuracy(accuracy);
    return position;
}

class TestPositionSource : public z48Api::IPositionSource {
public:
    TStatus GetStatus() const override { return status; }
    int32_t GetUpdateIntervalMs() const override { return 500; }
    const z48Api::IPosition& GetPosition() override { return position; }
    const z48Api::IPosition* GetLastKnownPosition() override { return &position; }

    TStatus status = TStatus::Available;
    // Both getters hand out this very object whatever the status is, so a change here shows
    // through references taken earlier.
    z48ApiImpl::CPositionImpl position = MakePosition(46.86, 7.2);
};
