// A position with its accuracy in metres; a negative one is not known.
#pragma once

#include "Engine/Api/Forward.h"

namespace z48Api {

class IQualifiedCoordinates {
public:
    virtual ~IQualifiedCoordinates() = default;
    virtual void Assign(const IQualifiedCoordinates& other) = 0;

    virtual const ICoordinates& GetCoordinates() const = 0;
    virtual ICoordinates& GetCoordinates() = 0;

    virtual bool HasHorizontalAccuracy() const = 0;
    virtual double GetHorizontalAccuracy() const = 0;
    virtual void SetHorizontalAccuracy(double accuracy) = 0;
    virtual bool HasVerticalAccuracy() const = 0;
    virtual double GetVerticalAccuracy() const = 0;
    virtual void SetVerticalAccuracy(double accuracy) = 0;

    virtual void Reset() = 0;
};

}  // namespace z48Api
