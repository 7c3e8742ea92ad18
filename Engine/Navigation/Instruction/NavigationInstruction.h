// All that the user interface shows about the road ahead. Guidance has one, writes every value of it at each fix, and
// tells its listener when one of them has changed. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/Api/Instruction.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/Navigation/Instruction/SignpostInfo.h"
#include "Engine/Navigation/Instruction/SpecialIcon.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"

// The values live in m_state, and each setter compares before it writes. A difference raises
// m_changed, which stays up until ClearChanged or Reset, however many equal values follow. Values
// that depend on others are not set by themselves: the short turn text follows SetTurnText, the
// lane information and icon follow BuildLaneInfo, and the references of the turn icons follow
// UpdateIconRefs, which must therefore come after the setters of a round.
class CNavigationInstruction final : public z48Api::INavigationInstruction, public z48PHeapObject {
    using IString = z48Api::IString;
    using IIcon = z48Api::IIcon;

public:
    // The lane icon is given the address of a member of this object. A copy's icon would point
    // into the original, which is why copying is ruled out below.
    CNavigationInstruction() { m_laneIcon.SetLaneSource(&m_state.laneInfo); }
    CNavigationInstruction(const CNavigationInstruction&) = delete;
    CNavigationInstruction& operator=(const CNavigationInstruction&) = delete;

    // For a new route.
    void Reset();
    // Whether a setter was given something new.
    bool IsChanged() const { return m_changed; }
    // Touches the flag only. A value that goes from 300 to 290 and back to 300 before this is
    // called still counts as a change.
    void ClearChanged() { m_changed = false; }
    // Before the listener is told: the references follow the turn icons and the exits.
    void UpdateIconRefs();

    // --- The vehicle

    int32_t GetStatus() const override { return m_state.status; }
    void SetStatus(int32_t status) { Change(m_state.status, status); }
    const z48Api::IPosition& GetPosition() const override { return m_state.position; }
    void SetPosition(const z48ApiImpl::CPositionImpl& position);
    int32_t GetPositionStatus() const override { return m_state.positionStatus; }
    void SetPositionStatus(int32_t status) { Change(m_state.positionStatus, status); }
    double GetCompassAngle() const override { return m_state.compassAngle; }
    // Held as a float and widened by the getter. Compared exactly, so the slightest turn counts as
    // a change.
    void SetCompassAngle(float degrees) { Change(m_state.compassAngle, degrees); }

    // Answers the country code given to SetCountry, not the name of a road; the street has its own
    // getter below.
    const IString& GetCurrentRoad() const override { return m_state.country; }
    void SetCountry(z48PWTextRef code) { Change(m_state.country, code); }
    const IString& GetCurrentStreet() const override { return m_state.currentStreet; }
    void SetCurrentStreet(z48PWTextRef text) { Change(m_state.currentStreet, text); }
    // The flag is the road class, as set below.
    int32_t GetCurrentRoadFlag() const override { return m_state.currentRoadClass; }
    void SetCurrentRoadClass(int32_t roadClass) { Change(m_state.currentRoadClass, roadClass); }
    const IIcon& GetRouteIcon() const override { return m_routeIcon; }

    // --- The next two turns. Their icons show the roads before them on the same side, and a waypoint on the way.

    bool HasTurnIcon() const override { return m_state.next.HasIcon(); }
    const IIcon& GetTurnIcon() const override { return m_state.next.icon; }
    const z48Api::ISpecialIconRef& GetTurnIconRef() const override { return m_state.next.iconRef; }
    // Changes the icon but not its reference. HasTurnIcon goes by the reference, so its answer
    // follows only after UpdateIconRefs.
    void SetTurnIcon(EManoeuvre kind, int32_t sameTurns, bool isWaypoint) {
        ChangeIcon(m_state.next, kind, sameTurns, isWaypoint);
    }
    // The number also goes into the reference of the icon, again by way of UpdateIconRefs.
    void SetNextExitNumber(int32_t number) { Change(m_state.next.exitNumber, number); }
    double GetDistanceToTurn() const override { return m_state.next.distance; }
    void SetDistanceToTurn(double metres) { Change(m_state.next.distance, metres); }

    bool HasFollowingTurnIcon() const override { return m_state.following.HasIcon(); }
    const IIcon& GetFollowingTurnIcon() const override { return m_state.following.icon; }
    const z48Api::ISpecialIconRef& GetFollowingTurnIconRef() const override { return m_state.following.iconRef; }
    // Works on a TTurn of its own, by the same rules as the next turn.
    void SetFollowingTurnIcon(EManoeuvre kind, int32_t sameTurns, bool isWaypoint) {
        ChangeIcon(m_state.following, kind, sameTurns, isWaypoint);
    }
    void SetFollowingExitNumber(int32_t number) { Change(m_state.following.exitNumber, number); }
    double GetDistanceToFollowingTurn() const override { return m_state.following.distance; }
    void SetDistanceToFollowingTurn(double metres) { Change(m_state.following.distance, metres); }

