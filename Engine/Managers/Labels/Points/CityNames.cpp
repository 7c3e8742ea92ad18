/*
 * Decides whether a city, town, quarter or capital gets its dot and name on the screen, and paints
 * them. BeginFrame has to run first: it sorts the frame's city labels by position, so that a label
 * can find an earlier one with the same text at the same point. DrawCityName then builds a
 * short-lived attempt that fixes the pixel, the dot and the spacing, turns down a repeated name,
 * looks for room and only then paints. HasRoom leaves the box and perhaps a shortened text in the
 * attempt, so Draw is valid only after HasRoom has returned true.
 */
#include "Engine/Managers/Labels/Points/CityNames.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/TextFitting.h"
#include "Engine/Managers/Labels/Words/Words.h"

// The offsets move the centre of the text, and the box is then padded unevenly around it. With
// width 40, ascent 10, descent 3, scale 1 and class 0, BelowRight of (100, 100) gives aside 27 and
// a centre of (126, 108), so the box runs from (104, 99) to (146, 115). A roomy text gets two more
// scaled pixels at the bottom, for the underline.
recti GetSideTextRect(const TSideText& text, const vec2i& anchor, int32_t scale) {
    constexpr uint32_t kFirstSmallClass = 3;
    const int32_t half = text.width / 2, ascent = text.ascent, descent = text.descent;
    const int32_t aside = half + (text.cityClass < kFirstSmallClass ? 7 : 4) * scale;
    const int32_t room = text.isRoomy ? scale : 0;
    // In the order of ETextSide.
    const vec2i offsets[] = {{0, 0},
                             {aside + scale, -descent},
                             {aside - scale, ascent - 2 * scale},
                             {-aside, -descent},
                             {-aside, ascent},
                             {0, -2 * descent - ascent / 2 - scale - 2 * room},
                             {0, ascent + 2 * descent + room}};
    const auto [x, y] = anchor + offsets[static_cast<size_t>(text.side)];
    return {x - half - 2 * scale, y - ascent / 2 - 4 * scale, x + half, y + ascent / 2 + 2 * scale + 2 * room};
}

// One name on its way to the screen.
class CCityNames::CAttempt {
public:
    CAttempt(CLabelFrame& frame, const CLabel& label, const CLabel* twin);

    // Draw remembers the label's full text in the same store, so a name that was shortened to fit
    // is still recognised as a repeat.
    bool IsRepeated() const {
        return m_isTested &&
               m_frame.GetNames(ENameStore::Places).Find(m_label.text, m_pixel, CLabelNameStore::EReach::Free);
    }
    bool HasRoom(const CLabelScene& scene, z48PWString& shortened);
    void Draw();

private:
    recti GetArea() const;
    int32_t MeasureText(z48PWString& shortened);
    int32_t GetSpacing() const;
    bool KeepsRoomForLater(bool isDotOutside);
    TTextHalo ChooseColors();

    CLabelFrame& m_frame;
    const CLabel& m_label;
    const int32_t m_scale = m_frame.scale;
    const uint32_t m_class = GetKindInfo(m_label.kind).layer;
    // In a sticky view a name that is there stays, wherever else it stands.
    const bool m_isTested = !(m_label.WasDrawn() && m_frame.IsSticky());
    // GetSpacing runs while the members are being initialised and reads m_frame, m_label and
    // m_scale, so this must stay declared below them.
    const int32_t m_spacing = GetSpacing();
    z48PWTextRef m_text = m_label.text;
    bool m_hasDot = true;
    bool m_isUnderlined = false;
    vec2i m_pixel;
    recti m_dot;
    recti m_box;
};

// The twin is an earlier label with the same text at the same position. One of the same kind costs
// this label its dot; one of another kind shifts it away from the shared point. The casts are
// unchecked and rely on the label's kind matching its class.
CCityNames::CAttempt::CAttempt(CLabelFrame& frame, const CLabel& label, const CLabel* twin)
    : m_frame(frame), m_label(label) {
    if (IsCityKind(label.kind)) {
        const auto& place = static_cast<const CNodeLabel&>(label);
        m_hasDot = place.hasDot && !(twin && twin->kind == label.kind);
        m_isUnderlined = place.isImportant;
    } else {
        m_isUnderlined = static_cast<const CWorldLabel&>(label).isCapital;
    }
    m_pixel = label.kind == ELabelKind::Capital ? *label.position : frame.renderer.WorldToScreen(*label.position);
    if (twin && twin->kind != label.kind) {
        m_pixel.y -= 8 * m_scale;
        // Adding 16 after taking 8 away leaves the name 8 below its point instead of 8 above. At
        // scale 1, on a screen that starts at 0, y = 5 becomes -3 and then 13.
        if (!frame.screen.Contains(m_pixel)) m_pixel.y += 16 * m_scale;
    }
    m_dot = {m_pixel, 4 * m_scale, 4 * m_scale};
}

