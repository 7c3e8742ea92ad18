// What a driver is told about one turn: of a stored route, or of the one ahead.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"

namespace z48Api {

namespace Lane {
class IInfo;
}

// An icon that the host draws by itself, as one of a set.
class ISpecialIconRef {
public:
    enum class EKind : int32_t { None = 0, Turn = 1, WaypointFlag = 2, Traffic = 3 };

    virtual ~ISpecialIconRef() = default;
    virtual EKind GetKind() const = 0;
    virtual int32_t GetIndex() const = 0;  // within the set; -1 for none
    virtual int32_t GetValue() const = 0;  // goes with turns, such as the exit of a roundabout; else -1
};

class ISignpostItem {
public:
    virtual ~ISignpostItem() = default;
    virtual void Assign(const ISignpostItem& other) = 0;
    virtual int32_t GetType() const = 0;
    virtual const IString& GetText() const = 0;
};

class ISignpostInfo {
public:
    virtual ~ISignpostInfo() = default;
    virtual void Assign(const ISignpostInfo& other) = 0;
    virtual const IList<IString>& GetLabels() const = 0;       // exits
    virtual const IList<ISignpostItem>& GetItems() const = 0;  // road numbers
    virtual const IList<IString>& GetDirections() const = 0;   // destinations
};

// Texts and objects belong to the instruction. Distances are metres, times seconds; both are negative when unknown.
class IInstruction {
public:
    virtual ~IInstruction() = default;

    virtual const IString& GetCurrentRoad() const = 0;  // its country: ISO 3166, three letters
    virtual const IIcon& GetRouteIcon() const = 0;

    virtual bool HasSignpost() const = 0;
    virtual int32_t GetSignpostType() const = 0;  // the class of its road; 4 for none, in guidance also -1
    virtual const ISignpostInfo& GetSignpost() const = 0;
    virtual const IString& GetSignpostText() const = 0;

    virtual bool HasLaneInfo() const = 0;
    virtual const Lane::IInfo& GetLaneInfo() const = 0;
    virtual const IIcon& GetLaneIcon() const = 0;
    virtual const IString& GetLaneText() const = 0;

    virtual bool HasTrafficEvent() const = 0;
    virtual int32_t GetTrafficLevel() const = 0;  // 0 to 3, 4 for none
    virtual TRgba GetTrafficColour() const = 0;
    virtual const IIcon& GetTrafficIcon() const = 0;
    virtual const ISpecialIconRef& GetTrafficIconRef() const = 0;
    virtual const IString& GetTrafficText() const = 0;
    virtual const ICoordinates& GetTrafficCoordinates() const = 0;
    virtual const ILandmark& GetTrafficLandmark() const = 0;
    virtual double GetDistanceToTraffic() const = 0;
    virtual double GetTrafficLength() const = 0;
    virtual int32_t GetTrafficDelay() const = 0;

    virtual double GetDistanceToTurn() const = 0;
    virtual double GetDistanceToNextWaypoint() const = 0;
    virtual int32_t GetTimeToNextWaypoint() const = 0;
    virtual double GetDistanceToDestination() const = 0;
    virtual int32_t GetTimeToDestination() const = 0;
    // Since the start.
    virtual double GetTripDistance() const = 0;
    virtual int32_t GetTripTime() const = 0;
};

// One turn of a route. It can be kept, but tells nothing more when its route is gone.
class IRouteInstruction : public IInstruction {
public:
    virtual void Assign(const IRouteInstruction& other) = 0;
    virtual bool IsEqual(const IRouteInstruction& other) const = 0;

    virtual bool HasName() const = 0;
    virtual const IString& GetName() const = 0;
    virtual const IIcon& GetTurnIcon() const = 0;
    virtual const ISpecialIconRef& GetTurnIconRef() const = 0;
    virtual const ICoordinates& GetTurnCoordinates() const = 0;
    virtual int32_t GetDuration() const = 0;

    // The road to follow after the turn. Variant 0 is the short text.
    virtual bool HasRoad() const = 0;
    virtual const IString& GetRoad(int32_t variant) const = 0;
    virtual int32_t GetNextRoadByte() const = 0;  // its class; 4 when unknown
    virtual const IIcon& GetSecondRouteIcon() const = 0;

    virtual const ISound& GetSound() const = 0;

    virtual void Release() = 0;
};

// The turn ahead during guidance. The engine has one and changes it with every fix: read it during the listener's call.
class INavigationInstruction : public IInstruction {
public:
    // KNotAttached while the vehicle is outside the map of the route.
    virtual int32_t GetStatus() const = 0;
    virtual const IPosition& GetPosition() const = 0;
    virtual int32_t GetPositionStatus() const = 0;
    virtual double GetCompassAngle() const = 0;  // degrees

    virtual const IString& GetCurrentStreet() const = 0;
    virtual int32_t GetCurrentRoadFlag() const = 0;  // its class; 255 when unknown
    // The turn in words; at a waypoint its address. Variant 0 leaves out what stands in brackets.
    virtual const IString& GetNextStreet(int32_t variant) const = 0;
    virtual const IString& GetNextRoad() const = 0;  // after the turn
    virtual int32_t GetNextRoadByte() const = 0;     // its class; -1 when unknown

    virtual bool HasTurnIcon() const = 0;
    virtual const IIcon& GetTurnIcon() const = 0;
    virtual const ISpecialIconRef& GetTurnIconRef() const = 0;
    // The turn after that one.
    virtual bool HasFollowingTurnIcon() const = 0;
    virtual const IIcon& GetFollowingTurnIcon() const = 0;
    virtual const ISpecialIconRef& GetFollowingTurnIconRef() const = 0;
    virtual double GetDistanceToFollowingTurn() const = 0;

    // Where in the route it is, counted from 0; -1 when unknown.
    virtual int32_t GetLegIndex() const = 0;
    virtual int32_t GetInstructionIndex() const = 0;
};

}  // namespace z48Api
