// Circles, rectangles and polygons on the earth. They reckon in plain degrees: a circle is round on the map, not on the
// ground.
#pragma once

#include "Engine/Api/GeographicArea.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

namespace z48ApiImpl {

class CCircleGeographicArea final : public z48Api::ICircleGeographicArea,
                                    public z48Api::ISerializable,
                                    public z48PHeapObject {
public:
    CCircleGeographicArea() = default;
    CCircleGeographicArea(const z48Api::ICoordinates& center, int32_t radius) : m_radius(radius), m_center(center) {}
    CCircleGeographicArea(const z48Api::ICircleGeographicArea& other) { Assign(other); }

    EType GetType() const override { return EType::Circle; }
    bool Contains(const z48Api::ICoordinates& position) const override;
    void GetBoundingRectangle(z48Api::IRectangleGeographicArea& bounds) const override;
    void GetCenter(z48Api::ICoordinates& center) const override { center.Assign(m_center); }
    // Another circle with the same bounding rectangle.
    bool IsEqual(const z48Api::IGeographicArea& other) const override;

    void Assign(const z48Api::ICircleGeographicArea& other) override;
    void SetCenter(const z48Api::ICoordinates& center) override { m_center.Assign(center); }
    int32_t GetRadius() const override { return m_radius; }
    void SetRadius(int32_t metres) override { m_radius = metres; }

    // The centre, then the radius.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    int32_t m_radius = 0;
    CCoordinatesImpl m_center;
};

class CRectangleGeographicArea final : public z48Api::IRectangleGeographicArea,
                                       public z48Api::ISerializable,
                                       public z48PHeapObject {
public:
    CRectangleGeographicArea() = default;
    CRectangleGeographicArea(const z48Api::ICoordinates& northWest, const z48Api::ICoordinates& southEast)
        : m_northWest(northWest), m_southEast(southEast) {}
    // The bounding rectangle of any area.
    explicit CRectangleGeographicArea(const z48Api::IGeographicArea& area) { area.GetBoundingRectangle(*this); }

    EType GetType() const override { return EType::Rectangle; }
    bool Contains(const z48Api::ICoordinates& position) const override;
    void GetBoundingRectangle(z48Api::IRectangleGeographicArea& bounds) const override;
    void GetCenter(z48Api::ICoordinates& center) const override;
    bool IsEqual(const z48Api::IGeographicArea& other) const override;

    void Assign(const z48Api::IRectangleGeographicArea& other) override;
    void GetFirstCorner(z48Api::ICoordinates& corner) const override { corner.Assign(m_northWest); }
    void SetFirstCorner(const z48Api::ICoordinates& corner) override { m_northWest.Assign(corner); }
    void GetSecondCorner(z48Api::ICoordinates& corner) const override { corner.Assign(m_southEast); }
    void SetSecondCorner(const z48Api::ICoordinates& corner) override { m_southEast.Assign(corner); }
    void SetBounds(double south, double north, double west, double east) override;

    const CCoordinatesImpl& GetFirstCorner() const { return m_northWest; }
    const CCoordinatesImpl& GetSecondCorner() const { return m_southEast; }
    void Reset() { *this = {}; }

    // Both corners.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    CCoordinatesImpl m_northWest;
    CCoordinatesImpl m_southEast;
};

// Of a box on the map.
void SetMapBounds(z48Api::IRectangleGeographicArea& area, const recti& box);

class CPolygonGeographicArea final : public z48Api::IPolygonGeographicArea,
                                     public z48Api::ISerializable,
                                     public z48PHeapObject {
public:
    CPolygonGeographicArea() = default;
    explicit CPolygonGeographicArea(const z48Api::IList<z48Api::ICoordinates>& vertices) {
        ThrowIfOutOfMemory(SetVertices(vertices));
    }
    CPolygonGeographicArea(const z48Api::IPolygonGeographicArea& other) { ThrowIfOutOfMemory(Assign(other)); }

    EType GetType() const override { return EType::Polygon; }
    bool Contains(const z48Api::ICoordinates& position) const override;
    void GetBoundingRectangle(z48Api::IRectangleGeographicArea& bounds) const override;
    // (0, 0) for a polygon without area. Leaves the altitude alone.
    void GetCenter(z48Api::ICoordinates& center) const override;
    // The same corners in the same order, whichever comes first.
    bool IsEqual(const z48Api::IGeographicArea& other) const override;

    z48Api::EApiResult Assign(const z48Api::IPolygonGeographicArea& other) override;
    z48Api::EApiResult GetVertices(z48Api::IList<z48Api::ICoordinates>& vertices) const override;
    z48Api::EApiResult SetVertices(const z48Api::IList<z48Api::ICoordinates>& vertices) override;

    // The number of corners, then the longitude and latitude of each as doubles.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    // One after the other, without the first one again at the end.
    z48std::vector<vec2d> m_points;  // x is the longitude, y the latitude
    z48std::vector<double> m_altitudes;
};

}  // namespace z48ApiImpl
