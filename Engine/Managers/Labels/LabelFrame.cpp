/*
 * Takes in the labels that the placing steps have found room for. A step chooses a kind, which
 * sets the renderer's font, then begins a label, adds its parts and occupies its room. Room and
 * names are written twice: to m_room, where later steps of this frame test against them, and to
 * m_placed, along with what is to be painted.
 */
#include "Engine/Managers/Labels/LabelFrame.h"

#include "Engine/Managers/Labels/Words/Words.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Numbers.h"

recti TLabelConditions::GetSymbolArea(bool wasDrawn, int32_t margin) const {
    constexpr int32_t kOverhang = 50;
    if (!IsSticky()) return screen;
    // At the scale 2 this lets a label that was drawn before reach 100 pixels out of the screen,
    // while a new one with the margin 30 keeps 60 pixels inside.
    if (wasDrawn) return Grown(screen, kOverhang * scale);
    recti area = Grown(screen, -margin * scale);
    // The bottom gets no margin: following, it is the row three quarters down the view, otherwise
    // the edge of the screen.
    area.maxY = isFollowing ? GetFollowLimit() : screen.maxY;
    return area;
}

void CLabelFrame::SetCurrentKind(ELabelKind kind) {
    m_kind = kind;
    renderer.SetFont(styles.GetFont(kind, isNearView));
}

TTextHalo CLabelFrame::GetHalo(ELayerGroup group, uint32_t layer) const {
    const std::optional<TRgba> color = styles.GetHaloColor(group, layer);
    return color ? TTextHalo{scale, *color} : TTextHalo();
}

int32_t CLabelFrame::MmToPixels(double millimetres) const {
    constexpr double kMmPerInch = 25.4;
    // At 160 dpi, 2.54 mm are 16 pixels.
    return z48Round<int32_t>(millimetres * styles.dpi / kMmPerInch);
}

bool CLabelFrame::MatchesFilter(z48PWTextRef text) const {
    if (!isFollowing || currentStreet.IsEmpty()) return false;
    const std::u16string_view name = text.View(), street = currentStreet.View();
    // The shorter text is sought in the longer one, so either may contain the other. The
    // comparison is exact, letter case included.
    return (name.size() > street.size() ? name.find(street) : street.find(name)) != name.npos;
}

void CLabelFrame::Begin(const CLabel* source, CPlacedLabels::TLabel label) {
    label.kind = m_kind;
    if (source) {
        label.source = source->key;
        label.look = source->GetLook();
    }
    // A caller can refuse to have a label kept, but cannot demand it in a view that is not
    // cacheable.
    label.isKept = label.isKept && isCacheable;
    m_placed.Begin(label);
}

void CLabelFrame::AddText(z48PWTextRef text, const vec2i& at, const TTextHalo& halo, const z48PVec2<float>& direction,
                          bool shaped) {
    // The look is read from the renderer now, so font, colour and alignment must be set before the
    // call.
    const TRenderAttributes& font = renderer.GetAttributes();
    m_placed.Add({.at = at,
                  .direction = direction,
                  .color = font.color,
                  .halo = halo,
                  .fontSize = font.fontSize,
                  .alignH = font.textAlignH,
                  .alignV = font.textAlignV,
                  .shaped = shaped},
                 text);
}

void CLabelFrame::AddName(z48PWTextRef name, const vec2i& at, const TTextHalo& halo) {
    AddText(name, at, halo, {1, 0}, IsDrawnShaped(name));
}

void CLabelFrame::DrawPositionMarker(const vec2i& at) {
    constexpr int32_t kStemIcon = 120;
    // The icon hangs below the point: at the scale 2 it is 16 pixels wide, centred on it, and 8
    // high.
    const int32_t half = 4 * scale;
    if (!z48Platform::GetEdition().hasNameStems) return;
    m_placed.Add(
        CPlacedLabels::TIcon{kStemIcon, {at.x - half, at.y, at.x + half, at.y + half}, 2 * half, renderer.GetColor()});
}

void CLabelFrame::Occupy(const recti& box) {
    m_room.raster.MarkRect(box);
    m_placed.AddRoom(box);
}

void CLabelFrame::Occupy(const CPlacedLabels::TQuad& corners) {
    m_room.raster.FillQuad(corners);
    m_placed.AddRoom(corners);
}

void CLabelFrame::RememberName(ENameStore store, uint32_t hash, const vec2i& at, int32_t group) {
    m_room.GetNames(store).InsertHash(hash, at, group);
    m_placed.Add(CPlacedLabels::TName{store, hash, at, group});
}

void CLabelFrame::AssignDrawOrder(EPlacement placement, CLabel& label) {
    const bool isOdd = m_drawOrder % 2 != 0;
    label.rank = placement == EPlacement::None ? int16_t{0} : m_drawOrder;
    // At 32767 an even placement gets 32766. The floor of 2 here, and a counter that stops at 1,
    // keep 0 for labels without a place.
    if (placement == EPlacement::Even && isOdd) label.rank = static_cast<int16_t>(std::max(m_drawOrder - 1, 2));
    if (placement == EPlacement::Odd && !isOdd) --label.rank;
    if (placement != EPlacement::None && m_drawOrder > 1) --m_drawOrder;
}
