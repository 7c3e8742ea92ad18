/*
 * Answers for circles, rectangles and polygons what they contain, what bounds them, where their
 * centre is and whether they equal another area. Positions become flat points with the longitude
 * as x and the latitude as y. The rectangle is the common form: each shape can fill one through
 * GetBoundingRectangle, and circles are compared by theirs. Other areas are read only through
 * their interfaces, after a look at GetType where the shape matters.
 */
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"

#include <algorithm>
#include <numeric>

#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Platform/Geometry/LongitudeScale.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

// Turns a radius in metres into degrees: 111258 m are 1 degree.
constexpr double kMetresPerDegree = 111258;  // along a meridian

vec2d ToPoint(const ICoordinates& position) {
    return {position.GetLongitude(), position.GetLatitude()};
}

}  // namespace

// ---- Circle

bool CCircleGeographicArea::Contains(const ICoordinates& position) const {
    // The same number of degrees holds in all directions. The edge belongs to the circle, and a
    // radius of 0 leaves just the centre.
    return ToPoint(position).GetDistance(ToPoint(m_center)) <= m_radius / kMetresPerDegree;
}

void CCircleGeographicArea::GetBoundingRectangle(IRectangleGeographicArea& bounds) const {
    const double latitude = m_center.GetLatitude(), longitude = m_center.GetLongitude();
    // With a radius of 111258 m around latitude 50 the box runs from 49 to 51. Its half width is
    // the half height divided by the longitude scale at the centre.
    const double height = m_radius / kMetresPerDegree, width = height / GetLongitudeScale(latitude);
    // North-west goes first and south-east second, as CRectangleGeographicArea expects. Both carry
    // the altitude of the centre, which makes it count in IsEqual.
    bounds.SetFirstCorner(CCoordinatesImpl(latitude + height, longitude - width, m_center.GetAltitude()));
    bounds.SetSecondCorner(CCoordinatesImpl(latitude - height, longitude + width, m_center.GetAltitude()));
}

bool CCircleGeographicArea::IsEqual(const IGeographicArea& other) const {
    // The type must be tested first, since a rectangle or polygon may have the same bounds. The
    // corners are compared exactly, without tolerance.
    return other.GetType() == EType::Circle && CRectangleGeographicArea(*this).IsEqual(CRectangleGeographicArea(other));
}

void CCircleGeographicArea::Assign(const ICircleGeographicArea& other) {
    other.GetCenter(m_center);
    m_radius = other.GetRadius();
}

// A failure at the radius leaves the new centre in place.
bool CCircleGeographicArea::ReadFromStream(z48PStream& stream) {
    return m_center.ReadFromStream(stream) && stream.Read(m_radius);
}

bool CCircleGeographicArea::WriteToStream(z48PStream& stream) const {
    return m_center.WriteToStream(stream) && stream.Write(m_radius);
}

// ---- Rectangle

bool CRectangleGeographicArea::Contains(const ICoordinates& position) const {
    // West and north come from the first corner, east and south from the second.
    const vec2d p = ToPoint(position), min(m_northWest.GetLongitude(), m_southEast.GetLatitude()),
                max(m_southEast.GetLongitude(), m_northWest.GetLatitude());
    // All four edges count as inside. If west is greater than east, no longitude passes and the
    // rectangle contains nothing.
    return min.x <= p.x && p.x <= max.x && min.y <= p.y && p.y <= max.y;
}

void CRectangleGeographicArea::GetBoundingRectangle(IRectangleGeographicArea& bounds) const {
    bounds.SetFirstCorner(m_northWest);
    bounds.SetSecondCorner(m_southEast);
}

void CRectangleGeographicArea::GetCenter(ICoordinates& center) const {
    center.Set(std::midpoint(m_northWest.GetLatitude(), m_southEast.GetLatitude()),
               std::midpoint(m_northWest.GetLongitude(), m_southEast.GetLongitude()),
               std::midpoint(m_northWest.GetAltitude(), m_southEast.GetAltitude()));
}

// Corners must match exactly, altitudes included. Two new rectangles, with all corners undefined,
// are equal.
bool CRectangleGeographicArea::IsEqual(const IGeographicArea& other) const {
    if (other.GetType() != EType::Rectangle) return false;
    // Fetches the corners through the interface, so no cast to this class is needed.
    const CRectangleGeographicArea rectangle(other);
    return m_northWest == rectangle.m_northWest && m_southEast == rectangle.m_southEast;
}

void CRectangleGeographicArea::Assign(const IRectangleGeographicArea& other) {
    other.GetFirstCorner(m_northWest);
    other.GetSecondCorner(m_southEast);
}

// Only latitudes and longitudes change; the corners keep their altitudes.
void CRectangleGeographicArea::SetBounds(double south, double north, double west, double east) {
    m_northWest.Set(north, west, m_northWest.GetAltitude());
    m_southEast.Set(south, east, m_southEast.GetAltitude());
}

bool CRectangleGeographicArea::ReadFromStream(z48PStream& stream) {
    return m_northWest.ReadFromStream(stream) && m_southEast.ReadFromStream(stream);
}

