/*
 * Answers questions about one manoeuvre by looking up its path segment through CRouteQueries.
 * Numbers and yes/no answers are read from the route on each call, while texts, icons, positions
 * and the sound go through Load, which fills a member on first use and returns a reference to it.
 * Bind and Assign choose the manoeuvre and mark what was filled for the former one as stale. Where
 * no segment is found, the answers fall back to neutral values such as -1 or an empty text.
 */
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"

#include "Engine/Api/Language.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Navigation/Instruction/NavigationInstruction.h"
#include "Engine/QTMap/MapPainter.h"
#include "SearchSys/src/Routing/PRRouting.h"

using namespace z48Api;

namespace z48ApiImpl {
namespace {

constexpr int32_t kUnknownRoadClass = 4;

// Reads whichever road class field the caller names. Values 0 to 127 are passed on, while 128 to
// 255 or a missing segment give 4, so 127 stays 127 and 200 becomes 4.
int32_t ToRoadClass(const TPathSegment* segment, uint8_t TPathSegment::*roadClass) {
    return segment && segment->*roadClass <= INT8_MAX ? segment->*roadClass : kUnknownRoadClass;
}

// A missing place gives default coordinates, so that the getters still have an object to refer to.
CCoordinatesImpl ToCoordinates(const std::optional<vec2i>& place) {
    return place ? Vec2iToGeoCoordinates(*place) : CCoordinatesImpl();
}

}  // namespace

// Binding to the same route and index again keeps what was loaded. With another route or index,
// each value is filled anew when it is next asked for.
void CRouteInstructionImpl::Bind(const TRouteRef& route, int32_t index) {
    if (route != m_route || index != m_index) m_loaded.reset();
    m_route = route;
    m_index = index;
}

// Unlike Bind, this drops the loaded values even when the manoeuvre stays the same.
void CRouteInstructionImpl::Assign(const IRouteInstruction& other) {
    Bind(From(other).m_route, From(other).m_index);
    m_loaded.reset();
}

// The instruction must be bound to a route with a service before this is called.
CRouteQueries CRouteInstructionImpl::Ask() const {
    Z48_ASSERT_AS(m_route.service, "m_pNavService != NULL");
    return CRouteQueries(m_route);
}

// The pointer to member picks the field, so that one method serves several getters. The result is
// -1 when there is no segment.
int32_t CRouteInstructionImpl::Read(uint32_t TPathSegment::*number) const {
    const TPathSegment* segment = GetSegment();
    return segment ? static_cast<int32_t>(segment->*number) : -1;
}

template <class T, class Fill>
const T& CRouteInstructionImpl::Load(EDatum datum, T& value, Fill fill) const {
    if (!m_loaded[datum]) fill(Ask());
    // Set after the fill, so that a fill that throws leaves the bit clear and the next call tries
    // again.
    m_loaded[datum] = true;
    return value;
}

// --- The manoeuvre

bool CRouteInstructionImpl::HasName() const {
    const TPathSegment* segment = GetSegment();
    // The segment at the vehicle counts as named even when its own text is empty.
    return segment && (!segment->text.IsEmpty() || Ask().IsAtVehicle(m_index));
}

const IString& CRouteInstructionImpl::GetName() const {
    // At the vehicle the stored name is not relied on. Clearing its bit makes Load fetch it on
    // each call, and the text behind references given out earlier changes with it.
    if (CRouteQueries(m_route).IsAtVehicle(m_index)) m_loaded[Name] = false;
    return Load(Name, m_name, [this](const CRouteQueries& route) { m_name.Text() = route.GetSegmentName(m_index); });
}

const CRouteInstructionImpl::TTurn& CRouteInstructionImpl::LoadTurn() const {
    return Load(Turn, m_turn, [this](const CRouteQueries& route) {
        const TPathSegment* segment = route.GetPathSegment(m_index);
        // The icon has to be set first, because the icon reference on the next line is derived
        // from its id.
        m_turn.icon.SetId(route.GetSegmentTurnIcon(m_index));
        m_turn.iconRef.SetFromIconId(m_turn.icon.GetId(), segment ? segment->exitNumber : -1);
        m_turn.position = ToCoordinates(route.GetSegmentPosition(m_index));
    });
}

const ISound& CRouteInstructionImpl::GetSound() const {
    return Load(Sound, m_sound, [this](const CRouteQueries& route) {
        m_sound.SetSoundIds(route.GetPromptCodes(m_index));
        CApiPtr<IVoice> voice;
        // Without a service there is no voice to ask for, and the sound then gets an empty name.
        if (m_route.service) m_route.service->GetSceneMgr().GetEngine().GetCommonSettings().GetVoice(voice.Out());
        m_sound.SetName(voice ? TextOf(voice->GetFile()) : u"");
    });
}

// --- The road

const IString& CRouteInstructionImpl::GetCurrentRoad() const {
    return Load(Country, m_country, [this](const CRouteQueries& route) {
        const TPathSegment* segment = route.GetPathSegment(m_index);
        m_country.Text() = segment ? segment->country : z48PWString();
    });
}

bool CRouteInstructionImpl::HasRoad() const {
    const TPathSegment* segment = GetSegment();
    return segment && !segment->road.IsEmpty();
}

const IString& CRouteInstructionImpl::GetRoad(int32_t variant) const {
    // Zero picks the short text and any other variant the long one, so 1, 2 and -1 are alike. Each
    // text has its own member and bit, so loading one leaves the other as it is.
    const bool isLong = variant != 0;
    CStringImpl& road = isLong ? m_longRoad : m_shortRoad;
    return Load(isLong ? LongRoad : ShortRoad, road,
                [&](const CRouteQueries& route) { road.Text() = route.GetInstructionText(m_index, isLong); });
}

int32_t CRouteInstructionImpl::GetNextRoadByte() const {
    return ToRoadClass(GetSegment(), &TPathSegment::roadClassAfter);
}

// --- Signposts and lanes

bool CRouteInstructionImpl::HasSignpost() const {
    const TPathSegment* segment = GetSegment();
    return segment && !segment->sign.IsEmpty();
}

int32_t CRouteInstructionImpl::GetSignpostType() const {
    return ToRoadClass(GetSegment(), &TPathSegment::roadClassBefore);
}

const CRouteInstructionImpl::TSignpost& CRouteInstructionImpl::LoadSignpost() const {
    return Load(Signpost, m_signpost, [this](const CRouteQueries& route) {
        const TPathSegment* segment = route.GetPathSegment(m_index);
        m_signpost.info.Fill(segment ? GetSegmentTexts(segment->signVoice, segment->sign) : TSignTexts());
        m_signpost.text.Text() = route.GetSignpostText(m_index);
    });
}

bool CRouteInstructionImpl::HasLaneInfo() const {
    const TPathSegment* segment = GetSegment();
    return segment && segment->lanes.count > 0;
}

const CRouteInstructionImpl::TLanes& CRouteInstructionImpl::LoadLanes() const {
    return Load(Lanes, m_lanes, [this](const CRouteQueries& route) {
        // Cleared first, because the fill can stop early below and still count as done. Lanes of a
        // former manoeuvre would otherwise remain.
        m_lanes.info.Clear();
        m_lanes.icon.SetLaneSource(&m_lanes.info);
        m_lanes.text.Text() = route.GetLaneText(m_index);
        // The engine's path segments are reached only when this segment exists.
        if (!route.GetPathSegment(m_index)) return;
        m_lanes.info.Build(EvaluateLanes(route.GetInstance()->engine->GetPathSegments(), static_cast<size_t>(m_index)));
        if (const CLayerMgr* layers = m_route.service->GetSceneMgr().GetLayerMgr()) m_lanes.icon.SetColors(*layers);
    });
}

// --- The traffic

bool CRouteInstructionImpl::HasTrafficEvent() const {
    const TPathSegment* segment = GetSegment();
    return segment && segment->trafficClass >= 0;
}

int32_t CRouteInstructionImpl::GetTrafficLevel() const {
    const int32_t level = GetTraffic().trafficClass;
    // Values from 0 to kNoClass - 1 are passed on. Anything else, negative or too large, becomes
    // kNoClass, so callers have one value to test for.
    return level >= 0 && level < TTrafficEvent::kNoClass ? level : TTrafficEvent::kNoClass;
}

TRgba CRouteInstructionImpl::GetTrafficColour() const {
    const std::optional<TTrafficEvent> event = Ask().GetTrafficEvent(m_index);
    const CLayerMgr* layers = event ? m_route.service->GetSceneMgr().GetLayerMgr() : nullptr;
    // The colour is 0 when there is no event or no layer manager to take colours from.
    return layers ? GetRoadBlockColor(*layers, event->trafficClass) : 0;
}

const CRouteInstructionImpl::TTraffic& CRouteInstructionImpl::LoadTraffic() const {
    return Load(Traffic, m_traffic, [this](const CRouteQueries& route) {
        constexpr int32_t kLastClassWithIcon = 99;
        const TPathSegment* segment = route.GetPathSegment(m_index);
        const int32_t kind = segment ? segment->trafficClass : -1;
        // Classes 0 to 99 have icons counted on from kFirstTraffic, so class 5 gives kFirstTraffic
        // + 5. Class 100, or the -1 of a missing segment, gives kOtherTraffic. The icon reference
        // gets the class unchanged in either case.
        const bool hasOwnIcon = kind >= 0 && kind <= kLastClassWithIcon;
        m_traffic.icon.SetId(hasOwnIcon ? TurnIcon::kFirstTraffic + kind : TurnIcon::kOtherTraffic);
        m_traffic.iconRef.SetKind(ISpecialIconRef::EKind::Traffic);
        m_traffic.iconRef.SetIndex(kind);
        m_traffic.text.Text() = segment ? segment->trafficText : z48PWString();
        const std::optional<TTrafficEvent> event = route.GetTrafficEvent(m_index);
        m_traffic.position = ToCoordinates(event ? std::optional(event->position) : std::nullopt);
    });
}

const ILandmark& CRouteInstructionImpl::GetTrafficLandmark() const {
    // This has a bit apart from that of the other traffic data, since MakeTrafficLandmark is
    // handed this object and can call its getters during the fill. Without an event the message
    // text is empty.
    return Load(TrafficPlace, m_trafficPlace, [this](const CRouteQueries& route) {
        const std::optional<TTrafficEvent> event = route.GetTrafficEvent(m_index);
        MakeTrafficLandmark(m_trafficPlace, *this,
                            event ? m_route.service->GetGuidance().GetTrafficMessage(event->message) : z48PWString());
    });
}

}  // namespace z48ApiImpl
