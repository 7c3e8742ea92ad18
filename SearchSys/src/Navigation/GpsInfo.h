// What is known of the vehicle: where it is, how it moves, and on which road. CVehicle and its smoother write it.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Text/DString.h"
#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"
#include "SearchSys/src/Routing/Turns/Road.h"

// The last few values of something, the oldest first.
template <size_t Size, class Value = double>
class THistory {
public:
    void Push(const Value& value) {
        if (m_count == Size) std::ranges::copy(m_values.begin() + 1, m_values.end(), m_values.begin());
        if (m_count < Size) ++m_count;
        m_values[m_count - 1] = value;
    }
    // A value that counts so many times, though never so often that it is the only one left.
    void Push(const Value& value, int32_t times) {
        for (int32_t i = std::clamp<int32_t>(times, 1, Size - 1); i > 0; --i) Push(value);
    }
    void Clear() { m_count = 0; }

    bool IsEmpty() const { return m_count == 0; }
    bool IsFull() const { return m_count == Size; }
    std::span<const Value> Get() const { return {m_values.data(), m_count}; }
    std::optional<Value> GetLast() const { return IsEmpty() ? std::nullopt : std::optional(m_values[m_count - 1]); }
    // False as long as values are missing.
    template <class Test>
    bool AreAll(Test test) const {
        return IsFull() && std::ranges::all_of(m_values, test);
    }

private:
    std::array<Value, Size> m_values{};
    size_t m_count = 0;
};

// The fix that the core works with, as the smoother has left it.
struct TNavFix {
    using EKind = Z48::TAdvancedLocation::EKind;
    using EDimension = Z48::TAdvancedLocation::EDimension;

    double latitude = Z48::TAdvancedLocation::kUndefined;
    double longitude = Z48::TAdvancedLocation::kUndefined;
    bool isValid = false;
    EDimension dimension = EDimension::None;
    int32_t satellites = 0;
    EKind kind = EKind::Satellite;
    double heading = 0;                    // degrees
    std::optional<double> compassHeading;  // degrees
    double speed = 0;                      // km/h
    double accuracy = -1;                  // metres, negative when unknown
    double compassAccuracy = -1;           // degrees

    vec2d GetPlace() const { return vec2d(longitude, latitude) * kMapUnitsPerDegree; }  // absolute map units
    bool IsSimulated() const { return kind == EKind::Emulator; }
    bool HasSignal() const { return satellites != 0 || isValid; }
    bool IsUsable() const { return isValid && dimension != EDimension::None; }
};

struct CGPSInfo {
    static constexpr int32_t kNoMatch = INT32_MAX;

    struct TMotion {
        THistory<3> headings;           // in degrees, taken while the vehicle moves
        THistory<2> speeds;             // km/h
        THistory<4> scores;             // of the matches: metres to the road, and more for what speaks against it
        THistory<4> accuracies;         // metres
        int32_t offRoadThreshold = 50;  // a score; with a worse one no vehicle is firmly on its road
        int32_t fixSeconds = 1;         // between two fixes; what happens within seconds counts each so often
        int32_t minimumSpeed = 5;       // km/h; slower ones stand
        bool isHeadingKnown = false;    // by the fix, the compass or the device
        bool isHeadingStable = false;   // the last ones agree

        bool IsOnRoad() const {
            return scores.AreAll([this](double score) { return score <= offRoadThreshold; });
        }
        bool IsUnderWay() const {
            return speeds.AreAll([this](double kmh) { return kmh > minimumSpeed; });
        }
        bool AgreesWithHeadings(double heading) const {
            return headings.AreAll(
                [heading](double other) { return std::abs(std::remainder(heading - other, 360)) <= 22.5; });
        }
    };

    // The road that the vehicle is on.
    struct TRoad {
        TRoadTraits traits;  // none while it is not near enough
        uint8_t roadClass = UINT8_MAX;
        bool isTunnel = false;
        bool forbidsTurnAround = false;  // to cars
        CBaseWaypoint address;           // its Street is the name of the road
        z48PWString secondName;
    };

    // The roads near the last fix.
    struct TMatches {
        TMatches() { links.reserve(kGPS_NUM_MATCH_LINKS); }

        z48std::vector<TLinkMapMatchInfo> links;  // never more than there is room for
        int32_t best = kNoMatch;                  // among them
        TLinkMapMatchInfo current;                // a copy of the best one, which outlives the others

        bool HasCurrent() const { return current.link.IsValid(); }
    };

    TMotion motion;
    TRoad road;
    TMatches match;
};
