// One manoeuvre of a route as the API hands it out. It does not keep its route alive.
//
// Numbers are asked of the route each time. What is handed out by reference is made when it is first wanted, and stays
// as it is until the object stands for another manoeuvre.
#pragma once

#include <bitset>

#include "Engine/Api/Instruction.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/Navigation/RouteQueries.h"
#include "Engine/Navigation/Instruction/SignpostInfo.h"
#include "Engine/Navigation/Instruction/SpecialIcon.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"
#include "Sound/SoundItems.h"

namespace z48ApiImpl {

// References returned by the getters point to members of this object, so they end with it, and
// their contents can change once it is bound elsewhere. Values that belong together are filled in
// one go: asking for the turn icon also makes the icon reference and the position. The bits in
// m_loaded record which groups are filled for the present route and index, so whatever changes
// those two has to clear the bits as well.
class CRouteInstructionImpl final : public z48Api::IRouteInstruction, public z48PHeapObject {
public:
    CRouteInstructionImpl() = default;
    CRouteInstructionImpl(const TRouteRef& route, int32_t index) : m_route(route), m_index(index) {}
    // Only the route and the index are taken over, and the copy fills its own values when asked.
    // The lane icon is given a pointer to the lane info of its own object, so loaded members can't
    // simply be copied across.
    CRouteInstructionImpl(const CRouteInstructionImpl& other) : CRouteInstructionImpl(other.m_route, other.m_index) {}
    // Has to be written out, because the const icon members rule out a generated assignment.
    CRouteInstructionImpl& operator=(const CRouteInstructionImpl& other) {
        Assign(other);
        return *this;
    }

    // Only the engine makes instructions.
    static const CRouteInstructionImpl& From(const z48Api::IRouteInstruction& instruction) {
        // The cast is not checked: an instruction of any other class would lead to undefined
        // behaviour.
        return static_cast<const CRouteInstructionImpl&>(instruction);
    }
    // The index is that of the path's segment.
    void Bind(const TRouteRef& route, int32_t index);
    const TRouteRef& GetRoute() const { return m_route; }
    int32_t GetIndex() const { return m_index; }

    void Assign(const z48Api::IRouteInstruction& other) override;
    bool IsEqual(const z48Api::IRouteInstruction& other) const override {
        // Loaded values play no part, so a fresh instruction equals one that has been read from.
        return m_route == From(other).m_route && m_index == From(other).m_index;
    }
    // Only for an object made with new. The pointer and all references got from the object are
    // dead afterwards.
    void Release() override { delete this; }

    // The manoeuvre
    bool HasName() const override;
    const z48Api::IString& GetName() const override;
    const z48Api::IIcon& GetTurnIcon() const override { return LoadTurn().icon; }
    const z48Api::ISpecialIconRef& GetTurnIconRef() const override { return LoadTurn().iconRef; }
    const z48Api::ICoordinates& GetTurnCoordinates() const override { return LoadTurn().position; }
    const z48Api::ISound& GetSound() const override;

    // The road
    const z48Api::IString& GetCurrentRoad() const override;
    bool HasRoad() const override;
    const z48Api::IString& GetRoad(int32_t variant) const override;
    int32_t GetNextRoadByte() const override;
    // The two route icons are the same for every manoeuvre, so they are ready from construction
    // and need no loading.
    const z48Api::IIcon& GetRouteIcon() const override { return m_routeIcon; }
    const z48Api::IIcon& GetSecondRouteIcon() const override { return m_secondRouteIcon; }

    bool HasSignpost() const override;
    int32_t GetSignpostType() const override;
    const z48Api::ISignpostInfo& GetSignpost() const override { return LoadSignpost().info; }
    const z48Api::IString& GetSignpostText() const override { return LoadSignpost().text; }

    bool HasLaneInfo() const override;
    const z48Api::Lane::IInfo& GetLaneInfo() const override { return LoadLanes().info; }
    const z48Api::IIcon& GetLaneIcon() const override { return LoadLanes().icon; }
    const z48Api::IString& GetLaneText() const override { return LoadLanes().text; }

