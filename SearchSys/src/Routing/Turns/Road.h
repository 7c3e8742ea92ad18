// Road links as the rules for manoeuvres see them: what sort of road they are, and which way they point.
//
// Bearings are minus the compass bearing, so that the bearing before a turn minus that after it is positive for a turn
// to the right. All angles are degrees.
#pragma once

#include <cmath>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"

// From -180 up to 180.
inline double GetTurnAngle(double bearingBefore, double bearingAfter) {
    const double angle = bearingBefore - bearingAfter;
    return angle < -180 ? angle + 360 : angle >= 180 ? angle - 360 : angle;
}
inline bool IsNearReversal(double angle, double within = 30) {
    return 180 - std::abs(angle) < within;
}

enum ERoadClass : uint8_t {
    kMotorwayClass = 0,
    kUnpavedClass = 6,
    kPathClass = 7,
    kPedestrianClass = 8,
    kFerryClass = 9,
    kTrainFerryClass = 10,
};

// Where a road points: right at one of its ends, and seen over some tens of metres.
struct TBearings {
    double near = 0;
    double far = 0;
};

// The points of a link in the order in which they are passed.
class CRoadShape {
public:
    explicit CRoadShape(const CWGS84Utils& distances) : m_distances(&distances) {}

    // At least two points.
    void Assign(std::span<const vec2i> points, bool reversed);

    std::span<const vec2i> GetPoints() const { return m_points; }
    const vec2i& GetFirst() const { return m_points.front(); }
    const vec2i& GetLast() const { return m_points.back(); }
    int32_t GetLength() const { return m_length; }  // metres
    double GetBearing(const vec2i& from, const vec2i& to) const {
        return m_distances->GetNegatedAzimuth(from, to, false);
    }

    // From the first point: to the next that is far enough to tell, and to the place so far along.
    double GetNearBearing() const;
    double GetBearingOver(double metres) const;
    // A carriageway swerves where it meets the other one; that is not its direction.
    TBearings GetStart(bool isCarriageway) const;
    TBearings GetEnd(bool isCarriageway) const;

private:
    int32_t GetLastPieceLength() const;
    bool EndsWithSwerve(bool isCarriageway) const;
    // The other end when the link is not that long.
    vec2i GetPlace(double metres, bool fromEnd) const;
    vec2i GetFarPlaceBeforeEnd() const;

    const CWGS84Utils* m_distances;
    z48std::vector<vec2i> m_points;
    int32_t m_length = 0;
};

// A link of the route.
struct TRoad {
    explicit TRoad(const CWGS84Utils& distances) : shape(distances) {}

    int32_t index = -1;  // among the path links
    TRoadTraits traits;
    uint8_t roadClass = 0;
    bool leftHandTraffic = false;
    int32_t length = 0;      // metres
    int32_t usedLength = 0;  // up to a waypoint, or from one on
    bool hasWaypoint = false;
    bool isWrongWay = false;   // as pedestrians may use a one-way road
    bool isStretched = false;  // its bearings are those of the link after it
    CRoadShape shape;
    TBearings start;
    TBearings end;

    bool IsFerry() const { return roadClass == kFerryClass || roadClass == kTrainFerryClass; }
};

// A link that leaves a junction where the route does not.
struct TBranch {
    TRoadTraits traits;
    uint8_t roadClass = 0;
    uint8_t flags = 0;  // of TConLinkInfo
    TBearings bearings;
    bool isShort = false;  // it ends before the place of its far bearing
};

// How far along a link its far bearing is taken: fast roads and ramps part slowly.
inline int32_t GetSightDistance(TRoadTraits link, uint8_t routeClass) {
    return link.IsRamp() || routeClass < 3 ? 120 : 60;
}
