/*
 * Draws the route, the driven track and their markers into a bitmap, scaled so that all of them
 * fit. UpdateLayout derives the corner, scale and offset from everything shown, and ToPixel
 * applies them. Draw renews the layout for its bitmap before it draws; track points added later
 * don't move it until the next Draw.
 */
#include "Engine/MapRes/Route/RoutePicture.h"

#include "Platform/Geometry/MapUnits.h"
#include "Platform/Graphics/SoftDrawContext.h"

namespace {

constexpr int32_t kPictureMargin = 10;  // pixels

}  // namespace

CRoutePicture::CRoutePicture(const CRouteGeometry& route, const CRouteWaypoints& waypoints)
    : m_route(route), m_waypoints(waypoints) {
    // This lets ToPixel work before the first Draw, for the default size.
    UpdateLayout();
}

// A receiver without a position tells the longitude 0.
void CRoutePicture::AddTrackPoint(double latitude, double longitude) {
    // Written as a negation so that NaN, which fails every comparison, is turned away too.
    if (!(std::abs(latitude) <= 90 && std::abs(longitude) <= 180)) return;
    const vec2i place(vec2d(longitude, latitude) * kMapUnitsPerDegree);
    if (place.x != 0 && (m_track.empty() || m_track.back() != place)) m_track.push_back(place);
}

void CRoutePicture::UpdateLayout() {
    constexpr float kLongitudeFactor = 0.7f, kFinest = 0.1f;
    recti box;
    for (const TLinkPathData& link : m_route.GetPathLinks()) box.ExtendByPoint(link.firstPoint);
    for (uint32_t i = 0; i < m_waypoints.GetNumWaypoints(); ++i) box.ExtendByPoint(*m_waypoints.GetWaypointPos(i));
    box.ExtendByPoints(m_track);
    m_corner = box.GetMin();

    const z48PVec2<float> room(m_size - vec2i(2 * kPictureMargin, 2 * kPictureMargin));
    const z48PVec2<float> size(static_cast<float>(box.GetWidth()) * kLongitudeFactor,
                               static_cast<float>(box.GetHeight()));
    // The larger scale wins, so that both directions fit. A box of 4400 by 4400 in a room of 220
    // by 220 counts as 3080 wide: 14 across, 20 up, so 20 is used. The width then fills 154
    // pixels, and the offset is (33, 0). The lower bound keeps the scale above zero when all
    // points coincide.
    const float acrossScale = std::max(size.x / room.x, kFinest), upScale = std::max(size.y / room.y, kFinest);
    const float scale = std::max(acrossScale, upScale);
    m_scale = {scale / kLongitudeFactor, scale};
    const vec2i free((room - size * (1 / scale)) * 0.5f);
    m_offset = upScale < acrossScale ? vec2i(0, free.y) : vec2i(free.x, 0);
}

vec2i CRoutePicture::ToPixel(const vec2i& place) const {
    const z48PVec2<float> way(place - m_corner);
    // Rows count downward but latitudes upward, so the height is subtracted from that of the
    // bitmap.
    return {z48Round<int32_t>(way.x / m_scale.x) + m_offset.x + kPictureMargin,
            m_size.y - (z48Round<int32_t>(way.y / m_scale.y) + m_offset.y + kPictureMargin)};
}

void CRoutePicture::Draw(z48POffscreen& bitmap) {
    constexpr z48Api::TRgba kWhite = 0xFFFFFFFF, kStart = 0xFFFF0000, kVehicle = 0xFF0000FF, kDestination = 0xFF00FF00;
    constexpr int32_t kFrameWidth = 2;
    const vec2i size(bitmap.GetWidth(), bitmap.GetHeight());
    // At 20 pixels or fewer the margins leave no room, and UpdateLayout would divide by zero or
    // less.
    if (bitmap.IsEmpty() || std::min(size.x, size.y) <= 2 * kPictureMargin) return;
    const z48POffscreenLock lock(bitmap);
    z48PSoftDrawContext16 context;
    if (!context.GetSurface().Attach(bitmap.GetBits(), bitmap.GetInfo()) || !context.ResetSurface()) return;
    context.SetAntiAliasMode(EAntiAliasMode::Smooth);
    // The waypoints get their markers after the route has been made.
    m_size = size;
    UpdateLayout();

    if (!style.isTransparent) context.FillRectColor({}, style.background);
    context.SetBrush(bsNull, 0);
    context.SetPen(psSolid, kFrameWidth, kWhite);
    context.Rectangle({1, 1, size.x - 1, size.y - 1});
    DrawRoute(context);
    DrawTrack(context);
    // Markers come after the lines to lie on top of them, with the destination uppermost.
    if (!m_track.empty()) {
        DrawMarker(context, m_track.front(), kStart);
        DrawMarker(context, m_track.back(), kVehicle);
    }
    if (const uint32_t count = m_waypoints.GetNumWaypoints(); count > 0) {
        DrawMarker(context, *m_waypoints.GetWaypointPos(count - 1), kDestination);
    } else if (!m_route.GetPathLinks().empty()) {
        DrawMarker(context, m_route.GetPathLinks().front().firstPoint, kDestination);
    }
}

// A link tells only where it begins: the last one leads to the destination.
void CRoutePicture::DrawRoute(z48PSoftDrawContext& context) {
    // DrawLine reads m_pixels, so each line has to be gathered and drawn before the next one
    // replaces it. The destination goes first, as the links are ordered from there to the start.
    m_pixels.clear();
    if (const uint32_t count = m_waypoints.GetNumWaypoints(); count > 0) {
        m_pixels.push_back(ToPixel(*m_waypoints.GetWaypointPos(count - 1)));
    }
    for (const TLinkPathData& link : m_route.GetPathLinks()) m_pixels.push_back(ToPixel(link.firstPoint));
    DrawLine(context, style.route);
}

void CRoutePicture::DrawTrack(z48PSoftDrawContext& context) {
    constexpr size_t kMostInFull = 99;
    // Long tracks are thinned: 100 points become 34.
    const size_t step = m_track.size() > kMostInFull ? 3 : 1;
    m_pixels.clear();
    for (size_t i = 0; i < m_track.size(); i += step) m_pixels.push_back(ToPixel(m_track[i]));
    DrawLine(context, style.track);
}

void CRoutePicture::DrawLine(z48PSoftDrawContext& context, const TLineColors& colors) const {
    // The wider outline goes first and the line covers its middle: widths of 2 and 2 make a stroke
    // of 4 under one of 2. The sum is taken in 64 bits because the host may set any widths.
    context.SetPen(psSolid, z48Saturate<int32_t>(int64_t{style.lineWidth} + style.outlineWidth), colors.outline);
    context.Polyline(m_pixels);
    context.SetPen(psSolid, style.lineWidth, colors.line);
    context.Polyline(m_pixels);
}

void CRoutePicture::DrawMarker(z48PSoftDrawContext& context, const vec2i& place, z48Api::TRgba color) const {
    constexpr int32_t kHalfSide = 5;
    context.FillRectColor(recti(ToPixel(place), kHalfSide, kHalfSide), color);
}