    // Variant 0 is the text without its first bracketed part, and any other number gives the
    // whole: "Main Street" against "Main Street (B12)".
    const IString& GetNextStreet(int32_t variant) const override {
        return variant == 0 ? m_state.shortTurnText : m_state.turnText;
    }
    void SetTurnText(z48PWTextRef text);
    const IString& GetNextRoad() const override { return m_state.nextRoad; }
    void SetNextRoad(z48PWTextRef text) { Change(m_state.nextRoad, text); }
    // Answers the road class of the next road.
    int32_t GetNextRoadByte() const override { return m_state.nextRoadClass; }
    void SetNextRoadClass(int32_t roadClass) { Change(m_state.nextRoadClass, roadClass); }

    int32_t GetLegIndex() const override { return m_state.legIndex; }
    void SetLegIndex(int32_t index) { Change(m_state.legIndex, index); }
    int32_t GetInstructionIndex() const override { return m_state.instructionIndex; }
    void SetInstructionIndex(int32_t index) { Change(m_state.instructionIndex, index); }

    // --- Signpost and lanes of the next turn

    bool HasSignpost() const override { return !m_state.signpost.IsEmpty(); }
    const z48Api::ISignpostInfo& GetSignpost() const override { return m_state.signpost; }
    void SetSignpost(const TSignTexts& texts);
    // Answers the road class set for the signpost, which is 4 after a Reset.
    int32_t GetSignpostType() const override { return m_state.signpostRoadClass; }
    void SetSignpostRoadClass(int32_t roadClass) { Change(m_state.signpostRoadClass, roadClass); }
    const IString& GetSignpostText() const override { return m_state.signpostText; }
    void SetSignpostText(z48PWTextRef text) { Change(m_state.signpostText, text); }

    bool HasLaneInfo() const override { return !m_state.laneInfo.IsEmpty(); }
    const z48Api::Lane::IInfo& GetLaneInfo() const override { return m_state.laneInfo; }
    const IIcon& GetLaneIcon() const override { return m_laneIcon; }
    // For callers that must alter the icon itself. What they do through it does not raise
    // m_changed.
    CSpecialIcon& GetLaneIcon() { return m_laneIcon; }
    // The lanes as they were given. BuildLaneInfo compares with them to see whether there is
    // anything to build.
    const TEvaluatedLanes& GetLanes() const { return m_state.lanes; }
    // Keeps the lanes, and builds the information anew when they are others.
    void BuildLaneInfo(const TEvaluatedLanes& lanes);
    const IString& GetLaneText() const override { return m_state.laneText; }
    void SetLaneText(z48PWTextRef text) { Change(m_state.laneText, text); }

    // --- The way that is left, and the way so far

    double GetDistanceToNextWaypoint() const override { return m_state.distanceToWaypoint; }
    void SetDistanceToNextWaypoint(double metres) { Change(m_state.distanceToWaypoint, metres); }
    // Kept in 64 bits and narrowed only here, so the API can be given at most 2147483647 seconds.
    int32_t GetTimeToNextWaypoint() const override { return static_cast<int32_t>(m_state.timeToWaypoint); }
    void SetTimeToNextWaypoint(int64_t seconds) { Change(m_state.timeToWaypoint, seconds); }
    double GetDistanceToDestination() const override { return m_state.distanceToDestination; }
    void SetDistanceToDestination(double metres) { Change(m_state.distanceToDestination, metres); }
    int32_t GetTimeToDestination() const override { return static_cast<int32_t>(m_state.timeToDestination); }
    void SetTimeToDestination(int64_t seconds) { Change(m_state.timeToDestination, seconds); }
    double GetTripDistance() const override { return m_state.tripDistance; }
    void SetTripDistance(double metres) { Change(m_state.tripDistance, metres); }
    int32_t GetTripTime() const override { return m_state.tripTime; }
    void SetTripTime(int32_t seconds) { Change(m_state.tripTime, seconds); }

    // --- The next traffic event

    bool HasTrafficEvent() const override { return m_state.traffic.icon.GetId() != IIcon::kNoId; }
    const IIcon& GetTrafficIcon() const override { return m_state.traffic.icon; }
    const z48Api::ISpecialIconRef& GetTrafficIconRef() const override { return m_state.traffic.iconRef; }
    // Sets icon and reference together, so unlike a turn icon it needs no UpdateIconRefs.
    // HasTrafficEvent goes by the id of the icon alone.
    void SetTrafficIcon(int32_t iconId);
    const IString& GetTrafficText() const override { return m_state.traffic.text; }
    void SetTrafficText(z48PWTextRef text) { Change(m_state.traffic.text, text); }
    // Has no getter of its own: it reaches the user interface as the free text of
    // GetTrafficLandmark.
    void SetTrafficMessage(z48PWTextRef text) { Change(m_state.traffic.message, text); }
    const z48Api::ICoordinates& GetTrafficCoordinates() const override { return m_state.traffic.coordinates; }
    // In absolute map units.
    void SetTrafficCoordinates(const vec2i& place);
    double GetDistanceToTraffic() const override { return m_state.traffic.distance; }
    void SetDistanceToTraffic(double metres) { Change(m_state.traffic.distance, metres); }
    double GetTrafficLength() const override { return m_state.traffic.length; }
    void SetTrafficLength(double metres) { Change(m_state.traffic.length, metres); }
    int32_t GetTrafficDelay() const override { return m_state.traffic.delay; }
    void SetTrafficDelay(int32_t seconds) { Change(m_state.traffic.delay, seconds); }
    int32_t GetTrafficLevel() const override { return m_state.traffic.level; }
    void SetTrafficLevel(int32_t level) { Change(m_state.traffic.level, level); }
    z48Api::TRgba GetTrafficColour() const override { return m_state.traffic.colour; }
    void SetTrafficColour(z48Api::TRgba colour) { Change(m_state.traffic.colour, colour); }
    // Fills a member and returns a reference to it, so the content lasts only until the next call
    // or Reset. A caller that needs it for longer must copy it.
    const z48Api::ILandmark& GetTrafficLandmark() const override;

private:
    using CStringImpl = z48ApiImpl::CStringImpl;

