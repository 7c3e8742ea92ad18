// A point in time of the API. Its calendar fields are those of UTC, or of local time when that is what was stored.
#pragma once

#include <cstdint>

namespace z48Api {

class ITime {
public:
    virtual ~ITime() = default;
    virtual void Assign(const ITime& other) = 0;
    virtual bool IsSet() const = 0;
    virtual void SetCurrentTime() = 0;
    virtual void SetCurrentLocalTime() = 0;
    // Milliseconds since 1970-01-01 UTC.
    virtual int64_t GetTimeMs() const = 0;
    virtual void SetTimeMs(int64_t milliseconds) = 0;

    // Setters limit a field that is out of range; months count from 1.
    virtual int32_t GetYear() const = 0;
    virtual void SetYear(int32_t year) = 0;
    virtual int32_t GetMonth() const = 0;
    virtual void SetMonth(int32_t month) = 0;
    virtual int32_t GetDay() const = 0;
    virtual void SetDay(int32_t day) = 0;
    virtual int32_t GetHour() const = 0;
    virtual void SetHour(int32_t hour) = 0;
    virtual int32_t GetMinute() const = 0;
    virtual void SetMinute(int32_t minute) = 0;
    virtual int32_t GetSecond() const = 0;
    virtual void SetSecond(int32_t second) = 0;
    virtual int32_t GetMillisecond() const = 0;
    virtual void SetMillisecond(int32_t millisecond) = 0;

    virtual void Reset() = 0;
};

}  // namespace z48Api
