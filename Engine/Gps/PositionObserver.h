// Whom guidance tells of positions: the position service.
#pragma once

#include "Engine/Api/Position.h"

class IPositionObserver {
public:
    virtual bool IsPositionListenerActive() const = 0;
    // In every frame, also when there is no fix.
    virtual void UpdatePositionAndState(const z48Api::IPosition& position, z48Api::IPositionSource::TStatus status,
                                        bool isSimulated) = 0;

protected:
    ~IPositionObserver() = default;
};