    // The icon and the exit number are set separately; the reference is derived from both.
    struct TTurn {
        int32_t exitNumber = 0;  // of a roundabout
        double distance = 0;
        z48Api::IconImpl icon;
        CSpecialIconRef iconRef;

        // Tests the reference and not the icon, so a turn counts as having none until
        // UpdateIconRefs has run.
        bool HasIcon() const { return iconRef.GetKind() != CSpecialIconRef::EKind::None; }
    };
    // The parts are set one by one. Nothing here clears the others when the icon changes, so
    // whoever sets a new event has to set them all.
    struct TTraffic {
        z48Api::IconImpl icon;
        CSpecialIconRef iconRef;
        CStringImpl text;
        CStringImpl message;
        z48ApiImpl::CCoordinatesImpl coordinates;
        double distance = 0;
        double length = 0;
        int32_t delay = 0;
        int32_t level = 4;
        z48Api::TRgba colour = 0;
    };
    // All that Reset puts back, by assigning a fresh one. A new value belongs here with its
    // default, or it would outlive the route. The landmark and the lane icon stand outside, and
    // Reset has to see to them separately.
    struct TState {
        int32_t status = 0;
        z48ApiImpl::CPositionImpl position;
        int32_t positionStatus = 1;
        float compassAngle = 0;
        CStringImpl country;
        CStringImpl currentStreet;
        int32_t currentRoadClass = 0;

        TTurn next;
        TTurn following;
        CStringImpl turnText;
        // Derived from turnText and remade only when that changes, so the two must not be set
        // apart.
        CStringImpl shortTurnText;
        CStringImpl nextRoad;
        int32_t nextRoadClass = 0;
        // With -1 as the start, index 0 of a new route is seen as a change. The same holds for the
        // instruction below.
        int32_t legIndex = -1;
        int32_t instructionIndex = -1;

        CSignpostInfo signpost;
        int32_t signpostRoadClass = 4;
        CStringImpl signpostText;
        TEvaluatedLanes lanes;
        // Built from lanes. To assign one without the other would leave the user interface with
        // old lanes, as equal input is not built again.
        CLaneInfo laneInfo;
        CStringImpl laneText;

        double distanceToWaypoint = 0;
        int64_t timeToWaypoint = 0;
        double distanceToDestination = 0;
        int64_t timeToDestination = 0;
        double tripDistance = 0;
        int32_t tripTime = 0;

        TTraffic traffic;
    };

    // These answer whether the value is new.
    template <class T>
    bool Change(T& field, const T& value) {
        // Equality is exact, for distances too. NaN equals nothing, so it would count as new each
        // time.
        if (field == value) return false;
        field = value;
        // Assigns and answers true in one: the result of raising the flag is the answer.
        return m_changed = true;
    }
    // Needed beside the template, which can't deduce one T from a string and a text reference. It
    // also compares before any string is made.
    bool Change(CStringImpl& field, z48PWTextRef text);
    void ChangeIcon(z48Api::IconImpl& icon, int32_t id);
    // Picks the icon id from the manoeuvre, or that of a waypoint if the edition has such an icon,
    // and leaves the comparison to the overload above.
    void ChangeIcon(TTurn& turn, EManoeuvre kind, int32_t sameTurns, bool isWaypoint);

    // Must stay at its address for as long as m_laneIcon is in use, and is therefore assigned to
    // and never replaced.
    TState m_state;
    bool m_changed = false;
    const z48Api::IconImpl m_routeIcon{TurnIcon::kRoute};
    CSpecialIcon m_laneIcon;
    // Mutable because the const getter fills it on demand. It holds nothing that can't be made
    // again from m_state.
    mutable z48ApiImpl::CLandmarkImpl m_trafficLandmark;
};

// A traffic event on a route as a place of the API.
void MakeTrafficLandmark(z48ApiImpl::CLandmarkImpl& landmark, const z48Api::IInstruction& instruction,
                         z48PWTextRef message);
// "Main Street (B12)" becomes "Main Street".
void CutBracketedPart(z48PWString& text);
