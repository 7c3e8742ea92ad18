#include "Engine/Managers/Labels/LabelStyles.h"

#include <algorithm>

#include "Engine/Layers/LayerMgr.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/Script.h"

namespace {

// In pixels at the font scale 1, for kinds whose layer tells none.
int32_t GetDefaultFontSize(ELabelKind kind) {
    if (kind == ELabelKind::Waypoint || kind == ELabelKind::Country) return 14;
    return kind == ELabelKind::Capital ? 10 : 11;
}

int32_t GetFontSize(const TLabelStyles& styles, ELabelKind kind) {
    constexpr int32_t kLeading = 2;
    constexpr double kMmPerInch = 25.4;
    ELayerGroup group{};
    uint32_t layer = 0;
    z48Api::TLayerFont font;
    if (CLayerMgr::GetLayerFromLabelType(static_cast<uint32_t>(kind), group, layer) &&
        styles.layers.GetLayerFontItemProperty(group, layer, font))
        return z48Round<int16_t>(styles.dpi * double{font.size} / kMmPerInch) + kLeading;
    return z48Saturate<int16_t>(static_cast<float>(GetDefaultFontSize(kind)) * styles.fontScale) + kLeading;
}

}  // namespace

z48Api::TFont TLabelStyles::GetFont(ELabelKind kind, bool isNearView) const {
    constexpr int32_t kStyle = 64;
    z48Api::TFont font = {.size = GetFontSize(*this, kind), .style = kStyle};
    const bool isRoad = IsStreetKind(kind) || kind == ELabelKind::Railway;
    if (kind != ELabelKind::River && (!isRoad || isNearView)) {
        font.alignH = TRenderAttributes::Centre;
        font.alignV = TRenderAttributes::Middle;
    }
    uint32_t layer = GetKindInfo(kind).layer;
    if (isRoad && CLayerMgr::GetRoadNameLayer(layer, layer)) font.color = GetTextColor(ELayerGroup::eSymbols, layer);
    if (IsAreaKind(kind) || kind == ELabelKind::River) font.color = GetTextColor(ELayerGroup::eAreas, layer);
    return font;
}

TRgba TLabelStyles::GetKindColour(ELabelKind kind, bool outline) const {
    using enum ELabelKind;
    constexpr TRgba kBlack = z48MakeRgba(0, 0, 0);
    static constexpr struct {
        ELabelKind kind;
        TRgba color, outline;
    } kFixed[] = {
        {Toll, z48MakeRgba(0, 174, 87), z48MakeRgba(0, 174, 87)},
        {Railway, z48MakeRgba(255, 255, 255), kBlack},
        {OneWay, z48MakeRgba(128, 128, 128), z48MakeRgba(128, 128, 128)},
        {EuropeanNumber, z48MakeRgba(0, 119, 0), kBlack},
        {MotorwayNumber, z48MakeRgba(200, 0, 0), kBlack},
        {NationalNumber, z48MakeRgba(0, 85, 85), kBlack},
        {CountyNumber, z48MakeRgba(255, 255, 0), kBlack},
    };
    for (const auto& fixed : kFixed) {
        if (fixed.kind == kind) return outline ? fixed.outline : fixed.color;
    }
    const uint32_t layer = GetKindInfo(kind).layer;
    if (IsKindIn(kind, SmallestRoad, Tunnel)) {
        return GetColor(ELayerGroup::eRoads, layer, outline ? eColor0 : eColor1, kBlack);
    }
    if (kind == Route) return GetColor(ELayerGroup::eRoutes, layer, eColor1, kBlack);
    const bool isArea = IsKindIn(kind, Land, Border) || kind == WorldWater;
    return isArea ? GetColor(ELayerGroup::eAreas, layer, eColor1, kBlack) : kBlack;
}

TRgba TLabelStyles::GetColor(ELayerGroup group, uint32_t layer, ELayerProperty property, TRgba otherwise) const {
    layers.GetLayerColor(group, layer, property, otherwise);
    return otherwise;
}

std::optional<TRgba> TLabelStyles::GetHaloColor(ELayerGroup group, uint32_t layer) const {
    int32_t isOn = 0;
    TRgba color = 0;
    layers.GetLayerIntegerProperty(group, layer, eInteger1, isOn);
    return isOn && layers.GetLayerColor(group, layer, eColor3, color) ? std::optional(color) : std::nullopt;
}

bool TLabelStyles::IsUnderlined(ELayerGroup group, uint32_t layer) const {
    int32_t isOn = 0;
    return layers.GetLayerIntegerProperty(group, layer, eInteger0, isOn) && isOn;
}

bool CanCurveText(z48PWTextRef text) {
    return z48Platform::GetEdition().bendsAllNames || std::ranges::none_of(text.View(), IsCJKChar) ||
           std::ranges::any_of(text.View(), IsHangulChar);
}