// How much more room a new name needs than it takes. Small places need more, the more so from far away.
int32_t CCityNames::CAttempt::GetSpacing() const {
    constexpr int32_t kHamletsCrowdBelow = 91, kSmallTownsCrowdBelow = 85;
    // A name that was drawn needs no extra room; otherwise it would vanish as soon as a neighbour
    // came a little closer, and flicker.
    if (m_label.WasDrawn()) return 0;
    const ELabelKind kind = m_label.kind;
    const bool isSmall = IsKindIn(kind, ELabelKind::City, ELabelKind::Hamlet) || kind == ELabelKind::Capital;
    if (!isSmall && !m_frame.IsSticky() && !m_frame.controller.IsBelowAltitudeLimit()) return 0;
    const bool crowds = (kind == ELabelKind::Hamlet && m_frame.zoomLevel < kHamletsCrowdBelow) ||
                        (kind == ELabelKind::SmallTown && m_frame.zoomLevel < kSmallTownsCrowdBelow);
    // A hamlet at zoom level 90 needs three times the room of one at level 91. A capital at scale
    // 2 needs 20 pixels.
    return (isSmall ? 10 : 5) * (crowds ? 3 : 1) * m_scale;
}

recti CCityNames::CAttempt::GetArea() const {
    if (!m_frame.isSimple3D || m_label.WasDrawn()) return m_frame.GetSymbolArea(m_label.WasDrawn());
    // In simple 3D a new name stays 10 scaled pixels away from the left, upper and lower edges,
    // while the right edge is put back to that of the screen.
    recti area = Grown(m_frame.screen, -10 * m_scale);
    area.maxX = m_frame.screen.maxX;
    return area;
}

// A name may reach out of the screen, but not run across all of it.
int32_t CCityNames::CAttempt::MeasureText(z48PWString& shortened) {
    const int32_t width = MeasureName(m_frame.renderer, m_text);
    if (width <= m_frame.screen.GetWidth()) return width;
    shortened.Assign(m_text);
    TruncateWithEllipsis(m_frame.renderer, shortened, m_frame.screen.GetWidth(),
                         FindTextOrder(m_text) == ETextOrder::Drawing ? EKeptEnd::End : EKeptEnd::Start);
    // From here on the text refers to the caller's string, which must stay unchanged until Draw is
    // done. DrawCityName passes a member for that reason.
    m_text = shortened;
    return MeasureName(m_frame.renderer, m_text);
}

bool CCityNames::CAttempt::HasRoom(const CLabelScene& scene, z48PWString& shortened) {
    const recti area = GetArea();
    const bool isDotOutside = m_hasDot && m_isTested && !area.Contains(m_dot);
    // A frame that is not cacheable gives up here, before any text is measured. A cacheable one
    // goes on, since KeepsRoomForLater needs the box to reserve it.
    if (isDotOutside && !m_frame.isCacheable) return false;
    if (m_hasDot && !isDotOutside && !m_frame.IsFree(Grown(m_dot, m_spacing ? 5 * m_scale : 0))) return false;

    const CRenderer& renderer = m_frame.renderer;
    m_box = GetSideTextRect({.width = MeasureText(shortened),
                             .ascent = renderer.GetFontAscent(),
                             .descent = renderer.GetFontDescent(),
                             .side = m_hasDot ? ETextSide::BelowRight : ETextSide::Centre,
                             .cityClass = m_class,
                             .isRoomy = m_isUnderlined},
                            m_pixel, m_scale);
    const recti needed = Grown(m_box, m_spacing);
    if (m_label.kind == ELabelKind::Capital) {
        if (!area.Contains(needed) || !scene.IsOnGlobe(needed.GetMin()) || !scene.IsOnGlobe(needed.GetMax()))
            return false;
    } else if (m_frame.isCacheable && KeepsRoomForLater(isDotOutside)) {
        return false;
    }
    return m_frame.IsFree(needed);
}

