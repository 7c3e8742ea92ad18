/*
 * Finds a place for one road number per call and draws its shield there. DrawRoadNumber retries
 * the remembered position first and walks the road's segments only when that has no room. Each try
 * goes through DrawShieldAt, which checks the area, the same number nearby and the free room
 * before it draws. The tries for one number share m_layout and m_text, which are built at the
 * first place that passes the early checks. The place that succeeds is stored in the label for the
 * next call.
 */
#include "Engine/Managers/Labels/Shields/RoadShields.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/Managers/Labels/Words/Words.h"
#include "Engine/MapRes/Link.h"
#include "Platform/Image/GlyphsEx.h"

namespace {

constexpr float kFarAltitude = 10000;
constexpr double kTextMarginMm = 0.5;
constexpr int32_t kTextMargin = 2;  // pixels, on top of that
constexpr int32_t kShieldTextureSize = 64;

// In pixels at the scale 1.
constexpr int32_t kShieldEdgeDistance = 50;
constexpr int32_t kRoomOfMajorNumbers = 7;
constexpr int32_t kRoomOfMinorNumbers = 15;

// Adds in doubles, so large coordinates cannot overflow an integer. Half of kFineUnits averages
// and scales in one step: in 1/32 units, 10 and 13 give 23 * 16 = 368, which is 11.5 map units.
vec2i GetFineMiddle(const vec2i& a, const vec2i& b) {
    return vec2i((vec2d(a) + vec2d(b)) * (kFineUnits / 2));
}

recti GetShieldArea(const CLabelFrame& frame, bool wasDrawn) {
    recti area = frame.screen;
    area.Intersect(frame.renderer.GetScreenRect());
    if (!frame.IsSticky()) return area;
    // At scale 1 a standing shield is kept up to 50 pixels outside a sticky view, while a new one
    // has to begin 50 pixels inside. The distance between the two limits keeps a shield near the
    // edge from flickering.
    const int32_t outward = (wasDrawn ? 1 : -1) * kShieldEdgeDistance * frame.scale;
    area.Inflate(outward, outward);
    if (frame.isFollowing && !wasDrawn) area.maxY = frame.GetFollowLimit();
    return area;
}

}  // namespace

EPlacement CRoadShields::DrawRoadNumber(CLabelFrame& frame, CRoadLabel& label) {
    if (frame.isPinched || !label.link || label.link->GetNumPoints() == 0) return EPlacement::None;
    // The layout still belongs to the previous label. DrawShieldAt builds one only when there is
    // none, so without this the old number would be drawn.
    m_layout.reset();
    ETry result = label.position ? DrawShieldAt(frame, label, *label.position, label.WasDrawn()) : ETry::NoRoom;
    // Stop does not come in here: the same number is already nearby, so the walk is skipped and
    // the answer is None.
    if (result == ETry::NoRoom) {
        const bool isFar = frame.controller.GetCameraAltitude() > kFarAltitude;
        result = isFar ? TryFromMiddle(frame, label) : TryLongestFirst(frame, label);
    }
    return result == ETry::Drawn ? EPlacement::Placed : EPlacement::None;
}

CRoadShields::ETry CRoadShields::TryFromMiddle(CLabelFrame& frame, CRoadLabel& label) {
    const std::span<const vec2i> points = label.link->GetPoints();
    // A segment goes by the index of its end point, from 1 to size - 1. With 5 points the middle
    // is 2 and the order is 2, 3, 1, 4; tryBefore turns away the 0 and 5 that follow.
    const size_t middle = (points.size() - 1) / 2;
    ETry result = ETry::NoRoom;
    const auto tryBefore = [&](size_t end) {
        if (result != ETry::NoRoom || end == 0 || end >= points.size()) return;
        result = DrawShieldAt(frame, label, GetFineMiddle(points[end - 1], points[end]), false);
    };
    for (size_t away = 0; away <= middle && result == ETry::NoRoom; ++away) {
        tryBefore(middle - away);
        tryBefore(middle + 1 + away);
    }
    return result;
}

CRoadShields::ETry CRoadShields::TryLongestFirst(CLabelFrame& frame, CRoadLabel& label) {
    std::span<const vec2i> points = label.link->GetPoints();
    if (frame.IsSticky() && !frame.isFlat) points = m_clipper.ClipLine(frame.controller, points);
    if (points.size() < 2) return ETry::NoRoom;
    // Of equal segments the one farthest ahead wins: its shield stays in view longest.
    const C3DCamera& camera = frame.controller.GetCamera();
    // Screen y grows downwards, so the end with the smaller y is farther ahead. If that is the
    // last point, the numbering is reversed: with 4 points the ends 1, 2, 3 get the orders 3, 2,
    // 1.
    const bool isBackward =
        frame.IsSticky() && camera.WorldToScreen(points.back()).y < camera.WorldToScreen(points.front()).y;

    m_segments.clear();
    for (size_t end = 1; end < points.size(); ++end) {
        m_segments.push_back({points[end].GetDistanceFast(points[end - 1]),
                              static_cast<uint32_t>(isBackward ? points.size() - end : end),
                              GetFineMiddle(points[end - 1], points[end])});
    }
    // No two segments have the same order, so the sequence is fixed even where lengths are equal,
    // although std::sort is not stable.
    std::sort(m_segments.begin(), m_segments.end(), [](const TRoadSegment& a, const TRoadSegment& b) {
        return a.length != b.length ? a.length > b.length : a.order < b.order;
    });
    for (const TRoadSegment& segment : m_segments) {
        if (!frame.controller.IsPointVisible(segment.middle / kFineUnits)) break;
        if (const ETry result = DrawShieldAt(frame, label, segment.middle, false); result != ETry::NoRoom)
            return result;
    }
    return ETry::NoRoom;
}

