// Regions of the earth: circles, rectangles and polygons. None of them spans the 180th meridian.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IGeographicArea {
public:
    enum class EType : int32_t { Circle = 1, Rectangle = 2, Polygon = 3 };

    virtual ~IGeographicArea() = default;
    virtual EType GetType() const = 0;
    virtual bool Contains(const ICoordinates& position) const = 0;
    virtual void GetBoundingRectangle(IRectangleGeographicArea& bounds) const = 0;
    virtual void GetCenter(ICoordinates& center) const = 0;
    virtual bool IsEqual(const IGeographicArea& other) const = 0;
};

class ICircleGeographicArea : public IGeographicArea {
public:
    virtual void Assign(const ICircleGeographicArea& other) = 0;
    virtual void SetCenter(const ICoordinates& center) = 0;
    virtual int32_t GetRadius() const = 0;  // metres
    virtual void SetRadius(int32_t metres) = 0;
};

class IRectangleGeographicArea : public IGeographicArea {
public:
    virtual void Assign(const IRectangleGeographicArea& other) = 0;
    // The first corner is the north-west one, the second the south-east one.
    virtual void GetFirstCorner(ICoordinates& corner) const = 0;
    virtual void SetFirstCorner(const ICoordinates& corner) = 0;
    virtual void GetSecondCorner(ICoordinates& corner) const = 0;
    virtual void SetSecondCorner(const ICoordinates& corner) = 0;
    virtual void SetBounds(double south, double north, double west, double east) = 0;
};

class IPolygonGeographicArea : public IGeographicArea {
public:
    virtual EApiResult Assign(const IPolygonGeographicArea& other) = 0;
    // Adds the corners to the list. The first one is not repeated at the end, here and when they are set.
    virtual EApiResult GetVertices(IList<ICoordinates>& vertices) const = 0;
    virtual EApiResult SetVertices(const IList<ICoordinates>& vertices) = 0;
};

}  // namespace z48Api