    // The traffic up to the next manoeuvre
    bool HasTrafficEvent() const override;
    int32_t GetTrafficLevel() const override;
    z48Api::TRgba GetTrafficColour() const override;
    const z48Api::IIcon& GetTrafficIcon() const override { return LoadTraffic().icon; }
    const z48Api::ISpecialIconRef& GetTrafficIconRef() const override { return LoadTraffic().iconRef; }
    const z48Api::IString& GetTrafficText() const override { return LoadTraffic().text; }
    const z48Api::ICoordinates& GetTrafficCoordinates() const override { return LoadTraffic().position; }
    const z48Api::ILandmark& GetTrafficLandmark() const override;
    // Read yields a whole number, which is then widened to double. A missing segment shows as -1.
    double GetDistanceToTraffic() const override { return Read(&TPathSegment::distanceToTraffic); }
    // Without an event, the length here and the delay below are those of a default TTrafficEvent.
    double GetTrafficLength() const override { return GetTraffic().length; }
    int32_t GetTrafficDelay() const override { return GetTraffic().delay; }

    // How far and how long
    double GetDistanceToTurn() const override { return Read(&TPathSegment::distance); }
    int32_t GetDuration() const override { return Read(&TPathSegment::time); }
    // This and the other sums below are not stored, so they follow the route as it is at the time
    // of the call.
    double GetDistanceToNextWaypoint() const override { return Ask().GetDistanceToNextWaypoint(m_index); }
    int32_t GetTimeToNextWaypoint() const override { return Ask().GetTimeToNextWaypoint(m_index); }
    double GetDistanceToDestination() const override { return Ask().GetDistanceToDestination(m_index); }
    int32_t GetTimeToDestination() const override { return Ask().GetTimeToDestination(m_index); }
    double GetTripDistance() const override { return Ask().GetSegmentCumulativeDistance(m_index); }
    int32_t GetTripTime() const override { return Ask().GetSegmentCumulativeTime(m_index); }

private:
    // Bit numbers in m_loaded. DatumCount gives the size of the bitset and must stay last. A new
    // value that is filled on demand needs its own entry, or loading it would mark another one as
    // done.
    enum EDatum { Name, Turn, Sound, Country, ShortRoad, LongRoad, Signpost, Lanes, Traffic, TrafficPlace, DatumCount };

    struct TTurn {
        z48Api::IconImpl icon;
        CSpecialIconRef iconRef;
        CCoordinatesImpl position;
    };
    struct TSignpost {
        CSignpostInfo info;
        CStringImpl text;
    };
    // The icon points to the info beside it. As info is declared first, it is destroyed last and
    // outlives the icon.
    struct TLanes {
        CLaneInfo info;
        CSpecialIcon icon;
        CStringImpl text;
    };
    // Takes the icon, icon reference and position from TTurn, here used for the traffic instead of
    // the turn.
    struct TTraffic : TTurn {
        CStringImpl text;
    };

    CRouteQueries Ask() const;
    // Can be null, so callers test it before reading a field.
    const TPathSegment* GetSegment() const { return Ask().GetPathSegment(m_index); }
    int32_t Read(uint32_t TPathSegment::*number) const;
    TTrafficEvent GetTraffic() const { return Ask().GetTrafficEvent(m_index).value_or(TTrafficEvent()); }

    // Fills the value unless that has been done.
    template <class T, class Fill>
    const T& Load(EDatum datum, T& value, Fill fill) const;
    const TTurn& LoadTurn() const;
    const TSignpost& LoadSignpost() const;
    const TLanes& LoadLanes() const;
    const TTraffic& LoadTraffic() const;

    TRouteRef m_route;
    // The -1 stands for no manoeuvre, until Bind or Assign gives one.
    int32_t m_index = -1;

    const z48Api::IconImpl m_routeIcon{TurnIcon::kRoute};
    const z48Api::IconImpl m_secondRouteIcon{TurnIcon::kSecondRoute};
    // Mutable, like the members below, because const getters fill them on first use. Nothing here
    // locks, so even const calls on one object must not run on two threads at once.
    mutable std::bitset<DatumCount> m_loaded;
    mutable CStringImpl m_name, m_country, m_shortRoad, m_longRoad;
    mutable TTurn m_turn;
    mutable CBundleSoundItem m_sound;
    mutable TSignpost m_signpost;
    mutable TLanes m_lanes;
    mutable TTraffic m_traffic;
    mutable CLandmarkImpl m_trafficPlace;
};

}  // namespace z48ApiImpl
