/*
 * Stands a stack of panorama panels at the far end of the visible ground and lays a strip of haze
 * on the ground before it. Update derives both from the camera and has to run before Draw and
 * DrawBand, which use the corners it left behind. Day and night have a look each, with colours and
 * textures of their own; the textures are loaded or made when they are first drawn and forgotten
 * when the device context is reset. Positions are computed in drawn lengths and turned back into
 * fine map units for the renderer.
 */
#include "Engine/Graphics/Sky.h"

#include <algorithm>
#include <cmath>

#include "Engine/Camera/3DCamera.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Image/LerpColor.h"

namespace {

constexpr TRgba kUntinted = 0xFFFFFFFF;
// Of the ground that is in view, from the horizon on.
constexpr double kBandShare = 0.15;

// How far before the far plane the panorama stands, so that it is not cut away.
double GetMargin(const C3DCamera& camera, bool isPrecise) {
    constexpr double kStreetLevel = 5;
    const double height = camera.GetHeight();
    // Street level goes first, whatever isPrecise says. Otherwise the share shrinks with height:
    // 0.04 at a height of 1000, and from 4000 on it stays at 0.02.
    const double share = height < kStreetLevel ? 0.0275
                         : isPrecise           ? 0.01
                                               : std::max(0.4 / std::sqrt(0.1 * height), 0.02);
    return share * camera.GetFrustum().GetParams().far;
}

// Lengths and directions are those of the world as it is drawn, which is narrower than the map.
vec3d ToDrawn(const C3DCamera& camera, const vec3d& point) {
    return {point.x * camera.GetLongitudeScale(), point.y, point.z};
}
// Undoes ToDrawn and rounds to whole fine units, as DrawQuads announces integer vertices in fine
// units.
vec3i ToMap(const C3DCamera& camera, const vec3d& point) {
    const auto toFine = [](double units) { return z48Round<int32_t>(units * kFineUnits); };
    return {toFine(point.x / camera.GetLongitudeScale()), toFine(point.y), toFine(point.z)};
}

// Takes a point of the drawn world and answers its pixel row. x and z are made relative to the eye
// but the height is not, just as the renderer treats vertices.
int32_t GetRow(const C3DCamera& camera, const vec3d& point) {
    const vec3d eye = camera.GetPosition();
    const vec3d offset(point.x / camera.GetLongitudeScale() - eye.x, point.y, point.z - eye.z);
    return camera.ProjectWithMatrix(vec3(offset * kFineUnits), camera.GetMatrix()).y;
}

}  // namespace

// In the world as it is drawn.
struct CSky::THorizon {
    // The foot of the panorama.
    vec3d left;
    vec3d right;
    // Where the haze begins.
    vec3d nearLeft;
    vec3d nearRight;
};

CSky::CSky(CRenderer& renderer) : m_renderer(renderer) {
    // The middles of the first and the last column.
    m_band.texCoords = {{{0.01f, 0.99f}, {0.01f, 0.01f}, {0.99f, 0.99f}, {0.99f, 0.01f}}};
    m_renderer.RegisterObserver(this);
}

CSky::~CSky() {
    m_renderer.UnregisterObserver(this);
    for (TLook* look : {&m_day, &m_night}) {
        m_renderer.FreeTexture(look->panorama);
        m_renderer.FreeTexture(look->band);
    }
}

// The handles are dropped without being freed, as they belong to the context that is gone. A
// panorama that was given up gets another chance.
void CSky::OnResetContext() {
    for (TLook* look : {&m_day, &m_night}) {
        look->panorama = look->band = kNoDeviceObject;
        look->isMissing = false;
    }
}

// By day the haze gets paler as it thins out.
void CSky::SetDayBandColour(TRgba colour) {
    const auto getPaler = [colour](int32_t shift) {
        const uint32_t channel = colour >> shift & 0xFF;
        // Adds 15 percent of what is missing to full brightness: 100 becomes 123, and 255 stays.
        return channel + z48Round<uint32_t>((255 - channel) * 0.15);
    };
    SetBandColours(m_day, colour, z48MakeRgba(getPaler(0), getPaler(8), getPaler(16)));
}

void CSky::SetNightBandColour(TRgba colour) {
    SetBandColours(m_night, colour, colour);
}

void CSky::SetBandColours(TLook& look, TRgba top, TRgba bottom) {
    // The haze is opaque at the horizon and fades to nothing towards the viewer. The gradient
    // texture contains the old colours and is therefore freed; DrawBand makes one when there is
    // none.
    look.top = WithAlpha(top, 255);
    look.bottom = WithAlpha(bottom, 0);
    m_renderer.FreeTexture(look.band);
}

