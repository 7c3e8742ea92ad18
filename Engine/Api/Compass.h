// Where the phone points.
#pragma once

#include <cstdint>

#include "Platform/Api/ApiResult.h"

namespace z48Api {

struct TCompassData {
    static constexpr double kUnknown = 32768.0;

    double heading = 0;   // degrees clockwise from north
    double accuracy = 0;  // degrees, or kUnknown
    double third = 0;     // only passed on
    double fourth = 0;    // only passed on

    bool operator==(const TCompassData&) const = default;
};

enum class TCompassState : int32_t { Active = 0, Inactive = 1 };

class ICompassListener {
public:
    virtual ~ICompassListener() = default;
    virtual void OnData(const TCompassData& data) = 0;
    virtual void OnState(TCompassState state) = 0;
};

// The host's compass. It has one listener and tells that its state at once.
class ICompassSource {
public:
    virtual ~ICompassSource() = default;
    virtual void RegisterListener(ICompassListener* listener) = 0;
    virtual void UnregisterListener(ICompassListener* listener) = 0;
};

// Smooths the headings of the source and hands them to all listeners.
class ICompassService {
public:
    virtual ~ICompassService() = default;
    // One source at a time: KInUse while another is set.
    virtual EApiResult SetCompassSource(ICompassSource* source) = 0;
    // To be called before the source goes.
    virtual EApiResult ResetCompassSource(ICompassSource* source) = 0;

    virtual void AddListener(ICompassListener* listener) = 0;
    virtual void RemoveListener(ICompassListener* listener) = 0;

    virtual const TCompassData& GetData() const = 0;
    virtual TCompassState GetState() const = 0;
    virtual int32_t GetUpdateInterval() const = 0;
};

}  // namespace z48Api
