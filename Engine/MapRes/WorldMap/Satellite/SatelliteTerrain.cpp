/*
 * Puts satellite squares on hills and draws them for the active view. Loading gives a square its
 * mesh and, where needed, its image; views may share these meshes. So each frame first takes the
 * height scale from the camera, then chooses levels of detail from the coarsest square to the
 * finest, and only then draws. Edges between levels are matched from both sides: a mesh can look
 * up its neighbour, and a coarse square limits the edges of finer ones beside it. Elevation ranges
 * come back empty until Open has succeeded.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatelliteTerrain.h"

#include <cstring>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/Data/ElvTile.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareData.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr int32_t kMostCoarser = 2;  // levels, of squares that meet others

// In the order of the nibbles of TSatSquare::edgeLevels.
struct TSquareSide {
    EElevationSide side;
    vec2i outward;

    int32_t GetAlong(TSatSquareId square) const { return outward.x != 0 ? square.GetY() : square.GetX(); }
    // Beyond the edges of the earth it is no valid one.
    TSatSquareId GetNeighbour(TSatSquareId square) const {
        return {square.GetX() + outward.x, square.GetY() + outward.y, square.GetLevel()};
    }
};
constexpr TSquareSide kSquareSides[] = {{ES_LEFT, {-1, 0}}, {ES_RIGHT, {1, 0}}, {ES_TOP, {0, -1}}, {ES_BOTTOM, {0, 1}}};

}  // namespace

bool CSatelliteTerrain::Open() {
    constexpr uint32_t kRanges = 1000;  // a tilted view asks for some hundreds in every frame
    if (m_ranges.GetCount() > 0) return true;
    m_relief.Open();
    return m_ranges.Init(kRanges, 0.5f);
}

void CSatelliteTerrain::Close() {
    m_ranges = {};
    m_relief.Close();
}

void CSatelliteTerrain::AdaptToCamera() {
    const auto height = z48Saturate<uint32_t>(m_scene.GetController().GetCamera().GetHeight());
    // The scale counts sixteenths: 16 draws heights as they are, while 32 would turn 100 into 32 *
    // 100 >> 4 = 200. The error threshold comes from the same call, so that both fit one camera
    // height.
    m_scale = static_cast<int32_t>(GetLevelForDistance(height, &m_threshold, true));
}

// ---- Heights

std::optional<CSatelliteTerrain::TRange> CSatelliteTerrain::GetElevationRange(TSatSquareId square) {
    if (m_ranges.GetCount() == 0) return std::nullopt;
    // An entry without a range is an answer, too: no heights were found, and the header is not
    // read again while the entry lasts. ForgetElevationRange drops it.
    if (const auto* const known = m_ranges.Find(square.GetWord())) return known->data;
    int16_t highest = 0, lowest = 0;
    std::optional<TRange> range;
    if (m_relief.GetTileHeader(square.GetWord(), highest, lowest)) range = {lowest, highest};
    return m_ranges.Add(square.GetWord(), [](const auto&) { return true; })->data = range;
}

void CSatelliteTerrain::ForgetElevationRange(TSatSquareId square) {
    if (m_ranges.GetCount() == 0) return;
    if (auto* const known = m_ranges.Find(square.GetWord())) m_ranges.Remove(*known);
}

// The mesh is loaded first because the relief is painted from its heights. After a failure the
// data may be half filled; Acquire then discards it instead of adding it to the pool.
bool CSatelliteTerrain::LoadSquareElevation(TSatSquareId square, bool showsRelief, CSatSquareData& data) {
    constexpr int32_t kBlackSize = 8;
    z48PElevationMesh& mesh = data.GetMesh();
    z48POffscreen& image = data.GetImage();
    if (!m_relief.LoadMesh(square.GetWord(), square.GetFineRect(), mesh)) return false;
    if (showsRelief) return m_relief.RenderSquare(mesh.GetHeights(), mesh.GetDataShift(), image);
    if (!image.IsEmpty()) return true;
    if (!image.Create(kBlackSize, kBlackSize, z48POffscreen::clrDepth64k, z48POffscreen::clrTypeBGR, 1)) return false;
    std::memset(image.GetBits(), 0, size_t{kBlackSize} * image.GetLineSize());
    return true;
}

// ---- What the camera sees

bool CSatelliteTerrain::IsBoxVisible(const recti& box, const TRange& heights) const {
    // Takes unscaled heights and scales them as drawing does; otherwise raised hilltops could be
    // culled while they are in sight. Height is the middle coordinate.
    const vec3i min(box.minX, ScaleElevation(heights.lowest), box.minY);
    const vec3i max(box.maxX, ScaleElevation(heights.highest), box.maxY);
    return m_scene.GetController().GetCamera().GetFrustum().TestBox(vec3d(min), vec3d(max)) !=
           C3DFrustum::EVisibility::Outside;
}

bool CSatelliteTerrain::IsPointVisible(const vec3i& point) const {
    return m_scene.GetController().GetCamera().GetFrustum().IsInside(vec3d(point));
}

int64_t CSatelliteTerrain::GetDistanceSquared(const vec3i& point) const {
    return vec3i(m_scene.GetController().GetCamera().GetPosition()).SquaredDistance(point);
}

// ---- Neighbours

const z48PElevationMesh* CSatelliteTerrain::FindSquareMesh(TSatSquareId square) const {
    const TSatSquare* const entry = GetView().Find(square);
    return entry && entry->data && !entry->data->GetMesh().IsEmpty() ? &entry->data->GetMesh() : nullptr;
}

const z48PElevationMesh* CSatelliteTerrain::GetMeshAtPoint(const vec2i& point) const {
    const int32_t level = GetView().level;
    if (level == TSatelliteView::kNoLevel || !kWorldBox.Contains(point)) return nullptr;
    // From straight above, only the view's own level is searched. In a tilted view of level 22 the
    // search tries 22, 21 and 20, and the finest mesh wins.
    const int32_t coarsest = m_scene.GetController().IsTopDown() ? 0 : kMostCoarser;
    const z48PElevationMesh* mesh = nullptr;
    for (int32_t up = 0; up <= coarsest && !mesh; ++up)
        mesh = FindSquareMesh(TSatSquareId::At(point, level).GetAncestor(up));
    return mesh;
}

// A coarser square is a neighbour only when it does not lie below this one.
TElevationNeighbour CSatelliteTerrain::GetNeighbourMesh(const z48PElevationMesh& mesh, EElevationSide side) {
    const TSquareSide& edge = *std::ranges::find(kSquareSides, side, &TSquareSide::side);
    const TSatSquareId square(mesh.GetKey()), beside = edge.GetNeighbour(square);
    // Keeps the search within two levels of the view's: a square of the view's level may look two
    // levels up, one that is a level coarser just one.
    const int32_t coarsest = std::max(kMostCoarser - (GetView().level - square.GetLevel()), 0);
    for (int32_t up = 0; up <= coarsest && beside.GetAncestor(up) != square.GetAncestor(up); ++up) {
        // The last value is the neighbour's first patch that touches this square. With 4 patches
        // per side, a neighbour one level coarser and this square at 5 along the edge, it is (4 >>
        // 1) * (5 % 2) = 2.
        if (const z48PElevationMesh* const found = FindSquareMesh(beside.GetAncestor(up)))
            return {found, up, (GetPatchesPerSide() >> up) * (edge.GetAlong(square) % (1 << up))};
    }
    return {};
}

// Where a finer square meets a coarser one, its edge must not have fewer vertices than that.
void CSatelliteTerrain::UpdateEdgeLevels(const TSatSquare& coarse, TSatSquare& fine) const {
    const int32_t up = fine.id.GetLevel() - coarse.id.GetLevel();
    if (up <= 0 || up > kMostCoarser || fine.id.GetAncestor(up) == coarse.id) return;
    const int32_t patches = GetPatchesPerSide() >> up;
    for (uint32_t nibble = 0; const TSquareSide& edge : kSquareSides) {
        const uint32_t shift = 4 * nibble++;
        if (edge.GetNeighbour(fine.id).GetAncestor(up) != coarse.id) continue;
        // The touching patches are the coarse square's last column or row when it lies to the left
        // or above, and its first when it lies to the right or below.
        const int32_t across = edge.outward.x + edge.outward.y < 0 ? GetPatchesPerSide() - 1 : 0;
        const int32_t first = patches * (edge.GetAlong(fine.id) % (1 << up));
        int32_t limit = fine.edgeLevels >> shift & 0xF;
        for (int32_t along = first; along < first + patches; ++along) {
            const vec2i at = edge.outward.x != 0 ? vec2i(across, along) : vec2i(along, across);
            const int32_t level = coarse.data->GetMesh().GetPatch(at.x, at.y).level;
            // Cells of a square one level coarser are twice as wide, so every level between the
            // squares adds one to what the fine edge may have: beside a patch of level 1, one
            // square level up, the limit is 2. The most detailed patch along the edge decides, and
            // negative levels set no limit.
            if (level >= 0) limit = std::min(limit, level + up);
        }
        fine.edgeLevels = static_cast<uint16_t>((fine.edgeLevels & ~(0xF << shift)) | limit << shift);
    }
}

// ---- Drawing

// Views share meshes, so each chooses their levels just before it draws them.
void CSatelliteTerrain::SelectLevels() {
    TSatelliteView& view = GetView();
    for (TSatSquare& square : view.squares) square.edgeLevels = z48PElevationMesh::kNoEdgeLimits;
    m_heights = {INT32_MAX, 0};
    // Relies on coarser squares standing first in the list: their patch levels must be settled,
    // and passed on as limits, before the finer squares beside them read edgeLevels.
    for (const TSatSquare& square : view.squares) {
        if (!square.data || square.data->GetMesh().IsEmpty()) continue;
        z48PElevationMesh& mesh = square.data->GetMesh();
        const int32_t coarser = view.level - square.id.GetLevel();
        const bool meetsFiner = coarser > 0 && coarser <= kMostCoarser;
        mesh.SetWrap(static_cast<z48PElevationMesh::EWrap>(square.shift / kWorldWidth));
        // A square that may meet finer ones has its range cut by its distance from the view's
        // level, which leaves room for the difference that UpdateEdgeLevels adds on the finer
        // side.
        mesh.SelectLevels(0, static_cast<uint32_t>(GetLevels() - (meetsFiner ? coarser : 0)), square.edgeLevels);
        m_heights.lowest = std::min<int32_t>(m_heights.lowest, mesh.GetLowestHeight());
        m_heights.highest = std::max<int32_t>(m_heights.highest, mesh.GetHighestHeight());
        if (!meetsFiner) continue;
        for (TSatSquare& other : view.squares) UpdateEdgeLevels(square, other);
    }
}

bool CSatelliteTerrain::UseSkirts() const {
    const TSatelliteView& view = GetView();
    return !view.squares.empty() && view.squares.front().role == TSatSquare::ERole::Fallback;
}

void CSatelliteTerrain::Render() {
    AdaptToCamera();
    SelectLevels();
    m_renderer.Begin();
    for (const TSatSquare& square : GetView().squares) {
        // What stands in for some squares lies below their siblings, too, and must not hide them.
        GetRenderer().DepthMask(square.role != TSatSquare::ERole::Fallback);
        if (square.data) RenderSquareElv(square);
    }
    GetRenderer().DepthMask(true);
    m_renderer.End();
}

void CSatelliteTerrain::RenderSquareElv(const TSatSquare& square) {
    const uint32_t texture = square.data->GetTexture(GetRenderer());
    if (texture == kNoDeviceObject) return;
    const uint32_t high = square.id.GetHigh(), low = square.id.GetLow();
    // The mesh hands its strips and fans to m_renderer through DrawStrip and DrawFan, so it has to
    // be rendered after RenderStart and before RenderEnd.
    if (Z48_LOG_UNLESS(m_renderer.RenderStart(texture), "Rendering elevation: Render start failed for %u_%u", high,
                       low) &&
        Z48_LOG_UNLESS(square.data->GetMesh().Render(), "Rendering elevation: Compute mesh failed for %u_%u", high,
                       low)) {
        m_renderer.RenderEnd();
    }
}
