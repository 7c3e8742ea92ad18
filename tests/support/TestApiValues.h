// Plain values of the API, as a host would have them.
#pragma once

#include <gtest/gtest.h>

#include "Platform/Api/Coordinates.h"
#include "Platform/Api/Time.h"
#include "Platform/Time/Time.h"

// Keeps a single z48PTime and derives each field from it on request, so the fields can't disagree
// with one another.
class TestTime : public z48Api::ITime {
public:
    TestTime() = default;
    explicit TestTime(z48PTime time) : value(time) {}
    TestTime(int32_t year, int32_t month, int32_t day) : value(z48PTime::FromFields(year, month, day, 0, 0, 0, 0)) {}

    // Goes through milliseconds, so anything finer in the other time is lost.
    void Assign(const ITime& other) override { SetTimeMs(other.GetTimeMs()); }
    // A default time stands for unset. Assigning a time equal to it therefore makes this unset
    // too.
    bool IsSet() const override { return value != z48PTime(); }
    void SetCurrentTime() override { value = z48PTime::GetCurrentTime(); }
    void SetCurrentLocalTime() override { value = z48PTime::GetCurrentLocalTime(); }
    // The integer division cuts towards zero, also for negative times.
    int64_t GetTimeMs() const override { return value.GetMicroseconds() / z48PTime::kPerMillisecond; }
    void SetTimeMs(int64_t milliseconds) override { value = z48PTime(milliseconds * z48PTime::kPerMillisecond); }

    int32_t GetYear() const override { return value.GetSystemTime().year; }
    void SetYear(int32_t year) override { Set(&z48PSystemTime::year, year); }
    int32_t GetMonth() const override { return value.GetSystemTime().month; }
    void SetMonth(int32_t month) override { Set(&z48PSystemTime::month, month); }
    int32_t GetDay() const override { return value.GetSystemTime().day; }
    void SetDay(int32_t day) override { Set(&z48PSystemTime::day, day); }
    int32_t GetHour() const override { return value.GetSystemTime().hour; }
    void SetHour(int32_t hour) override { Set(&z48PSystemTime::hour, hour); }
    int32_t GetMinute() const override { return value.GetSystemTime().minute; }
    void SetMinute(int32_t minute) override { Set(&z48PSystemTime::minute, minute); }
    int32_t GetSecond() const override { return value.GetSystemTime().second; }
    void SetSecond(int32_t second) override { Set(&z48PSystemTime::second, second); }
    int32_t GetMillisecond() const override { return value.GetSystemTime().millisecond; }
    void SetMillisecond(int32_t millisecond) override { Set(&z48PSystemTime::millisecond, millisecond); }
    // Back to the default time, after which IsSet is false.
    void Reset() override { value = {}; }

    // Open to tests, which can set or compare the full precision that the millisecond methods cut
    // off.
    z48PTime value;

private:
    // Splits the time into fields, replaces the one that the member pointer names and puts the
    // time together again. Each setter does this at once, so the order of several calls matters:
    // setting day 31 while the month is still February hands 31 February to FromSystemTime. To set
    // a whole date, the constructor with year, month and day avoids such steps.
    void Set(int16_t z48PSystemTime::*field, int32_t number) {
        z48PSystemTime fields = value.GetSystemTime();
        // The fields have 16 bits, so numbers have to lie between -32768 and 32767; 40000 would
        // turn into -25536.
        fields.*field = static_cast<int16_t>(number);
        value = z48PTime::FromSystemTime(fields);
    }
};

// Holds its values; nobody is expected to compute with it.
class TestCoordinates : public z48Api::ICoordinates {
public:
    // Set gives all three members their first values, as they have no initializers. Called from a
    // constructor, it is this class's own version.
    TestCoordinates(double latitude, double longitude, double altitude = 0) { Set(latitude, longitude, altitude); }

    // The three values are read before Set changes anything, so assigning an object to itself
    // keeps them.
    void Assign(const ICoordinates& other) override {
        Set(other.GetLatitude(), other.GetLongitude(), other.GetAltitude());
    }
    void Set(double latitude, double longitude, double altitude) override {
        m_latitude = latitude;
        m_longitude = longitude;
        m_altitude = altitude;
    }
    double GetLatitude() const override { return m_latitude; }
    void SetLatitude(double latitude) override { m_latitude = latitude; }
    double GetLongitude() const override { return m_longitude; }
    void SetLongitude(double longitude) override { m_longitude = longitude; }
    double GetAltitude() const override { return m_altitude; }
    void SetAltitude(double altitude) override { m_altitude = altitude; }
    // 2147483647 is far outside any latitude or longitude in degrees, so it can't be mistaken for
    // a place. The altitude goes back to 0.
    void Reset() override { Set(INT32_MAX, INT32_MAX, 0); }

    // These four fail the test when called, so code that leans on the host's arithmetic shows up.
    bool IsEqual(const ICoordinates&) const override { return Unexpected<bool>(); }
    bool IsValid() const override { return Unexpected<bool>(); }
    double Distance(const ICoordinates&) const override { return Unexpected<double>(); }
    double Azimuth(const ICoordinates&) const override { return Unexpected<double>(); }

private:
    template <class T>
    static T Unexpected() {
        // The failure doesn't end the test. The caller goes on with false or 0.
        ADD_FAILURE() << "these are the engine's own";
        return {};
    }

    double m_latitude, m_longitude, m_altitude;
};
