/*
 * Picks the level of satellite squares for a view and marks which of them it sees. Choose works on
 * the level that the view already has, so that must be set first. It takes back all roles, walks
 * the squares under the bounds in each copy of the earth, swaps far ones for an ancestor and
 * enters the result in the view's list. Squares that stay Unseen are not removed here.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatSquareChooser.h"

#include <cmath>

#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteTerrain.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"

namespace {

constexpr int32_t kLowestGround = -450;  // metres

int64_t GetViewArea(const CMapController& controller) {
    const recti& box = controller.GetVisibleRect();
    if (controller.IsTopDown()) return int64_t{box.GetWidth()} * box.GetHeight();
    const std::array<vec2i, 5>& corners = controller.GetVisibleArea().GetTrapezium();
    // Half the cross product of the diagonals is the area: for a square of side 10 they are (10,
    // 10) and (-10, 10), the product is 200 and the area 100.
    return z48Saturate<int64_t>(
        std::abs((vec2d(corners[2]) - vec2d(corners[0])).Cross(vec2d(corners[3]) - vec2d(corners[1]))) / 2);
}

}  // namespace

// A square may take a share of the view that falls as the screen grows. A flat pitch has room for four times as many.
int32_t CSatSquareChooser::ChooseLevel(const CMapController& controller, bool hasTerrain) {
    constexpr int32_t kShareOfOnePixel = 104832;
    constexpr float kSteepAbove = 60;
    const vec2i screen = controller.GetCamera().GetViewport();
    const int64_t area = GetViewArea(controller);
    if (std::max(screen.x, screen.y) <= 0 || area <= 0) return TSatelliteView::kNoLevel;

    // A screen of 1000 pixels gives 104. With 10 bits a square passes when it covers less than
    // 104/1024 of the view, about a tenth, with 12 bits about a fortieth.
    const int32_t share = kShareOfOnePixel / std::max(screen.x, screen.y);
    const int32_t shareBits = controller.GetPitch() > kSteepAbove ? 10 : 12;
    for (int32_t level = 0; level <= kFinestPictures; ++level) {
        const int64_t side = kWorldWidth >> (level + 1);
        if ((side * side << shareBits) / area < share) return level;
    }
    return hasTerrain ? kFinestPictures + 1 : TSatelliteView::kNoLevel;
}

void CSatSquareChooser::Choose(recti bounds) {
    if (m_terrain) bounds = WidenForTerrain(bounds);
    for (TSatSquare& square : m_view.squares) square.role = TSatSquare::ERole::Unseen;
    for (const int32_t shift : kWorldCopyShifts) ChooseInCopy(bounds - vec2i(shift, 0), shift);
}

vec2i CSatSquareChooser::GetCameraGround() const {
    const vec3i camera(m_controller.GetCamera().GetPosition());
    return {camera.x, camera.z};
}

// Hills between the camera and the area rise into the view, and ground below the sea is seen beyond its edges.
recti CSatSquareChooser::WidenForTerrain(recti bounds) const {
    const vec2i ground = GetCameraGround();
    vec2i reach(std::max(ground.x - bounds.minX, bounds.maxX - ground.x),
                std::max(ground.y - bounds.minY, bounds.maxY - ground.y));
    if (!m_controller.IsPointVisible(ground)) {
        bounds = {std::min(bounds.minX, ground.x), std::min(bounds.minY, ground.y), std::max(bounds.maxX, ground.x),
                  std::max(bounds.maxY, ground.y)};
        reach = bounds.GetSize();
    }
    // By similar triangles, a ray that crosses the edge at sea level runs on by reach * depth /
    // height to the deepest ground. With a depth of 450 units, a camera 900 high and a reach of
    // 1000 that is 500 more.
    const double share =
        -m_terrain->ScaleElevation(kLowestGround) / std::max(m_controller.GetCamera().GetHeight(), 1.0);
    const auto grow = [share](int32_t size) {
        return static_cast<int32_t>(std::min<double>(size * share, kWorldWidth));
    };
    bounds.Inflate(grow(reach.x), grow(reach.y));
    return bounds;
}

// A square that lies in two copies of the earth is drawn in the first.
void CSatSquareChooser::ChooseInCopy(const recti& bounds, int32_t shift) {
    recti area = bounds;
    if (!area.Intersect(kWorldBox)) return;
    const recti range = TSatSquareId::GetRange(area, m_view.level);
    for (int32_t y = range.minY; y < range.maxY; ++y) {
        for (int32_t x = range.minX; x < range.maxX; ++x) {
            const TSatSquareId square(x, y, m_view.level);
            if (!IsVisible(square, shift)) continue;
            const TSatSquareId id = Coarsen(square, shift);
            auto at = m_view.FindPlace(id);
            if (at == m_view.squares.end() || at->id != id) at = m_view.squares.insert(at, {.id = id});
            // Several squares may share one coarser ancestor, and an earlier copy may have taken
            // it. The first to come sets role and shift.
            if (at->role != TSatSquare::ERole::Unseen) continue;
            at->role = id == square ? TSatSquare::ERole::Regular : TSatSquare::ERole::Distant;
            at->shift = shift;
        }
    }
}

bool CSatSquareChooser::IsVisible(TSatSquareId square, int32_t shift) const {
    const recti rect = square.GetSquareRect(shift);
    const C3DCamera& camera = m_controller.GetCamera();
    if (!m_terrain) return (camera.IsTopDown() && camera.IsHeadingZero()) || m_controller.IsRectVisible(rect);

    const CSatelliteTerrain::TRange any = {m_terrain->ScaleElevation(kLowestGround),
                                           z48Saturate<int32_t>(camera.GetHeight())};
    // The widest range of heights sorts out squares before their own range is asked for. It also
    // stands in where that is unknown.
    if (!m_controller.IsPointVisible(GetCameraGround()) && !m_terrain->IsBoxVisible(rect, any)) return false;
    return m_terrain->IsBoxVisible(rect, m_terrain->GetElevationRange(square).value_or(any));
}

TSatSquareId CSatSquareChooser::Coarsen(TSatSquareId square, int32_t shift) const {
    if (m_controller.IsTopDown()) return square;
    // The larger step is tried first. A square on level 9 becomes its ancestor on level 7 if all
    // of that lies beyond cut 0, or the one on level 8 if that lies beyond cut 1.
    for (const auto& [levels, cut] : {std::pair(2, 0), std::pair(1, 1)}) {
        const TSatSquareId ancestor = square.GetAncestor(levels);
        if (m_controller.GetTileDisplay().IsRectBeyondFarCut(ancestor.GetSquareRect(shift), cut)) return ancestor;
    }
    return square;
}
