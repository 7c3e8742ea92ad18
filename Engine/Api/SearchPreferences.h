// The settings of one search.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class ISearchPreferences {
public:
    virtual ~ISearchPreferences() = default;

    // The most results wanted; 40 when new.
    virtual int32_t GetNumberA() const = 0;
    virtual void SetNumberA(int32_t count) = 0;
    // Seconds after which the search ends with what it has; 2147483647 when new.
    virtual int32_t GetNumberB() const = 0;
    virtual void SetNumberB(int32_t seconds) = 0;
    // Metres from the position to the farthest result; 2147483647 when new. A negative distance is ignored.
    virtual int32_t GetNumberC() const = 0;
    virtual void SetNumberC(int32_t metres) = 0;
    // Priority
    virtual int32_t GetNumberD() const = 0;
    virtual void SetNumberD(int32_t priority) = 0;

    // Whole words only
    virtual bool GetSwitchA() const = 0;
    virtual void SetSwitchA(bool on) = 0;
    // Addresses
    virtual bool GetSwitchB() const = 0;
    virtual void SetSwitchB(bool on) = 0;
    // Contacts, which this engine doesn't search
    virtual bool GetSwitchC() const = 0;
    virtual void SetSwitchC(bool on) = 0;
    // Cities of the world map
    virtual bool GetSwitchD() const = 0;
    virtual void SetSwitchD(bool on) = 0;
    // The nearest first, when a text is searched
    virtual bool GetSwitchE() const = 0;
    virtual void SetSwitchE(bool on) = 0;
    // Points of interest and landmarks of the selected categories
    virtual bool GetSwitchG() const = 0;
    virtual void SetSwitchG(bool on) = 0;
    // Only on the device, not at the map server
    virtual bool GetSwitchI() const = 0;
    virtual void SetSwitchI(bool on) = 0;

    // The categories to search, changed in place.
    virtual ICategoryFilter& GetStoreSelection() = 0;
    virtual const ICategoryFilter& GetStoreSelection() const = 0;
    // The country to search, as its three-letter code; empty for all.
    virtual void GetName(IString& code) const = 0;
    virtual void SetName(const IString& code) = 0;
    // Results are searched around this position and measured from it. Null makes it undefined.
    virtual const ICoordinates& GetPosition() const = 0;
    virtual void SetPosition(const ICoordinates* position) = 0;
};

}  // namespace z48Api
