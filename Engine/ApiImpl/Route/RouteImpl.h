// A route and its legs as the API hands them out. They only know the route's id and ask the navigation service.
#pragma once

#include "Engine/Api/Route.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/JSR293/Navigation/RouteQueries.h"

namespace z48ApiImpl {

// Keeps its route alive: the last one to go deletes it.
class CRouteImpl final : public z48Api::IRoute, public z48PHeapObject {
public:
    CRouteImpl() = default;
    CRouteImpl(CNavigationService* service, TRouteId id) { Bind({service, id}); }
    CRouteImpl(const CRouteImpl& other) : CRouteImpl(other.GetService(), other.GetRouteId()) {}
    CRouteImpl& operator=(const CRouteImpl& other) {
        Bind(other.m_route);
        return *this;
    }
    ~CRouteImpl() override { Bind({}); }

    // Only the engine makes routes.
    static const CRouteImpl& From(const z48Api::IRoute& route) { return static_cast<const CRouteImpl&>(route); }
    CNavigationService* GetService() const { return m_route.service; }
    TRouteId GetRouteId() const { return m_route.id; }
    // Null for a route that is gone, or has not been calculated.
    CRouteDrawingData* GetDrawing() const;

    void Assign(const z48Api::IRoute& other) override { Bind(From(other).m_route); }
    bool IsEqual(const z48Api::IRoute& other) const override { return m_route == From(other).m_route; }

    void GetName(z48Api::IString& name) const override;
    void GetBoundingBox(z48Api::IRectangleGeographicArea& box) const override;
    uint32_t GetLength() const override { return CRouteQueries(m_route).GetFirstLinkDistance(); }
    uint32_t GetDuration() const override { return CRouteQueries(m_route).GetFirstLinkTime(); }
    bool HasFlaggedLinks() const override { return CRouteQueries(m_route).HasFlaggedLink(); }
    uint32_t GetRouteType() const override;
    uint32_t GetTransportMode() const override;

    z48Api::EApiResult GetWaypoints(z48Api::ILandmarkList& waypoints) const override;
    z48Api::EApiResult GetWaypoints(z48Api::ILandmarkList*& waypoints) const override;
    z48Api::EApiResult GetSegments(z48Api::IList<z48Api::IRouteSegment>& segments) const override;

private:
    void Bind(TRouteRef route);

    TRouteRef m_route;
};

using CRouteList = CListImpl<z48Api::IRoute, CRouteImpl>;

// What it tells of its leg is as it was when the legs were listed. Points and instructions are those of now.
class CRouteSegmentImpl final : public z48Api::IRouteSegment, public z48PHeapObject {
public:
    CRouteSegmentImpl() = default;
    CRouteSegmentImpl(const TRouteRef& route, int32_t index, TRouteLeg leg)
        : m_route(route), m_index(index), m_leg(std::move(leg)) {}

    static const CRouteSegmentImpl& From(const z48Api::IRouteSegment& segment) {
        return static_cast<const CRouteSegmentImpl&>(segment);
    }
    TRouteId GetRouteId() const { return m_route.id; }
    // Of the route; -1 when the leg is no more.
    int32_t GetFirstInstruction() const;

    void Assign(const z48Api::IRouteSegment& other) override { *this = From(other); }
    void GetName(z48Api::IString& name) const override;
    void GetBoundingBox(z48Api::IRectangleGeographicArea& box) const override;
    uint32_t GetLength() const override { return m_leg.length; }
    uint32_t GetDuration() const override { return m_leg.time; }
    bool HasFlaggedLinks() const override { return m_leg.hasTollRoads; }

    z48Api::EApiResult GetPoints(z48Api::IList<z48Api::ICoordinates>& points) const override;
    z48Api::EApiResult GetInstructions(z48Api::IList<z48Api::IRouteInstruction>& instructions) const override;
    z48Api::EApiResult GetWaypoints(z48Api::ILandmarkList&) const override { return z48Api::KNotSupported; }
    z48Api::EApiResult GetWaypoints(z48Api::ILandmarkList*& waypoints) const override;

private:
    TRouteRef m_route;
    int32_t m_index = -1;
    TRouteLeg m_leg;
};

}  // namespace z48ApiImpl
