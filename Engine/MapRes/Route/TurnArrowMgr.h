// Lays the arrow at a manoeuvre along its route: from shortly before the turn to shortly behind it. Made for one
// arrow, and dropped again. Engine thread only.
#pragma once

#include <optional>

#include "Engine/MapRes/Route/RouteDrawingData.h"

class CTurnArrowMgr {
public:
    // The view that shows the arrow is selected in the drawing.
    CTurnArrowMgr(const IRouteScene& scene, CRouteDrawingData& drawing) : m_scene(scene), m_drawing(drawing) {}

    struct TView {
        bool isWaypoint = false;        // which has no arrow
        std::optional<double> heading;  // with which the route arrives there, in radians
    };
    // Of a path segment. None when it could not be built. An arrow that stands there already stays.
    std::optional<TView> UpdateTurnArrow(int32_t segment, ETurnArrow which);

private:
    // In 1/32 map units.
    using TPoints = z48std::vector<vec2i>;
    enum class EEnd {
        Cut,       // the arrow ends on the link
        TooShort,  // there is no room for its end
        Failed,
    };

    bool GetTurnArrowPoints(int32_t segment, TPoints& points, std::optional<double>& heading);
    bool AddExit(uint32_t link, TPoints& points);
    bool GoesOnBehind(uint32_t link, bool& mayLeaveSegment) const;
    EEnd AddEnd(uint32_t link, bool isBeforeTurn, TPoints& points);
    // In metres.
    std::optional<int32_t> GetLengthAtWaypoint(uint32_t link) const;
    static void TrimEnd(TPoints& points);
    std::optional<double> GetHeadingAtWaypoint(uint32_t link);

    // The points of a link from the manoeuvre on, into m_street.
    bool GetStreetPoints(uint32_t link, bool isBeforeTurn);
    std::optional<double> GetHeading(const vec2i& from, const vec2i& to) const;
    std::span<const TLinkPathData> GetLinks() const { return m_drawing.GetGeometry().GetPathLinks(); }

    const IRouteScene& m_scene;
    CRouteDrawingData& m_drawing;
    TPoints m_street;
};