bool CRectangleGeographicArea::WriteToStream(z48PStream& stream) const {
    return m_northWest.WriteToStream(stream) && m_southEast.WriteToStream(stream);
}

// y of the box is the latitude and x the longitude, so minY is the south and minX the west.
void SetMapBounds(IRectangleGeographicArea& area, const recti& box) {
    area.SetBounds(box.minY / kMapUnitsPerDegree, box.maxY / kMapUnitsPerDegree, box.minX / kMapUnitsPerDegree,
                   box.maxX / kMapUnitsPerDegree);
}

// ---- Polygon

bool CPolygonGeographicArea::Contains(const ICoordinates& position) const {
    return z48PGeometry2D::IsPointInPolygon(m_points, ToPoint(position));
}

// The altitudes of the corners do not enter the result.
void CPolygonGeographicArea::GetBoundingRectangle(IRectangleGeographicArea& bounds) const {
    z48PEnvelope<double> box;
    box.SetFromPoints(m_points);
    bounds.SetBounds(box.minY, box.maxY, box.minX, box.maxX);
}

void CPolygonGeographicArea::GetCenter(ICoordinates& center) const {
    vec2d centroid;
    z48PGeometry2D::GetPolygonCentroid(m_points, centroid);
    center.SetLatitude(centroid.y);
    center.SetLongitude(centroid.x);
}

// Works on a copy of the other polygon. If the copy fails for lack of memory, the answer is false,
// as for a different shape.
bool CPolygonGeographicArea::IsEqual(const IGeographicArea& other) const {
    CPolygonGeographicArea polygon;
    if (other.GetType() != EType::Polygon || polygon.Assign(static_cast<const IPolygonGeographicArea&>(other))) {
        return false;
    }
    const size_t count = m_points.size();
    // A polygon without corners equals none, not even itself.
    if (polygon.m_points.size() != count || count == 0) return false;
    const auto isSame = [&](size_t own, size_t its) {
        return m_points[own] == polygon.m_points[its] && m_altitudes[own] == polygon.m_altitudes[its];
    };
    // Looks for the own corner that matches the other's first one, then walks both round from
    // there. For A B C D against C D A B first is 2, and i = 1, 2, 3 compare the own corners 3, 0,
    // 1 with D, A, B. The reverse order A D C B fails at i = 1.
    size_t first = 0;
    while (first < count && !isSame(first, 0)) ++first;
    if (first == count) return false;
    for (size_t i = 1; i < count; ++i) {
        if (!isSame((first + i) % count, i)) return false;
    }
    return true;
}

// Goes through a temporary list, so the own corners stay until all of the other's have been
// fetched.
EApiResult CPolygonGeographicArea::Assign(const IPolygonGeographicArea& other) {
    CListImpl<ICoordinates, CCoordinatesImpl> vertices;
    if (const EApiResult code = other.GetVertices(vertices)) return code;
    return SetVertices(vertices);
}

// Adds to the list without clearing it. If memory runs out, the corners added so far remain there.
EApiResult CPolygonGeographicArea::GetVertices(IList<ICoordinates>& vertices) const {
    for (size_t i = 0; i < m_points.size(); ++i) {
        ICoordinates* vertex = vertices.AddNew();
        if (!vertex) return KOutOfMemory;
        vertex->Set(m_points[i].y, m_points[i].x, m_altitudes[i]);
    }
    return KNoError;
}

EApiResult CPolygonGeographicArea::SetVertices(const IList<ICoordinates>& vertices) {
    try {
        // Both vectors are built aside and swapped in at the end, which cannot throw. When memory
        // runs out the polygon keeps its old corners, and points and altitudes always match in
        // number.
        z48std::vector<vec2d> points;
        z48std::vector<double> altitudes;
        for (const ICoordinates& vertex : vertices) {
            points.push_back(ToPoint(vertex));
            altitudes.push_back(vertex.GetAltitude());
        }
        m_points.swap(points);
        m_altitudes.swap(altitudes);
        return KNoError;
    } catch (const std::bad_alloc&) {
        return KOutOfMemory;
    }
}

bool CPolygonGeographicArea::ReadFromStream(z48PStream& stream) {
    int32_t count;
    // The count is held against the bytes left before memory is taken, so a damaged number cannot
    // ask for a huge block. With 160 bytes left and 16 per corner, 11 is refused.
    if (!stream.Read(count) || count < 0 || count > stream.GetRemaining() / static_cast<int64_t>(sizeof(vec2d)) ||
        !z48std::TryResize(m_altitudes, static_cast<size_t>(count)) ||
        !z48std::TryResize(m_points, static_cast<size_t>(count))) {
        return false;
    }
    return std::all_of(m_points.begin(), m_points.end(),
                       [&](vec2d& point) { return stream.Read(point.x) && stream.Read(point.y); });
}

// Longitude before latitude, the other way round than CCoordinatesImpl writes them, and as doubles
// without rounding.
bool CPolygonGeographicArea::WriteToStream(z48PStream& stream) const {
    return stream.Write(static_cast<int32_t>(m_points.size())) &&
           std::all_of(m_points.begin(), m_points.end(),
                       [&](const vec2d& point) { return stream.Write(point.x) && stream.Write(point.y); });
}

}  // namespace z48ApiImpl
