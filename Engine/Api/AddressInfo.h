// The address of a place: eighteen texts.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class IAddressInfo {
public:
    enum EField : int32_t {
        Extension = 0,
        BuildingFloor = 1,
        BuildingName = 2,
        BuildingRoom = 3,
        BuildingZone = 4,
        Street = 5,
        HouseNumber = 6,
        PostalCode = 7,
        Settlement = 8,
        City = 9,
        County = 10,
        State = 11,
        Country = 12,
        CountryCode = 13,  // three letters
        District = 14,
        Crossing1 = 15,
        Crossing2 = 16,
        FreeText = 17,  // such as the message of a traffic event
        FieldCount = 18,
    };

    virtual ~IAddressInfo() = default;
    virtual void Assign(const IAddressInfo& other) = 0;

    // Other numbers than those above read as an empty text and are not stored.
    virtual const IString& GetField(int32_t index) const = 0;
    virtual void SetField(const IString& value, int32_t index) = 0;

    virtual void Clear() = 0;
    // Blanks at both ends of every field.
    virtual void Trim() = 0;
};

}  // namespace z48Api
