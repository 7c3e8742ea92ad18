/*
 * Builds the draw request for a waypoint's flag, then places its name and the mark at its foot in
 * the same frame. A name that fits the screen's width goes on one line; a longer one is tried on
 * two lines and then shortened with an ellipsis. The label's name field carries the last outcome
 * into the next attempt: Odd is one line, Even is two, None is nothing drawn. A name that was
 * placed before meets easier conditions than a new one, so small movements of the map do not make
 * it come and go.
 */
#include "Engine/Managers/Labels/Points/WaypointLabels.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/TextFitting.h"
#include "Engine/Managers/Labels/Words/Words.h"
#include "Platform/Core/Edition.h"

namespace {

int32_t GetWaypointNameMargin(const CLabelFrame& frame) {
    return static_cast<int32_t>(5 * frame.renderer.GetScale());
}

// It comes from the host or from a search, not from the map's labels.
ETextOrder GetWaypointNameOrder(const CWaypointLabel& label) {
    return FindTextOrder(label.text, ETextOrder::Reading);
}

}  // namespace

// The result holds the address of the label, so the label has to outlive it, and its position has
// to be set. Styles other than NumberedPins pass -1 as the badge number.
PoiDrawStructure CWaypointLabels::GetFlag(const CWaypointLabel& label) {
    using EStyle = CWaypointLabel::EStyle;
    return {.icon = label.icon,
            .position = *label.position,
            .side = label.style == EStyle::Flags ? PoiDrawStructure::ESide::AboveRight : PoiDrawStructure::ESide::InPin,
            .badgeNumber = label.style == EStyle::NumberedPins ? label.number : -1,
            .source = &label,
            .wasDrawn = label.WasDrawn()};
}

// While the map slides, a name that has no room yet keeps less important ones from taking it.
void CWaypointLabels::DrawName(CLabelFrame& frame, CWaypointLabel& label, const CPoiSymbols::TResult& flag) {
    if (label.text.IsEmpty() || (!flag.isDrawn && !frame.isCacheable)) return;
    const TNamed named = {frame, label, frame.renderer.WorldToScreen(*label.position), flag.box};
    // When the same name is found here, label.name keeps its earlier value and no room is
    // reserved.
    if (frame.GetNames(ENameStore::Places).Find(label.text, named.pixel, CLabelNameStore::EReach::Free)) return;
    // The field is assigned only after the attempt, because DrawWaypointLabel and its helpers
    // still read the previous outcome from it.
    label.name = flag.isOffArea ? EPlacement::None : DrawWaypointLabel(named);
    if (label.name != EPlacement::None) {
        frame.RememberName(ENameStore::Places, label.text, named.pixel);
    } else if (frame.isCacheable) {
        ReserveTextBox(named);
    }
}

EPlacement CWaypointLabels::DrawWaypointLabel(const TNamed& named) {
    constexpr int32_t kEdges = 10;
    static constexpr EPlace kPlaces[] = {EPlace::Below, EPlace::Above};
    if (!z48Platform::GetEdition().namesWaypoints) return EPlacement::None;
    CLabelFrame& frame = named.frame;
    frame.renderer.SetColor(frame.styles.GetTextColor(ELayerGroup::eCities, 0));
    const int32_t width = frame.screen.GetWidth();
    m_shortened.Assign(named.label.text);
    // Leaves out the 5 pixels that GetPoiTextRect keeps free at either edge: a screen 300 wide
    // gives the text 290.
    TruncateWithEllipsis(frame.renderer, m_shortened, width < kEdges ? width : width - kEdges,
                         GetWaypointNameOrder(named.label) == ETextOrder::Drawing ? EKeptEnd::End : EKeptEnd::Start);
    m_shortenedWidth = MeasureName(frame.renderer, m_shortened);
    const bool isWhole = m_shortened.View() == named.label.text.View();

    // In a sticky view a name does not change sides, and one that is shortened stays so.
    const std::span<const EPlace> places = std::span(kPlaces).first(frame.IsSticky() ? 1 : 2);
    // Two lines show the full text, so they are tried before a shortened line is accepted. A whole
    // name skips them.
    if (!isWhole && !(frame.IsSticky() && named.label.name == EPlacement::Odd) &&
        std::ranges::any_of(places, [&](EPlace place) { return TryTwoLines(named, place); }))
        return EPlacement::Even;
    const bool isDrawn = std::ranges::any_of(places, [&](EPlace place) { return TryOneLine(named, place); });
    return isDrawn ? EPlacement::Odd : EPlacement::None;
}

recti CWaypointLabels::GetBoxBeside(const TNamed& named, int32_t width, EPlace place) {
    const int32_t gap = 7 * named.frame.scale;
    recti box(named.pixel, 1 + width / 2, 1 + named.frame.renderer.GetAttributes().fontSize / 2);
    // The gap grows with the scale: at scale 2 it is 14, so below a flag whose maxY is 80 the box
    // begins at 94.
    box.MoveToY(place == EPlace::Below ? named.flag.maxY + gap : named.flag.minY - gap - box.GetHeight());
    return box;
}

