// Values that the bridge hands to the engine. Like its containers they throw std::bad_alloc when memory runs out,
// which ends the native.
#pragma once

#include <new>

#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/Coordinates.h"

template <class T>
z48Api::CApiPtr<T> ProduceValue() {
    z48Api::TypeImplementation<T> value;
    if (!value) throw std::bad_alloc();
    return value;
}

inline z48Api::CApiPtr<z48Api::ICoordinates> ProduceCoordinates(double latitude = 0, double longitude = 0,
                                                                double altitude = 0) {
    auto coordinates = ProduceValue<z48Api::ICoordinates>();
    coordinates->Set(latitude, longitude, altitude);
    return coordinates;
}