// --- Where it is

void CSky::Update(const C3DCamera& camera, const TView& view) {
    // Cleared first, so that an early return leaves a hidden sky with no height and the whole
    // viewport for labels.
    m_isVisible = m_isBandVisible = false;
    m_skyHeight = m_bandHeight = 0;
    m_labelArea.SetCorners({}, camera.GetViewport());
    if (!m_isEnabled || !view.isTilted) return;

    using enum C3DFrustum::ECorner;
    enum EGroundCorner : size_t { NearRight, FarRight, FarLeft, NearLeft, Count };
    const C3DFrustum& frustum = camera.GetFrustum();
    std::array<vec3d, 6> ground;
    // Four points mean that the ground in view is a quadrangle, and the enumeration above relies
    // on the order in which they are returned.
    const bool hasHorizon = frustum.IntersectPlane({vec3d::UnitY(), 0}, ground) == Count;
    if (!hasHorizon) {
        // The sky fills the screen then, which it must not while there is ground to be seen.
        ground[FarRight] = frustum.GetCorner(AtFar | AtBottom);
        // The far lower corners of the view replace the missing horizon. If they lie below the
        // ground, some ground is in view and no sky is shown. The near corners have no meaning in
        // this case, which does no harm as the haze stays hidden too.
        ground[FarLeft] = frustum.GetCorner(AtFar | AtBottom | AtLeft);
        if (ground[FarLeft].y < 0) return;
    }
    m_isVisible = true;
    m_isBandVisible = hasHorizon && view.hasHaze;
    for (vec3d& corner : ground) corner = ToDrawn(camera, corner);
    const vec3d top = ToDrawn(camera, frustum.GetCorner(AtFar | AtLeft));
    // Rows grow downward, so the foot of the sky minus the top of the view is a height in pixels.
    m_skyHeight = GetRow(camera, ground[FarLeft]) - GetRow(camera, top);

    // Where the ground fills the screen there is only haze.
    const double margin = hasHorizon && top.y < 0 ? 0 : GetMargin(camera, view.isPrecise);
    const vec3d back = camera.GetAxis(C3DCamera::TAxe::Z) * -margin;
    // Without its vertical part the shift moves the foot of the panorama along the ground instead
    // of lifting it.
    vec3d nearer(back.x, 0, back.z);
    if (hasHorizon) {
        // From close above the ground the margin is deeper than the haze, which has to lie before the panorama.
        const double most = (ground[FarLeft] - ground[NearLeft]).Length() * kBandShare / 3, length = nearer.Length();
        if (length > most) nearer = nearer * (most / length);
    }
    const THorizon horizon = {
        .left = ground[FarLeft] + nearer,
        .right = ground[FarRight] + nearer,
        .nearLeft = ground[FarLeft] + (ground[NearLeft] - ground[FarLeft]) * kBandShare,
        .nearRight = ground[FarRight] + (ground[NearRight] - ground[FarRight]) * kBandShare,
    };
    BuildPanels(camera, horizon);
    if (m_isBandVisible) BuildBand(camera, horizon);
}

void CSky::BuildPanels(const C3DCamera& camera, const THorizon& horizon) {
    constexpr double kPanelShare = 0.34;   // of the height of the view
    constexpr float kPanoramaWidth = 512;  // pixels
    using enum C3DFrustum::ECorner;
    const C3DFrustum& frustum = camera.GetFrustum();
    const vec3d side = frustum.GetCorner(AtFar | AtLeft) - frustum.GetCorner(AtFar | AtLeft | AtBottom);
    // One panel covers 0.34 of the view's height at the far plane, and the next is set on its
    // upper edge.
    const vec3d up = camera.GetAxis(C3DCamera::TAxe::Y) * (kPanelShare * ToDrawn(camera, side).Length());

    const float width = static_cast<float>(camera.GetViewport().x) / kPanoramaWidth;
    float heading = camera.GetAngles().y;
    vec3d left = horizon.left, right = horizon.right;
    for (TQuad& panel : m_panels) {
        // The picture spans the full circle: heading 45 starts at u = 0.125, and a viewport 1024
        // wide shows it twice, up to 2.125. The panel above starts a quarter further, at 0.375, so
        // the repeated pictures do not line up.
        const float u = std::clamp((heading > 360 ? heading - 360 : heading) / 360, 0.0f, 1.0f);
        panel.corners = {ToMap(camera, right + up), ToMap(camera, left + up), ToMap(camera, right),
                         ToMap(camera, left)};
        panel.texCoords = {{{u + width, 0}, {u, 0}, {u + width, 1}, {u, 1}}};
        heading += 90;
        left += up;
        right += up;
    }
}

