// One link of a route, ready to be drawn: the points of the part of its road that the route uses, in the order of
// travel. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Graphics/RenderTypes.h"
#include "Engine/MapRes/Link.h"
#include "Engine/MapRes/Route/RouteGeometry.h"

class CRouteLink {
public:
    // What its points are.
    enum class ESource : uint8_t {
        Map,
        MissingTile,  // its two ends, until the tile has arrived
        TooSmall,     // the same, while the screen could show no more
        Spline,       // of guidance, in fine units
    };

    // The line is for its own use. All three log why they fail.
    bool Create(CRouteGeometry& route, uint32_t index, TUsedLine& line);
    bool CreateStraight(const CRouteGeometry& route, uint32_t index, TUsedLine& line);
    // Succeeds without points where the spline has none.
    bool CreateFromSpline(const CRouteGeometry& route, uint32_t index, IRouteGuidance& guidance);
    // Lets it end after so many metres, if it is longer, and takes its own from them.
    void CutForAnimation(const CRouteGeometry& route, uint32_t index, int32_t& metres);

    const CLink& GetLink() const { return m_link; }
    std::span<const vec2i> GetPoints() const { return m_link.GetPoints(); }
    ESource GetSource() const { return m_source; }
    // In fine units, whatever its source; the ends where the road really is, if that is wanted.
    vec2i GetFinePoint(size_t index, bool exactEnds) const;
    const std::optional<vec2i>& GetEntry() const { return m_entry; }
    const std::optional<vec2i>& GetExit() const { return m_exit; }
    // Its own segment for one of the road.
    size_t GetSegment(int32_t segmentOfRoad) const;
    // To the next point, on a plane with that scale.
    vec2i GetForwardVector(int32_t point, const vec2d& scale) const;
    // In map units northward, if that is no more than the limit.
    std::optional<double> GetDistance(const vec2i& place, double limit, double longitudeScale) const;

    const TLinkRef& GetRoad() const { return m_road; }
    int32_t GetLength() const { return m_length; }  // metres
    uint8_t GetRoadClass() const { return m_roadClass; }
    uint8_t GetSpeed() const { return m_speed; }  // km/h
    // Paths and restricted roads have a colour of their own.
    bool HasOtherColor() const;
    TRgba GetRoadBlockColor(const CLayerMgr& layers) const;
    bool IsCutShort() const { return m_isCutShort; }

    // In this frame.
    bool isDrawn = false;

private:
    static constexpr uint8_t kNoRoadBlock = 4;

    bool Take(const TLinkPathData& path, std::span<const vec2i> points, ESource source);
    bool Take(const TLinkPathData& path, const TUsedLine& line, ESource source);

    CLink m_link;
    TLinkRef m_road;
    std::optional<vec2i> m_entry;
    std::optional<vec2i> m_exit;
    int32_t m_length = 0;
    int32_t m_firstSegment = 0;
    ESource m_source = ESource::Map;
    uint8_t m_roadClass = 0;
    uint8_t m_speed = 0;
    uint8_t m_roadBlockKind = kNoRoadBlock;
    bool m_isReversed = false;
    bool m_isRestricted = false;
    bool m_isCutShort = false;
};

// By the indices of their path links, so from the destination to the start.
using TRouteLinks = z48std::map<uint32_t, CRouteLink>;
