// Which way may one go? Arrows tell it on one-way roads and along a route.
#include <algorithm>
#include <array>

#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/LineWalk.h"
#include "Engine/MapRes/Link.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

using TArrow = std::array<vec2i, 7>;

// Parts of the line's width.
struct TArrowShape {
    double head;   // half as wide
    double tip;    // length of the head
    double shaft;  // its length
};
// Tip and shaft together make the length: 4382 / 2048 = 2.14 line widths on roads, 4791 / 2048 =
// 2.34 on routes.
constexpr TArrowShape kRoadArrow = {1679 / 2048.0, 1986 / 2048.0, 2396 / 2048.0};
constexpr TArrowShape kRouteArrow = {1699 / 2048.0, 2191 / 2048.0, 2600 / 2048.0};

// A line is drawn with arrows when it is at least so many pixels wide; these grow no more beyond a width.
constexpr float kNarrowest = 3, kWidest = 16;

TArrow MakeArrow(const CLineWalk& walk, const vec2d& base, const vec2d& way, const TArrowShape& shape, double width) {
    const vec2d shaft = way * (shape.shaft * width), tip = way * ((shape.shaft + shape.tip) * width);
    // A third of half the head, which makes the shaft a third as wide as the head. For a road
    // arrow of width 2048 the head reaches 1679 to either side, the shaft about 560.
    const vec2d side = vec2d(way.y, -way.x) * (shape.head * width / 3);
    // The base is the middle of the shaft's back end. The order matters to the fan in DrawArrow:
    // it starts where shaft and head meet, and from there its triangles stay within the shape.
    // From a corner of the head they would cover ground beside the shaft.
    const vec2d corners[] = {shaft + side, shaft + side * 3, tip, shaft - side * 3, shaft - side, -side, side};
    TArrow arrow;
    std::transform(std::begin(corners), std::end(corners), arrow.begin(),
                   [&](const vec2d& corner) { return walk.ToMap(base + corner, kFineUnits); });
    return arrow;
}

// Not where the ground is seen from too far, as it is near the horizon.
bool IsNearEnough(const IMapView& view, const CRenderer& renderer, const vec2i& place) {
    const vec2i pixel = renderer.WorldToScreen(place);
    recti screen = renderer.GetScreenRect();
    // An arrow whose base lies just off the screen may still reach into it.
    const int32_t margin = z48Round<int32_t>(20 * renderer.GetScale());
    screen.Inflate(margin, margin);
    // With 6 pixels per mm, the scale at the row must be at least 1.5 * (6 + 2) = 12.
    constexpr float kSmallest = 1.5f;
    return screen.Contains(pixel) &&
           view.GetScaleAtRow(pixel.y) / (std::round(renderer.GetPixelsPerMm()) + 2) >= kSmallest;
}

bool DrawArrow(CRenderer& renderer, const TArrow& arrow, bool batch) {
    TRenderPolygon3D polygon;
    polygon.vertexCount = static_cast<int32_t>(arrow.size());
    polygon.vertices = arrow.data();
    polygon.flags = PF_FAN | PF_FINE_UNITS | PF_WORLD | PF_2D | PF_INT_VERTEX;
    return renderer.DrawPolygon3D(polygon, batch);
}

}  // namespace

void CLink::RenderStreetDirections(IMapView& view, const TArrows& arrows, z48std::vector<recti>& used) const {
    const bool isOneWay = flags & (OneWayForward | OneWayBackward);
    CRenderer& renderer = view.GetRenderer();
    const TCameraOrigin& camera = renderer.GetSceneMgr().GetCameraOrigin();
    if (m_numPoints < 2 || !(arrows.isRoute || isOneWay) || camera.longitudeScale <= 0) return;

    const float unitsPerPixel = camera.unitsPerPixel > 1e-5f ? camera.unitsPerPixel : 1;
    const float pixels = arrows.lineWidth / unitsPerPixel / renderer.GetScale();
    if (pixels < kNarrowest) return;
    // A line of 40 units at 2 units per pixel and a renderer scale of 1 has 20 pixels. They are
    // held at 16, so the width is 32 units and a road arrow is 68.5 long.
    const double width = std::min(pixels, kWidest) * renderer.GetScale() * unitsPerPixel;
    const TArrowShape& shape = arrows.isRoute ? kRouteArrow : kRoadArrow;
    const double length = (shape.tip + shape.shaft) * width;

    // A road that is open backward only is walked from its last point, so the arrows follow the
    // walk in either case.
    CLineWalk walk(GetPoints(), arrows.isRoute || flags & OneWayForward, camera.longitudeScale);
    if (arrows.entry) walk.first = *arrows.entry;
    if (arrows.exit) walk.last = *arrows.exit;
    const double total = walk.GetLength(), spacing = 18.8 * length;
    // For an arrow of 68.5 units the spacing is about 1288: a way of 3000 asks for 2 arrows, a
    // shorter one for at least 1, and below about 429 there are none.
    const auto count = static_cast<size_t>(std::max(total / spacing, 1.0));
    if (total < spacing / 3) return;
    const double gap = (total - static_cast<double>(count) * length) / static_cast<double>(count);

    walk.VisitPlaces(
        std::max(gap / 2, 0.0), gap, count, [&](const CLineWalk::TSegment& segment, double place, double next) {
            // An arrow may reach a little into the next segment.
            const double rest = segment.length - place;
            // For a length of 100, a rest of 120 will do. A rest of 70 will do before a segment of
            // 60, but not before one of 150, since the arrow would point away from a long stretch.
            const bool fits =
                rest >= 1.2 * length || (rest + next >= 1.2 * length && rest >= 0.6 * length && next <= length);
            const vec2d base = segment.start + segment.way * place;
            if (!fits || !IsNearEnough(view, renderer, walk.ToMap(base, 1))) return;
            const TArrow arrow = MakeArrow(walk, base, segment.way, shape, width);
            recti box;
            box.SetFromPoints(arrow);
            const auto meets = [&](const recti& other) { return other.Intersects(box); };
            // The boxes are in fine units like the arrow. Whoever comes first keeps the place, so
            // the order of the calls decides which arrows are left out.
            if (std::any_of(used.begin(), used.end(), meets)) return;
            used.push_back(box);
            Z48_LOG_UNLESS(DrawArrow(renderer, arrow, !arrows.isRoute),
                           "RenderStreetDirections - DrawPolygon3D failed!");
        });
}
