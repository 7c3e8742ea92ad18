/*
 * Lays out and paints the symbol of one point of interest, landmark or waypoint. DrawPoi has
 * LayOut turn the description into a size and boxes, has HasRoom test these against the area and
 * the raster, and then adds the icon, the badge and the occupied room. GetBox stops after the
 * layout, so it paints and reserves nothing. Whether a symbol counts as a waypoint depends on the
 * frame's current kind, which must be set before either call.
 */
#include "Engine/Managers/Labels/Points/PoiSymbols.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"
#include "Platform/Text/SString.h"

namespace {

using ESide = PoiDrawStructure::ESide;

constexpr int32_t kPickedPlaceIcon = 105;
constexpr int32_t kNeverCoveredIcon = 107;

bool IsPin(ESide side) {
    return side == ESide::InPin || side == ESide::AsPin;
}

// With size 20 at (100, 100), Centre covers 90 to 110 both ways and AboveLeft 80 to 100. The table
// has no entries for the two pin sides, which must not be passed.
recti GetSquareBeside(const vec2i& pixel, ESide side, int32_t size) {
    // The upper left corner in halves of the size, by the side.
    constexpr vec2i kCorners[] = {{-1, -1}, {0, 0}, {-2, -2}, {-2, 0}, {0, -2}, {0, -2}};
    return recti(0, 0, size, size) + (pixel + kCorners[static_cast<size_t>(side)] * size / 2);
}

// The pin of a group is wider on the right and at the top.
recti GetIconInPin(const recti& pin, int32_t size, bool standsForGroup) {
    // A pin 60 wide with an icon of 20 has a border of 20. The icon is then moved by (20, 16) in a
    // single pin and by (16, 23) in that of a group.
    const int32_t border = pin.GetWidth() / 2 - size / 2;
    const vec2i offset = standsForGroup ? vec2i(z48Round<int32_t>(0.8 * border), z48Round<int32_t>(1.15 * border))
                                        : vec2i(border, z48Round<int32_t>(0.8 * border));
    return recti(0, 0, size, size) + (pin.GetMin() + offset);
}

}  // namespace

// A layer size of -1 gives the symbol a fixed size. Fields that are not named here keep their
// defaults, so it uses the raster, keeps a margin and has 100 percent of its size.
PoiDrawStructure DescribeOwnedPoi(const TOwnedPoi& poi, const CLayerMgr& layers) {
    return {.icon = poi.icon.GetId(),
            .position = poi.position,
            .units = poi.units,
            .side = poi.isInPin ? ESide::InPin : ESide::Centre,
            .layerSize = poi.growsWithMap ? layers.GetPoiVisibilityValue(static_cast<uint32_t>(poi.poiType)) : -1,
            .badgeNumber = poi.number,
            .selectionId = poi.selectionId,
            .standsForGroup = poi.standsForGroup};
}

// --- Sizes

float CPoiSymbols::GetFullSize() const {
    float millimetres = 24;
    m_frame.styles.layers.GetLayerFloatProperty(ELayerGroup::ePois, eVeryImportantPoi, eFloat0, millimetres);
    return millimetres * m_frame.renderer.GetPixelsPerMm();
}

// The size runs linearly from the top row to the bottom row, and the top size is at least a
// quarter of the bottom one. With a full size of 100, a layer size of 50 and scales of 1 at the
// bottom and 0.1 at the top, near is 50 and far is 12. Row 500 of 1000 then gets 31.
int32_t CPoiSymbols::GetSymbolSizeAtRow(int32_t row, int32_t layerSize) const {
    const float full = GetFullSize(), size = static_cast<float>(layerSize);
    const float near = std::min(full, size * m_frame.controller.GetBottomScreenScale());
    const float far = std::max(std::trunc(near / 4), std::min(full, size * m_frame.controller.GetTopScreenScale()));
    const float share = static_cast<float>(row) / static_cast<float>(std::max(m_frame.viewport.y, 1));
    return z48Round<int16_t>(far + share * (near - far));
}

