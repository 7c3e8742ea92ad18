/*
 * Culls and draws the lines of paths piece by piece, and keeps the list of paths that a map shows.
 * Culling loads the pieces whose boxes are in view and notes them in m_visible; Render draws just
 * those, so it has to come after Culling. CCoordinatesPath has all its points from the start,
 * while CPositionStreamPath fetches chunks of a track and drops the last one when the track
 * changes. CPathList runs each step over all its entries and sums their revisions, by which a
 * change can be noticed.
 */
#include "Engine/MapRes/Paths.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/Link.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"

namespace {

constexpr int32_t kWaypointIcon = 88;
constexpr int32_t kIconSize = 48;

// Drawing and label placement both use this box, so the space kept free matches the icon.
recti GetIconBox(IMapView& view, const vec2i& waypoint) {
    return {view.GetRenderer().WorldToScreen(waypoint), kIconSize / 2, kIconSize / 2};
}

}  // namespace

bool CPathBase::Culling(const IMapView& view) {
    constexpr float kFarAway = 10000;
    const bool endsOnly = view.GetCameraAltitude() > kFarAway;
    const int32_t count = GetPieceCount();
    for (int32_t piece = 0; piece < count; ++piece) {
        const recti* box = GetPieceBox(piece);
        if (box && view.IsRectVisible(*box)) {
            m_visible.insert(piece);
            // Called for loaded pieces as well, since the camera may have crossed the altitude at
            // which the ends are enough.
            if (LoadPiece(piece, endsOnly)) continue;
            Z48_RAISE(excFileRead, 0);
            Z48_LOG(Error, "Error accessing path link");
            ReleasePiece(piece);
            m_visible.erase(piece);
            return false;
        }
        // Only a piece that was visible before is released. One that has lost its box ends up here
        // too.
        if (m_visible.erase(piece)) ReleasePiece(piece);
    }
    return true;
}

// All outlines lie below all lines, so that the pieces hang together.
bool CPathBase::Render(IMapView& view, TRgba innerColour, TRgba outerColour) {
    CRenderer& renderer = view.GetRenderer();
    const TRouteStyle style = view.GetRouteStyle();
    const TRgba inner = innerColour ? innerColour : style.innerColor;
    const TRgba outer = outerColour ? outerColour : style.outerColor;
    view.GetLineOffsets().SetWidths(style.width, style.outline);
    bool isDrawn = true;
    renderer.GetBuffer().Begin(EBatch::Triangles, true);
    for (const CLineOffsets::EWidth width : {CLineOffsets::Second, CLineOffsets::First}) {
        renderer.SetColor(width == CLineOffsets::Second ? outer : inner);
        // After a failure no more lines are drawn, but the loops run out so that End still closes
        // the batch.
        for (const int32_t piece : m_visible) isDrawn = isDrawn && RenderLine(view, GetPoints(piece), width);
    }
    renderer.GetBuffer().End();
    if (isDrawn) RenderWaypoints(view, inner);
    return isDrawn;
}

bool CPathBase::RenderLine(IMapView& view, std::span<const vec2i> line, CLineOffsets::EWidth width) const {
    // A sharp turn takes four vertices, and both ends one more.
    constexpr size_t kMostPoints = COpenGLBuffer::kMaxVertices / 4 - 1;
    while (line.size() > 1) {
        CLink part;
        part.SetPoints(line.first(std::min(line.size(), kMostPoints)));
        if (!part.RenderSurface(view, width)) return false;
        // The last point of a part is the first of the next, which leaves no gap. If a part held
        // at most 100 points, 250 would be drawn as 100, 100 and 52, and the single point left
        // over ends the loop.
        line = line.subspan(part.GetNumPoints() - 1);
    }
    return true;
}

void CPathBase::RenderWaypoints(IMapView& view, TRgba color) const {
    if (GetWaypoints().empty()) return;
    CRenderer& renderer = view.GetRenderer();
    // The boxes are in screen coordinates, so this projection has to stay on until the last
    // waypoint is drawn.
    renderer.Set2DProjection(true);
    int32_t number = 0;
    for (const vec2i& waypoint : GetWaypoints()) {
        const recti box = GetIconBox(view, waypoint);
        // Set for each icon again, because the number of the one before leaves its own colour
        // behind.
        renderer.SetColor(z48MakeRgba(255, 255, 255));
        view.DrawIcon(kWaypointIcon, box);
        constexpr int32_t kBold = 1, kTextSize = 16, kTextOffset = 3;
        renderer.SetDrawOffset(box.GetCenter().x - kTextOffset, box.GetCenter().y - kTextOffset);
        renderer.SetColor(color);
        renderer.SetTextAlign(TRenderAttributes::Centre, TRenderAttributes::Middle);
        renderer.SetFontStyle(kBold);
        renderer.SetFontSize(kTextSize, false);
        z48PAText<12> text;
        text.Format("%d", ++number);
        renderer.DrawText(text);
        view.KeepLabelsAway(box);
    }
    renderer.Set2DProjection(false);
}