std::optional<recti> CWaypointLabels::GetPoiTextRect(const TNamed& named, EPlace place) const {
    constexpr int32_t kEdge = 5;
    const CLabelFrame& frame = named.frame;
    if (!named.flag.Intersects(named.label.name != EPlacement::None ? frame.GetSymbolArea(true) : frame.screen))
        return std::nullopt;
    recti box = GetBoxBeside(named, m_shortenedWidth, place);
    if (frame.IsSticky()) return box;
    // Outside a sticky view the box slides sideways instead of being refused: with the screen
    // beginning at 0, a minX of -3 moves by 8 to 5. TryTwoLines takes only the height of this box
    // and stays centred on the waypoint.
    if (box.minX < frame.screen.minX + kEdge) {
        box.Offset(frame.screen.minX + kEdge - box.minX, 0);
    } else if (box.maxX > frame.screen.maxX - kEdge) {
        box.Offset(frame.screen.maxX - kEdge - box.maxX, 0);
    }
    return box;
}

TTextHalo CWaypointLabels::GetHalo(const CLabelFrame& frame) {
    if (!frame.controller.IsBelowAltitudeLimit()) return {};
    return {frame.scale, frame.hasDarkHalo ? z48MakeRgba(0, 0, 0) : z48MakeRgba(255, 255, 255)};
}

bool CWaypointLabels::TryOneLine(const TNamed& named, EPlace place) const {
    CLabelFrame& frame = named.frame;
    const std::optional<recti> box = GetPoiTextRect(named, place);
    if (!box) return false;
    recti needed = *box;
    // A new name asks for spare room at its left and right, but only the bare box is occupied
    // afterwards. It can therefore lose that spare room again without vanishing.
    if (frame.IsSticky() && named.label.name == EPlacement::None) needed.Inflate(GetWaypointNameMargin(frame), 0);
    const bool mayOverhang = frame.IsSticky() && named.label.name == EPlacement::Odd;
    // A name that already stood on one line may run over the edge of a sticky view, but never over
    // occupied room. Nothing has been written to the frame up to here, so a refused place leaves
    // it as it was.
    if (!(mayOverhang || frame.screen.Contains(needed)) || !frame.IsFree(needed)) return false;
    frame.BeginLabel(nullptr);
    frame.AddText(m_shortened, box->GetCenter(), GetHalo(frame), {1, 0},
                  IsDrawnShaped(m_shortened, GetWaypointNameOrder(named.label)));
    frame.Occupy(*box);
    return true;
}

bool CWaypointLabels::TryTwoLines(const TNamed& named, EPlace place) {
    CLabelFrame& frame = named.frame;
    const std::optional<recti> box = GetPoiTextRect(named, place);
    // The line next to the flag takes the height of the single line. Below the flag the second
    // line goes further down, above it the first goes further up, so neither grows into the flag.
    const auto line = place == EPlace::Below ? CTwoLineName::ELine::First : CTwoLineName::ELine::Second;
    if (!box) return false;
    const vec2i at(named.pixel.x, box->GetCenter().y);
    if (!m_twoLines.LayOut(frame, named.label.text, at, line, GetWaypointNameOrder(named.label))) return false;
    // With any spacing it would meet the room of its own flag.
    if (!m_twoLines.HasRoom(frame, named.label.name != EPlacement::None, 0)) return false;
    frame.BeginLabel(nullptr);
    m_twoLines.DrawTwoLineName(frame, GetHalo(frame));
    return true;
}

void CWaypointLabels::ReserveTextBox(const TNamed& named) {
    // Measures the full text and not m_shortened, which may still belong to another waypoint when
    // the flag was off the area.
    const int32_t width = MeasureName(named.frame.renderer, named.label.text);
    const int32_t margin = GetWaypointNameMargin(named.frame);
    const recti below = GetBoxBeside(named, width + 2 * margin, EPlace::Below);
    // The room above is taken without a test when the one below is not free, and it is wider: at
    // width 100 and margin 5 the two widths are 110 and 120.
    named.frame.Reserve(named.frame.IsFree(below) ? below : GetBoxBeside(named, width + 4 * margin, EPlace::Above));
}

bool CWaypointLabels::DrawWaypointFoot(CLabelFrame& frame, const CWaypointLabel& label, const vec2i& symbolSize) {
    if (!label.foot) return false;
    const recti symbol(frame.renderer.WorldToScreen(*label.position), symbolSize.x / 2, symbolSize.y / 2);
    const vec2i foot = frame.renderer.WorldToScreen(*label.foot);
    if (!frame.screen.Contains(foot)) return false;
    const recti mark = recti(-2, -2, 3, 3) + foot;
    // The whole symbol has to be on the screen, but only the mark needs free room. A foot at (100,
    // 40) has its mark from (98, 38) to (103, 43).
    if (!frame.screen.Contains(symbol) || !frame.screen.Contains(mark) || !frame.IsFree(mark)) return false;
    frame.BeginLabel(nullptr);
    frame.AddShape({.form = CPlacedLabels::TShape::EForm::Outline, .box = mark, .color = z48MakeRgba(0, 0, 0)});
    frame.Occupy(mark);
    return true;
}
