// A point in time as the API hands it out.
#pragma once

#include "Engine/Api/Serializable.h"
#include "Platform/Api/Time.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Time/Time.h"

namespace z48ApiImpl {

// 1970-01-01 means that no time is set.
class CTimeImpl final : public z48Api::ITime, public z48Api::ISerializable, public z48PHeapObject {
public:
    CTimeImpl() = default;
    explicit CTimeImpl(z48PTime time) : m_time(time) {}
    CTimeImpl(const z48Api::ITime& other) { Assign(other); }

    z48PTime GetTime() const { return m_time; }
    void SetTime(z48PTime time) { m_time = time; }

    // Goes by the calendar fields of the other time, so it keeps whole milliseconds.
    void Assign(const z48Api::ITime& other) override;
    bool IsSet() const override { return m_time != z48PTime(); }
    void SetCurrentTime() override { m_time = z48PTime::GetCurrentTime(); }
    void SetCurrentLocalTime() override { m_time = z48PTime::GetCurrentLocalTime(); }
    int64_t GetTimeMs() const override { return m_time.GetMicroseconds() / z48PTime::kPerMillisecond; }
    void SetTimeMs(int64_t milliseconds) override { m_time = z48PTime(milliseconds * z48PTime::kPerMillisecond); }

    int32_t GetYear() const override { return m_time.GetSystemTime().year; }
    void SetYear(int32_t year) override { SetField(&z48PSystemTime::year, year); }
    int32_t GetMonth() const override { return m_time.GetSystemTime().month; }
    void SetMonth(int32_t month) override { SetField(&z48PSystemTime::month, month); }
    int32_t GetDay() const override { return m_time.GetSystemTime().day; }
    void SetDay(int32_t day) override { SetField(&z48PSystemTime::day, day); }
    int32_t GetHour() const override { return m_time.GetSystemTime().hour; }
    void SetHour(int32_t hour) override { SetField(&z48PSystemTime::hour, hour); }
    int32_t GetMinute() const override { return m_time.GetSystemTime().minute; }
    void SetMinute(int32_t minute) override { SetField(&z48PSystemTime::minute, minute); }
    int32_t GetSecond() const override { return m_time.GetSystemTime().second; }
    void SetSecond(int32_t second) override { SetField(&z48PSystemTime::second, second); }
    int32_t GetMillisecond() const override { return m_time.GetSystemTime().millisecond; }
    void SetMillisecond(int32_t millisecond) override { SetField(&z48PSystemTime::millisecond, millisecond); }

    void Reset() override { m_time = {}; }

    // The fields from the year down to the millisecond as compact 16-bit integers. A failed read changes nothing.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    void SetField(int16_t z48PSystemTime::*field, int32_t value);

    z48PTime m_time;
};

}  // namespace z48ApiImpl