// The order of the cases matters: a waypoint takes the edition's flag size before the one that
// follows the font. At font scale 1.5 the latter is 48, or 24 at 50 percent. The icon of the
// picked place ignores the percentage.
int32_t CPoiSymbols::GetUsualSize(const PoiDrawStructure& poi) const {
    constexpr int32_t kFlag = 32;
    const std::optional<int32_t> flag = z48Platform::GetEdition().waypointFlagSize;
    if (IsWaypoint() && flag && !IsPin(poi.side)) return poi.percent * *flag / 100;
    if (IsWaypoint()) return poi.percent * z48Round<int32_t>(kFlag * m_frame.styles.fontScale) / 100;
    if (poi.icon == kPickedPlaceIcon) return m_scene.GetCursorIconSize();
    return poi.percent * m_sizes.symbol.x / 100;
}

vec2i CPoiSymbols::ShrinkForPerspective(const vec2i& pixel, vec2i size) const {
    if (m_frame.isFlat) return size;
    const int32_t bottom = m_frame.viewport.y,
                  centre = m_frame.renderer.WorldToScreen(m_frame.controller.GetCentre()).y;
    const double cosine = std::max(std::cos(double{m_frame.controller.GetPitch()} * std::numbers::pi / 180), 0.0);
    // Nothing is taken off at the bottom row, and the squared cosine of the pitch at the row of
    // the centre. At a pitch of 45 degrees a width of 40 becomes 20 there, and 30 halfway down.
    // The test for equal rows avoids a division by zero.
    const double share = centre == bottom ? 0 : cosine * cosine * (bottom - pixel.y) / (bottom - centre);
    size -= vec2i(z48Round<int16_t>(size.x * share), z48Round<int16_t>(size.y * share));
    return size.x % 2 == 0 ? size : size + vec2i(1, 1);
}

recti CPoiSymbols::OffsetRectByAnchor(const vec2i& pixel, const vec2i& size) const {
    // Adding 50 rounds the percentage to the nearest pixel. An anchor of (50, 100) in a pin of 31
    // by 40 is (16, 40), so at (100, 100) the box starts at (84, 60).
    const vec2i anchor((m_sizes.anchor.x * size.x + 50) / 100, (m_sizes.anchor.y * size.y + 50) / 100);
    return recti(0, 0, size.x, size.y) + (pixel - anchor);
}

// --- Its place

// Beside a tilted camera pixels are as large as numbers get. No box could be made around those.
vec2i CPoiSymbols::GetPixel(const PoiDrawStructure& poi) const {
    constexpr int32_t kFarOut = 1 << 20;
    const C3DCamera& camera = m_frame.controller.GetCamera();
    const vec2i pixel = poi.units == EPointUnits::Fine ? camera.WorldToScreenConst(poi.position)
                        : poi.pixel                    ? *poi.pixel
                                                       : camera.WorldToScreen(poi.position);
    return {std::clamp(pixel.x, -kFarOut, kFarOut), std::clamp(pixel.y, -kFarOut, kFarOut)};
}

