/*
 * Compares each new value with the one held, stores it if it differs and raises m_changed for
 * guidance to see. Where one value is derived from another, such as the short turn text or the
 * lane information, it is remade only when its source changes. The references of the turn icons
 * wait for UpdateIconRefs, since they depend on two setters.
 */
#include "Engine/Navigation/Instruction/NavigationInstruction.h"

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Platform/Core/Edition.h"

void MakeTrafficLandmark(z48ApiImpl::CLandmarkImpl& landmark, const z48Api::IInstruction& instruction,
                         z48PWTextRef message) {
    // The landmark is used again for each call, so fields of the last event must go first.
    landmark.Clear();
    landmark.SetDescription(z48ApiImpl::TextOf(instruction.GetTrafficText()));
    landmark.SetIcon(instruction.GetTrafficIcon());
    landmark.GetQualifiedCoordinates().GetCoordinates().Assign(instruction.GetTrafficCoordinates());
    landmark.SetId(StoreId::kTraffic);
    landmark.GetAddressInfo().SetField(message, z48Api::IAddressInfo::FreeText);
}

void CutBracketedPart(z48PWString& text) {
    const int32_t open = text.FindChar(u'(');
    // A bracket at the very start is left alone: nothing would remain before it, and text[open -
    // 1] needs a character there.
    const int32_t close = open > 0 ? text.FindChar(u')', open) : -1;
    if (close < 0) return;
    // In "Main Street (B12)" open is 12 and close 16. The space at 11 goes too, so 6 characters
    // are deleted from 11 on.
    const int32_t first = text[open - 1] == u' ' ? open - 1 : open;
    text.Delete(first, close + 1 - first);
}

void CNavigationInstruction::Reset() {
    m_state = TState();
    // The state is assigned in place, so the icon's source is still the same object, now without
    // lanes.
    m_laneIcon.BuildKeys();
    m_trafficLandmark.Clear();
    m_changed = false;
}

void CNavigationInstruction::UpdateIconRefs() {
    for (TTurn* turn : {&m_state.next, &m_state.following})
        turn->iconRef.SetFromIconId(turn->icon.GetId(), turn->exitNumber);
}

bool CNavigationInstruction::Change(CStringImpl& field, z48PWTextRef text) {
    if (field.Text() == text) return false;
    field.Text().Assign(text);
    return m_changed = true;
}

void CNavigationInstruction::ChangeIcon(z48Api::IconImpl& icon, int32_t id) {
    // Only ever raises the flag; an equal id must not hide an earlier change.
    m_changed |= icon.GetId() != id;
    icon.SetId(id);
}

void CNavigationInstruction::ChangeIcon(TTurn& turn, EManoeuvre kind, int32_t sameTurns, bool isWaypoint) {
    const bool showsWaypoint = isWaypoint && z48Platform::GetEdition().hasWaypointTurnIcon;
    ChangeIcon(turn.icon, showsWaypoint ? TurnIcon::kWaypoint : GetTurnIconId(kind, sameTurns));
}

void CNavigationInstruction::SetPosition(const z48ApiImpl::CPositionImpl& position) {
    if (m_state.position.IsEqual(position)) return;
    m_state.position = position;
    m_changed = true;
}

void CNavigationInstruction::SetTurnText(z48PWTextRef text) {
    if (!Change(m_state.turnText, text)) return;
    m_state.shortTurnText = m_state.turnText;
    CutBracketedPart(m_state.shortTurnText.Text());
}

void CNavigationInstruction::SetSignpost(const TSignTexts& texts) {
    if (m_state.signpost.Shows(texts)) return;
    m_state.signpost.Fill(texts);
    m_changed = true;
}

void CNavigationInstruction::BuildLaneInfo(const TEvaluatedLanes& lanes) {
    if (!Change(m_state.lanes, lanes)) return;
    // The information comes first, as the lane icon builds its keys from it.
    m_state.laneInfo.Build(lanes);
    m_laneIcon.BuildKeys();
}

void CNavigationInstruction::SetTrafficIcon(int32_t iconId) {
    constexpr int32_t kTrafficClasses = 100;
    TTraffic& traffic = m_state.traffic;
    // Offsets 0 to 99 from kFirstTraffic keep their own icon, and larger ones share kOtherTraffic.
    // An id of kFirstTraffic + 7 gets index 7 below; ids under kFirstTraffic get no reference.
    ChangeIcon(traffic.icon, iconId < TurnIcon::kFirstTraffic + kTrafficClasses ? iconId : TurnIcon::kOtherTraffic);
    traffic.iconRef = {};
    if (traffic.icon.GetId() < TurnIcon::kFirstTraffic) return;
    traffic.iconRef.SetKind(CSpecialIconRef::EKind::Traffic);
    traffic.iconRef.SetIndex(traffic.icon.GetId() - TurnIcon::kFirstTraffic);
}

void CNavigationInstruction::SetTrafficCoordinates(const vec2i& place) {
    const z48ApiImpl::CCoordinatesImpl coordinates = z48ApiImpl::Vec2iToGeoCoordinates(place);
    if (!m_state.traffic.coordinates.IsEqual(coordinates)) Change(m_state.traffic.coordinates, coordinates);
}

const z48Api::ILandmark& CNavigationInstruction::GetTrafficLandmark() const {
    // Made anew at each call, so a reference from an earlier call shows the new content.
    MakeTrafficLandmark(m_trafficLandmark, *this, m_state.traffic.message.Text());
    return m_trafficLandmark;
}
