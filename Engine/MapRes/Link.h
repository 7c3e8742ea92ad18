// A road of the drawn map: its line, what it is called, and where its record lies.
//
// Tiles have many of them, so that a link only points to what its tile keeps; those of routes have points of their own.
// Engine thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/MapView.h"
#include "Engine/MapRes/NameReading.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Text/DString.h"

class CMapDB;
class CRoaTileData;
enum class ETileRelation : uint8_t;

// One of the names that a road's text holds, "#" behind it.
struct TValidName {
    int32_t kind = -1;  // 1 to 9, -1 when the text tells none
    z48PWString name;
};

class CLink : public z48PHeapObject {
public:
    static constexpr uint32_t kNone = UINT32_MAX;

    enum EFlags : uint8_t {
        Visible = 0x01,        // in the current frame
        OneWayForward = 0x02,  // along its points
        OneWayBackward = 0x04,
        Tunnel = 0x08,         // drawn with the second list of its class
        SecondOutline = 0x10,  // drawn with the other outline colour
        Reversed = 0x80,       // the record counts its points from the other end
    };

    uint8_t country = 0;  // row of the world map's country table; 0 when it has no name
    uint8_t flags = 0;
    // Positions in the map; see TTileHeader.
    uint32_t record = kNone;  // which link it is
    uint32_t name = kNone;
    uint32_t adminArea = kNone;
    uint32_t address = kNone;

    // --- The line

    std::span<const vec2i> GetPoints() const { return {m_points, m_numPoints}; }
    uint32_t GetNumPoints() const { return m_numPoints; }
    const recti& GetEnvelope() const { return m_envelope; }
    // The points stay where they are and must live as long as the link.
    void SetPoints(std::span<const vec2i> points);
    // Points of its own, (0, 0) at first. When they are set, Create makes the link of the first ones.
    bool SetMidVerticesBuffer(uint32_t count);
    std::span<vec2i> GetOwnPoints() { return {m_ownPoints.get(), m_ownPoints ? m_numPoints : 0}; }
    bool Create(uint32_t ofRecord, uint32_t numPoints);

    // A walk along the points begins at -1, before the first or behind the last one.
    vec2i GetPoint(int32_t nPosID) const;
    bool CanGetForwardPos(int32_t nPosID) const { return nPosID + 1 < static_cast<int32_t>(m_numPoints); }
    bool CanGetBackwardPos(int32_t nPosID) const { return m_numPoints > 0 && nPosID > 0; }
    int32_t GetForwardPos(int32_t nPosID) const;
    int32_t GetBackwardPos(int32_t nPosID) const;
    // To the neighbour of the point.
    vec2i GetForwardVector(int32_t nPosID) const;
    vec2i GetBackwardVector(int32_t nPosID) const;

    struct TNearest {
        int32_t distance = INT32_MAX;
        vec2i point;
        uint32_t segment = 0;
    };
    // In 1/32 map units with bFine, as the place is then.
    TNearest GetNearestPoint(const vec2i& place, bool bFine) const;
    // From end to end on the screen, roughly. The scale tells the pixels of a map unit in 1/2^24.
    uint32_t GetChordLength(const vec2i& scale) const;
    // Places along the way of the link that lie so many map units apart, in 1/32 of them.
    void GetEvenlySpacedPoints(float spacing, float longitudeScale, z48std::vector<vec2i>& places) const;

    // --- Names and houses (LinkNames.cpp). They are read from the map.

    // What the road is called, read once and kept until it is released. False as long as it can't be read.
    bool FillValidNames(CMapDB& map, const CRoaTileData& tile);
    std::span<const TValidName> GetValidNames() const;
    void ReleaseValidNames() { m_validNames.reset(); }
    // The same as one reads it: of a name that is stored twice, the form for drawing may run back to front.
    void GetValidNames(CMapDB& map, const CRoaTileData& tile, z48std::vector<TValidName>& names) const;

    // The number of the house beside the link that is nearest to a place, whose foot lies on the segment: "<12> ".
    // Empty when the link has no houses, "<?> " when there are none on that side. False when they cannot be read.
    struct TPlaceBeside {
        vec2i place;
        vec2i foot;
        uint32_t segment = 0;
    };
    bool GetLinkHouseNo(CMapDB& map, const CRoaTileData& tile, const TPlaceBeside& beside, z48PWStringBase& text,
                        z48PGeometry2D::ELineSide& side) const;

    // --- Drawing

    // Marks the link as visible or not.
    bool Culling(const IMapView& view, size_t roadClass, bool bTileInView, ETileRelation eDisplayRelation);
    void RenderLine(IMapView& view) const;
    // As an area with one of the two widths.
    bool RenderSurface(IMapView& view, CLineOffsets::EWidth width, const TOutlineForm& form = {}) const;

    // Arrows along a one-way road, or along a route, which may begin and end within the link. They keep away from the
    // boxes that are used, to which theirs are added.
    struct TArrows {
        float lineWidth = 0;  // map units
        bool isRoute = false;
        std::optional<vec2i> entry;
        std::optional<vec2i> exit;
    };
    void RenderStreetDirections(IMapView& view, const TArrows& arrows, z48std::vector<recti>& used) const;

    // --- Outlines (LinkOutlines.cpp). Lines are drawn as areas; these make the areas.

    using TOutline = z48std::vector<vec2i>;
    // Fast, from the scene's tables: a strip of triangles in 1/32 map units. False when it is no line.
    static bool ComputeMrgnPoints(const CLineOffsets& offsets, CLineOffsets::EWidth width, const TOutlineForm& form,
                                  std::span<const vec2i> line, TOutline& outline);
    // Exact, once around with the first point at the end again, in the units of the line.
    static bool ComputeMrgnPointsDontShift(std::span<const vec2i> line, float width, float longitudeScale,
                                           TOutline& outline);

    // The end of a line at p0 that comes from p1.
    struct TCap {
        vec2i tip;
        vec2i firstSide;
        vec2i secondSide;
        vec2i firstCorner;
        vec2i secondCorner;
    };
    static TCap ComputeCapPoints(const vec2i& p0, const vec2i& p1, float width, float longitudeScale);

    // Draws the area of a line, its edge, or both. An exact one has the given half width in map units, and its line is
    // in 1/32 of them; others have the second width of the scene's lines.
    struct TMargin {
        std::optional<float> exactWidth;
        bool fill = true;
        bool edge = false;
        uint32_t edgeColor = 0;  // beside an area; an edge alone has the present colour
    };
    static bool RenderMarginLine(IMapView& view, std::span<const vec2i> line, const TMargin& margin);

private:
    // As ComputeMrgnPointsDontShift, but a strip of triangles.
    static bool ComputeStrip(std::span<const vec2i> line, float width, float longitudeScale, TOutline& outline);

    struct TNames : z48PHeapObject {
        CNameReading reading;
        z48std::vector<TValidName> list;
    };
    struct TFree {
        void operator()(vec2i* points) const { z48PHeapFree(points); }
    };

    const vec2i* m_points = nullptr;
    uint32_t m_numPoints = 0;
    recti m_envelope;
    std::unique_ptr<vec2i, TFree> m_ownPoints;
    std::unique_ptr<TNames> m_validNames;
};