std::optional<CPoiSymbols::TLayout> CPoiSymbols::LayOut(const PoiDrawStructure& poi, TResult& result) const {
    constexpr int32_t kNarrowestPin = 10, kLift = 20;
    const vec2i pixel = GetPixel(poi);
    TLayout layout = {.margin = m_frame.MmToPixels(2) + 2,
                      .isSelected = m_selection && poi.selectionId != -1 && m_selection->id == poi.selectionId};
    // At least 1, because the sizes of pins are divided by it below.
    const int32_t usual = std::max(GetUsualSize(poi), 1);
    int32_t size = usual;
    if (poi.layerSize != -1 && !IsWaypoint()) {
        size = GetSymbolSizeAtRow(pixel.y, poi.layerSize);
        // A symbol that was drawn is tested a little larger than it is, so that one at the limit
        // does not come and go.
        if (!m_frame.styles.layers.PoiIconFits(size + (poi.wasDrawn ? m_frame.scale : 0))) {
            result.isOffArea = !m_frame.isFollowing;
            return std::nullopt;
        }
        // The smaller the symbol, the more room it needs around it: with a full size of 100, one
        // of 30 gets 70 pixels more on each side.
        layout.margin += z48Round<int32_t>(GetFullSize()) - size;
    }
    // Only the painted box follows the percentage of the selection. The room keeps the plain size,
    // so a beating symbol does not push its neighbours in and out.
    const int32_t drawn = layout.isSelected ? z48Round<int32_t>(m_selection->percent * size / 100.0) : size;
    const vec2i pin = m_sizes.pin * poi.percent / 100;

    if (poi.side >= ESide::Centre && poi.side <= ESide::AlsoAboveRight) {
        const bool isLifted =
            poi.side == ESide::Centre && poi.icon == kPickedPlaceIcon && z48Platform::GetEdition().liftsPlaceMark;
        const vec2i at = pixel - vec2i(0, isLifted ? kLift : 0);
        layout.box = GetSquareBeside(at, poi.side, drawn);
        layout.room = GetSquareBeside(at, poi.side, size);
    } else if (poi.side == ESide::InPin) {
        layout.box = OffsetRectByAnchor(pixel, pin * drawn / usual);
        layout.room = OffsetRectByAnchor(pixel, pin * size / usual);
        layout.icon = GetIconInPin(layout.box, drawn, poi.standsForGroup);
    } else if (poi.side == ESide::AsPin) {
        // Such a pin follows neither the layer size nor the selection, only the percentage and the
        // tilt.
        layout.box = layout.room = OffsetRectByAnchor(pixel, ShrinkForPerspective(pixel, pin));
    } else {
        Z48_LOG(Error, "Invalid side!");
        return std::nullopt;
    }
    // Shrinking toward the horizon can leave a pin very narrow or even with a negative width; this
    // drops it.
    if (IsPin(poi.side) && layout.room.maxX - layout.room.minX < kNarrowestPin) return std::nullopt;
    result.box = layout.box;
    return layout;
}

bool CPoiSymbols::HasRoom(const PoiDrawStructure& poi, const TLayout& layout, TResult& result) const {
    if (poi.isHighlighted) return true;
    const recti area = m_frame.GetSymbolArea(poi.wasDrawn, z48Platform::GetEdition().symbolMargin);
    // A route that just fits the screen must not go without the flag at its end.
    const bool mayBeCut = (poi.wasDrawn && layout.isSelected) || (IsWaypoint() && !m_frame.isFollowing);
    const bool fits = mayBeCut ? area.Intersects(layout.room) : area.Contains(layout.room);
    // New symbols alone keep a margin. One that was drawn or is selected stays when others come
    // close.
    const int32_t margin = poi.wasDrawn || layout.isSelected || !poi.hasMargin ? 0 : layout.margin;
    const bool needsRoom = poi.usesRaster && !IsWaypoint() && poi.icon != kNeverCoveredIcon;
    if (fits && (!needsRoom || m_frame.IsFree(Grown(layout.room, margin)))) return true;

    result.isOffArea = !area.Contains(layout.box);
    // A waypoint that is not drawn at the edge of a cacheable frame still keeps its place from
    // less important labels.
    if (IsWaypoint() && m_frame.isCacheable && result.isOffArea) m_frame.Reserve(layout.box);
    return false;
}

CPoiSymbols::TResult CPoiSymbols::GetBox(const PoiDrawStructure& poi) const {
    TResult result;
    // Here isDrawn tells only that there is a layout, not that there is room. Without an icon the
    // box stays empty.
    result.isDrawn = poi.icon == -1 || LayOut(poi, result);
    return result;
}

