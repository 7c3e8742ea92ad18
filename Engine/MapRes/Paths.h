// Lines that the host lays over the map, drawn like routes.
//
// A path comes in pieces, of which those in view are loaded. The host owns its paths and takes them out of the lists of
// all maps before it gives them back. Engine thread only.
#pragma once

#include <span>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/Path.h"
#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/MapView.h"
#include "Platform/Core/Z48Std.h"

class CPathBase : public z48Api::IPath, public z48PHeapObject {
public:
    void Release() override { delete this; }

    // Loads the pieces that have come into view, and gives back the others.
    bool Culling(const IMapView& view);
    // The colours are those of routes when they are 0.
    bool Render(IMapView& view, z48Api::TRgba innerColour, z48Api::TRgba outerColour);
    // The places of the waypoints on the screen, around which there are no labels.
    void AddWaypointRects(IMapView& view) const;
    // Grows whenever the path looks different.
    uint32_t GetRevision() const { return m_revision; }

protected:
    virtual int32_t GetPieceCount() = 0;
    // Null when it has none: it is not shown then.
    virtual const recti* GetPieceBox(int32_t piece) = 0;
    // Also called for one that is loaded. Far away its ends are enough.
    virtual bool LoadPiece(int32_t piece, bool endsOnly) = 0;
    virtual void ReleasePiece(int32_t piece) = 0;
    virtual std::span<const vec2i> GetPoints(int32_t piece) const = 0;
    virtual std::span<const vec2i> GetWaypoints() const { return {}; }

    void SetChanged() { ++m_revision; }

private:
    bool RenderLine(IMapView& view, std::span<const vec2i> line, CLineOffsets::EWidth width) const;
    void RenderWaypoints(IMapView& view, z48Api::TRgba color) const;

    z48std::set<int32_t> m_visible;
    uint32_t m_revision = 0;
};

// Of one piece. Waypoints are shown as numbered icons.
class CCoordinatesPath final : public CPathBase {
public:
    CCoordinatesPath(const z48Api::IList<z48Api::ICoordinates>& points, const z48Api::ILandmarkList* waypoints);

private:
    int32_t GetPieceCount() override { return 1; }
    const recti* GetPieceBox(int32_t) override { return m_points.empty() ? nullptr : &m_envelope; }
    bool LoadPiece(int32_t, bool) override { return true; }
    void ReleasePiece(int32_t) override {}
    std::span<const vec2i> GetPoints(int32_t) const override { return m_points; }
    std::span<const vec2i> GetWaypoints() const override { return m_waypoints; }

    z48std::vector<vec2i> m_points;
    z48std::vector<vec2i> m_waypoints;
    recti m_envelope;
};

// A recorded track, as the path needs it. The position stream implements it.
class ITrackListener {
public:
    virtual ~ITrackListener() = default;
    virtual void OnTrackChanged() = 0;
};
class ITrack {
public:
    virtual ~ITrack() = default;
    virtual int32_t GetChunkCount() = 0;
    virtual const recti* GetChunkBox(int32_t chunk) = 0;  // null when the track can't be read
    // All points, or the first and the last one.
    virtual bool GetChunkPoints(int32_t chunk, z48std::vector<vec2i>& points, bool endsOnly) = 0;
    virtual void AddListener(ITrackListener& listener) = 0;
    virtual void RemoveListener(ITrackListener& listener) = 0;
};

// Follows a track as it grows. The track lives longer.
class CPositionStreamPath final : public CPathBase, private ITrackListener {
public:
    explicit CPositionStreamPath(ITrack& track) : m_track(track) { track.AddListener(*this); }
    ~CPositionStreamPath() override { m_track.RemoveListener(*this); }

private:
    struct TPiece {
        z48std::vector<vec2i> points;
        bool endsOnly = false;
        bool isGrowing = false;
    };

    int32_t GetPieceCount() override { return m_track.GetChunkCount(); }
    const recti* GetPieceBox(int32_t piece) override { return m_track.GetChunkBox(piece); }
    bool LoadPiece(int32_t piece, bool endsOnly) override;
    void ReleasePiece(int32_t piece) override { m_pieces.erase(piece); }
    std::span<const vec2i> GetPoints(int32_t piece) const override;
    void OnTrackChanged() override;

    ITrack& m_track;
    z48std::map<int32_t, TPiece> m_pieces;
};

// The paths that a map shows, the first one lowest.
class CPathList final : public z48Api::IPathList, public z48PHeapObject {
public:
    int32_t GetCount() const override { return static_cast<int32_t>(m_entries.size()); }
    z48Api::IPath* GetPath(int32_t index) const override { return Has(index) ? m_entries[index].path : nullptr; }
    z48Api::TRgba GetInnerColour(int32_t index) const override { return Has(index) ? m_entries[index].inner : 0; }
    z48Api::TRgba GetOuterColour(int32_t index) const override { return Has(index) ? m_entries[index].outer : 0; }
    bool Contains(const z48Api::IPath& path) const override;

    z48Api::EApiResult Add(z48Api::IPath& path, z48Api::TRgba outerColour, z48Api::TRgba innerColour) override;
    z48Api::EApiResult Remove(int32_t index) override;

    // Steps of a frame, for all paths. False when one of them has failed.
    bool CullPaths(const IMapView& view) const;
    bool RenderPaths(IMapView& view) const;
    void AddWaypointRects(IMapView& view) const;
    // Grows whenever the paths look different.
    uint32_t GetRevision() const;

private:
    struct TEntry {
        CPathBase* path;
        z48Api::TRgba inner;
        z48Api::TRgba outer;
    };

    bool Has(int32_t index) const { return index >= 0 && index < GetCount(); }

    z48std::vector<TEntry> m_entries;
    uint32_t m_revision = 0;
};