CRoadShields::ETry CRoadShields::DrawShieldAt(CLabelFrame& frame, CRoadLabel& label, const vec2i& place,
                                              bool wasDrawn) {
    const recti area = GetShieldArea(frame, wasDrawn);
    const std::optional<vec2i> pixel = GetPixelOfFine(frame, place);
    if (!pixel || !area.Contains(*pixel)) return ETry::NoRoom;
    if (!(wasDrawn && frame.IsSticky()) &&
        frame.GetNames(ENameStore::Places).Find(label.text, *pixel, CLabelNameStore::EReach::Group)) {
        return ETry::Stop;
    }

    if (!m_layout) LayOut(frame, label);
    // A number without a text to show draws nothing but still counts as Drawn: its place is
    // remembered and no other segment is tried.
    if (!m_text.IsEmpty() || IsShownWithoutText(m_layout->number)) {
        const bool isMajor = label.kind == ELabelKind::EuropeanNumber || label.kind == ELabelKind::MotorwayNumber;
        // Only a new shield needs room around it. One that already stood here asks for its bare
        // box, so a neighbour that came closer does not push it out at once.
        const int32_t room = wasDrawn ? 0 : (isMajor ? kRoomOfMajorNumbers : kRoomOfMinorNumbers) * frame.scale;
        recti needed = m_layout->box + *pixel;
        needed.Inflate(room, room);
        if (!area.Contains(needed) || !frame.IsFree(needed)) return ETry::NoRoom;
        Draw(frame, label, *pixel);
    }
    label.position = place;
    return ETry::Drawn;
}

void CRoadShields::LayOut(const CLabelFrame& frame, const CRoadLabel& label) {
    const CRenderer& renderer = frame.renderer;
    TLayout& layout = m_layout.emplace(TLayout());
    layout.number = {label.link->country, label.nameKind};
    m_text = label.text;
    layout.secondLine = NormalizeRoadNumber(m_text, layout.number);
    const bool hasTwoLines = layout.secondLine > 0;
    if (hasTwoLines && renderer.GetFontRenderer()) layout.lineHeight = renderer.GetFontRenderer()->GetLineHeight();

    const auto second = static_cast<size_t>(layout.secondLine);
    // The two digits set the least width, so "5" gets a shield as wide as "88". With one line the
    // first part is empty and the second is the whole text.
    const int32_t width = std::max({MeasureName(renderer, m_text.View().substr(0, second)),
                                    MeasureName(renderer, m_text.View().substr(second)), MeasureName(renderer, u"88")});
    const int32_t margin = frame.MmToPixels(kTextMarginMm) + kTextMargin;
    // With ascent 12, line height 14 and margin 4 the half height is 17, and the box runs from -17
    // to 16. The shift by half a line further down makes that -10 to 23.
    const vec2i half((width + 1) / 2 + margin, (renderer.GetFontAscent() + layout.lineHeight) / 2 + margin);
    layout.box = {-half.x, -half.y, half.x, half.y - 1};

    // Has to come before the shift: ownBox is made from the centred box and replaces the shifted
    // one, so ChooseRoadShield adds its own half line.
    layout.shield = ChooseRoadShield(layout.number, {layout.box, frame.scale, renderer.GetTextHeight(), hasTwoLines});
    // The first line stands on the place, so that the second needs the room below it.
    layout.box.Offset(0, layout.lineHeight / 2);
    if (layout.shield && layout.shield->ownBox) layout.box = *layout.shield->ownBox;
}

void CRoadShields::Draw(CLabelFrame& frame, const CRoadLabel& label, const vec2i& pixel) const {
    constexpr TRgba kInk = z48MakeRgba(0, 0, 0), kPaper = z48MakeRgba(255, 255, 255);
    const TLayout& layout = *m_layout;
    const recti box = layout.box + pixel;
    frame.BeginLabel(&label);
    if (layout.shield) {
        frame.AddIcon(layout.shield->icon, box, kShieldTextureSize);
    } else {
        frame.AddShape({.box = box, .color = kPaper, .frame = kInk});
    }

    frame.renderer.SetColor(layout.shield ? layout.shield->textColor : kInk);
    const auto addLine = [&](std::u16string_view line, int32_t down) {
        frame.AddText(line, pixel + vec2i(0, down), {}, {1, 0}, IsDrawnShaped(line));
    };
    const auto second = static_cast<size_t>(layout.secondLine);
    // Stops one short of the second line to leave out the blank that NormalizeRoadNumber put in
    // place of the hyphen.
    if (second > 0) addLine(m_text.View().substr(0, second - 1), 0);
    addLine(m_text.View().substr(second), layout.lineHeight);

    // Stores the label's own text and not the trimmed m_text, because DrawShieldAt searches for
    // the former. Trimmed, "A1" and "B1" could both be "1" and would shut each other out.
    frame.RememberName(ENameStore::Places, label.text, pixel);
    frame.Occupy(box);
}