// A city at the edge of a map that slides is not named yet, but less important labels must not take its room. The
// raster ends at the edge; beyond it the labels that are placed are asked.
bool CCityNames::CAttempt::KeepsRoomForLater(bool isDotOutside) {
    const recti needed = Grown(m_box, m_spacing);
    const int32_t margin = 10 * m_scale;
    // Only a name whose dot is inside, and whose box is on the screen or meets no placed label,
    // goes on to the raster test. The others are refused, but their room is reserved.
    if (!isDotOutside && (m_frame.screen.Contains(needed) || !m_frame.GetPlaced().IsRectCovered(needed))) return false;
    // The spacing is already part of the needed box. At scale 1, a spacing of 10 reserves 15
    // pixels around the text, and no spacing reserves 10.
    m_frame.Reserve(Grown(needed, m_spacing ? margin / 2 : margin));
    if (m_hasDot && Grown(m_frame.screen, margin).Contains(m_dot)) m_frame.Reserve(Grown(m_dot, margin));
    return true;
}

// Besides returning the halo this sets the renderer's colour, which Draw reads back for the
// underline. The underline must therefore come after the text.
TTextHalo CCityNames::CAttempt::ChooseColors() {
    if (m_label.kind == ELabelKind::Capital) {
        m_frame.renderer.SetColor(z48MakeRgba(255, 255, 255));
        return {1, z48MakeRgba(0, 0, 0)};
    }
    m_frame.renderer.SetColor(m_frame.styles.GetTextColor(ELayerGroup::eCities, m_class));
    return m_frame.GetHalo(ELayerGroup::eCities, m_class);
}

void CCityNames::CAttempt::Draw() {
    constexpr int32_t kFirstDot = 178, kDotTexture = 16;
    m_frame.BeginLabel(&m_label);
    if (m_hasDot) {
        m_frame.AddIcon(kFirstDot + static_cast<int32_t>(m_class), m_dot, kDotTexture);
        m_frame.Occupy(m_dot);
    }
    m_frame.AddText(m_text, m_box.GetCenter(), ChooseColors(), {1, 0}, IsDrawnShaped(m_text, m_label.text));
    if (m_isUnderlined && m_label.kind != ELabelKind::Capital &&
        m_frame.styles.IsUnderlined(ELayerGroup::eCities, m_class)) {
        const int32_t inset = 2 * m_scale, y = m_box.maxY - inset;
        m_frame.AddShape(
            {.box = {m_box.minX + inset, y, m_box.maxX - inset, y + 1}, .color = m_frame.renderer.GetColor()});
    }
    m_frame.Occupy(m_box);
    m_frame.RememberName(ENameStore::Places, m_label.text, m_box.GetCenter());
}

// The index as the last part of the key keeps labels at one position in the order of the
// candidates. The list holds plain pointers, so the candidates must outlive its use.
void CCityNames::BeginFrame(const CLabelCandidates& candidates) {
    m_cities.clear();
    for (const auto& label : candidates.GetAll()) {
        if (IsCityKind(label->kind))
            m_cities.push_back({{label->position->x, label->position->y, m_cities.size()}, label.get()});
    }
    std::ranges::sort(m_cities, {}, &TCity::order);
}

// The search starts at the first label of the position and stops at the label itself, so later
// ones are not seen. A label that is not in the list is compared with all at its position.
const CLabel* CCityNames::FindEarlierCityLabel(const CLabel& label) const {
    const std::tuple first(label.position->x, label.position->y, size_t{0});
    for (auto city = std::ranges::lower_bound(m_cities, first, {}, &TCity::order);
         city != m_cities.end() && city->label != &label && city->label->position == label.position; ++city) {
        if (city->label->text.View() == label.text.View()) return city->label;
    }
    return nullptr;
}

EPlacement CCityNames::DrawCityName(CLabelFrame& frame, const CLabel& label) {
    CAttempt attempt(frame, label, FindEarlierCityLabel(label));
    // The repeat test comes first because HasRoom may reserve room, which a repeated name must not
    // do.
    if (attempt.IsRepeated() || !attempt.HasRoom(m_scene, m_shortened)) return EPlacement::None;
    attempt.Draw();
    return EPlacement::Placed;
}
