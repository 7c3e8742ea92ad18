// Where a route runs: its path links in absolute map units, where waypoints cut them, and their points, which are read
// from the map when they are asked for.
//
// Link 0 is that of the destination, so that the links that are left keep their indices while those behind the vehicle
// are dropped. Engine thread only.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "Engine/MapRes/Route/RoutePathAdapter.h"
#include "Engine/MapRes/Route/RouteScene.h"

class C3DFile;

// The points of a link, in the order of its road. They are good until the next ones are asked for.
struct TRouteLinkPoints {
    std::span<const vec2i> points;  // none while its tile is missing
    bool isRestricted = false;      // only for those who have business there
};

// The part of a road that the route uses, in the order of travel.
struct TUsedLine {
    z48std::vector<vec2i> points;
    // Segment 0 of the part is that one of the road; for a link that is travelled backward, its last segment is.
    int32_t firstSegment = 0;
    // A foot has whole map units, and so lies a little beside the road. These lie on it, in fine units.
    std::optional<vec2i> entry;
    std::optional<vec2i> exit;
};

class CRouteGeometry {
public:
    CRouteGeometry(const IRouteScene& scene, const CRoutePathAdapter& path, uint32_t mapId);
    ~CRouteGeometry();

    // Takes up the path that the engine has now.
    void Create();
    // The links are those of the engine again.
    void Clear();
    // They are a copy from now on, so that the engine may calculate anew.
    void CopyPathLinks();

    uint32_t GetMapId() const { return m_mapId; }
    CQTMapMgr* GetMap() const { return m_scene.GetMap(m_mapId); }
    // None before Create.
    std::span<const TLinkPathData> GetPathLinks() const;
    // With a margin of a tenth on each side.
    const recti& GetBox() const { return m_box; }
    // Of the middle of the box.
    double GetLongitudeScale() const { return m_longitudeScale; }
    // In metres, as it was calculated.
    uint32_t GetLength() const { return m_length; }

    // Null for a link that no waypoint cuts. The feet are absolute.
    const TLinkWaypoints* GetLinkWaypointCut(uint32_t link) const;
    bool IsLinkCutValid(uint32_t link) const;
    bool IsTileThere(uint32_t link) const;

    // None, with a message, for a link that there isn't and for a damaged record.
    std::optional<TRouteLinkPoints> GetRouteLinkPoints(uint32_t link);
    // None for a damaged record.
    std::optional<TRouteLinkPoints> LoadRouteLink_Offbrd(const TLinkPathData& link);
    // False when the cuts of the link don't fit its points.
    bool CutToUsedLine(uint32_t link, std::span<const vec2i> points, TUsedLine& line) const;
    // What is known of a link without the map: from where to where it leads.
    void MakeStraightLine(uint32_t link, TUsedLine& line) const;
    // The way over the links from `to` down to `from`, without those that can't be read.
    void GetRoutePoints(z48std::vector<vec2i>& points, uint32_t from, uint32_t to);

    // Asks the server for the tiles of the first kilometres and of the waypoints. False when it can't be asked.
    bool PreloadRouteTiles() const;

private:
    void BuildLinkWaypointCuts();
    void AppendRoutePoints(uint32_t link, TUsedLine& line, z48std::vector<vec2i>& points);

    const IRouteScene& m_scene;
    const CRoutePathAdapter& m_path;
    const uint32_t m_mapId;

    const CPathLinkArray* m_links = nullptr;  // the engine's, or the copy
    CPathLinkArray m_copy;
    recti m_box;
    double m_longitudeScale = 0.8;
    uint32_t m_length = 0;
    z48std::map<uint32_t, TLinkWaypoints> m_cuts;

    // Not the map's shared one, which a calculation may be binding to another reader.
    std::unique_ptr<C3DFile> m_file;
    TLinkAllData m_record;
};