void CSky::BuildBand(const C3DCamera& camera, const THorizon& horizon) {
    // The order has to match the texture coordinates set in the constructor: u grows from the near
    // edge, where the gradient is transparent, to the horizon.
    m_band.corners = {ToMap(camera, horizon.nearLeft), ToMap(camera, horizon.nearRight), ToMap(camera, horizon.left),
                      ToMap(camera, horizon.right)};
    m_bandHeight = GetRow(camera, horizon.nearLeft) - GetRow(camera, horizon.left);
    // Labels may reach into the upper haze but not into the sky: with 100 rows of sky and 50 of
    // haze they begin at row 110.
    m_labelArea.minY = m_skyHeight + m_bandHeight / 5;
}

// --- Drawing

void CSky::Draw(bool night, uint8_t alpha) {
    if (!m_isVisible) return;
    TLook& look = night ? m_night : m_day;
    if (look.panorama == kNoDeviceObject && !look.isMissing && look.loading.IsDue()) {
        // A failed attempt counts as final unless the loader still reports it as pending; until
        // then later calls try again.
        look.isMissing = !look.loading.Try([&] { return LoadPanorama(look); }) && !look.loading.IsPending();
    }
    // Without its picture the sky has the colour of the haze.
    const TRgba color = look.panorama == kNoDeviceObject ? look.top : kUntinted;
    DrawQuads(m_panels, look.panorama, WithAlpha(color, alpha), alpha != 255);
}

void CSky::DrawBand(bool night, uint8_t alpha) {
    if (!m_isBandVisible) return;
    TLook& look = night ? m_night : m_day;
    // If the texture cannot be made, the haze is left out this time and the next call tries again.
    if (look.band == kNoDeviceObject) look.band = MakeGradientTexture(look.top, look.bottom);
    if (look.band != kNoDeviceObject) DrawQuads({&m_band, 1}, look.band, WithAlpha(kUntinted, alpha), true);
}

bool CSky::LoadPanorama(TLook& look) {
    look.panorama = m_renderer.CreateTextureFromFile(look.panoramaFile, ETextureFile::Compressed,
                                                     z48POffscreen::clrDepthRGB, ETextureOwner::Sky);
    if (look.panorama == kNoDeviceObject) return false;
    m_renderer.UseTexture(look.panorama);
    // BuildPanels lets u run beyond 1, so the picture has to repeat sideways; v stays between 0
    // and 1. The call names no texture, hence UseTexture before it.
    m_renderer.SetTextureWrap(true, false);
    return true;
}

// From the bottom colour at the left to the top colour at the right.
uint32_t CSky::MakeGradientTexture(TRgba top, TRgba bottom) {
    constexpr int32_t kWidth = 128, kHeight = 16;
    std::array<std::array<TRgba, kWidth>, kHeight> rows;
    // Dividing by kWidth - 1 makes the last column exactly the top colour.
    for (int32_t i = 0; i < kWidth; ++i) rows[0][i] = LerpColor(bottom, top, static_cast<float>(i) / (kWidth - 1));
    std::fill(rows.begin() + 1, rows.end(), rows[0]);
    return m_renderer.CreateTexture({.width = kWidth, .height = kHeight}, rows.data(), ETextureOwner::Sky);
}

void CSky::DrawQuads(std::span<const TQuad> quads, uint32_t texture, TRgba color, bool blend) {
    const bool isTextured = texture != kNoDeviceObject;
    m_renderer.PushStates();
    m_renderer.DisableState(RS_CULL_FACE);
    m_renderer.SetBlending(blend);
    if (isTextured) {
        m_renderer.EnableState(RS_TEXTURE);
        m_renderer.UseTexture(texture);
    }
    m_renderer.SetColor(color);
    m_renderer.GetBuffer().Begin(EBatch::Triangles, false);
    for (const TQuad& quad : quads) {
        m_renderer.DrawPolygon3D({.vertexCount = static_cast<int32_t>(quad.corners.size()),
                                  .vertices = quad.corners.data(),
                                  .texCoords = isTextured ? &quad.texCoords[0].x : nullptr,
                                  .flags = PF_STRIP | PF_INT_VERTEX | PF_FINE_UNITS},
                                 true);
    }
    // The batch is closed before the states are popped, as its quads need the blending and texture
    // set above.
    m_renderer.GetBuffer().End();
    m_renderer.PopStates();
}