CPoiSymbols::TResult CPoiSymbols::DrawPoi(const PoiDrawStructure& poi) const {
    if (m_frame.isPinched && m_frame.GetCurrentKind() == ELabelKind::Logo) return {.isOffArea = true};
    if (poi.icon == -1) return {.isDrawn = true};
    TResult result;
    const std::optional<TLayout> layout = LayOut(poi, result);
    result.isDrawn = layout && HasRoom(poi, *layout, result);
    if (!result.isDrawn) return result;

    m_frame.Begin(poi.source, {.isKept = !poi.isHighlighted && !layout->isSelected, .isOnTop = poi.isOnTop});
    AddIcons(poi, *layout);
    if (poi.badgeNumber != -1) AddBadge(poi, layout->box);
    // Occupies the room and not the painted box, so the raster does not change while a selected
    // symbol beats.
    if (poi.usesRaster) m_frame.Occupy(Grown(layout->room, 3 * m_frame.scale));
    return result;
}

// --- What is painted

void CPoiSymbols::AddIcons(const PoiDrawStructure& poi, const TLayout& layout) const {
    constexpr int32_t kFirstPin = 88, kGroupFrame = 113;
    constexpr int32_t kIconTexture = 32, kPinTexture = 48;
    constexpr float kFlatPitch = 60;
    if (poi.side == ESide::AsPin) return m_frame.AddIcon(poi.icon, layout.box, kPinTexture);
    if (poi.side == ESide::InPin) {
        // The four pins follow each other: 88 plain, 89 highlighted, 90 for a group, 91 for both.
        m_frame.AddIcon(kFirstPin + (poi.isHighlighted ? 1 : 0) + (poi.standsForGroup ? 2 : 0), layout.box,
                        kPinTexture);
        return m_frame.AddIcon(poi.icon, layout.icon, kIconTexture);
    }
    const int32_t texture = IsWaypoint() && z48Platform::GetEdition().waypointFlagSize ? kPinTexture : kIconTexture;
    m_frame.AddIcon(poi.icon, layout.box, texture);
    if (!poi.standsForGroup) return;
    const bool isFar = m_frame.controller.GetPitch() < kFlatPitch && layout.box.maxY < m_frame.viewport.y / 2;
    const int32_t stack = isFar ? 2 : 4;
    // The frame reaches further to the right and below, like a stack: a box from 90 to 110 gets
    // one from 89 to 114, or to 112 in the upper half of a tilted view.
    m_frame.AddIcon(kGroupFrame, layout.box + recti(-1, -1, stack, stack), texture);
}

void CPoiSymbols::AddBadge(const PoiDrawStructure& poi, const recti& symbol) const {
    constexpr int32_t kUsualBadge = 455, kBadgeTexture = 64;
    CRenderer& renderer = m_frame.renderer;
    const TBadgeStyle style = m_scene.GetOwner().GetBadgeStyle(poi.isHighlighted);
    z48PWText<12> number;
    number.Format(u"%d", poi.badgeNumber);
    if (style.fontSize != -1)
        renderer.SetFontSize(z48Saturate<int16_t>(static_cast<float>(style.fontSize) * renderer.GetFontScale()), true);

    const int32_t scale = m_frame.scale;
    const vec2i size(renderer.MeasureText(number) + 4 * scale, renderer.GetFontAscent() + 2 * scale);
    recti box(0, 0, size.x, size.y);
    box.MoveTo(style.isLeft ? symbol.minX : symbol.maxX - size.x, style.isLow ? symbol.maxY - size.y : symbol.minY);
    // Keeps a short number from getting a badge narrower than it is high. At scale 1, a box 10
    // wide and 16 high gains 4 on each side and becomes 18 wide.
    box.Inflate(std::max(scale + (size.y - size.x) / 2, 0), 0);
    box = Grown(box, 2 * scale);

    m_frame.AddIcon(style.background != -1 ? style.background : kUsualBadge, box, kBadgeTexture);
    renderer.SetColor(style.color);
    renderer.SetTextAlign(TRenderAttributes::Centre, TRenderAttributes::Middle);
    m_frame.AddText(number, box.GetCenter());
    m_frame.SetCurrentKind(m_frame.GetCurrentKind());
}
