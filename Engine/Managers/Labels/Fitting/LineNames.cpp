#include "Engine/Managers/Labels/Fitting/LineNames.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"

ENameStore GetLineNameStore(const CLabelFrame& frame) {
    return IsStreetKind(frame.GetCurrentKind()) ? ENameStore::Streets : ENameStore::Places;
}

TTextHalo GetLineNameHalo(const CLabelFrame& frame) {
    const ELabelKind kind = frame.GetCurrentKind();
    if (kind == ELabelKind::River) return frame.GetHalo(ELayerGroup::eAreas, eWaterPolyline);
    uint32_t layer = 0;
    if (!CLayerMgr::GetRoadNameLayer(GetKindInfo(kind).layer, layer)) return {};
    return frame.GetHalo(ELayerGroup::eSymbols, layer);
}

TTextHalo GetReadableHalo(const CLabelFrame& frame) {
    const TTextHalo halo = GetLineNameHalo(frame);
    return halo.width == 0 && frame.isOverImagery ? TTextHalo{frame.scale, z48MakeRgba(255, 255, 255)} : halo;
}

void DoubleBlanks(z48PWString& name) {
    name.ReplaceAll(u" ", u"  ");
}

void SpaceHyphens(z48PWString& name) {
    name.ReplaceAll(u"-", u" - ");
}

void AddTextOnLine(CLabelFrame& frame, z48PWTextRef text, const TSegment& line, const TTextHalo& halo, bool shaped) {
    const vec2d base = line.start + line.dir.GetUp() * (0.5 - frame.renderer.GetFontAscent() / 2.0);
    frame.AddText(text, ToPixel(base) + vec2i(1, 1), halo, z48PVec2<float>(line.dir.unit), shaped);
}

bool IsSmallScale(const CLabelFrame& frame) {
    constexpr double kLargestDenominator = 10000;
    const double onGround =
        frame.controller.GetCamera().GetUnitsPerPixel(false) * frame.controller.GetMetresPerMapUnit();
    const double onGlass = frame.renderer.GetMetresPerPixel() * frame.renderer.GetScale();
    return onGlass > 0 && std::trunc(onGround / onGlass) > kLargestDenominator;
}

bool IsInFollowWindow(const CLabelFrame& frame, const vec2i& pixel) {
    const int32_t bottom = frame.GetFollowLimit();
    return recti(0, bottom - 2 * (frame.viewport.y / 4), frame.viewport.x, bottom).Contains(pixel);
}

std::optional<vec2i> GetPixelOfFine(const CLabelFrame& frame, const vec2i& place) {
    const C3DCamera& camera = frame.controller.GetCamera();
    const vec2d ground = vec2d(place) / kFineUnits;
    const vec3d eye = camera.GetPosition();
    const vec3d drawn(eye.x + (ground.x - eye.x) * camera.GetLongitudeScale(), 0, ground.y);
    if (!frame.isFlat && camera.GetViewDepth(drawn) <= 0) return {};
    return camera.WorldToScreenConst(place);
}

std::optional<vec2i> GetFineOfPixel(const CLabelFrame& frame, const vec2i& pixel) {
    vec2i place;
    return frame.controller.GetCamera().TransformToWorldS2D(pixel, place) ? std::optional(place) : std::nullopt;
}