void CPathBase::AddWaypointRects(IMapView& view) const {
    for (const vec2i& waypoint : GetWaypoints()) view.KeepLabelsAway(GetIconBox(view, waypoint));
}

CCoordinatesPath::CCoordinatesPath(const z48Api::IList<z48Api::ICoordinates>& points,
                                   const z48Api::ILandmarkList* waypoints) {
    for (const z48Api::ICoordinates& point : points) m_points.push_back(z48ApiImpl::GeoCoordinatesToVec2i(point));
    // Needs all points, as GetPieceBox hands out this envelope for the whole path.
    m_envelope.SetFromPoints(m_points);
    if (!waypoints) return;
    for (const z48Api::ILandmark& waypoint : *waypoints) {
        const z48Api::ICoordinates& place = waypoint.GetQualifiedCoordinates().GetCoordinates();
        m_waypoints.push_back(z48ApiImpl::GeoCoordinatesToVec2i(place));
    }
}

bool CPositionStreamPath::LoadPiece(int32_t piece, bool endsOnly) {
    const auto known = m_pieces.find(piece);
    if (known != m_pieces.end() && known->second.endsOnly == endsOnly) return true;
    // Going from all points to the ends needs no read: 50 points are cut down to the first and the
    // last. The other way round the chunk is fetched again.
    if (known != m_pieces.end() && endsOnly) {
        auto& points = known->second.points;
        if (points.size() > 2) points.erase(points.begin() + 1, points.end() - 1);
        known->second.endsOnly = true;
        return true;
    }
    TPiece loaded = {.points = {}, .endsOnly = endsOnly, .isGrowing = piece == GetPieceCount() - 1};
    // The map is changed only after a successful read, so a failure leaves an older entry as it
    // was.
    if (!m_track.GetChunkPoints(piece, loaded.points, endsOnly)) return false;
    m_pieces[piece] = std::move(loaded);
    return true;
}

std::span<const vec2i> CPositionStreamPath::GetPoints(int32_t piece) const {
    const auto at = m_pieces.find(piece);
    // A piece may still be in m_visible after OnTrackChanged has dropped its points. The empty
    // span makes RenderLine draw nothing and succeed.
    return at == m_pieces.end() ? std::span<const vec2i>() : std::span<const vec2i>(at->second.points);
}

// The next frame that shows its end loads that again.
void CPositionStreamPath::OnTrackChanged() {
    // The map is ordered, so the last entry is the highest piece loaded. It is dropped only if it
    // was the end of the track when it was loaded; earlier chunks are kept.
    if (!m_pieces.empty() && m_pieces.rbegin()->second.isGrowing) m_pieces.erase(std::prev(m_pieces.end()));
    SetChanged();
}

bool CPathList::Contains(const z48Api::IPath& path) const {
    return std::any_of(m_entries.begin(), m_entries.end(), [&](const TEntry& entry) { return entry.path == &path; });
}

z48Api::EApiResult CPathList::Add(z48Api::IPath& path, z48Api::TRgba outerColour, z48Api::TRgba innerColour) {
    if (Contains(path)) return z48Api::KAlreadyExists;
    try {
        // Only the engine makes paths.
        m_entries.push_back({static_cast<CPathBase*>(&path), innerColour, outerColour});
    } catch (const std::bad_alloc&) {
        return z48Api::KOutOfMemory;
    }
    // Counted only once the entry is in, so a failed Add does not look like a change.
    ++m_revision;
    return z48Api::KNoError;
}

z48Api::EApiResult CPathList::Remove(int32_t index) {
    if (!Has(index)) return z48Api::KNotFound;
    // Makes up for the revision that leaves the sum. With 5 here and 3 in the path, GetRevision
    // goes from 8 to 9; adding just 1 would let it fall to 6, a number it may have had before.
    m_revision += m_entries[index].path->GetRevision() + 1;
    m_entries.erase(m_entries.begin() + index);
    return z48Api::KNoError;
}

bool CPathList::CullPaths(const IMapView& view) const {
    bool isDone = true;
    // &= does not stop at a failure, so the remaining paths are still culled.
    for (const TEntry& entry : m_entries) isDone &= entry.path->Culling(view);
    return isDone;
}

bool CPathList::RenderPaths(IMapView& view) const {
    bool isDone = true;
    // Entries are drawn in the order they were added, so later paths cover earlier ones.
    for (const TEntry& entry : m_entries) isDone &= entry.path->Render(view, entry.inner, entry.outer);
    return isDone;
}

void CPathList::AddWaypointRects(IMapView& view) const {
    for (const TEntry& entry : m_entries) entry.path->AddWaypointRects(view);
}

uint32_t CPathList::GetRevision() const {
    uint32_t revision = m_revision;
    for (const TEntry& entry : m_entries) revision += entry.path->GetRevision();
    return revision;
}
